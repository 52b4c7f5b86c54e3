/** Puts a status and an error on the loader page. Tells whether that page is there. */
export default async function say({ message, error }) {
  // The page may have only just begun to arrive.
  if (document.readyState === 'loading') {
    await new Promise((resolve) => document.addEventListener('DOMContentLoaded', resolve));
  }
  const status = document.getElementById('msg');
  const line = document.getElementById('err');
  if (!status || !line) return false;
  status.textContent = message;
  line.textContent = error;
  // An error that only repeats the status would be read out twice.
  line.hidden = !error || error === message;
  return true;
}

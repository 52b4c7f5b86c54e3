/** Puts a status and an error on the loader page. */
export default function say({ message, error }) {
  document.getElementById('msg').textContent = message;
  const line = document.getElementById('err');
  line.textContent = error;
  // An error that only repeats the status would be read out twice.
  line.hidden = !error || error === message;
}

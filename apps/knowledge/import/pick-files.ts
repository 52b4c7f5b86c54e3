/** Files that the user chooses on their own computer, or all in a folder; none when they cancel. */
export function pickLocalFiles({ folder = false } = {}): Promise<File[]> {
  const input = Object.assign(document.createElement('input'), {
    type: 'file',
    multiple: true,
    webkitdirectory: folder,
  });
  const { promise, resolve } = Promise.withResolvers<File[]>();
  input.addEventListener('change', () => resolve([...(input.files ?? [])]), { once: true });
  input.addEventListener('cancel', () => resolve([]), { once: true });
  input.click();
  return promise;
}

// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { clipboardFailKey, copyImage, copyRich, copyText } from './clipboard.ts';

test('without the asynchronous clipboard, text is copied from a selection that leaves nothing behind', async () => {
  const selected: unknown[] = [];
  // `push` returns the new length, so the command succeeds for the first copy and reports a
  // refusal for the second.
  document.execCommand = () => selected.push(document.querySelector('textarea')?.value) === 1;
  // With only a document to work with, the rich copy falls back to the plain text and the HTML is
  // dropped.
  await copyRich({ text: 'plain', html: '<b>rich</b>' }, { document });
  await expect(copyText('refused', { document })).rejects.toMatchObject({
    name: 'ClipboardError',
    code: 'unavailable',
  });
  expect(selected).toEqual(['plain', 'refused']);
  expect(document.querySelector('textarea')).toBeNull();
});

test('an image in the making is handed over within the gesture, and fails if it never comes', async () => {
  const write = vi.fn(async () => {});
  const copying = copyImage(Promise.resolve(null), { navigator: { clipboard: { write } }, ClipboardItem });
  // Checked before anything is awaited, so the write must have started in the same turn as the
  // call.
  expect(write).toHaveBeenCalledOnce();
  expect(await copying.catch(clipboardFailKey)).toBe('clipboardImageUnavailable');
});

// The first name loses its query and takes the extension of its type. A blob address yields no
// name, and GIF has no entry in the table, so the defaults `image` and `png` apply.
test.each([
  ['photos/cat.jpeg?x=1', 'image/jpeg', 'cat.jpg'],
  ['blob:http://a/b', 'image/gif', 'image.png'],
])('where images cannot be copied, %s is downloaded', async (filename, type, saved) => {
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
  const urls = { createObjectURL: () => 'blob:x', revokeObjectURL: () => {} };
  expect(await copyImage(new Blob([], { type }), { document, URL: urls }, { filename })).toBe('download');
  expect(click.mock.contexts.at(-1)).toMatchObject({ download: saved });
});

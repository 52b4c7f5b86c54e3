import { expect, test, vi } from 'vitest';
import { createOfficeDocument } from './office-document.ts';
import type { PreviewProps } from './preview-types.ts';

const choose = vi.fn(async () => 'cancel');
const reload = vi.fn(async () => {});

function officeDocument() {
  const host = () => ({ fileUrl: String, notify: () => {}, choose, lang: 'en' });
  const source = { src: () => '/a.xlsx', host, onSaved: () => {}, reload };
  const file = createOfficeDocument({ path: 'a.xlsx' } as PreviewProps, source);
  file.show(new ArrayBuffer(1), 'opened');
  return file;
}

test('what is typed while a document is being saved still counts as unsaved', async () => {
  const written = Promise.withResolvers<Response>();
  vi.stubGlobal('fetch', () => written.promise);
  const file = officeDocument();
  // While this is true, the editor's save leaves the dirty flag set, as if more had been typed
  // before the answer came.
  let typedMeanwhile = true;
  const save = async () => {
    await file.save(new Blob(['x']));
    if (!typedMeanwhile) file.setDirty(false);
    return true;
  };
  file.editor.value = { save };
  file.setDirty(true);

  const saved = file.operations.saveOfficeEdits();
  written.resolve(new Response());
  expect(await saved).toBe(false);
  typedMeanwhile = false;
  expect([await file.operations.saveOfficeEdits(), file.operations.isOfficeDirty()]).toEqual([true, false]);
});

test("a document is not written over another's changes unasked", async () => {
  // Plays the file's ETag on the server. The document was opened with another one, so its first
  // conditional save is answered with 412.
  let held = 'theirs';
  vi.stubGlobal('fetch', async (_: string, { headers }: { headers?: Record<string, string> }) => {
    if (headers && headers['If-Match'] !== held) return new Response('', { status: 412 });
    held = `${held}+`;
    return new Response('', { headers: { ETag: held } });
  });
  const file = officeDocument();
  const save = () => file.save(new Blob(['mine']));
  expect([await save(), held, reload.mock.calls.length]).toEqual([false, 'theirs', 0]);
  choose.mockResolvedValueOnce('load');
  expect([await save(), held, reload.mock.calls.length]).toEqual([false, 'theirs', 1]);
  choose.mockResolvedValueOnce('overwrite');
  // Overwriting sends no `If-Match` and picks up the new ETag, so the next save matches and asks
  // nothing: four saves, three questions.
  expect([await save(), await save(), held, choose.mock.calls.length]).toEqual([true, true, 'theirs++', 3]);
});

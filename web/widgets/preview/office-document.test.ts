import { expect, test, vi } from 'vitest';
import { createOfficeDocument } from './office-document.ts';
import type { PreviewProps } from './preview-types.ts';

test('what is typed while a document is being saved still counts as unsaved', async () => {
  const written = Promise.withResolvers<Response>();
  vi.stubGlobal('fetch', () => written.promise);
  const file = createOfficeDocument({ path: 'a.xlsx' } as PreviewProps, { src: () => '/a.xlsx', onSaved: () => {} });
  file.show(new ArrayBuffer(1));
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

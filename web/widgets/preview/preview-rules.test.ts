import { expect, test, vi } from 'vitest';
import { attachPdfDocumentError } from './pdf-errors.ts';
import { fmtSize, highlightLanguage, previewExt, previewKind, previewTextRefusal } from './preview-kinds.ts';
import { previewEngineFailText, type PreviewLookup } from './preview-messages.ts';
import { markdownFileHtml } from './skill-card.ts';

test('a file is judged by its name, its size and its beginning', () => {
  const names = ['photo.JPEG', 'scene.GLTF', 'data.csv', 'report', ''];
  // The path counts only when the name is empty: "report" stays text although the path ends in
  // .pdf.
  expect(names.map((name) => previewKind(name, 'a/b.pdf'))).toEqual(['image', 'model', 'xlsx', 'text', 'pdf']);
  // A leading or a trailing dot makes no extension, and a backslash separates folders too.
  expect(['.env', 'name.', 'a.b\\A.B.TXT'].map((name) => previewExt(name))).toEqual(['', '', 'txt']);
  // The limit of 2 MiB is inclusive.
  expect([2_097_152, 2_097_153].map((size) => previewTextRefusal(size, 'a'))).toEqual(['', 'tooLarge']);
  // A NUL character outranks the size, so huge binary content is called unsupported, not too
  // large.
  expect(previewTextRefusal(3e9, 'a\0')).toBe('unsupported');
  // The unit is chosen before rounding, hence 1024.0 KB one byte below 1 MB.
  expect([0, 1023, 1_048_575, 1_048_576].map(fmtSize)).toEqual(['', '1023 B', '1024.0 KB', '1.0 MB']);
  expect(['.env', 'Makefile', 'a.x y'].map((name) => highlightLanguage(name, 1))).toEqual(['bash', 'makefile', '']);
});

test.each([
  [{ status: 404, message: '无' }, '', 'sourceMissing'],
  [new Error('Invalid PDF structure'), '', 'badPdf'],
  [new Error('文件已损坏'), 'xlsx', '文件已损坏'],
  [new Error('坏'.repeat(181)), 'xlsx', 'badSheet'],
  ['anything', '', 'failed'],
])('a failure gets one plain sentence: %s', (error, kind, text) => {
  const keyAsText: PreviewLookup = (key) => key;
  expect(previewEngineFailText(keyAsText, error, kind)).toBe(text);
});

test('only a SKILL.md has its front matter as a card', () => {
  const text = '---\nname: <b>\n---\nbody';
  expect(markdownFileHtml('a/skill.md', text, String)).toBe('<div class="pv-skill-meta">name: &lt;b&gt;</div>body');
  expect(markdownFileHtml('a/MYSKILL.md', text, String)).toBe(text);
});

test('a PDF viewer that starts late reports damage once, and a password never', async () => {
  const listeners = new Set<(event: unknown) => void>();
  // The viewer has no event bus yet, so the listener can be attached only after a later look.
  const viewer = {};
  const onError = vi.fn();
  attachPdfDocumentError({ PDFViewerApplication: viewer }, onError);
  const on = (_name: string, listener: (event: unknown) => void) => listeners.add(listener);
  Object.assign(viewer, { eventBus: { on, off: () => {} } });
  await expect.poll(() => listeners.size).toBe(1);
  // The password event comes first to show that it does not use up the single report.
  for (const event of [{ name: 'PasswordException' }, { reason: 'broken' }, { reason: 'again' }]) {
    for (const listener of listeners) listener(event);
  }
  expect(onError.mock.calls).toEqual([[new Error('broken')]]);
});

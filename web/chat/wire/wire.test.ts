// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import { store } from '../../core/store.ts';
import { mountsApi } from '../../services/mounts/mounts.ts';
import { isComposeImage, makeComposeFile, mountedFolderFile } from './compose-file.ts';
import { prependDirDraft } from './dir-draft.ts';
import { parseDraftToCompose, parseUserMessage } from './parse.ts';
import { composeWireText } from './write.ts';

const speak = (language: 'en' | 'zh-CN') => void Object.assign(store, { language, languageConfigured: language });
beforeEach(() => speak('en'));

const handed = makeComposeFile('docs/a.txt', '', 0, 'ask');
/**
 * The name has a space and brackets of its own, so reading it back shows that the path runs to the
 * note's last bracket.
 */
const upload = makeComposeFile('uploads/b (1).png');
const app = { key: 'notes', title: 'Notes' };

// A handed file gets the full sentence when it is the sole reference. Beside an upload it shrinks
// to a cited note, placed after the upload's.
test.each([
  [{ files: [handed], text: 'sum it up' }, 'Please handle the file docs/a.txt: sum it up'],
  [{ files: [upload] }, '(uploaded image: uploads/b (1).png)'],
  [{ files: [handed, upload] }, '(uploaded image: uploads/b (1).png)\n(cited workspace file: docs/a.txt)'],
  [{ files: [upload], multiLead: true }, '(uploaded image: uploads/b (1).png)\nPlease look at these files.'],
  [{ apps: [app], text: 'if x:\n    y' }, '(cited app: Notes | id: notes | directory: -)\nif x:\n    y'],
])('%j is written as %j', (input, wire) => {
  expect(composeWireText(input)).toBe(wire);
});

test.each([
  ['en', 'zh-CN'],
  ['zh-CN', 'en'],
] as const)('a message written in %s is read back in %s', async (written, read) => {
  // A `File` made by hand has no folder path, so one is defined on it to give the mount its name,
  // `src`.
  const file = Object.defineProperty(new File([''], 'x.ts'), 'webkitRelativePath', { value: 'src/x.ts' });
  // Must come before the draft is built, because folders that are not mounted are left out of the
  // listing.
  await mountsApi.mount({ files: [file] });
  const files = [upload, makeComposeFile('uploads/c.pdf'), mountedFolderFile('src')];
  const mentions = [
    { kind: 'entry', id: 'k_1', kb: 'docs' },
    { kind: 'skill', id: 'untyped' },
  ];

  speak(written);
  const wire = prependDirDraft(
    composeWireText({ files, apps: [app], mentions, text: 'see @k_1 now\n    code' }),
    files,
  );
  expect(wire).toContain('mounts/src/x.ts');
  // The second call finds the first 24 characters of the listing in the text and adds nothing.
  expect(prependDirDraft(wire, files)).toBe(wire);
  const alone = composeWireText({ files: [handed] }).trim();

  speak(read);
  expect(parseUserMessage(wire)).toMatchObject({
    files: [
      { path: upload.path, isImage: true },
      { name: 'c.pdf', isImage: false },
      { dir: true, mount: 'src' },
    ],
    apps: [{ ...app, dir: '' }],
    mentions: [{ id: 'k_1', kb: 'docs' }],
    text: 'see now\n    code',
  });
  expect(parseDraftToCompose(alone)).toMatchObject({ files: [{ path: handed.path, kind: 'ask' }], text: '' });
  expect(parseDraftToCompose(wire)).toBeNull();
});

test('markers win over note lines, and other text is left as it was typed', () => {
  expect(parseUserMessage('(uploaded file: a)\n<@skill:s|S>')).toMatchObject({ inline: true, files: [] });
  // Without a note before it, a lead sentence is ordinary text and keeps its blanks.
  expect(parseUserMessage('  Please look at these files.\n').text).toBe('  Please look at these files.\n');
  expect(parseDraftToCompose('plain')).toBeNull();
});

// The limit itself, 5 × 1024 × 1024 = 5,242,880, is already too large. Size 0 means unknown and
// passes.
test('an image is inline below five MiB', () => {
  expect([0, 5_242_879, 5_242_880].map((size) => isComposeImage('a.PNG', size))).toEqual([true, true, false]);
});

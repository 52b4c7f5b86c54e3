/*
 * Imports two Markdown files that both open with a line of dashes, then reads them back from the
 * written store. Together they mark where front matter ends and plain text begins.
 */
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { createSqliteStore } from '../store/sqlite-store.ts';
import { importKb } from './import.ts';

test('a note that begins with a line keeps the text below it', () => {
  const root = tempDir();
  const notes = {
    'tides.md': '---\nHigh water at noon.\nNote: storm ahead.\n\n---\nAnd again at midnight.\n',
    'dues.md': '---\ntags:\n  - port\n# Old\nDue date: May\n---\nThe master collects them.\n',
  };
  importKb({ root, src: writeTree(tempDir(), notes), id: 'port' });
  const store = createSqliteStore({ dir: join(root, 'port') });
  onTestFinished(store.close);
  const read = (title: string) => store.getEntry(store.findByTitle(title)?.id ?? '');
  // `High water at noon.` has no colon and counts as prose, so the whole file stays the body,
  // dashes included.
  expect(read('tides')?.body).toBe(notes['tides.md']);
  // Each line of this block is indented, starts with `#` or `-`, or has a colon, so it stays front
  // matter.
  expect(read('dues')).toMatchObject({ tags: ['port'], body: 'The master collects them.\n' });
});

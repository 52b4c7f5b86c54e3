import { readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { copyFsEntry, moveFsEntry } from './transfers.ts';

const denyRoots = { prefixes: [], globs: [] };

function folder(files: Record<string, string>) {
  const dir = tempDir();
  writeTree(dir, files);
  const at = (name: string) => join(dir, name);
  const content = (name: string) => readFileSync(at(name), 'utf8');
  return { at, content, contents: () => readdirSync(dir).map(content).sort() };
}

test.each([
  ['the same move twice', 'a'],
  ['two moves onto one name', 'b'],
])('%s at once: one is refused, and nothing is lost', async (_what, second) => {
  const { at, contents } = folder({ a: 'A', b: 'B' });
  const moves = await Promise.allSettled([moveFsEntry(at('a'), at('c')), moveFsEntry(at(second), at('c'))]);
  expect(moves.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected']);
  expect(contents()).toEqual(['A', 'B']);
});

test('a copy does not replace what has taken its name meanwhile', async () => {
  const { at, contents } = folder({ a: 'A' });
  const copy = copyFsEntry(at('a'), at('c'), { denyRoots });
  writeFileSync(at('c'), 'C');
  await expect(copy).rejects.toThrow('exists');
  expect(contents()).toEqual(['A', 'C']);
});

test('the links in a copied folder lead to the copy, so that editing it leaves the original alone', async () => {
  const { at, content } = folder({ 'site/page': 'Old' });
  symlinkSync('page', at('site/index'));
  await copyFsEntry(at('site'), at('draft'), { denyRoots });
  writeFileSync(at('draft/index'), 'New');
  expect([content('site/page'), content('draft/page')]).toEqual(['Old', 'New']);
});

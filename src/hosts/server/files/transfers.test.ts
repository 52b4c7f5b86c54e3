/*
 * Checks that moves and copies lose nothing when they collide, are refused or cross disks. The
 * tests work on real files in temporary folders. Only lstatSync and renameSync are replaced, and
 * two switches make them act like a file system that ignores case or like separate disks. A test
 * that turns a switch on has to turn it off again, as all tests here share them.
 */
import type * as fs from 'node:fs';
import { chmodSync, linkSync, readdirSync, readFileSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { whenDone } from '../../../../test/support/lifetime.ts';
import { copyFsEntry, moveFsEntry, siblingDraft } from './transfers.ts';

/** Looks names up as a file system does that ignores case, or has each folder on a disk of its own. */
const { ignoringCase, manyDisks } = vi.hoisted(() => ({ ignoringCase: { on: false }, manyDisks: { on: false } }));
vi.mock('node:fs', async (importOriginal) => {
  const real = await importOriginal<typeof fs>();
  // Gives the name as it is stored in the folder, or undefined, in which case the lookup goes on
  // with the name that was asked for and fails as usual.
  const listed = (path: string) =>
    real.readdirSync(dirname(path)).find((name) => name.toLowerCase() === basename(path).toLowerCase());
  // Only the lookup ignores case. The folder listing stays exact, and that is how a move tells
  // another spelling from a second hard link.
  const lstatSync = (path: string, options: fs.StatSyncOptions) =>
    real.lstatSync(ignoringCase.on ? join(dirname(path), listed(path) ?? basename(path)) : path, options);
  function renameSync(from: string, to: string): void {
    // A rename within one folder still works, as the last step of a copy needs it to put the draft
    // in place.
    if (manyDisks.on && dirname(from) !== dirname(to)) throw Object.assign(new Error('Two disks'), { code: 'EXDEV' });
    real.renameSync(from, to);
  }
  return { ...real, lstatSync, renameSync };
});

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
  // The first move does its checks and its rename before it gives up control, so the second call
  // already finds the name c taken.
  const moves = await Promise.allSettled([moveFsEntry(at('a'), at('c')), moveFsEntry(at(second), at('c'))]);
  expect(moves.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected']);
  expect(contents()).toEqual(['A', 'B']);
});

test('a copy does not replace what has taken its name meanwhile', async () => {
  const { at, contents } = folder({ a: 'A' });
  // Not awaited: the first check has passed while c was free, and the copy now waits. The file
  // written next is found by the second check, just before the rename.
  const copy = copyFsEntry(at('a'), at('c'), { denyRoots });
  writeFileSync(at('c'), 'C');
  await expect(copy).rejects.toThrow('exists');
  // The draft is gone too, or its content would be listed here.
  expect(contents()).toEqual(['A', 'C']);
});

test('what a killed server was writing goes after a day, as another machine may be the one that writes', async () => {
  const { at } = folder({ a: 'A' });
  const [file, tree] = [siblingDraft(at('b')), siblingDraft(at('b'))];
  writeTree(at('.'), { [basename(file)]: 'half', [`${basename(tree)}/deep/file`]: 'half' });
  // This sets only the modification time back. The change time is still now, so the first copy
  // leaves this draft alone.
  utimesSync(file, 0, 0);
  const copyTo = (name: string) => copyFsEntry(at('a'), at(name), { denyRoots });
  await copyTo('c');
  expect(readdirSync(at('.')).sort()).toEqual([basename(file), basename(tree), 'a', 'c'].sort());
  // The jump of 25 hours does two things: the folder is due for clearing again, which happens at
  // most once a day, and both drafts look older than a day.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 25 * 60 * 60_000 });
  whenDone(() => vi.useRealTimers());
  // Takes the faked time, so one file deep in the tree is recent while the folders around it are
  // not. That must be enough to keep the whole draft.
  utimesSync(at(`${basename(tree)}/deep/file`), new Date(), new Date());
  await copyTo('d');
  expect(readdirSync(at('.')).sort()).toEqual([basename(tree), 'a', 'c', 'd']);
});

test('the links in a copied folder lead to the copy, so that editing it leaves the original alone', async () => {
  const { at, content } = folder({ 'site/page': 'Old' });
  // The target is relative and has to be copied as it stands; resolved to a full path, it would
  // lead back to the original page.
  symlinkSync('page', at('site/index'));
  await copyFsEntry(at('site'), at('draft'), { denyRoots });
  writeFileSync(at('draft/index'), 'New');
  expect([content('site/page'), content('draft/page')]).toEqual(['Old', 'New']);
});

test('a name can change its case where the file system ignores that, and no hard link is lost over it', async () => {
  const { at, contents } = folder({ 'readme.md': 'R', b: 'B' });
  ignoringCase.on = true;
  // Both spellings find the same inode, but the folder does not list README.md, so this is a plain
  // rename and not a refusal.
  await moveFsEntry(at('readme.md'), at('README.md'));
  await expect(moveFsEntry(at('b'), at('readme.md'))).rejects.toThrow('exists');
  ignoringCase.on = false;
  expect(readdirSync(at('.')).sort()).toEqual(['README.md', 'b']);
  // Now both names share an inode and both are listed, so they are two entries and the move is
  // refused.
  linkSync(at('b'), at('B'));
  await expect(moveFsEntry(at('b'), at('B'))).rejects.toThrow('exists');
  expect(contents()).toEqual(['B', 'B', 'R']);
});

// To root, nothing is locked.
test.skipIf(process.getuid?.() === 0)('what could only be removed in part does not go to another disk', async () => {
  const { at } = folder({ 'a/1': '1', 'a/locked/2': '2', 'b/3': '3' });
  const all = () => readdirSync(at('.'), { recursive: true, encoding: 'utf8' }).sort();
  const before = all();
  manyDisks.on = true;
  // Nothing can be removed from a folder without write permission, so the move has to fail before
  // it copies anything.
  chmodSync(at('a/locked'), 0o555);
  await expect(moveFsEntry(at('a'), at('b/a'))).rejects.toThrow('EACCES');
  expect(all()).toEqual(before);
  chmodSync(at('a/locked'), 0o755);
  // With the permission back, the same move succeeds by copying into b and then removing the
  // source.
  await moveFsEntry(at('a'), at('b/a'));
  manyDisks.on = false;
  expect(all()).toEqual(['b', 'b/3', 'b/a', 'b/a/1', 'b/a/locked', 'b/a/locked/2']);
});

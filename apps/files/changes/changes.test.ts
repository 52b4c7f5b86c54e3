/*
 * Runs the file commands against a real server and compares what lies on disk before and after,
 * above all once everything has been undone. Each test opens a server and workspace of its own,
 * while dialogs, notices, uploads and the bus are spies, so the user's answers are scripted but
 * the file requests are real. Answers to name conflicts have to be set up before the command that
 * asks, since the command waits for them. Connections are broken either by the address that a path
 * gets or by a stubbed fetch.
 */
import { existsSync, lstatSync, mkdirSync, readdirSync, readFileSync, readlinkSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import * as fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { watch } from 'vue';
import { writeTree } from '../../../test/support/home.ts';
import { startServer } from '../../../test/support/server.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { TRASH_ROOT } from '../browse/places.ts';
import { createFilesApi } from '../files-api.ts';
import type { Row } from '../list/kinds.ts';
import type { Text } from '../texts/texts.ts';
import type { ConflictAnswer } from './batch.ts';
import { createChanges } from './changes.ts';

/** Everything below a folder: what the files hold, and where the links lead. */
function contentOf(dir: string): Record<string, string> {
  const content: Record<string, string> = {};
  for (const name of readdirSync(dir, { recursive: true, encoding: 'utf8' }).sort()) {
    // Looks at the link itself, so a link that came back as a copy of its target would show as a
    // difference.
    const stat = lstatSync(join(dir, name));
    if (stat.isSymbolicLink()) content[name] = `-> ${readlinkSync(join(dir, name))}`;
    else content[name] = stat.isDirectory() ? 'folder' : readFileSync(join(dir, name), 'utf8');
  }
  return content;
}

/**
 * Built from the path alone: dir stays false even for a folder, and the random test does pass
 * folders.
 */
const rowOf = (path: string): Row => {
  const name = path.split('/').at(-1)!;
  return { path, name, label: name, dir: false, size: 0, mtime: 0 };
};

/** The commands of a window, on a server of their own. */
async function openChanges(files: Record<string, string>, config = {}) {
  const { origin, token, workspace, paths } = await startServer({ config });
  writeTree(workspace, files);
  // Looked up again with each address, so a test can swap it between two commands. A cut path is
  // sent to a port where no server is expected, and its request fails while others get through.
  const line = { isCut: (_path: string) => false };
  const os = {
    lang: 'en',
    fileUrl: (path: string) =>
      `${line.isCut(path) ? 'http://127.0.0.1:1' : origin}/api/files?path=${encodeURIComponent(path)}&token=${token}`,
    confirm: vi.fn(async (_question: string) => true),
    prompt: vi.fn(async () => ''),
    notify: vi.fn(),
    upload: vi.fn(async (_file: File, _path: string) => ({ deduped: false })),
    bus: { emit: vi.fn() },
  };
  const notifyFailure = vi.fn();
  const attempt = async (action: () => Promise<unknown>) => {
    await action().catch(notifyFailure);
  };
  // The cast hides that this is only part of a shell: code that starts to use another member fails
  // when the test runs, not when types are checked.
  const shell = { os, t: String, notifyFailure, attempt } as unknown as Shell;
  // Gives the key and the variables as JSON, so that a test can look for both in a notice or
  // question.
  const t: Text = (key, vars) => `${key} ${JSON.stringify(vars ?? {})}`;
  const view = {
    browser: { search: { forget: vi.fn() }, refresh: vi.fn() },
    selection: { forget: vi.fn(), choose: vi.fn() },
  };
  const changes = createChanges(shell, t, createFilesApi(shell.os, t), view);
  // Answers as soon as a question is put. When the question is taken away the value is null, and
  // `next` is not called, so no answer is used up. Gives back the function that ends the
  // answering.
  const answerWith = (next: () => ConflictAnswer | undefined) =>
    watch(changes.conflict, (conflict) => conflict?.resolve(next()), { flush: 'sync' });
  return { changes, os, line, notifyFailure, workspace, answerWith, trash: join(paths.root, 'Trash') };
}

test('whatever was done is undone step by step, byte for byte', async () => {
  const start = { 'a.txt': '1', 'b.txt': '2', 'd/a.txt': '3', 'd/e/a.txt': '4', 'e/b.txt': '5', 'e/d/c.txt': '6' };
  const { changes, os, workspace, answerWith } = await openChanges(start);
  symlinkSync('a.txt', join(workspace, 'link'));
  mkdirSync(join(workspace, 'empty'));
  const before = contentOf(workspace);

  // Numbers stand for entries, because what exists is known only when a command's turn comes.
  const pick = fc.nat({ max: 1000 });
  const command = fc.record({
    kind: fc.constantFrom('move', 'copy', 'rename', 'remove', 'folder', 'file', 'duplicate'),
    chosen: fc.array(pick, { minLength: 1, maxLength: 4 }),
    folder: pick,
    name: fc.constantFrom('a.txt', 'd', 'e', 'new'),
    answers: fc.array(
      fc.record({
        action: fc.constantFrom<ConflictAnswer['action']>('replace', 'keepBoth', 'stop'),
        applyAll: fc.boolean(),
      }),
      { minLength: 1, maxLength: 3 },
    ),
  });

  await fc.assert(
    fc.asyncProperty(fc.array(command, { minLength: 1, maxLength: 8 }), async (commands) => {
      for (const { kind, chosen, folder, name, answers } of commands) {
        const all = Object.keys(contentOf(workspace));
        // The commands before may have removed everything.
        if (all.length === 0) break;
        // Wraps around: with 5 entries, 7 picks the one at index 2. So 2 and 7 together name the
        // same entry twice, and a folder may be chosen along with something inside it.
        const at = (number: number) => all[number % all.length]!;
        const sources = chosen.map(at);
        // The workspace itself comes first, so there is a target even when no folder is left.
        const folders = ['.', ...all.filter((path) => contentOf(workspace)[path] === 'folder')];
        const target = folders[folder % folders.length]!;
        let asked = 0;
        // Begins anew with each command and goes round: with two answers, the third question gets
        // the first one again.
        const stopAnswering = answerWith(() => answers[asked++ % answers.length]);
        os.prompt.mockResolvedValue(name);
        if (kind === 'move' || kind === 'copy') await changes.runDrop(sources, target, kind === 'copy');
        else if (kind === 'rename') await changes.renameEntry(rowOf(sources[0]!));
        else if (kind === 'remove') await changes.remove(sources.map(rowOf));
        else if (kind === 'folder') await changes.mkdir(target);
        else if (kind === 'file') await changes.newFile(target);
        else await changes.duplicate(sources.map(rowOf));
        // Otherwise this watcher would go on answering beside that of the next command.
        stopAnswering();
      }
      while (changes.undoStack.value.length > 0) await changes.undo();
      // All runs share one workspace and one undo stack, so this is also the state from which the
      // next run begins.
      expect(contentOf(workspace)).toEqual(before);
    }),
    { numRuns: 40 },
  );
});

test('undo keeps what took the old name, and names what it could not bring back', async () => {
  const { changes, os, workspace, trash } = await openChanges({ 'a.txt': 'old', 'b.txt': 'b' });
  await changes.remove([rowOf('a.txt'), rowOf('b.txt')]);
  writeTree(workspace, { 'a.txt': 'new' });
  // Each removed entry lies in a folder of its own under the trash, so the one for b.txt is found
  // by what it holds.
  const lost = readdirSync(trash).find((id) => existsSync(join(trash, id, 'b.txt')))!;
  await createFilesApi(os as unknown as Shell['os'], (key) => key).remove(`${TRASH_ROOT}/${lost}`);
  await changes.undo();
  expect(contentOf(workspace)).toEqual({ 'a.txt': 'new', 'a copy.txt': 'old' });
  expect(os.notify).toHaveBeenLastCalledWith(
    expect.stringContaining('undoFailed'),
    expect.stringContaining('b.txt'),
    expect.anything(),
  );
  expect(readdirSync(trash)).toEqual([]);
});

test('what comes out of the trash leaves its folder behind, and what is pasted there gets one', async () => {
  const { changes, workspace, trash } = await openChanges({ 'a.txt': 'a', 'd/b.txt': 'b', 'd/c.txt': 'c' });
  await changes.remove([rowOf('a.txt')]);
  // The path names the folder around a.txt, yet a.txt itself is what has to arrive in `d`.
  await changes.runDrop([`${TRASH_ROOT}/${readdirSync(trash)[0]}`], 'd', false);
  expect([contentOf(join(workspace, 'd')), readdirSync(trash)]).toEqual([
    { 'a.txt': 'a', 'b.txt': 'b', 'c.txt': 'c' },
    [],
  ]);
  await changes.runDrop(['d'], TRASH_ROOT, false);
  expect(existsSync(join(trash, readdirSync(trash)[0]!, 'd/c.txt'))).toBe(true);
  while (changes.undoStack.value.length > 0) await changes.undo();
  expect([readdirSync(workspace), readdirSync(trash)]).toEqual([['a.txt', 'd'], []]);
});

test('a connection that breaks in the middle leaves the rest, and undo goes on when it is back', async () => {
  const { changes, line, workspace } = await openChanges({ 'a.txt': 'a', 'b.txt': 'b', 'c.txt': 'c', 'd/x': '' });
  const before = contentOf(workspace);
  line.isCut = (path) => path === 'b.txt';
  // a.txt arrives and b.txt fails; c.txt is in neither count.
  expect(await changes.runDrop(['a.txt', 'b.txt', 'c.txt'], 'd', false)).toMatchObject({ ok: 1, fail: 1 });

  line.isCut = () => true;
  await changes.undo();
  // An undo that reached nothing keeps its step, so that it can be tried again.
  expect(changes.undoStack.value).toHaveLength(1);
  line.isCut = () => false;
  await changes.undo();
  expect(contentOf(workspace)).toEqual(before);
});

test.each([
  ['move', false],
  ['copy', true],
])('undo takes a %s back whose answer got lost, but only if there was one', async (_, copy) => {
  const { changes, workspace } = await openChanges({ 'a.txt': 'a', 'b.txt': 'b', 'd/a.txt': 'other' });
  const before = contentOf(workspace);
  const { fetch } = globalThis;
  // The server has already done its work when the error is thrown, so the caller cannot tell a
  // change from a refusal. Requests without a method are answered as usual.
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    const answer = await fetch(url, init);
    if (init?.method) throw new TypeError('The connection was reset');
    return answer;
  });
  for (const path of ['a.txt', 'b.txt']) await changes.runDrop([path], 'd', copy);
  vi.unstubAllGlobals();
  // The name a.txt was taken in `d` and b.txt was free, so only the second drop took effect. Undo
  // must leave the other a.txt alone.
  expect(contentOf(workspace)).toMatchObject({ 'd/a.txt': 'other', 'd/b.txt': 'b' });
  while (changes.undoStack.value.length > 0) await changes.undo();
  expect(contentOf(workspace)).toEqual(before);
});

test('without a trash, things are removed and replaced for good only when the user agrees', async () => {
  const config = { security: { allowOstrelHome: false } };
  const { changes, os, workspace, answerWith } = await openChanges(
    { 'a.txt': 'a', 'd/a.txt': 'd', 'e/a.txt': 'e' },
    config,
  );
  answerWith(() => ({ action: 'replace', applyAll: true }));
  // Holds for the next question only; after it the spy agrees again, which is why the same drop
  // succeeds the second time.
  os.confirm.mockResolvedValueOnce(false);
  await changes.runDrop(['e/a.txt'], 'd', false);
  expect(contentOf(workspace)).toMatchObject({ 'd/a.txt': 'd', 'e/a.txt': 'e' });
  await changes.runDrop(['e/a.txt'], 'd', false);
  await changes.remove([rowOf('a.txt')]);
  expect(os.confirm).toHaveBeenLastCalledWith(expect.stringMatching(/hardRemoveConfirm.*\n.*trashClosed/));
  expect(contentOf(workspace)).toEqual({ d: 'folder', 'd/a.txt': 'e', e: 'folder' });

  await changes.duplicate([rowOf('d/a.txt')]);
  // Undoing the copy would remove it for good, so the user is asked. After a refusal the copy
  // stays, no success is announced, and the step keeps its one item.
  os.confirm.mockResolvedValueOnce(false);
  await changes.undo();
  expect(existsSync(join(workspace, 'd/a copy.txt'))).toBe(true);
  expect(os.notify).not.toHaveBeenCalledWith(expect.stringContaining('undoDone'), '', expect.anything());
  expect(changes.undoStack.value.at(-1)?.items).toHaveLength(1);
});

test('a name with a slash or one that is taken makes nothing', async () => {
  const { changes, os, notifyFailure, workspace } = await openChanges({ 'a.txt': 'a' });
  for (const name of ['x/y', '..', 'a.txt']) {
    os.prompt.mockResolvedValueOnce(name);
    await changes.newFile('.');
  }
  // One failure for each name. The a.txt that was there keeps its text, and no step is left to
  // undo.
  expect(notifyFailure).toHaveBeenCalledTimes(3);
  expect([contentOf(workspace), changes.undoStack.value]).toEqual([{ 'a.txt': 'a' }, []]);
});

test('names that the server cannot keep apart are stored under different ones', async () => {
  const { changes, os } = await openChanges({});
  const file = (name: string) => ({
    name,
    isFile: true,
    file: (take: (file: File) => void) => take(new File([], name)),
  });
  const folder = (name: string, ...children: object[]) => ({
    name,
    isDirectory: true,
    // The first call hands over all children and empties the list, so the next gives an empty
    // batch, which marks the end of a folder.
    createReader: () => ({ readEntries: (take: (batch: object[]) => void) => take(children.splice(0)) }),
  });
  const dropped = folder('d', file('a:b'), file('a*b'), folder('x?', file('1')), folder('x*', file('1')));
  await changes.uploadFiles([dropped as unknown as FileSystemEntry], '.');
  // Both a:b and a*b would become a_b, so one of them gets a further underscore in front. The same
  // goes for the folders, whose files keep their name. Sorting makes the order of the uploads
  // irrelevant.
  expect(os.upload.mock.calls.map(([, path]) => path).sort()).toEqual(['d/_a_b', 'd/_x_/1', 'd/a_b', 'd/x_/1']);
});

/*
 * Runs a real server with clients on sockets to check what they are told about files. The first
 * test changes files on disk and counts the events that arrive. The second plays the browser's
 * part for a mounted folder: it receives a request, uploads the file, and only then reports it as
 * fetched.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { writeTree } from '../../../../test/support/home.ts';
import { startServer } from '../../../../test/support/server.ts';
import { isPlaceholder } from '../../../features/workspace/supplied-path.ts';

test('a burst of changes on disk reaches every client as one event', async () => {
  const { connect, paths, fetch } = await startServer({
    options: (base) =>
      void writeTree(base.paths.knowledge, { 'notes/index/.keep': '', 'plans/.keep': '', 'other/index/.keep': '' }),
  });
  const socket = await connect();
  // Ten files written in one go fall within one delay and must give a single event, which the last
  // line of the test counts.
  writeTree(paths.memory, Object.fromEntries(Array.from({ length: 10 }, (_, index) => [`${index}.md`, 'x'])));
  // Only the first two may be announced: anything under a folder named index is ignored, and so is
  // a name that ends in -shm.
  writeTree(paths.knowledge, {
    'notes/kb.sqlite': 'x',
    'plans/kb.sqlite': 'x',
    'other/index/search.sqlite': 'x',
    'other/kb.sqlite-shm': 'x',
  });
  await fetch('/api/appdata/os/dock', { method: 'PUT', body: '[]' });

  await socket.next('desktop_changed');
  const bases = [await socket.next('knowledge_changed'), await socket.next('knowledge_changed')];
  expect(bases.map(({ kind, kb }) => `${kind} ${kb}`).sort()).toEqual(['entry notes', 'entry plans']);
  // A change to the registry concerns the list of bases, so it is announced with the kind kb and
  // not as an entry of one base.
  writeTree(paths.knowledge, { 'registry.sqlite-wal': 'x' });
  expect(await socket.next('knowledge_changed')).toMatchObject({ kind: 'kb' });
  expect(socket.all('memory_changed')).toHaveLength(1);
});

test("a mounted folder's file is fetched from the browser when it is needed", async () => {
  const { openSession, connect, server, workspace, fetch } = await startServer();
  const { socket, sid } = await openSession();
  const slot = server.openSlot(sid);
  slot.mounts.add('photos');
  const need = (path: string) => server.resolveMountPath(slot, join(workspace, path));

  // None of these is a file inside a known mount: they lie outside, are the mount folder itself,
  // or name a mount that was not added.
  expect(await Promise.all(['a', 'mounts', 'mounts/photos', 'mounts/other/a'].map(need))).not.toContain(true);

  const fetched = need('mounts/photos/2026/a.jpg');
  // The path is relative to the mount. The reqId is set apart because the answer must carry it
  // back.
  const { reqId, ...asked } = await socket.next('mount_fetch');
  expect(asked).toMatchObject({ sid, mount: 'photos', path: '2026/a.jpg' });
  await fetch(`/api/files?sid=${sid}&path=mounts/photos/2026/a.jpg`, { method: 'PUT', body: 'jpeg' });
  socket.send('mount_fetched', { reqId, ok: true });
  expect([await fetched, existsSync(join(workspace, 'mounts/photos/2026/a.jpg'))]).toEqual([true, true]);

  // An empty file is a valid delivery and must not be taken for a placeholder that still waits for
  // its content.
  const empty = join(workspace, 'mounts/photos/empty');
  const delivered = need('mounts/photos/empty');
  const { reqId: last } = await socket.next('mount_fetch');
  await fetch(`/api/files?sid=${sid}&path=mounts/photos/empty`, { method: 'PUT', body: '' });
  socket.send('mount_fetched', { reqId: last, ok: true });
  expect([await delivered, isPlaceholder(empty)]).toEqual([true, false]);
  // Nor does one that the user empties wait for its old content.
  await fetch(`/api/files?sid=${sid}&path=mounts/photos/2026/a.jpg`, { method: 'PUT', body: '' });
  expect(isPlaceholder(join(workspace, 'mounts/photos/2026/a.jpg'))).toBe(false);

  const claimed = need('mounts/photos/never.jpg');
  // The client claims success without having uploaded anything, so the answer must still be false.
  socket.send('mount_fetched', { reqId: (await socket.next('mount_fetch')).reqId, ok: true });
  expect(await claimed).toBe(false);

  const other = await connect();
  await other.ask('session_open', { sid }, 'session');
  const abandoned = need('mounts/photos/b.jpg');
  // The client that leaves does not settle the request: the other one in the session is asked, and
  // its refusal gives the result.
  socket.ws.close();
  other.send('mount_fetched', { reqId: (await other.next('mount_fetch')).reqId, ok: false });
  expect(await abandoned).toBe(false);
});

/*
 * Checks the file routes over a knowledge base: reading an attachment, uploading it in chunks or
 * under a condition, and the refusals. All tests but the last talk to a running server whose base
 * holds one entry with the attachment `report.txt`. The last calls the knowledge rules directly,
 * with a receiver that fails.
 */
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { serverSetting, startServer } from '../../../../test/support/server.ts';
import { createSqliteStore } from '../../../features/knowledge/store/sqlite-store.ts';
import { createCore } from '../core.ts';
import { createKnowledgeFiles } from './knowledge-files.ts';

async function serverWithBase(visibility: string) {
  const server = await startServer();
  const dir = join(server.paths.knowledge, 'notes');
  const store = createSqliteStore({ dir });
  store.setConfig({ visibility });
  const { id } = store.putEntry({ title: 'Report' }).entry;
  store.putAsset(id, 'report.txt', Buffer.from('stored'));
  store.close();
  // `path` goes into the query unescaped, so a caller can append further parameters, as in
  // `new&op=mkdir`.
  const call = (method: string, path: string, body?: string, headers?: Record<string, string>) =>
    server.fetch(`/api/files?path=~/.ostrel/knowledge/notes/${path}`, { method, body, headers });
  return { call, id, folder: join(dir, 'assets', id) };
}

test('an attachment is served from its blob, under its own name', async () => {
  const { call, id } = await serverWithBase('normal');
  const answer = await call('GET', `assets/${id}/report.txt`);
  expect([await answer.text(), answer.headers.get('content-disposition')]).toEqual([
    'stored',
    expect.stringContaining('"report.txt"'),
  ]);
  expect((await call('POST', `assets/${id}/report.txt&op=open`)).status).toBe(200);
  // Refused although the base is writable: `blobs` is the second segment below the knowledge root.
  expect((await call('PUT', 'blobs/00/x', 'x')).status).toBe(403);
});

test('an attachment takes its name only when its last chunk has come', async () => {
  const { call, id, folder } = await serverWithBase('normal');
  await call('PUT', `assets/${id}/report.txt&offset=0`, 'new ');
  // Only the part file lies in the folder, since the stored content is read from a blob.
  expect([readdirSync(folder), await (await call('GET', `assets/${id}/report.txt`)).text()]).toEqual([
    ['report.txt.part'],
    'stored',
  ]);
  // Offset 4 is the length of "new ", so the chunks join to "new text".
  await call('PUT', `assets/${id}/report.txt&offset=4&complete=1`, 'text');
  expect([
    existsSync(join(folder, 'report.txt.part')),
    await (await call('GET', `assets/${id}/report.txt`)).text(),
  ]).toEqual([false, 'new text']);
});

test('an attachment that another has changed is not written over unasked', async () => {
  const { call, id } = await serverWithBase('normal');
  const address = `assets/${id}/report.txt`;
  const known = (await call('GET', address)).headers.get('etag') ?? '';
  const put = async (body: string, tag: string) => call('PUT', address, body, { 'If-Match': tag });
  // This write changes the etag, so a second one with `known` gets 412, while the tag from this
  // answer is accepted.
  const saved = await put('mine', known);
  expect([saved.status, (await put('too late', known)).status]).toEqual([200, 412]);
  expect((await put('mine again', saved.headers.get('etag') ?? '')).status).toBe(200);
  expect(await (await call('GET', address)).text()).toBe('mine again');
});

test('nothing is written into a read-only base', async () => {
  const { call, id } = await serverWithBase('readonly');
  const answers = [
    await call('PUT', `assets/${id}/report.txt`, 'x'),
    await call('DELETE', 'kb.sqlite'),
    await call('POST', 'new&op=mkdir'),
  ];
  expect(answers.map(({ status }) => status)).toEqual([403, 403, 403]);
});

test('an upload stands even when the base fails to take it in', async () => {
  const noteAssetWritten = vi.fn().mockRejectedValue(new Error('busy'));
  const knowledge = createKnowledgeFiles(createCore((await serverSetting()).options), () => ({ noteAssetWritten }));
  // Had the rejection come through, this line would throw; it is caught and logged instead.
  await knowledge.noteKnowledgeAssetWritten('/attachment');
  expect(noteAssetWritten).toHaveBeenCalledWith('/attachment');
});

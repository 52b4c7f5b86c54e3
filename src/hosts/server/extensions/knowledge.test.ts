/*
 * Takes one knowledge base through an app's calls, an upload and a chat, once with the shared
 * service and once with kernels inside the server. Both runs must give the same results; they
 * differ solely in whether the process list shows the service. Each stage builds on the entry that
 * the first call creates.
 */
import { expect, test } from 'vitest';
import { call } from '../../../../test/support/model.ts';
import { startServer } from '../../../../test/support/server.ts';
import { asRecord, asText, parseJson } from '../../../common/json.ts';

test.each([
  ['the knowledge service', true],
  ['kernels in the server', false],
])('apps, uploads and chats share their bases through %s', async (_, enabled) => {
  const { openSession, model, fetch, paths } = await startServer({
    steps: [call('knowledge', { action: 'search', query: 'narwhal' }), 'Found it.'],
    config: { knowledge: { defaultKb: 'main', service: { enabled } } },
  });
  const { socket, sid, chat } = await openSession();
  const invoke = async (args: object) => {
    const answer = await socket.ask('invoke', { name: 'knowledge', args: { kb: 'main', ...args } }, 'invoke_result');
    return asRecord(parseJson(answer.ok ? answer.result : ''));
  };

  const id = asText(
    asRecord((await invoke({ action: 'create', title: 'Whales', content: 'The narwhal has a tusk.' })).entry).id,
  );
  await expect
    .poll(() => socket.all('knowledge_changed'))
    .toContainEqual(expect.objectContaining({ kb: 'main', kind: 'entry' }));
  // A search waits only so long for the index.
  await invoke({ action: 'reindex' });
  // The folder under `assets` bears the entry's id, which is how the upload is tied to that entry
  // and its name turns up in the search.
  const address = encodeURIComponent(`${paths.knowledge}/main/assets/${id}/a.txt`);
  expect((await fetch(`/api/files?path=${address}`, { method: 'PUT', body: 'attached' })).status).toBe(200);
  expect(JSON.stringify(await invoke({ action: 'search', query: 'narwhal' }))).toContain('"attachments":["a.txt"]');

  // The prompt learns of entries after a pause, but of a change to the base at once.
  await invoke({ action: 'update', target: 'kb', description: 'Sea life' });
  await socket.ask('knowledge_bind', { sid, ids: ['main'] }, 'session');
  const done = await chat('What has a tusk?');
  // The first message of the first request already holds the entry's title, so the bound base is
  // in the prompt before any search runs.
  expect(model.requests[0]?.messages[0]?.content).toContain('Whales');
  expect(model.requests.at(-1)?.messages.at(-1)?.content).toContain('narwhal has a tusk');
  // The citation comes from the model's own search and must name the entry that the app created.
  expect(done).toMatchObject({ citations: [{ id }] });

  const info = JSON.stringify(await socket.ask('system_info', {}, 'system_info'));
  expect(info.includes('"title":"Knowledge service"')).toBe(enabled);
});

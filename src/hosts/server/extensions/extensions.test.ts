/*
 * Drives whole servers over sockets to check MCP connections, chat plugins, app services, the
 * skill list and mounts. A scripted model takes the entries of `steps` in the order in which it is
 * asked, so the sequence of turns within a test matters. An entry is a text, a tool call or a
 * function of the request. Where a turn or a request stops for the user's consent, the test keeps
 * its promise, answers the question, and awaits the promise afterwards.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { installChatPlugin } from '../../../../test/support/channel-plugin.ts';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { smallServer } from '../../../../test/support/mcp.ts';
import { call, heldAnswer, type Step } from '../../../../test/support/model.ts';
import { needs } from '../../../../test/support/needs.ts';
import { startServer } from '../../../../test/support/server.ts';
import type { TestSocket } from '../../../../test/support/socket.ts';
import type { PluginConfig } from '../../../common/config.ts';
import { setConfigValue } from '../../../platform/foundation/config/store.ts';
import { getPaths } from '../../../platform/foundation/paths.ts';

/**
 * Answers with the newest tool result, so that what a tool returned can be read from the
 * assistant's reply.
 */
const lastResult: Step = ({ messages }) => JSON.stringify(messages.findLast(({ role }) => role === 'tool')?.content);
const processes = async (socket: TestSocket) =>
  (await socket.ask('system_info', { scope: 'runtime' }, 'system_info')).processes;

test('sessions and apps share one MCP connection, which only its own settings replace', async () => {
  const { openSession, paths, logged, model } = await startServer({
    steps: [call('mcp__small__echo', { from: 'chat' }), lastResult],
    config: { mcp: { servers: { small: { ...smallServer(), autoApprove: true } } } },
  });
  // Two sessions open at once, so a connection made for each of them would show up as a second
  // `mcp.connect` below.
  const [{ socket, chat }] = await Promise.all([openSession(), openSession()]);
  const invoked = await socket.ask('invoke', { name: 'mcp__small__echo', args: { from: 'app' } }, 'invoke_result');
  expect(invoked).toMatchObject({ ok: true, result: '{"from":"app"}' });
  // This changes the file but nothing about MCP, so the chat that follows must still find the
  // first connection in place.
  setConfigValue(paths.config, 'agent.maxIterations', 9);
  await chat('Echo');
  expect(model.requests.at(-1)?.messages.findLast(({ role }) => role === 'tool')?.content).toContain('{"from":"chat"}');
  expect(await socket.ask('mcp_tools', { server: 'small' }, 'mcp_tools')).toMatchObject({ tools: [{ name: 'echo' }] });
  expect(logged('mcp.connect')).toHaveLength(1);

  // A change to the server's own entry, by contrast, must take effect without any request from the
  // client.
  setConfigValue(paths.config, 'mcp.servers.small.enabled', false);
  await socket.next('mcp', ({ servers }) => servers[0]?.status === 'disabled');
});

test('an MCP server is stopped from the process list and reconnected from the settings', async () => {
  const socket = await (await startServer({ config: { mcp: { servers: { small: smallServer() } } } })).connect();
  expect(await socket.ask('mcp_reconnect', { server: 'nosuch' }, 'mcp')).toMatchObject({
    error: 'unknown MCP server: nosuch',
  });
  expect(await processes(socket)).toContainEqual(
    expect.objectContaining({ id: 'mcp:small', canStop: true, canRestart: true }),
  );
  await socket.ask('system_action', { action: 'stop_process', id: 'mcp:small' }, 'system_action');
  // A stopped server stays in the list as `closed`, and pid 0 means that it has no process.
  expect(await socket.ask('mcp_status', {}, 'mcp')).toMatchObject({ servers: [{ status: 'closed', pid: 0 }] });
  // Without a server's name the request is valid too, and brings the stopped one back with its
  // single tool.
  expect(await socket.ask('mcp_reconnect', {}, 'mcp')).toMatchObject({
    servers: [{ status: 'connected', toolCount: 1 }],
  });
});

async function serverWithPlugin(steps: Step[], irc: PluginConfig) {
  let chat: ReturnType<typeof installChatPlugin> | undefined;
  // Runs while `startServer` is at work, so the plugin is on disk before the test gets its server.
  // Had it not run, `expect.fail()` would end the test here rather than at some later use of
  // `chat`.
  const options = () => void (chat = installChatPlugin(getPaths().plugins));
  const started = await startServer({ steps, config: { plugins: { irc } }, options });
  return { ...started, chat: chat ?? expect.fail() };
}

// No `allowFrom` is set, so ann is a stranger at first and has to pair.
test("a chat pairs, approves a command, and gets the file of its session's own workspace", async () => {
  const steps = ['Hello', call('exec', { command: 'touch made.txt' }), call('send_file', { path: 'made.txt' }), 'Sent'];
  const { chat, connect, server } = await serverWithPlugin(steps, { enabled: true, nick: 'bot', approval: 'ask' });
  const socket = await connect();
  await chat.say('ann', 'Hi');
  // The notice to the user carries a six-digit code, which ann repeats to pair. `Hello` is the
  // first step and answers her third message, so neither the greeting before nor the code has
  // reached the model.
  await chat.say('ann', /\d{6}/.exec((await socket.next('notify')).body)?.[0] ?? '');
  expect(await chat.say('ann', 'Hi')).toBe('Hello');

  const own = tempDir();
  // Moves the sessions that exist by now to another folder. The path of the delivered file then
  // tells whether the session's workspace was used or the server's default.
  for (const { harness } of server.slots.values()) harness.setWorkspace(own);
  // Not awaited yet: the turn stands still until ann has answered the question about the command.
  const reply = chat.say('ann', 'Make it');
  await expect.poll(() => chat.pushed[0]?.text).toContain('touch made.txt');
  await chat.say('ann', 'yes');
  expect(await reply).toBe('Sent');
  // The first push was the question and the second is the file. The closing text `Sent` is not
  // among them, as it comes back as the reply to her message.
  expect(chat.pushed[1]).toMatchObject({ peer: 'ann', files: [{ path: join(own, 'made.txt') }] });
});

test("a task's notice and the answer to a wake-up reach the chat", async () => {
  const irc = { enabled: true, nick: 'bot', allowFrom: ['ann'] };
  const { chat, connect, server } = await serverWithPlugin(['All quiet', 'Hello', 'Awake'], irc);
  const socket = await connect();
  const digest = {
    name: 'Digest',
    prompt: 'Sum up',
    schedule: 'every 1h',
    notifyChannels: ['irc'],
  };
  const { task } = await socket.ask('task_save', { task: digest }, 'task_saved');
  socket.send('task_run', { id: task.id });
  // Waiting for the notice also keeps the steps in order: `All quiet` must be used up by the task
  // before ann's `Hi` asks the model for `Hello`.
  await expect.poll(() => chat.pushed).toMatchObject([{ peer: 'ann', text: expect.stringContaining('All quiet') }]);

  // ann's message opens the session that the wake-up is aimed at, and `handle` returns its id.
  const { sid: sessionId = '' } = (await chat.ctx?.handle({ peer: 'ann', text: 'Hi' })) ?? {};
  const from = { sessionId, channel: 'web' };
  await server.messaging.send({
    target: 'session',
    sessionId,
    text: 'Up',
    wake: true,
    files: [],
    plugin: '',
    peer: '',
    from,
  });
  // Index 1, because the task's notice was pushed first. `Hello` answered a message directly and
  // takes no place in the list.
  await expect.poll(() => chat.pushed[1]).toMatchObject({ peer: 'ann', text: 'Awake' });
});

const counted = heldAnswer('Three');
/**
 * The sub-agent and the agent that forked it ask the model side by side, in no fixed order. So
 * this step stands in the list twice and chooses by the last message: the one with `Count` gets
 * the held answer, the other gets `Started`.
 */
const started: Step = ({ messages }) =>
  JSON.stringify(messages.at(-1)).includes('Count') ? counted.step() : 'Started';

test.each<[string, Step[], (workspace: string) => void]>([
  [
    'job',
    [call('exec', { command: 'while [ ! -e go ]; do sleep 0.05; done', background: true, notify: true }), 'Started'],
    (workspace) => writeTree(workspace, { go: '' }),
  ],
  ['sub-agent', [call('subagent', { action: 'fork', task: 'Count' }), started, started], () => counted.release()],
])('in a shared conversation, the outcome of a %s reaches who asked for it', async (_what, steps, finish) => {
  // With `approval` set to `allow` the command runs unasked, so the approval question does not
  // appear among the pushes.
  const irc: PluginConfig = { enabled: true, nick: 'bot', approval: 'allow', allowFrom: ['ann', 'bob'] };
  const { chat, workspace } = await serverWithPlugin([...steps, 'Hi Bob', 'It is done'], irc);
  expect(await chat.say('ann', 'Go')).toBe('Started');
  expect(await chat.say('bob', 'Hi')).toBe('Hi Bob');
  // Only now may the job or sub-agent end. Bob has spoken last in the shared conversation, so an
  // outcome sent to the latest speaker would go to him instead of ann.
  finish(workspace);
  await expect.poll(() => chat.pushed).toMatchObject([{ peer: 'ann', text: 'It is done' }]);
});

test('the agent runs the wizard, whose values start the plugin; then it can write to contacts only', async () => {
  const send = (peer: string) => call('message', { target: 'im', plugin: 'irc', peer, text: 'Hi' });
  const steps = [call('ostrel', { command: 'plugin setup irc' }), lastResult, send('eve'), send('ann'), 'Sent'];
  // The plugin starts without any settings; whatever makes it run later has to come from the
  // wizard.
  const { chat, openSession } = await serverWithPlugin(steps, {});
  const scanned = Promise.withResolvers<object>();
  // Shows the link at once but leaves the wizard open until `scanned` is resolved, as when a user
  // takes time to scan.
  chat.onSetup = ({ onQr }) => (onQr({ url: 'https://irc.test/scan' }), scanned.promise);
  const { socket, sid, chat: ask } = await openSession();
  const asked = ask('Connect IRC');
  socket.send('confirm', { sid, id: (await socket.next('confirm')).id, allow: true });
  await asked;
  // The link is in the answer although the wizard has not finished, so the hook did not wait for
  // its end.
  expect(JSON.stringify(socket.all('assistant'))).toContain('https://irc.test/scan');

  // These values are what the plugin's entry in the configuration gets. They also make ann the one
  // known contact.
  scanned.resolve({ values: { nick: 'bot', allowFrom: ['ann'] } });
  await expect
    .poll(() => socket.ask('plugins_list', {}, 'plugins'))
    .toMatchObject({ items: expect.arrayContaining([expect.objectContaining({ name: 'irc', running: true })]) });
  await ask('Greet them');
  // The model tried eve first and then ann; a single push shows that the message to eve was held
  // back.
  expect(chat.pushed).toMatchObject([{ peer: 'ann' }]);
});

// `test.for` passes the test context as a second argument, which `needs` takes; `test.each` would
// not.
test.for(['container', 'bwrap'])(
  'in %s mode an app reaches its service, and the service the allowed tools',
  async (mode, context) => {
    if (mode === 'bwrap') needs(context, 'bwrap');
    // Set before the server starts, so that it is in force from the first service on.
    vi.stubEnv('OSTREL_SANDBOX', mode);
    const { connect, paths, workspace } = await startServer();
    writeTree(workspace, { 'a.txt': 'in the workspace' });
    // The service writes a file into its own data folder before it creates anything, so a sandbox
    // that forbade this would make the start fail. Afterwards it sends each control line back,
    // together with the result of the tool call or the message of its error.
    writeTree(join(paths.apps, 'demo'), {
      'SKILL.md': '---\nname: demo\ndescription: A demo\n---\n',
      'app.js': 'export default { mount() {} }',
      'service.js': `import { writeFileSync } from 'node:fs';
      export function start({ createService }) {
        writeFileSync(process.env.OSTREL_ROOT + '/web/appdata/demo/seen', '');
        const service = createService();
        service.onCtrl(async (ch, line) => service.ctrl(ch, { line, ...await service.ostrel('invoke', line).catch(({ message }) => ({ message })) })) }`,
    });
    const socket = await connect();
    // Awaiting this here would hang, since the service opens only after the question in the next
    // line is answered.
    const opening = socket.ask('service_open', { name: 'demo' }, 'service_opened');
    socket.send('app_perm', { id: (await socket.next('app_perm')).id, decision: 'once' });
    const { channelId } = await opening;
    socket.send('service_ctrl', { channelId, name: 'read_file', args: { path: 'a.txt' } });
    expect(await socket.next('service_ctrl')).toMatchObject({
      data: { text: expect.stringContaining('in the workspace') },
    });
    // A refused tool must come back as an error that the service can catch, and the service must
    // live on to report it.
    socket.send('service_ctrl', { channelId, name: 'desktop' });
    const refusal = await socket.next('service_ctrl');
    expect([refusal.line, refusal.message]).toEqual([
      { t: 'ctrl', ch: channelId, name: 'desktop' },
      expect.stringContaining('desktop'),
    ]);

    socket.ws.close();
    const other = await connect();
    // The closed socket took its channel along, hence 0, but the service itself is still listed
    // and can be stopped by another client.
    await expect
      .poll(() => processes(other))
      .toContainEqual(expect.objectContaining({ id: 'app:demo', meta: { channels: 0 } }));
    expect(await other.ask('system_action', { action: 'stop_service', name: 'demo' }, 'system_action')).toMatchObject({
      ok: true,
    });
  },
);

test('a service starts unasked as long as its app is as the user allowed it', async () => {
  const { connect, paths } = await startServer();
  const write = (note: string) =>
    writeTree(join(paths.apps, 'demo'), {
      'SKILL.md': '---\nname: demo\ndescription: A demo\n---\n',
      'app.js': 'export default { mount() {} }',
      'service.js': `// ${note}\nexport function start({ createService }) { createService() }`,
    });
  write('first');
  const socket = await connect();
  const open = () => socket.request('service_open', { name: 'demo' });
  // Waits for a question, so a test that uses it also proves that one was asked.
  const answer = async (decision: string) =>
    socket.send('app_perm', { id: (await socket.next('app_perm')).id, decision });

  const [refused] = await Promise.all([open(), answer('deny')]);
  expect(refused).toMatchObject({ e: 'service_error', error: expect.stringContaining('not allowed') });
  // The refusal was not remembered as an answer, so the same app asks again.
  const [allowed] = await Promise.all([open(), answer('once')]);
  expect(allowed.e).toBe('service_opened');
  await socket.ask('system_action', { action: 'stop_service', name: 'demo' }, 'system_action');
  // No answer is prepared here: if the service asked once more, the request would not come back.
  expect((await open()).e).toBe('service_opened');

  // Just a comment in the script differs, yet the consent given for the earlier content must no
  // longer count.
  write('second');
  // Makes sure that the next request has to start the service instead of joining a running one.
  await socket.ask('system_action', { action: 'stop_service', name: 'demo' }, 'system_action');
  const [changed] = await Promise.all([open(), answer('deny')]);
  expect(changed.e).toBe('service_error');
});

test('the list of skills has their switches, and no apps', async () => {
  const { connect, paths } = await startServer({ config: { skills: { disabled: ['cook'], maxInPrompt: 6000 } } });
  const manifest = (name: string) => `---\nname: ${name}\ndescription: Does it\n---\n`;
  // `game` has an `app.js`, which makes it an app and keeps it out of the list.
  writeTree(paths.skills, { 'cook/SKILL.md': manifest('cook'), 'game/SKILL.md': manifest('game'), 'game/app.js': '' });
  const { items, maxInPrompt } = await (await connect()).ask('skills_list', {}, 'skills_list');
  // Skills from other folders are filtered out of the comparison. The limit of 6000 in the
  // configuration comes back as 100.
  expect([items.filter(({ sourceDir }) => sourceDir === paths.skills), maxInPrompt]).toEqual([
    [{ name: 'cook', description: 'Does it', sourceDir: paths.skills, category: '', enabled: false }],
    100,
  ]);
});

test('a mount lays out its skeleton inside its folder, and keeps what was delivered', async () => {
  const { openSession, workspace, server } = await startServer();
  const { socket, sid } = await openSession();
  const mounts = writeTree(join(workspace, 'mounts'), { 'docs/kept': 'content' });
  // `..` would lead out of the mounts folder, so the answer is an error, and no mount by that name
  // is recorded.
  await socket.ask('mount_attach', { sid, name: '..' }, 'error');
  // The backslash counts as a separator, so `a\b.txt` becomes `a/b.txt`, and `c/` becomes a
  // folder. `../x`, `/` and the empty path leave nothing behind, and `kept` exists already.
  await socket.ask(
    'mount_attach',
    { sid, name: 'docs', paths: ['a\\b.txt', 'c/', '../x', '/', '', 'kept'] },
    'mount_attached',
  );
  expect(readdirSync(mounts, { recursive: true, encoding: 'utf8' }).sort()).toEqual([
    'docs',
    'docs/a',
    'docs/a/b.txt',
    'docs/c',
    'docs/kept',
  ]);
  // Laying out the skeleton must not empty a file that is already there.
  expect(readFileSync(join(mounts, 'docs/kept'), 'utf8')).toBe('content');
  expect(server.slots.get(sid)?.mounts).toEqual(new Set(['docs']));
  socket.send('mount_detach', { sid, name: 'docs' });
  await expect.poll(() => server.slots.get(sid)?.mounts.size).toBe(0);
});

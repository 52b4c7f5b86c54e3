import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempDir, writeTree } from '../../../test/support/home.ts';
import { whenDone } from '../../../test/support/lifetime.ts';
import { serve } from '../../../test/support/loopback.ts';
import { needs } from '../../../test/support/needs.ts';
import { offlineNpm } from '../../../test/support/pty.ts';
import type { EventFrame } from '../../common/protocol/frames.ts';
import { getPaths } from '../../platform/foundation/paths.ts';
import { pidAlive } from '../../platform/foundation/process/liveness.ts';
import { createServiceHost, type ServiceHostOptions } from './service-host.ts';

interface Client {
  closed: boolean;
  events: EventFrame[];
}

const script = (body: string) => `export default ({ createService }) => { const service = createService(); ${body} }`;
const ECHO = script(`
  service.onData((ch, bytes) => service.send(ch, bytes));
  service.onCtrl((ch, line) => (line.quit ? service.exit(ch) : service.ctrl(ch, { line, e: 'forged', ch: 'other' })));`);

function hostFor(
  source: string,
  { name = 'demo', manifest = '', place = 'apps' } = {},
  more: Partial<ServiceHostOptions<Client>> = {},
) {
  const paths = getPaths(tempDir());
  const dir = writeTree(join(paths.root, place, name), {
    'service.js': source,
    'SKILL.md': `---\nname: ${name}\n${manifest}\n---\n`,
  });
  const host = createServiceHost<Client>({
    paths,
    bundledDir: join(paths.root, 'shipped'),
    getApps: () => [{ name, dir, hasService: true }],
    send: ({ events }, event) => events.push(event),
    ...more,
  });
  whenDone(() => host.shutdown());

  async function open(args?: object) {
    const client: Client = { closed: false, events: [] };
    await host.open(client, { name, args, reqId: 'r' });
    const [first] = client.events;
    const channelId = first?.e === 'service_opened' ? first.channelId : '';
    const text = () =>
      client.events.map((event) => (event.e === 'service_data' ? Buffer.from(event.data, 'base64') : '')).join('');
    return { client, channelId, text, last: () => client.events.at(-1) };
  }
  return { host, open, paths, dir };
}

test('two clients share a process but not their channels, and it stops a while after the last', async () => {
  const { host, open } = hostFor(ECHO);
  const [a, b] = await Promise.all([open(), open()]);
  expect(host.list()).toMatchObject([{ name: 'demo', channels: 2 }]);
  host.send(b.client, { channelId: a.channelId, data: 'intruder', encoding: 'utf8' });
  host.send(a.client, { channelId: a.channelId, data: '你好', encoding: 'utf8' });
  host.ctrl(b.client, { op: 'service_ctrl', channelId: b.channelId, t: 'close', ch: a.channelId, n: 1 });
  await expect
    .poll(b.last)
    .toEqual({ e: 'service_ctrl', channelId: b.channelId, line: { t: 'ctrl', ch: b.channelId, n: 1 } });
  expect([a.text(), b.text()]).toEqual(['你好', '']);

  host.ctrl(a.client, { channelId: a.channelId, quit: true });
  await expect.poll(a.last).toEqual({ e: 'service_exit', channelId: a.channelId, code: 0 });
  vi.useFakeTimers();
  whenDone(() => vi.useRealTimers());
  host.onConnClose(b.client);
  vi.advanceTimersByTime(29_999);
  expect(host.list()).toMatchObject([{ channels: 0 }]);
  vi.advanceTimersByTime(1);
  expect(host.list()).toEqual([]);
});

test.each([
  ['service exited before ready (1)', 'syntax error', {}],
  ['service exited before ready (1)', 'export const other = 1', {}],
  ['service not found: demo', ECHO, { getApps: () => [] }],
  ['services.nodeMissing', ECHO, { resolveRuntime: () => null }],
])('an open fails with %s', async (error, source, more) => {
  expect((await hostFor(source, {}, more).open()).last()).toEqual({
    e: 'service_error',
    reqId: 'r',
    name: 'demo',
    error,
  });
});

test('a handler that fails costs an error, and a service that will not stop is killed', async () => {
  const { host, open } = hostFor(
    script(`process.on('SIGTERM', () => {}); process.exit = () => {}; setInterval(() => {}, 1000);
      service.onOpen(() => { throw new Error('no job') });`),
    { name: 'terminal', place: 'shipped' },
  );
  const { last } = await open();
  await expect.poll(last).toMatchObject({ e: 'service_error', error: 'no job' });
  const pid = Number(host.list()[0]?.pid);
  expect([host.stop('terminal'), host.stop('terminal')]).toEqual([{ ok: true }, { ok: false, notFound: true }]);
  expect(last()).toMatchObject({ e: 'service_exit', code: -1, reason: 'user' });
  await expect.poll(() => pidAlive(pid)).toBe(false);
});

test("a service's requests are answered by id", async () => {
  const notify = vi.fn();
  const { open } = hostFor(
    script(`service.onOpen(async (ch) => {
      const asked = [['invoke', { name: 'slow', op: 'log' }], ['notify', { type: 'error' }], ['toString'], ['ensure_pty']];
      const answers = asked.map((request) => service.ostrel(...request).then(({ data }) => data, ({ message }) => message));
      service.ctrl(ch, { answers: await Promise.all(answers) }) })`),
    {},
    { notify, isEmbedded: () => true, runInvoke: async (name, _args, { app }) => `${name} for ${app}` },
  );
  const answers = ['slow for demo', null, 'unknown ostrel op: toString', 'services.ptyBundledMissing'];
  await expect.poll((await open()).last).toMatchObject({ answers });
  expect(notify).toHaveBeenCalledWith('demo', '', 'error', {
    category: 'app',
    source: 'demo',
    priority: 'high',
    channel: '',
  });
});

// It reports after the interval in which a service looks for its host.
const PROBE = `import { writeFileSync } from 'node:fs';${script(`service.onOpen(async (ch, { files, url }) => {
  const wrote = files.map((file) => { try { return !writeFileSync(file, '') } catch { return false } });
  const online = await fetch(url).then(() => true, () => false);
  setTimeout(() => service.ctrl(ch, { wrote, online }), 2500) })`)}`;

test.for([
  [{ name: 'terminal', place: 'skills/bundled' }, [true, true, false, false, false], false],
  [{ name: 'screen-recorder', place: 'shipped', manifest: 'network: Yes' }, [true, true, false, true, false], true],
  [{ name: 'terminal', place: 'shipped' }, [true, false, true, true, true], true],
] as const)('under bubblewrap %j stays up, within its rights', async ([app, wrote, online], context) => {
  needs(context, 'bwrap');
  vi.stubEnv('OSTREL_SANDBOX', 'bwrap');
  const workspace = tempDir();
  const { open, paths, dir } = hostFor(PROBE, app, { getWorkspace: () => workspace });
  const { url } = await serve((_req, res) => res.end());
  const appData = join(paths.web, 'appdata', app.name);
  const files = [join(dir, 'f'), join(appData, 'f'), join(dir, 'SKILL.md'), join(workspace, 'f'), join(tempDir(), 'f')];
  await expect.poll((await open({ files, url })).last).toMatchObject({ wrote, online });
});

test('a pseudo-terminal is installed on first use, and follows a resize', async () => {
  offlineNpm();
  const { host, open } = hostFor(
    script(`let pty;
      service.onOpen(async (ch) => {
        pty = await service.createPty('sh', ['-c', 'echo $TERM; stty size; read _; stty size'], { env: { TERM: 'dumb' } });
        pty.onData((text) => service.send(ch, text)) });
      service.onCtrl((ch, { cols, rows }) => (pty.resize(cols, rows), pty.write('\\n')))`),
    { name: 'terminal', place: 'shipped' },
  );
  const { client, channelId, text } = await open();
  await expect.poll(text).toContain('xterm-256color\r\n24 80');
  expect(client.events).toContainEqual(expect.objectContaining({ e: 'service_pty_progress', phase: 'ready' }));
  host.ctrl(client, { channelId, cols: 132, rows: 43 });
  await expect.poll(text).toContain('43 132');
});

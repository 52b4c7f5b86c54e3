import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { SocketModeClient } from '@slack/socket-mode';
import { LogLevel, WebClient } from '@slack/web-api';
import { expect, test, vi } from 'vitest';
import { startChannel, type Turn } from '../../../../../test/support/channels/host.ts';
import { slackPlatform } from '../../../../../test/support/channels/slack.ts';
import { writeTree } from '../../../../../test/support/home.ts';
import { whenDone } from '../../../../../test/support/lifetime.ts';
import { tEnglish as t } from '../../../../platform/foundation/i18n/i18n.ts';
import { escapeText, unescapeText } from './markup.ts';

async function connected(section = {}, turn?: Turn) {
  const platform = await slackPlatform();
  const keys = { appToken: 'xapp-1', botToken: 'xoxb-1', baseUrl: `${platform.url}/`, allowFrom: ['D1', 'C1'] };
  const channel = await startChannel('slack', { ...keys, ...section }, turn);
  await expect.poll(channel.info).toMatchObject({ ws: 'connected', bot: '@helper' });
  return { platform, ...channel };
}

test("the platform's own clients get along with the stand-in", async () => {
  const platform = await slackPlatform();
  const options = { slackApiUrl: `${platform.url}/`, logLevel: LogLevel.ERROR };
  const client = new SocketModeClient({ appToken: 'xapp-1', clientOptions: options, logLevel: LogLevel.ERROR });
  const heard = Promise.withResolvers<unknown>();
  client.on('message', ({ event, ack }) => ack().then(() => heard.resolve(event.text)));
  await client.start();
  whenDone(() => client.disconnect());
  platform.say('Hi');
  expect(await heard.promise).toBe('Hi');
  await new WebClient('xoxb-1', options).chat.postMessage({ channel: 'D1', text: 'Hello' });
  expect(platform.texts()).toEqual(['Hello']);
});

test('an event is acknowledged and answered once, in its thread, and bots and edits are not', async () => {
  const { platform, turns } = await connected({ requireMention: false });
  for (let again = 0; again < 2; again++) platform.say('a &amp;&amp; b', { thread_ts: '7.0' }, 'same');
  for (const event of [{ bot_id: 'B' }, { user: 'UBOT' }, { subtype: 'message_changed' }]) platform.say('No', event);
  const mention = { channel: 'C1', channel_type: 'channel', ts: '9.9' };
  platform.say('<@UBOT> hello', mention);
  platform.say('<@UBOT> hello', { ...mention, type: 'app_mention' });
  await expect.poll(() => platform.posted).toHaveLength(2);
  expect(turns.toSorted()).toEqual(['a && b', 'hello']);
  expect(platform.posted).toContainEqual({
    method: 'chat.postMessage',
    channel: 'D1',
    thread_ts: '7.0',
    text: 're: a &amp;&amp; b',
  });
  expect(platform.acks).toHaveLength(7);
});

test("a stranger's file is not fetched; the token goes to the platform alone; files go both ways", async () => {
  const files = [{ path: 'out.txt', name: 'out.txt', size: 1 }];
  const { platform, paths, turns, code } = await connected({}, () => ({ files }));
  writeTree(paths.root, { 'out.txt': 'result' });
  platform.files.set('f1', 'hello');
  const own = { name: 'a/b.txt', mimetype: 'text/plain', url_private: `${platform.origin}/files/f1` };
  platform.say('', { channel: 'D2', subtype: 'file_share', files: [own] });
  await expect.poll(platform.texts).toEqual([t('plugins.pairPrompt', { digits: 6 })]);
  expect([platform.downloads, readdirSync(paths.root).includes('uploads')]).toEqual([[], false]);
  platform.say(code(), { channel: 'D2' });
  await expect.poll(() => platform.texts().at(-1)).toBe(t('plugins.paired'));

  const remote = { name: 'Plan', url_private: 'http://127.0.0.2:9/files/f1' };
  const gone = { name: 'gone', url_private: `${platform.origin}/files/f2` };
  platform.say('Look', { subtype: 'file_share', files: [own, remote, gone] });
  await expect.poll(() => platform.uploads).toEqual([Buffer.from('result')]);
  const folder = join(paths.root, 'uploads/slack');
  const [saved = ''] = readdirSync(folder);
  expect(readFileSync(join(folder, saved), 'utf8')).toBe('hello');
  expect(turns).toEqual([
    [
      'Look',
      t('plugins.fileReceived', { name: 'a/b.txt', path: join(folder, saved) }),
      t('plugins.linkReceived', { name: 'Plan', url: remote.url_private }),
    ].join('\n'),
  ]);
  expect(platform.downloads).toEqual(['f1 Bearer xoxb-1', 'f2 Bearer xoxb-1']);
  expect(platform.texts().join()).toContain('download: 404');
  await expect.poll(() => platform.posted.at(-1)).toMatchObject({ files: [{ id: 'F1', title: 'out.txt' }] });
});

test('an approval is shown to the letter, and answered with a mention', async () => {
  const { platform } = await connected({}, async ({ confirm }) => String(await confirm('rm *_old* <!channel>')));
  const group = { type: 'app_mention', channel: 'C1', channel_type: undefined };
  platform.say('<@UBOT> clean up', group);
  await expect.poll(() => platform.posted).toMatchObject([{ mrkdwn: false }]);
  expect(platform.texts()[0]).toContain('rm *_old* &lt;!channel&gt;');
  platform.say('<@UBOT> yes', group);
  await expect.poll(platform.texts).toContain('true');
});

test('an approval is answered at once, though a file of the same chat is still on its way', async () => {
  const [slow, asks] = [Promise.withResolvers<string>(), Promise.withResolvers<void>()];
  const { platform } = await connected({}, ({ confirm }) => asks.promise.then(() => confirm('May I?')).then(String));
  platform.files.set('slow', slow.promise);
  platform.say('Go');
  platform.say('', { subtype: 'file_share', files: [{ url_private: `${platform.origin}/files/slow` }] });
  await expect.poll(() => platform.downloads).toHaveLength(1);
  asks.resolve();
  await expect.poll(platform.texts).toHaveLength(1);
  platform.say('yes');
  await expect.poll(platform.texts).toContain('true');
  slow.resolve('');
});

test('a long answer goes on after a rate limit', async () => {
  const { platform } = await connected({}, () => 'x'.repeat(30_000));
  platform.refusals.push({ method: 'chat.postMessage', error: 'ratelimited', status: 429, retryAfter: '0.5' });
  platform.say('Go');
  await expect.poll(platform.texts).toHaveLength(6);
  expect(platform.texts().at(-1)).toMatch(/^x{3780}\n\(/);
});

test('a file that cannot be had holds up no message, even while the chat cannot be told of it', async () => {
  const { platform, turns } = await connected();
  platform.refusals.push({ method: 'chat.postMessage', error: 'ratelimited', status: 429, retryAfter: '3600' });
  platform.say('Look', { subtype: 'file_share', files: [{ url_private: `${platform.origin}/files/none` }] });
  platform.say('Go');
  await expect.poll(() => turns).toEqual(['Look', 'Go']);
});

test('the connection is made again when the platform asks, or falls silent, and not with a wrong token', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date', 'performance'] });
  whenDone(() => vi.useRealTimers());
  const platform = await slackPlatform();
  platform.refusals.push({ method: 'auth.test', error: 'internal_error', status: 500 });
  const section = { appToken: 'xapp-1', botToken: 'xoxb-1', baseUrl: platform.url, allowFrom: ['C1'] };
  const channel = await startChannel('slack', section);
  const isConnected = () => vi.waitUntil(() => channel.info()?.ws === 'connected');
  await isConnected();
  await vi.advanceTimersByTimeAsync(11_000);
  platform.send({ type: 'disconnect', reason: 'refresh_requested' });
  await vi.waitUntil(() => channel.log.some(({ data }) => data.step === 'disconnect'));
  await isConnected();
  for (const socket of platform.sockets) socket.pause();
  await vi.advanceTimersByTimeAsync(91_000);
  await vi.waitUntil(() => channel.log.filter(({ data }) => data.step === 'ws-connected').length === 3);

  // Without a network at the start the bot didn't know itself.
  platform.say('<@UBOT> hello', { type: 'app_mention', channel: 'C1' });
  await vi.waitUntil(() => channel.turns.length > 0);
  expect(channel.turns).toEqual(['hello']);

  channel.section.appToken = 'xapp-wrong';
  await channel.host.reload();
  await vi.waitUntil(() => channel.info()?.ws === 'failed');
  expect(channel.notices).toMatchObject([{ type: 'error', body: expect.stringContaining('invalid_auth') }]);
});

test('a bot token that is refused is told once, though the app is connected', async () => {
  const { platform, notices, info } = await connected();
  for (const _ of 'ab') platform.refusals.push({ method: 'chat.postMessage', error: 'token_revoked' });
  for (const words of ['Hi', 'Hello?']) platform.say(words);
  await vi.waitUntil(() => platform.refusals.length === 0);
  // The platform has given its answers, which take a moment to arrive.
  await expect.poll(info).toMatchObject({ ws: 'failed' });
  expect(notices).toMatchObject([{ type: 'error', body: expect.stringContaining('token_revoked') }]);
});

test('markup survives, and nobody calls a whole channel', () => {
  const text = '<@U1> <https://a.test/?a=1&b|the link> <!channel> 1 < 2 && 3';
  const escaped = '<@U1> <https://a.test/?a=1&amp;b|the link> &lt;!channel&gt; 1 &lt; 2 &amp;&amp; 3';
  expect([escapeText(text), unescapeText(escaped)]).toEqual([escaped, text]);
});

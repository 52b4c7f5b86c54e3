import { randomBytes } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { type TextMessage, WSClient, type WsFrame } from '@wecom/aibot-node-sdk';
import { expect, test, vi } from 'vitest';
import { startChannel, type Turn } from '../../../../../test/support/channels/host.ts';
import { wecomPlatform } from '../../../../../test/support/channels/wecom.ts';
import { writeTree } from '../../../../../test/support/home.ts';
import { whenDone } from '../../../../../test/support/lifetime.ts';
import { tEnglish as t } from '../../../../platform/foundation/i18n/i18n.ts';
import { decodeAesKey } from './media.ts';
import { describeRawBody, stripLeadingMentions } from './message-text.ts';

async function connected(section = {}, turn?: Turn) {
  const platform = await wecomPlatform();
  const keys = { botId: 'b', secret: 's', wsUrl: `${platform.url}/`, allowFrom: ['ann', 'group'] };
  const channel = await startChannel('wecom', { ...keys, ...section }, turn);
  await expect.poll(channel.info).toMatchObject({ ws: 'connected' });
  return { platform, ...channel };
}

const said = (content: string) =>
  [t('plugins.wecomUser', { userId: 'ann' }), t('plugins.wecomUserMsg', { content })].join('\n');

test("the platform's own client gets along with the stand-in", async () => {
  const platform = await wecomPlatform();
  const quiet = { debug() {}, info() {}, warn() {}, error() {} };
  const client = new WSClient({ botId: 'b', secret: 's', wsUrl: platform.url, logger: quiet });
  const heard = Promise.withResolvers<WsFrame<TextMessage>>();
  client.on('message.text', heard.resolve);
  const accepted = new Promise<void>((resolve) => client.on('authenticated', resolve));
  client.connect();
  whenDone(() => client.disconnect());
  await accepted;
  platform.say('Hi');
  await client.replyStream(await heard.promise, 's1', 'Hello', true);
  expect(platform.shown()).toEqual(['Hello']);
  const { url, aeskey } = platform.store(Buffer.from('text'), 'a.txt');
  expect(await client.downloadFile(url, aeskey)).toEqual({ buffer: Buffer.from('text'), filename: 'a.txt' });
  expect(await client.uploadMedia(randomBytes(600_000), { type: 'file', filename: 'b' })).toMatchObject({
    media_id: 'm',
  });
});

test('the placeholder becomes the beginning of the answer, and a message that comes twice is answered once', async () => {
  const gate = Promise.withResolvers<string>();
  const { platform, turns } = await connected({}, () => gate.promise);
  for (let again = 0; again < 2; again++) platform.say('Go', 'same');
  await expect.poll(platform.shown).toEqual([t('plugins.wecomThinking')]);
  gate.resolve('x'.repeat(10_000));
  await expect.poll(() => platform.shown().map(({ length }) => length)).toEqual([4096, 4096, 1808]);
  expect(turns).toEqual([said('Go')]);
  platform.event('enter_chat');
  await expect
    .poll(() => platform.frames.at(-1))
    .toMatchObject({
      cmd: 'aibot_respond_welcome_msg',
      body: { text: { content: t('plugins.wecomWelcome') } },
    });
});

test("a stranger's file is not fetched; a Word file keeps its name; a large file arrives whole", async () => {
  const big = randomBytes(20 * 2 ** 20);
  const files = ['big.bin', 'long.png'].map((name) => ({ path: name, name, size: 1 }));
  const { platform, paths, turns, code } = await connected({}, () => ({ text: 'Here', files }));
  writeTree(paths.root, { 'big.bin': big, 'long.png': 'pixels' });
  const word = platform.store(Buffer.from('PK…'), '季度 报告.docx');
  platform.say({ msgtype: 'file', file: word, from: { userid: 'eve' } });
  await expect.poll(platform.shown).toEqual([t('plugins.pairPrompt', { digits: 6 })]);
  expect([platform.downloads, readdirSync(paths.root).includes('uploads')]).toEqual([[], false]);
  platform.say({ msgtype: 'text', text: { content: code() }, from: { userid: 'eve' } });
  await expect.poll(() => platform.shown().at(-1)).toBe(t('plugins.paired'));

  platform.say({ msgtype: 'file', file: word, quote: { msgtype: 'image', image: { url: `${word.url}0` } } });
  await expect.poll(() => platform.frames.at(-1)?.body.msgtype).toBe('image');
  const folder = join(paths.root, 'uploads/wecom');
  const [saved = ''] = readdirSync(folder);
  expect([saved, readFileSync(join(folder, saved), 'utf8')]).toEqual([
    expect.stringMatching(/^\d+-季度 报告\.docx$/),
    'PK…',
  ]);
  expect(turns[0]).toContain(t('plugins.wecomQuote', { content: '> [image]' }));
  expect(Buffer.concat(platform.uploads[0]?.chunks ?? []).equals(big)).toBe(true);

  platform.refusals.push(
    { cmd: 'aibot_upload_media_init', errcode: 0 },
    { cmd: 'aibot_upload_media_init', errcode: 40009 },
  );
  platform.say({ msgtype: 'video', video: platform.store(Buffer.alloc(21 * 2 ** 20)) });
  await expect.poll(() => platform.shown().at(-1)).toContain('media exceeds 20MB');
  expect(readdirSync(folder)).toEqual([saved]);
});

test('an approval is shown to the letter and answered while the turn waits', async () => {
  const { platform } = await connected({}, async ({ confirm }) => String(await confirm('rm *_old*')));
  const group = { chattype: 'group', chatid: 'group' };
  platform.say({ ...group, text: { content: '@Bot  clean up' } });
  await expect.poll(() => platform.shown().at(-1)).toMatch(/^```\n[^]*rm \*_old\*[^]*Mention me[^]*\n```$/);
  platform.say({ ...group, text: { content: '@Bot yes' } });
  await expect.poll(platform.shown).toContain('true');
  expect(platform.frames.find(({ cmd }) => cmd === 'aibot_send_msg')?.body).toMatchObject({
    chatid: 'group',
    chat_type: 2,
  });
});

test('an answer outlives its connection, and a displaced one stays away', async () => {
  vi.useFakeTimers({ toFake: ['performance'] });
  whenDone(() => vi.useRealTimers());
  const gate = Promise.withResolvers<string>();
  const { platform, info, notices, turns } = await connected({}, () => gate.promise);
  platform.say('Go', 'one');
  await vi.waitUntil(() => turns.length === 1);
  vi.advanceTimersByTime(11_000);
  platform.refusals.push({ cmd: 'aibot_respond_msg', errcode: 846605 });
  for (const socket of platform.sockets) socket.terminate();
  gate.resolve('Done');
  await vi.waitUntil(() => platform.shown().includes('Done'));
  platform.say('Go', 'one');
  platform.event('disconnected_event');
  await vi.waitUntil(() => info()?.ws === 'failed');
  expect(notices).toMatchObject([{ type: 'error', body: t('plugins.wecomKicked') }]);
  expect([turns.length, platform.frames.filter(({ cmd }) => cmd === 'aibot_subscribe').length]).toEqual([1, 2]);
});

test('a question that is asked while the connection is away arrives with the next one', async () => {
  const { platform, host, info } = await connected();
  for (const socket of platform.sockets) socket.terminate();
  await vi.waitUntil(() => info()?.ws !== 'connected');
  expect(await host.pushPeer('wecom', 'ann', { text: 'Which one?' })).toBe(true);
  expect(platform.shown()).toContain('Which one?');
});

test('a refused secret is told once and tried once, until it is put right', async () => {
  const platform = await wecomPlatform();
  const channel = await startChannel('wecom', { botId: 'b', secret: 'wrong', wsUrl: platform.url });
  await expect.poll(channel.info).toMatchObject({ ws: 'failed' });
  expect(channel.notices).toMatchObject([{ body: expect.stringContaining('aibot_subscribe: 40001 invalid secret') }]);
  expect(JSON.stringify(channel.log)).not.toContain('wrong');
  channel.section.secret = 's';
  await channel.host.reload();
  await expect.poll(channel.info).toMatchObject({ ws: 'connected' });
});

test('keys, mentions and unknown bodies', () => {
  const key = randomBytes(32);
  const text = key.toString('base64');
  for (const form of [text, text.slice(0, 43), ` ${text} `]) expect(decodeAesKey(form)).toEqual(key);
  expect(() => decodeAesKey('short')).toThrow('bad aeskey (decoded 3 bytes)');
  expect(stripLeadingMentions(' @Bot @Ann  hello @Bo ')).toBe('hello @Bo');
  expect(describeRawBody({ a: 'x'.repeat(1000) })).toBe(`{"a":"${'x'.repeat(128)}…(1000 chars truncated)"}`);
});

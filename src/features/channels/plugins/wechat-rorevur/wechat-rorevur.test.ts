/*
 * Runs the WeChat channel against an imitation gateway and checks what the user, the gateway and
 * the log get to see. Most tests start from bound(), which returns a channel that has already
 * logged in. Those about long waits replace the clock and push it forward with runUntil, so
 * minutes of polling pass quickly. Network traffic stays real, which is why they wait for
 * conditions and don't count ticks.
 */
import { randomBytes } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { PluginConfig } from '../../../../common/config.ts';
import { startChannel, type Turn } from '../../../../../test/support/channels/host.ts';
import { rorevurGateway } from '../../../../../test/support/channels/rorevur.ts';
import { writeTree } from '../../../../../test/support/home.ts';
import { whenDone } from '../../../../../test/support/lifetime.ts';
import { freePort } from '../../../../../test/support/loopback.ts';
import { tEnglish as t } from '../../../../platform/foundation/i18n/i18n.ts';
import { clientVersion } from './gateway.ts';
import { mediaKey } from './media.ts';

const NAME = 'wechat-rorevur';

/**
 * The gateway confirms before the channel starts, so the login succeeds without a scan. The
 * section comes last and can override the addresses.
 */
async function bound(turn?: Turn, section: PluginConfig = {}) {
  const gateway = await rorevurGateway();
  gateway.confirm();
  const addresses = { loginUrl: `${gateway.url}/`, cdnUrl: `${gateway.url}/store` };
  const channel = await startChannel(NAME, { ...addresses, ...section }, turn);
  // Tests must not send messages before the login is through, so this waits for the account and
  // user that the gateway hands out.
  await expect.poll(channel.info).toMatchObject({ bound: true, account: 'bot', user: 'ann' });
  return { gateway, ...channel };
}

/** Lets the clock run until it is so. */
function runUntil(isSo: () => boolean): Promise<boolean> {
  // Each round moves the fake clock by a second, while the checks themselves follow one another
  // almost at once.
  return vi.waitUntil(
    async () => {
      await vi.advanceTimersByTimeAsync(1000);
      return isSo();
    },
    { interval: 1 },
  );
}

/**
 * Just these three are replaced. setImmediate and the sockets keep running, or no request to the
 * gateway would ever finish. The real clock comes back even when a test fails.
 */
function fakeClock(): void {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  whenDone(() => vi.useRealTimers());
}

test('a phone binds the channel, with a number on the way, and needs no pairing code', async () => {
  fakeClock();
  const gateway = await rorevurGateway();
  const channel = await startChannel(NAME, { loginUrl: gateway.url });
  await vi.waitUntil(() => channel.info()?.bindingUrl === 'https://scan.test/1');
  const file = join(channel.paths.plugins, NAME, 'verify_code.txt');
  // Queues statuses and returns once the channel has fetched them all. The last one may still be
  // in work then, hence the separate waits for notices.
  const step = async (...statuses: string[]) => {
    gateway.statuses.push(...statuses.map((status) => ({ status })));
    await runUntil(() => gateway.statuses.length === 0);
  };
  // The second notice is the request for a number; the first was the link.
  await step('scaned', 'need_verifycode');
  await vi.waitUntil(() => channel.notices.length === 2);
  // "12 34" is no number, so both requests pass without a notice. "1234" is sent after the first
  // request and found wrong at the second, which gives the third notice.
  for (const digits of ['12 34', '1234\n']) {
    writeTree(join(channel.paths.plugins, NAME), { 'verify_code.txt': digits });
    await step('need_verifycode', 'need_verifycode');
  }
  await vi.waitUntil(() => channel.notices.length === 3);
  expect(gateway.requests.join()).toContain('&verify_code=1234');
  // An expired code is replaced in the same run, and the settings show the new link.
  await step('expired');
  await vi.waitUntil(() => channel.info()?.bindingUrl === 'https://scan.test/2');
  gateway.confirm();
  await runUntil(() => channel.info()?.bound === true);
  expect(channel.notices.map(({ body }) => body)).toEqual([
    t('plugins.wechatScan', { url: 'https://scan.test/1' }),
    t('plugins.wechatVerify', { file }),
    t('plugins.wechatVerifyWrong', { file }),
    t('plugins.wechatScanRefresh', { url: 'https://scan.test/2' }),
    t('plugins.wechatBound', { user: 'ann' }),
  ]);
  // Whoever has the link could bind the channel, so neither of the two may appear in the log.
  expect(JSON.stringify(channel.log)).not.toContain('scan.test');
  gateway.say('Hi');
  await vi.waitUntil(() => gateway.texts().includes('re: Hi'));
  // The goodbye to the gateway needs a clock that runs.
  vi.useRealTimers();
});

test.each([
  ['offline', async () => `http://127.0.0.1:${await freePort()}`, 'could not be connected'],
  ['without an address', () => '', 'no gateway'],
])('an hour %s raises one notice', async (_name, address, notice) => {
  // Awaited before the clock is replaced, since finding a free port is real work. Nothing listens
  // there, so connections are refused.
  const loginUrl = await address();
  fakeClock();
  const { notices, log } = await startChannel(NAME, { loginUrl });
  for (let minute = 0; minute < 60; minute++) {
    await vi.advanceTimersByTimeAsync(60_000);
    // Gives real network events a turn between the minutes. The fake clock alone wouldn't let a
    // refused connection come back.
    await new Promise(setImmediate);
  }
  await vi.waitUntil(() => notices.length > 0);
  expect(notices).toMatchObject([{ body: expect.stringContaining(notice) }]);
  // Offline, the repeated attempts leave several warnings in the log, though the user hears of it
  // once.
  expect(log.filter(({ level }) => level === 'warn').length > 1).toBe(loginUrl !== '');
});

test('an expired session brings a new code, and the login entry sees no message meanwhile', async () => {
  const { gateway, host, info, notices } = await bound();
  gateway.expire();
  // Losing the session leads straight to a new login, so the second code is on show without
  // anybody asking for it.
  await expect.poll(info).toMatchObject({ bound: false, bindingUrl: 'https://scan.test/2' });
  expect(notices.slice(-2).map(({ body }) => body)).toEqual([
    t('plugins.wechatSessionExpired'),
    t('plugins.wechatScan', { url: 'https://scan.test/2' }),
  ]);
  // Until the phone has bound the channel again, a push reports false and nothing reaches the
  // gateway.
  expect(await host.pushPeer('wechat-rorevur', 'ann', { text: 'Private' })).toBe(false);
  expect(gateway.requests).not.toContain('sendmessage');
});

test("files go both ways, byte for byte, and a stranger's leaves nothing", async () => {
  const bytes = randomBytes(100_000);
  // One name for each way of sending: picture, video and plain file. The capitals in b.MOV check
  // that the ending is compared without regard to case.
  const files = ['a.png', 'b.MOV', 'c.bin'].map((name) => ({ path: name, name, size: 1 }));
  const { gateway, paths, turns } = await bound(() => ({ text: 'Here', files }));
  writeTree(paths.root, { 'a.png': bytes, 'b.MOV': bytes, 'c.bin': bytes });
  const file = { type: 4, file_item: { media: gateway.store(bytes), file_name: 'in/put.bin' } };
  gateway.say([file], { from_user_id: 'eve' });
  await expect.poll(gateway.texts).toEqual([t('plugins.pairPrompt', { digits: 6 })]);
  // The stranger gets the pairing prompt, and the file isn't even fetched.
  expect(readdirSync(paths.root)).not.toContain('uploads');

  gateway.say([
    { type: 1, text_item: { text: 'Look' } },
    file,
    { type: 2, image_item: { media: { full_url: `${gateway.url}/store/x` } } },
  ]);
  // The pairing prompt, the notice about the picture that can't be fetched, the text "Here" and
  // three files make six.
  await expect.poll(gateway.itemsSent).toHaveLength(6);
  const folder = join(paths.root, 'uploads/wechat');
  const [saved = ''] = readdirSync(folder);
  // The slash in the name becomes an underscore, so a sender can't choose the folder. The turn
  // below still names the file as it was sent.
  expect(saved).toMatch(/^\d+-in_put\.bin$/);
  expect(readFileSync(join(folder, saved)).equals(bytes)).toBe(true);
  expect(turns).toEqual([`Look\n${t('plugins.fileReceived', { name: 'in/put.bin', path: join(folder, saved) })}`]);
  expect(gateway.texts()[1]).toContain('download HTTP 404');
  expect(gateway.uploads().map((upload) => upload.equals(bytes))).toEqual([true, true, true]);
  expect(gateway.itemsSent().slice(-3)).toMatchObject([
    { type: 2, image_item: { mid_size: 100_000 + 16 - (100_000 % 16) } },
    { type: 5 },
    { type: 4, file_item: { file_name: 'c.bin', len: '100000' } },
  ]);
});

test('a turn that waits for an approval gets its answer, and other messages wait their turn', async () => {
  const { gateway, turns } = await bound(async ({ content, confirm }) =>
    content === 'Go' ? String(await confirm('May I?')) : content,
  );
  gateway.say('Go');
  await expect.poll(gateway.texts).toEqual([expect.stringContaining('May I?')]);
  // This answers the question and doesn't start a turn, so the list at the end holds just "Go" and
  // "Later".
  gateway.say('yes');
  await expect.poll(gateway.texts).toContain('true');
  gateway.say('Later');
  await expect.poll(gateway.texts).toContain('Later');
  expect(turns).toEqual(['Go', 'Later']);
});

test('unfinished and repeated messages are skipped, also after a restart, and unheard voices are told', async () => {
  const { gateway, host, paths, section, turns } = await bound();
  const voice = (text?: string) => [{ type: 3, voice_item: { text } }];
  // The unfinished message must not use up its id, or the finished one with the same id would be
  // taken for a repeat.
  gateway.say(voice(), { message_state: 1, message_id: 'v' });
  gateway.say(voice('Hello'), { message_id: 'v' });
  gateway.say(voice('Hello'), { message_id: 'v' });
  gateway.say('Echo', { message_type: 2 });
  gateway.say(voice());
  // Sorted because the two answers may come in either order.
  await expect.poll(() => gateway.texts().toSorted()).toEqual([t('plugins.wechatVoiceNoText'), 're: Hello']);
  expect(gateway.sent.map((message) => message.context_token)).not.toContain('');
  await host.stop();
  expect(gateway.requests.at(-1)).toBe('msg/notifystop');

  // The same paths bring back the stored state, in which "v" is known already. "New" comes after
  // it, so its answer shows that the repeat was passed over.
  const next = await startChannel(NAME, section, undefined, paths);
  gateway.say(voice('Hello'), { message_id: 'v' });
  gateway.say('New');
  await expect.poll(gateway.texts).toContain('re: New');
  expect([turns, next.turns]).toEqual([['Hello'], ['New']]);
});

test('a text that stays refused in either field has failed, and is sent again later', async () => {
  const { gateway, log } = await bound(() => `${'你'.repeat(1500)}`);
  // Replaced after bound(), which polls by the real clock.
  fakeClock();
  gateway.refusals.push(...[1, 2, 3].map(() => ({ endpoint: 'sendmessage', answer: { errcode: -2 } })));
  gateway.say('Go');
  await runUntil(() => gateway.sent.length === 2);
  // 1093 and 407 make 1500, so the text arrives in two pieces with nothing lost, in spite of the
  // three refusals.
  expect(gateway.texts().map(({ length }) => length)).toEqual([1093, 407]);
  expect(log.filter(({ data }) => String(data.error).startsWith('sending again after: sendmessage'))).toHaveLength(1);
});

test('versions and keys', () => {
  // Each part fills one byte: 2.4.3 is 2 * 65536 + 4 * 256 + 3 = 132099. A missing part counts as
  // 0, 300 is cut to 44, and a fourth part is ignored.
  expect(['2.4.3', '1.2', '300.0.1.9'].map(clientVersion)).toEqual([132_099, 66_048, 44 * 65_536 + 1]);
  const key = randomBytes(16);
  const hex = key.toString('hex');
  // Hex in capitals is accepted, and the second argument isn't read when the first is a key.
  expect(mediaKey(hex.toUpperCase(), 'ignored')).toEqual(key);
  expect(mediaKey('', key.toString('base64'))).toEqual(key);
  expect(mediaKey('', Buffer.from(hex).toString('base64'))).toEqual(key);
  expect(mediaKey('', '')).toBeUndefined();
  expect(() => mediaKey('', randomBytes(24).toString('base64'))).toThrow('bad aes_key (24 bytes)');
});

/*
 * Tests the plugin host as a whole, with a chat plugin installed in a temporary directory, a
 * scripted agent turn and a configuration held in memory. `setting` builds a host that is not yet
 * started and `running` also starts it; the tests then speak as a peer through `chat.say` and look
 * at the replies, at `chat.pushed` and at the desktop notices. Second hosts on the same paths play
 * another process, and one test spawns a real one. Plugins start in the background, so results
 * that arrive later are polled for.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { describe, expect, test, vi } from 'vitest';
import { installChatPlugin } from '../../../test/support/channel-plugin.ts';
import { tempDir, writeTree } from '../../../test/support/home.ts';
import { whenDone } from '../../../test/support/lifetime.ts';
import type { PluginConfig } from '../../common/config.ts';
import { withDefaults } from '../../platform/foundation/config/defaults.ts';
import { createI18n, tEnglish as t } from '../../platform/foundation/i18n/i18n.ts';
import { getPaths } from '../../platform/foundation/paths.ts';
import type { PluginTurnRequest } from './contract.ts';
import { createPluginHost, type PluginHostOptions } from './plugin-host.ts';

type Turn = (request: PluginTurnRequest) => string | Promise<string>;

/**
 * The default turn echoes the message, so a reply of `re: Hi` proves that the text reached the
 * agent.
 */
function setting(section: PluginConfig = {}, turn: Turn = ({ content }) => `re: ${content}`) {
  const paths = getPaths(tempDir());
  const bundledDir = tempDir();
  // The hosts read this very object through `getConfig`, so a test changes a setting by assigning
  // to it. A `reload` is needed only where the running plugin itself must change.
  const irc: PluginConfig = { enabled: true, nick: 'bot', approval: 'ask', allowFrom: ['ann', 'bob'], ...section };
  const config = { ...withDefaults({}), plugins: { irc } };
  const notices: string[] = [];
  let sessions = 0;

  function newHost(more: Partial<PluginHostOptions> = {}) {
    const host = createPluginHost({
      paths,
      bundledDir,
      getConfig: () => config,
      getI18n: () => createI18n('en'),
      notify: (_title, body = '') => notices.push(body),
      // Saving writes to the same object, so a test sees in `irc` what the wizard saved.
      applyPluginConfig: (_name, values) => Object.assign(irc, values),
      retryMs: 20,
      // A request without a session gets the next number, `s1`, then `s2`; one that has a session
      // keeps it. The count is shared by all hosts of one setting.
      runTurn: async (request) => ({
        sid: request.sid ?? `s${++sessions}`,
        text: await turn(request),
        files: [],
        error: '',
        errorScene: '',
        suppressEmptyReply: false,
      }),
      ...more,
    });
    whenDone(() => host.stop());
    return host;
  }
  // Reads the code out of the latest notice, as a user at the desktop would, and gives an empty
  // string if there is none.
  const code = () => /\d{6}/.exec(notices.at(-1) ?? '')?.[0] ?? '';
  return { paths, bundledDir, irc, notices, code, newHost, host: newHost(), chat: installChatPlugin(paths.plugins) };
}

async function running(...args: Parameters<typeof setting>) {
  const made = setting(...args);
  await made.host.start();
  return made;
}

/**
 * Only these three are faked. `setImmediate` stays real, so that `nextTurn` can let pending work
 * go on while the clock stands still.
 */
function fakeClock(): void {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  whenDone(() => vi.useRealTimers());
}

describe('lifecycle', () => {
  test('a plugin starts once it is configured, and an instance that was replaced is served no more', async () => {
    // A nick of blanks counts as missing, so the plugin is listed but not started.
    const { host, irc, chat } = await running({ nick: ' ' });
    expect(host.list()).toMatchObject([{ title: 'IRC', configured: false, running: false, error: '' }]);
    irc.nick = 'bot';
    await host.reload();
    const first = chat.ctx;
    first?.state.set({ cursor: 7 });
    // The loop assigns to the setting itself: it switches the plugin off and reloads, then on and
    // reloads, which leaves a second instance in place of the first.
    for (irc.enabled of [false, true]) await host.reload();

    expect(chat.ctx?.state.get()).toEqual({ cursor: 7 });
    // The old instance gets an empty reply and no turn, or this would be `re: Hi`. Its state is
    // closed to it as well, so it cannot overwrite what its successor keeps.
    expect(await first?.handle({ peer: 'ann', text: 'Hi' })).toEqual({ text: '', files: [] });
    expect(() => first?.state.get()).toThrow(t('plugins.connectionInUse'));
  });

  test('new credentials make a new connection, and other settings do not', async () => {
    const { host, irc, chat } = await running();
    const first = chat.ctx;
    irc.allowFrom = ['ann'];
    await host.reload();
    expect(chat.ctx).toBe(first);
    irc.nick = 'other';
    await host.reload();
    expect(chat.ctx).not.toBe(first);
    expect(host.status()).toMatchObject([{ running: true }]);
  });

  test("a user's plugin takes a shipped one's place, and an edit shows at the next load", async () => {
    const { host, paths, bundledDir } = setting();
    // `no` has no `plugin.js` and so does not appear in the list. The shipped `irc` gives way to
    // the user's one even when that one fails to load.
    writeTree(bundledDir, { 'irc/plugin.js': '', 'zulu/plugin.js': 'module.exports = { title: "Z" }', 'no/x': '' });
    for (const [source, error] of [
      ['export default { name: "irc" }', 'default export must provide start()/stop()'],
      ['export default { name: "x", start() {}, stop() {} }', 'plugin name "x" must match directory "irc"'],
    ] as const) {
      writeTree(paths.plugins, { 'irc/plugin.js': source });
      await host.start();
      expect(host.list()).toMatchObject([
        { name: 'irc', official: false, running: false, error },
        { name: 'zulu', official: true, title: 'Z' },
      ]);
    }
  });

  test('a failed start frees the connection; a failed stop holds it for good', async () => {
    const { host, chat, notices, newHost } = setting();
    chat.onStart = () => Promise.reject(new Error('no route'));
    await host.start();
    // `start` does not wait for the plugin, so the failure shows a little later. The empty status
    // means that no connection is held any more.
    await expect.poll(() => [host.status(), notices]).toEqual([[], [expect.stringContaining('no route')]]);

    Object.assign(chat, { onStart: undefined, onStop: () => Promise.reject(new Error('stuck')) });
    await host.reload();
    await host.stop();
    const other = newHost();
    // Whether the plugin that failed to stop is still connected cannot be known, so its connection
    // is not given out again: the first host reports the error and the other goes on waiting.
    await Promise.all([host.start(), other.start()]);
    expect([host.status(), other.status()]).toMatchObject([[{ running: false, error: 'stuck' }], [{ waiting: true }]]);
  });

  test('a process on standby takes over when the holder dies, and knows the pairings that it made', async () => {
    const { host, paths, irc, chat } = setting();
    // The child prints a line once it has started, and another after each pairing that a write to
    // its input sets off. The test waits for those lines, so that each step has happened before
    // the next.
    const script = `
      import { createPluginHost } from ${JSON.stringify(join(import.meta.dirname, 'plugin-host.ts'))};
      const platform = (globalThis.chatPlatform = {});
      const config = ${JSON.stringify({ plugins: { irc } })};
      await createPluginHost({ paths: ${JSON.stringify(paths)}, getConfig: () => config }).start();
      process.stdin.on('data', () => (platform.ctx.pair('cy'), console.log('paired')));
      console.log('started');`;
    const holder = spawn(process.execPath, ['--input-type=module', '-e', script]);
    whenDone(() => holder.kill());
    await once(holder.stdout, 'data');
    await host.start();
    expect(host.list()).toMatchObject([
      { title: 'IRC', running: false, paired: 0, error: t('plugins.connectionInUse') },
    ]);
    // The wizard needs the same connection, so it is refused as well.
    await expect(host.startSetup('irc')).rejects.toThrow(t('plugins.connectionInUse'));

    holder.stdin.write('\n');
    await once(holder.stdout, 'data');
    // SIGKILL leaves the holder no chance to release anything, so the takeover has to work without
    // its help.
    holder.kill('SIGKILL');
    await expect.poll(() => host.list()).toMatchObject([{ running: true }]);
    chat.ctx?.pair('di');
    // `cy` was paired in the process that died and `di` in this one; both follow the peers from
    // `allowFrom`.
    expect(host.listContacts().map(({ peer }) => peer)).toEqual(['ann', 'bob', 'cy', 'di']);
  });
});

describe('inbound messages', () => {
  test('a stranger pairs by the code that only the desktop shows', async () => {
    const { host, chat, notices, code } = await running();
    // The first text has the form of a code, but none was issued yet, so it only brings one about.
    // The other two are not six digits and count neither as guesses nor as requests for a new
    // code, hence the single notice.
    for (const text of ['123456', '12345', 'Hi'])
      expect(await chat.say('eve', text)).toBe(t('plugins.pairPrompt', { digits: 6 }));
    expect(notices).toHaveLength(1);
    expect(host.pairingNotices()).toMatchObject([{ body: notices[0] }]);
    // The code is taken from `rawText`; the text with its sender line would not pass as six
    // digits.
    expect(await chat.say('eve', `From Eve:\n${code()}`, { rawText: code() })).toBe(t('plugins.paired'));
    expect(await chat.say('eve', 'Hi')).toBe('re: Hi');
    expect(host.pairingNotices()).toEqual([]);
  });

  test('five wrong codes lock even the right one out, and afterwards it is no longer right', async () => {
    const { chat, notices, code } = await running();
    fakeClock();
    await chat.say('eve', 'Hi');
    // Codes start at 100000, so `000000` is sure to be wrong. Four such guesses get the ordinary
    // answer, the fifth locks, and the right code then meets the lock.
    for (let attempt = 1; attempt < 5; attempt++)
      expect(await chat.say('eve', '000000')).toBe(t('plugins.pairCodeWrong'));
    for (const guess of ['000000', code()]) expect(await chat.say('eve', guess)).toBe(t('plugins.pairLocked'));
    // The clock has stood still since the lock was set, so this reaches its end exactly, which
    // already counts as over. The old code is then just a first message: it gets the prompt and
    // causes the second notice.
    vi.advanceTimersByTime(600_000);
    expect(await chat.say('eve', code())).toBe(t('plugins.pairPrompt', { digits: 6 }));
    expect(notices).toHaveLength(2);
  });

  test('direct chats share a session and a queue of five; a group has its own', async () => {
    const gate = Promise.withResolvers<void>();
    const { chat, host } = await running({}, ({ sid = 'new' }) => gate.promise.then(() => sid));
    // The gate keeps the first turn from ending, so the five direct messages from `ann` and `bob`
    // fill the queue and the sixth is refused. The group message is accepted because it waits
    // elsewhere.
    const replies = ['ann', 'ann', 'ann', 'ann', 'bob', 'ann'].map((peer) => chat.say(peer, 'Hi'));
    replies.push(chat.say('ann', 'Hi', { isGroup: true }));
    gate.resolve();
    expect(await Promise.all(replies)).toEqual(['new', 's1', 's1', 's1', 's1', t('plugins.queueFull'), 'new']);

    // `s1` leads to `bob`, the last whose direct message was accepted, and `s2` to the group. No
    // chat has `s3`, so that push reports false.
    const pushes = await Promise.all(['s1', 's2', 's3'].map((sid) => host.pushTo(sid, { text: sid })));
    expect([pushes, chat.pushed]).toMatchObject([
      [true, true, false],
      [{ peer: 'bob' }, { peer: 'ann' }],
    ]);
  });

  test('a chat whose turn is cut off by a restart, or that writes during it, hears of it afterwards, once', async () => {
    const { chat, host, newHost } = setting();
    const cut = Promise.withResolvers<void>();
    const result = { sid: 's1', text: '', files: [], error: '', errorScene: '', suppressEmptyReply: false };
    // The turn ends only when `cut` resolves, after the host was stopped, and then reports itself
    // aborted.
    const first = newHost({ runTurn: () => cut.promise.then(() => ({ ...result, aborted: true })) });
    await first.start();
    const replies = [chat.say('ann', 'Go'), chat.say('ann', 'And then?')];
    await first.stop();
    cut.resolve();
    // This arrives when the host no longer runs, so no turn starts and the peer is only noted as
    // unanswered.
    replies.push(chat.say('bob', 'Are you there?'));
    expect(await Promise.all(replies)).toEqual(['', '', '']);

    await host.start();
    const text = t('plugins.turnLost');
    // `ann` wrote twice but is told once.
    await expect.poll(() => chat.pushed).toMatchObject(['ann', 'bob'].map((peer) => ({ peer, text })));
    await host.stop();
    await host.start();
    // The count is still two after another restart, so the notes were used up by the first one.
    expect([await chat.say('ann', 'Go'), chat.pushed.length]).toEqual(['re: Go', 2]);
  });

  test('a failure repeats no key in the chat', async () => {
    const { chat, newHost } = setting();
    const result = { sid: 's1', text: '', files: [], errorScene: '', suppressEmptyReply: false };
    const error = 'Incorrect API key provided: sk-0123456789abcdefghij';
    await newHost({ runTurn: async () => ({ ...result, error }) }).start();
    expect(await chat.say('ann', 'Hi')).toBe(t('plugins.turnError', { message: 'Incorrect API key provided: ***' }));
  });

  test('approvals are asked one at a time, so that an answer reaches the question it was meant for', async () => {
    // All four questions are put at once, yet each is sent only after the one before it is
    // settled.
    const { chat, host } = await running({}, async ({ confirm }) =>
      (await Promise.all(['#1', '#2', '#3', '#4'].map((question) => confirm(question)))).join(),
    );
    const reply = chat.say('ann', 'Go');
    // `YES` approves whatever its case, while `yes please` is no plain yes and refuses. The stop
    // then denies the third question and the fourth is never sent, which leaves three messages.
    for (const [index, answer] of ['YES', 'yes please', undefined].entries()) {
      await expect.poll(() => chat.pushed.at(-1)?.text).toContain(`#${index + 1}`);
      await (answer ? chat.say('ann', answer) : host.stop());
    }
    expect([await reply, chat.pushed.length]).toEqual(['true,false,false,false', 3]);
  });

  test('a group that hears only mentions is told to mention the bot', async () => {
    const { chat, irc } = await running({}, async ({ confirm }) => String(await confirm('May I?')));
    // A missing setting counts as true: only an explicit false drops the hint.
    for (const [index, requireMention] of [undefined, false].entries()) {
      irc.requireMention = requireMention;
      const reply = chat.say('ann', 'Go', { isGroup: true });
      await expect.poll(() => chat.pushed).toHaveLength(index + 1);
      expect(chat.pushed.at(-1)?.text?.includes('Mention me')).toBe(requireMention !== false);
      await chat.say('ann', 'yes', { isGroup: true });
      expect(await reply).toBe('true');
    }
  });

  test('once a turn has been stopped, the next message is no answer to its question', async () => {
    const stop = new AbortController();
    const { chat } = await running({}, async ({ content, confirm }) =>
      content === 'Go' ? String(await confirm('May I?', stop.signal)) : `re: ${content}`,
    );
    const reply = chat.say('ann', 'Go');
    await expect.poll(() => chat.pushed).toHaveLength(1);
    stop.abort();
    // An aborted question yields null, not false, and no longer catches the next message, so `yes`
    // goes to the agent as ordinary text.
    expect([await reply, await chat.say('ann', 'yes')]).toEqual(['null', 're: yes']);
  });

  test('a chat whose pairing was taken back approves nothing any more', async () => {
    const decisions: unknown[] = [];
    const { chat, host, irc } = await running({}, async ({ confirm }) => {
      decisions.push(await confirm('May I?'));
      return 'Done';
    });
    const reply = chat.say('ann', 'Go');
    await expect.poll(() => chat.pushed).toHaveLength(1);
    irc.allowFrom = [];
    // There is no reload: contacts are looked up for each message, so the change holds at once.
    // The `yes` is treated as a stranger's text and the question stays open until the stop denies
    // it.
    expect(await chat.say('ann', 'yes')).toBe(t('plugins.pairPrompt', { digits: 6 }));
    await host.stop();
    expect([await reply, decisions]).toEqual(['', [false]]);
  });

  test('a yes that comes just after the time-out approves nothing, and the next question is still asked', async () => {
    const { chat } = await running({}, async ({ content, confirm }) =>
      content === 'Go'
        ? JSON.stringify(await Promise.all(['#1', '#2'].map((question) => confirm(question))))
        : `re: ${content}`,
    );
    fakeClock();
    const reply = chat.say('ann', 'Go');
    await vi.waitUntil(() => chat.pushed.length === 1);
    // This goes past the time limit of the first question, which settles as null.
    await vi.advanceTimersByTimeAsync(121_000);
    await nextTurn();
    // Not awaited here, because the message queues behind the turn that is still running, and that
    // turn is waiting for the answer to `#2`.
    const late = chat.say('ann', 'yes');
    expect(chat.pushed.at(-1)?.text).toBe(t('plugins.askTimeout'));

    // The second question is held back for a while after a time-out. Asked at once, it would have
    // taken the late `yes` as its answer.
    await vi.advanceTimersByTimeAsync(15_000);
    await vi.waitUntil(() => chat.pushed.at(-1)?.text?.includes('#2'));
    await chat.say('ann', 'no');
    expect([await reply, await late]).toEqual(['[null,false]', 're: yes']);
  });

  // The number is how many messages the chat gets. Allowed outright or without a setting, nothing
  // is asked; with a limit of 10 ms there are two, the question and the word that time ran out.
  test.each<[PluginConfig, string, number]>([
    [{ approval: 'allow' }, 'true', 0],
    [{ approval: undefined }, 'false', 0],
    [{ askTimeoutSec: 0.01 }, 'null', 2],
  ])('with %j an approval that nobody answers is %s', async (section, decision, messages) => {
    const { chat } = await running(section, async ({ confirm }) => String(await confirm('May I?')));
    expect(await chat.say('ann', 'Go')).toBe(decision);
    await expect.poll(() => chat.pushed).toHaveLength(messages);
  });
});

describe('sends', () => {
  test('news of a session reach its chat only while that is paired', async () => {
    const { host, chat, irc } = await running();
    await chat.say('ann', 'Build it', { isGroup: true });
    const sent = [await host.pushTo('s1', { text: 'Built' })];
    irc.allowFrom = ['bob'];
    sent.push(await host.pushTo('s1', { text: 'Published' }));
    expect([sent, chat.pushed]).toMatchObject([[true, false], [{ peer: 'ann', text: 'Built' }]]);
  });

  test('a chat whose pairing is taken back while the agent works hears no more, and gets nothing else done', async () => {
    const work = Promise.withResolvers<string>();
    const asked: string[] = [];
    // The comma expression notes the message and returns the same pending promise, so the first
    // turn lasts until `work` resolves.
    const { host, chat, irc } = await running({}, ({ content }) => (asked.push(content), work.promise));
    const replies = ['Find the keys', 'Send them'].map((text) => chat.say('ann', text));
    await expect.poll(() => asked).toHaveLength(1);
    irc.allowFrom = ['bob'];
    expect(await host.pushPeer('irc', 'ann', { text: 'I have one' })).toBe(false);
    work.resolve('Here they are');
    // The running turn's answer is withheld, and the second message, queued while `ann` was still
    // a contact, never reaches the agent.
    expect([await Promise.all(replies), asked]).toEqual([['', ''], ['Find the keys']]);
  });

  test('the agent reaches contacts only, and notices only those who want them', async () => {
    const { host, chat } = await running();
    // Nobody has set `pushNotify` here, so a general notice goes to no chat, while a message to
    // the contacts still reaches both.
    await host.push('Title');
    expect(await host.pushContact('irc', { peer: 'eve', text: 'Secret' })).toMatchObject({ error: 'no-contacts' });
    expect(await host.pushContact('irc', { text: ' ' })).toMatchObject({ error: 'empty' });
    expect(await host.pushContact('other', { text: 'Hi' })).toMatchObject({ error: 'unavailable' });
    expect(chat.pushed).toEqual([]);
    expect(await host.pushContact('irc', { text: 'Hi' })).toEqual({ ok: true, sent: 2, total: 2 });
  });

  test('notices of a process without the connection reach the contacts through the one that has it, once', async () => {
    const { host, chat, newHost } = await running({ pushNotify: true, allowFrom: ['ann'] });
    const other = newHost();
    await other.start();
    await other.push('Title', 'Body');
    await other.pushNotice('irc', 'For IRC');
    await expect.poll(() => chat.pushed.map(({ text }) => text)).toEqual(['Title\nBody', 'For IRC']);

    await host.stop();
    await other.pushNotice('irc', 'While nobody has it');
    // The first host has stopped, so the second one has to take the connection and deliver the
    // notice itself.
    await expect.poll(() => chat.pushed.map(({ text }) => text).slice(2)).toEqual(['While nobody has it']);
  });

  // The gaps of a retryable failure are 1, 5 and 15 minutes, which puts the attempts at 0, 60, 360
  // and 1260 seconds. A rate limit uses its own 30 seconds each time, and a failure with no hint
  // is not repeated.
  test.each([
    [{ retryable: true }, [0, 60, 360, 1260]],
    [{ rateLimited: true, retryAfterMs: 30_000 }, [0, 30, 60, 90]],
    [{}, [0]],
  ])('a notice that fails with %j is tried at %j seconds', async (failure, expected) => {
    const { host, chat } = await running({ pushNotify: true, allowFrom: ['ann'] });
    fakeClock();
    const start = Date.now();
    const attempts: number[] = [];
    chat.onPush = () => (
      attempts.push((Date.now() - start) / 1000),
      Promise.reject(Object.assign(new Error(), failure))
    );
    await host.push('Title', 'Body');
    // An hour is long enough to show that no fifth attempt follows.
    await vi.advanceTimersByTimeAsync(3_600_000);
    expect(attempts).toEqual(expected);
  });
});

describe('the set-up wizard', () => {
  test('issues one link, and a cancel saves nothing and frees the connection', async () => {
    // The plugin is disabled, so it does not hold the connection that the wizard must claim.
    const { host, chat, notices, irc, newHost } = await running({ enabled: false });
    chat.onSetup = async ({ onQr, signal }) => {
      onQr({ url: 'https://irc.test/scan' });
      await once(signal, 'abort');
      // Returns values in spite of the abort, to show that they are not saved.
      return { values: { nick: 'late' } };
    };
    await Promise.all([host.startSetup('irc'), host.startSetup('irc')]);
    expect([host.setupStatus('irc'), notices.length]).toMatchObject([
      { phase: 'waiting', url: 'https://irc.test/scan' },
      1,
    ]);
    host.cancelSetup('irc');
    await expect.poll(() => host.setupStatus('irc')).toMatchObject({ phase: 'cancelled', url: '' });
    expect(irc).toMatchObject({ nick: 'bot', enabled: false });

    chat.onSetup = () => ({ values: {} });
    // Another host can claim the connection, so the cancel released it. This set-up fails without
    // a link, and the start returns then, not after its 50 seconds.
    const failed = await newHost().startSetup('irc', { waitQrMs: 50_000 });
    expect(failed).toMatchObject({ phase: 'error', error: 'setup returned no config values' });
  });
});

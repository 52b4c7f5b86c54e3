/*
 * Drives a test server over sockets, with scripted model answers, and checks replies, broadcasts
 * and the files left on disk. `steps` answer the turns, while `aside` answers side requests such
 * as titles and summaries. Tests about timing use held answers: they wait for `asked`, act while
 * the model is still pending, then call `release`. Sessions that need a past are written straight
 * to the store before a socket opens them.
 */
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, test } from 'vitest';
import { writeTree } from '../../../../test/support/home.ts';
import { call, heldAnswer } from '../../../../test/support/model.ts';
import { startServer, type TestServer } from '../../../../test/support/server.ts';
import { Session } from '../../../agent/sessions/session.ts';
import type { HistoryRow } from '../../../common/history/rows.ts';
import { assistantMessage, userMessage } from '../../../common/message/record.ts';
import type { PermRequest } from '../../../common/protocol/payloads/invoke.ts';
import { tEnglish as t } from '../../../platform/foundation/i18n/i18n.ts';
import { readSecurityEvents } from '../../../platform/foundation/log/security-reader.ts';
import { createDesktopProfile } from '../../../platform/llm/gateway/desktop-profile.ts';

/** A stored session of `turns` questions and answers, still locked by its maker. */
function heldSession({ paths }: TestServer, turns: number): Session {
  const session = new Session(paths, null, { model: 'test/model', channel: 'cli' }).start();
  for (let turn = 0; turn < turns; turn++) {
    session.addMessage(userMessage(`Question ${turn}`));
    session.addMessage(assistantMessage(`Answer ${turn}`));
  }
  return session;
}

/**
 * Gives the lock back, so the server can open the session without force.
 */
function storedSession(host: TestServer, turns: number): string {
  const session = heldSession(host, turns);
  session.releaseLock();
  return session.id;
}

/**
 * Rows without content are shown by their role, so a stray one still makes a comparison fail.
 */
const texts = (history: HistoryRow[]) => history.map((row) => ('content' in row ? row.content : row.role));

test('a session held elsewhere is refused without its owner token, can be peeked at, and can be taken by force', async () => {
  const host = await startServer();
  const { id: sid, lockOwner } = heldSession(host, 1);
  const socket = await host.connect();

  const refusal = await socket.ask('session_open', { sid }, 'error');
  // The lock names this very process, because the test itself made the session.
  expect(refusal).toMatchObject({ sid, message: t('web.sessionLocked'), locked: true, lock: { pid: process.pid } });
  expect(await socket.ask('session_peek', { sid }, 'session')).toMatchObject({
    readonly: true,
    channel: 'cli',
    displayTitle: 'Question 0',
    lock: refusal.lock,
  });
  // Neither the refusal nor the peek may leave a slot open.
  expect(host.server.slots.size).toBe(0);
  // The owner token must not reach the browser in any frame, including the lock summaries.
  expect(JSON.stringify(socket.frames)).not.toContain(lockOwner);

  expect(await socket.ask('session_open', { sid, force: true }, 'session')).toMatchObject({
    sid,
    channel: 'cli',
    restored: true,
  });
});

// Covers an empty id, an unknown one, one that climbs out of the folder and one that is a property
// of every plain object.
test.each(['', 'sess_missing', '../config', '__proto__'])('the id "%s" names no session', async (sid) => {
  const socket = await (await startServer()).connect();
  for (const op of ['peek', 'history', 'export', 'info', 'compact', 'delete', 'set_title', 'autotitle']) {
    expect(await socket.request(`session_${op}`, { sid, title: 'x' }), op).toMatchObject({
      message: t('web.sessionNotFound'),
    });
  }
  // Opening is the exception: it answers with a new session under a fresh id.
  expect((await socket.ask('session_open', { sid }, 'session')).sid).toMatch(/^sess_\d/);
});

test('history pages through the whole file, also after a compaction, which chats have to wait for', async () => {
  const summary = heldAnswer('What was said');
  // The tiny ratio keeps almost nothing out of the summary, so the compaction has plenty to
  // replace.
  const host = await startServer({
    steps: ['Later'],
    aside: summary.step,
    config: { memory: { keepRecentRatio: 0.0001 } },
  });
  const sid = storedSession(host, 225);
  const socket = await host.connect();

  const snapshot = await socket.ask('session_open', { sid }, 'session');
  // 225 turns make 450 rows. The snapshot holds the last 200, so the rows before it end at cursor
  // 250, while the navigation still lists all 225 questions.
  expect(snapshot).toMatchObject({
    historyHasMore: true,
    historyBeforeCursor: 250,
    history: { length: 200 },
    userNav: { length: 225 },
  });

  const compacting = socket.ask('session_compact', { sid }, 'session_compacted');
  // From here on the compaction is surely under way, so the chat below has to wait and a second
  // compaction has to be refused.
  await summary.asked;
  const chat = socket.ask('chat', { sid, content: 'Meanwhile' }, 'chat_done');
  expect(await socket.request('session_compact', { sid })).toMatchObject({ message: t('web.sessionBusy') });
  expect(socket.all('turn_start')).toEqual([]);
  summary.release();

  const { history, historyBeforeCursor: beforeCursor } = await compacting;
  // Cursors count rows of the whole file, so the compaction does not renumber them: the kept rows
  // are still the last of 450.
  expect(beforeCursor).toBe(450 - history.length);
  expect((await chat).text).toBe('Later');
  // The asker also watches the session, so it gets both the reply and the broadcast.
  expect(socket.all('session_compacted')).toHaveLength(2);

  const page = (fields: object) => socket.ask('session_history', { sid, ...fields }, 'session_history');
  // Rows count from 0, so the two before cursor 4 are rows 2 and 3, the second turn.
  expect(texts((await page({ beforeCursor: 4, limit: 2 })).history)).toEqual(['Question 1', 'Answer 1']);
  // A negative limit still gives one row. The chat brought the file to 452 rows, so the last one
  // has index 451.
  expect(await page({ limit: -5 })).toMatchObject({ history: [{ content: 'Later' }], beforeCursor: 451 });
  // A limit that is no number falls back to 200.
  expect((await page({ limit: 'abc', beforeCursor: null })).history).toHaveLength(200);
  expect(await page({ before: 'msg_unknown' })).toMatchObject({ history: [], hasMore: false, beforeCursor: null });
  // The messages are those kept by the compaction plus the question and answer of the later chat.
  expect(await socket.ask('session_info', { sid }, 'session_info')).toMatchObject({
    summary: 'What was said',
    compactionCount: 1,
    messageCount: history.length + 2,
    breakdown: expect.any(Array),
  });
  // This message was in the first snapshot but has since been summarised, so there is nothing left
  // to branch from.
  expect(await socket.request('session_branch', { sid, messageId: snapshot.history[0]?.id })).toMatchObject({
    message: t('web.branchMessageMissing'),
  });
});

test('a session is exported as Markdown', async () => {
  const { openSession } = await startServer({ steps: [call('read_file', { path: 'no/such/file.txt' }), 'Not there'] });
  const { socket, sid, chat } = await openSession();
  await chat('Read it');
  const { markdown } = await socket.ask('session_export', { sid }, 'session_export');
  // Timestamps and the wording of the file error vary between runs, so both are replaced before
  // comparing.
  expect(
    markdown
      .replace(/ · \d{4}-.*Z$/gm, ' · T')
      .replace(/^(> ✗ `read_file`).*$/m, '$1 …')
      .split('\n\n'),
  ).toEqual([
    `# VovazoRE · ${sid}`,
    '## 🧑 User · T',
    'Read it',
    '## 🤖 VovazoRE · T',
    '- ⚙ `read_file` no/such/file.txt',
    '> ✗ `read_file` …',
    '## 🤖 VovazoRE · T',
    'Not there\n',
  ]);
});

test('a closed session is renamed, named by the model and deleted without being opened', async () => {
  const host = await startServer({ aside: '"Two questions"' });
  const sid = storedSession(host, 2);
  const socket = await host.connect();

  // A title of nothing but white space counts as empty.
  expect(await socket.request('session_set_title', { sid, title: '\n' })).toMatchObject({
    message: t('web.sessionTitleEmpty'),
  });
  // 100 characters are cut to 60.
  expect((await socket.ask('session_set_title', { sid, title: 'x'.repeat(100) }, 'session_titled')).title).toHaveLength(
    60,
  );
  // The model's answer came in quotes, which are not part of the title.
  expect((await socket.ask('session_autotitle', { sid }, 'session_autotitled')).displayTitle).toBe('Two questions');
  const info = await socket.ask('session_info', { sid }, 'session_info');
  // Two turns make four messages. Breakdown and context share are absent for a session that is not
  // open.
  expect(info).toMatchObject({ title: 'Two questions', messageCount: 4, turnCount: 2, breakdown: null });
  expect(info).not.toHaveProperty('contextPct');
  // The search ignores case: "TWO" finds "Two questions".
  expect((await socket.ask('session_query', { q: 'TWO' }, 'session_page')).items).toMatchObject([
    { id: sid, status: 'idle' },
  ]);

  await socket.ask('session_delete', { sid }, 'session_deleted');
  expect((await socket.ask('session_query', {}, 'session_page')).total).toBe(0);
});

test('a busy session refuses changes, and once idle is branched and deleted', async () => {
  const held = heldAnswer('Second answer');
  const { openSession, paths } = await startServer({ steps: ['First answer', held.step] });
  const { socket, sid, chat } = await openSession();
  await chat('First');
  const second = chat('Second');
  // Waits until the second question has reached the model, so the session is busy for certain.
  await held.asked;
  for (const op of [
    'session_delete',
    'session_branch',
    'session_autotitle',
    'session_set_workspace',
    'knowledge_bind',
  ]) {
    expect(await socket.request(op, { sid }), op).toMatchObject({ sid, message: t('web.sessionBusy') });
  }
  // Renaming is allowed during a turn, unlike the ops above.
  await socket.ask('session_set_title', { sid, title: 'Trunk' }, 'session_titled');
  held.release();
  await second;

  // The first assistant message answers "First", so the branch ends there and leaves out the
  // second turn.
  const branch = await socket.ask(
    'session_branch',
    { sid, messageId: socket.all('assistant')[0]?.message.id },
    'session',
  );
  expect(texts(branch.history)).toEqual(['First', 'First answer']);
  expect(branch.title).toBe(t('session.branchTitle', { title: 'Trunk' }));

  await socket.ask('session_delete', { sid }, 'session_deleted');
  // Looks for any file whose name starts with the id, so leftovers beside the history count too.
  expect(readdirSync(paths.sessions).filter((name) => name.startsWith(sid))).toEqual([]);
});

test('a session deleted while the model looks for its title stays deleted', async () => {
  const title = heldAnswer('Too late');
  const { openSession, paths, logged } = await startServer({ steps: ['Answer'], aside: title.step });
  const { socket, sid, chat } = await openSession();
  await chat('Question');
  // The title request is now pending, so the deletion falls in the middle of it.
  await title.asked;
  await socket.ask('session_delete', { sid }, 'session_deleted');

  title.release();
  // One response is the answer and the other the title, so at two the late title has arrived.
  await expect.poll(() => logged('llm.response').length).toBe(2);
  // One more round trip gives the server time to act on the title before the folder is read.
  await socket.ask('session_query', {}, 'session_page');
  expect(readdirSync(paths.sessions).filter((name) => name.startsWith(sid))).toEqual([]);
});

describe('editing the last question', () => {
  test('ends a turn that waits for an answer, refuses what was queued, and runs before what comes later', async () => {
    const rerun = heldAnswer('New answer');
    // The question to the user keeps the first turn open without any held model answer.
    const clarify = call('clarify', { questions: [{ id: 'q', prompt: 'Which?', type: 'text' }] });
    const { openSession, connect } = await startServer({ steps: [clarify, rerun.step, 'Afterwards'] });
    const { socket, sid, chat } = await openSession();
    const watcher = await connect();
    await watcher.ask('session_open', { sid }, 'session');
    const [original, queued] = [chat('Old question'), chat('Queued')];
    await socket.next('clarify');

    // A stale edit is refused while the turn still waits, and must not end it.
    expect(await socket.request('session_edit', { sid, content: 'x', messageId: 'msg_other' })).toMatchObject({
      message: t('web.editStale'),
    });
    const messageId = socket.all('user')[0]?.message.id;
    const rewound = await socket.ask('session_edit', { sid, content: 'New question', messageId }, 'session_rewound');
    expect(texts(rewound.history)).toEqual(['New question']);
    expect((await original).aborted).toBe(true);
    expect((await queued).error).toBe(t('web.sessionBusy'));
    // Other watchers get the history only, not the full snapshot that the editor receives.
    expect(Object.keys(await watcher.next('session_rewound'))).not.toContain('model');

    const later = chat('Later');
    // Makes sure that the later chat has reached the server before the rerun may finish.
    await socket.sync();
    rerun.release();
    await later;
    const { history } = await socket.ask('session_history', { sid }, 'session_history');
    expect(texts(history)).toEqual(['New question', 'New answer', 'Later', 'Afterwards']);
    // These are "Old question" and "Later": the queued chat never ran, and the edit reuses the
    // existing message.
    expect(socket.all('user')).toHaveLength(2);
  });

  test('keeps the chosen skill, and frees the slot when the store refuses', async () => {
    const { openSession, model } = await startServer({ steps: ['1', '2', '3', '4'] });
    const { socket, sid, chat } = await openSession();
    await chat('Draw', { agentSkill: 'charts' });
    // With an empty prompt, the note is put before the new content itself.
    await socket.ask('session_edit', { sid, content: 'Plot', prompt: '' }, 'session_rewound');
    await chat('Use <@app:todo|To do>');
    // The second request is the rerun, and its last message is what the model reads for the edited
    // question.
    expect(model.requests[1]?.messages.at(-1)?.content).toContain(
      `${t('prompt.agentSkillNote', { name: 'charts' })}\n\nPlot`,
    );

    // The app mention counts as an attachment, which an edit cannot replace.
    expect(await socket.request('session_edit', { sid, content: 'x' })).toMatchObject({
      message: t('web.editHasAttach'),
    });
    // The fourth step answers, which shows that the refused edit did not leave the slot held.
    expect((await chat('Still there?')).text).toBe('4');
  });
});

test('full access needs the consent to the latest request, and ends with the workspace or the last watcher', async () => {
  const { openSession, connect, paths, workspace } = await startServer();
  const { socket, sid } = await openSession();
  const requestFull = () =>
    socket.ask('session_set_access', { sid, access: 'full' }, 'session').then(({ access }) => access);
  const answer = async (decision: string) =>
    socket.send('app_perm', { id: (await socket.next('app_perm')).id, decision });
  // Both run together, since the request settles only after its prompt is answered.
  const grant = async () => (await Promise.all([requestFull(), answer('once')]))[0];

  const stranger = await connect();
  // The stranger is connected but does not watch the session.
  expect(await stranger.request('session_set_access', { sid, access: 'full' })).toMatchObject({
    message: t('web.sessionNotOpen'),
  });

  const [superseded, latest] = [requestFull(), requestFull()];
  // This goes to the older request, so even a consent has no effect. The next answer goes to the
  // latest one, where "always" is not accepted.
  await answer('once');
  await answer('always');
  expect([await superseded, await latest]).toEqual(['default', 'default']);
  // Only the latest request is logged as rejected; the superseded one returns before that step.
  expect(readSecurityEvents({ logsDir: paths.logs, result: 'rejected' })).toMatchObject([{ action: 'full_access_on' }]);

  expect(await grant()).toBe('full');
  writeTree(workspace, { 'sub/file.txt': '' });
  // A file cannot be a workspace, only a folder can.
  await socket.ask('session_set_workspace', { sid, path: 'sub/file.txt' }, 'error');
  const moved = { workspace: join(workspace, 'sub'), workspaceOverride: join(workspace, 'sub') };
  expect(await socket.ask('session_set_workspace', { sid, path: 'sub' }, 'session')).toMatchObject({
    ...moved,
    access: 'default',
  });
  expect(await socket.next('session_workspace')).toMatchObject(moved);

  expect(await grant()).toBe('full');
  socket.ws.close();
  // The stranger peeks without becoming a watcher, so it does not keep the access alive.
  await expect.poll(async () => (await stranger.ask('session_peek', { sid }, 'session')).access).toBe('default');
  // The session itself stays open, and locked, after its last watcher has left.
  expect(existsSync(join(paths.sessions, `${sid}.lock`))).toBe(true);
});

test('on the desktop, workspace changes and approvals go to the system dialog, which an interrupt does not wait for', async () => {
  const asked: PermRequest[] = [];
  // One answer for each dialog in order; the last never settles, like a dialog left open.
  const answers = ['deny', 'once', 'once', new Promise(() => {})];
  const { openSession, workspace } = await startServer({
    steps: [call('exec', { command: 'touch made' }), call('exec', { command: 'touch never' })],
    config: { security: { approval: 'ask' } },
    options: ({ paths, config }) => ({
      desktopProfile: {
        ...createDesktopProfile(paths, config),
        authenticated: () => true,
        overlay: (loaded) => loaded,
      },
      // `push` returns the new length, so the first request gets `answers[0]`, the second
      // `answers[1]` and so on.
      desktopConfirm: async (request) => answers[asked.push(request) - 1],
    }),
  });
  writeTree(workspace, { 'sub/file.txt': '' });
  const { socket, sid, chat } = await openSession();
  expect(await socket.request('session_set_workspace', { sid, path: 'sub' })).toMatchObject({
    message: t('web.appPermShellOnly'),
  });
  await socket.ask('session_set_workspace', { sid, path: 'sub' }, 'session');

  const done = chat('Go');
  // Two workspace requests come first, then one confirmation for each command.
  await expect.poll(() => asked.map(({ kind }) => kind)).toEqual(['config', 'config', 'confirm', 'confirm']);
  socket.send('interrupt', { sid });
  expect((await done).aborted).toBe(true);
  // "made" lies in the new workspace, so the change took effect; the second command never ran.
  expect(readdirSync(join(workspace, 'sub'))).toEqual(['file.txt', 'made']);
  // The approvals went to the system dialog only, so the browser must not see them.
  expect(socket.all('confirm')).toEqual([]);
});

test('paging back from a compacted session gives every row once, old approvals included', async () => {
  const host = await startServer();
  const session = heldSession(host, 0);
  // The years put "Old" far before and "Later" far after the approval, which is given no time of
  // its own.
  const at = (year: number) => ({ meta: { timestamp: `${year}-01-01T00:00:00.000Z` } });
  session.addMessage(userMessage('Old', at(2000)));
  session.appendInteraction({ id: 'c', kind: 'confirm', status: 'resolved', text: 'Run?' });
  session.addMessage(userMessage('Later', at(2998)));
  // Only "Kept" stays in the recent messages; the two before it are replaced by the summary.
  session.replaceRecent([session.addMessage(userMessage('Kept', at(2999)))]);
  session.addCompaction({ summary: 'What was said', replaced: 2 });
  session.releaseLock();

  const socket = await host.connect();
  const { sid, history, historyBeforeCursor } = await socket.ask('session_open', { sid: session.id }, 'session');
  const older = await socket.ask('session_history', { sid, beforeCursor: historyBeforeCursor }, 'session_history');
  // Joined, the older page and the snapshot must give the file's order without a gap or a repeated
  // row.
  expect([...older.history, ...history]).toMatchObject([
    { content: 'Old' },
    { id: 'c' },
    { content: 'Later' },
    { content: 'Kept' },
  ]);
});

test('an interrupt ends a compaction whose model does not answer, asked for or within a turn', async () => {
  const silence = new Promise<string>(() => {});
  // The low threshold makes an ordinary chat compact as well, which the second half relies on.
  const config = { memory: { keepRecentRatio: 0.0001, compactThreshold: 0.0001 } };
  const host = await startServer({ aside: () => silence, config });
  const sid = storedSession(host, 30);
  const socket = await host.connect();
  await socket.ask('session_open', { sid }, 'session');

  async function interrupted<T>(work: Promise<T>, summaries: number): Promise<T> {
    // Waits for the given number of summary requests, so the interrupt finds a compaction that is
    // really running.
    await expect.poll(() => host.model.asides.length).toBe(summaries);
    socket.send('interrupt', { sid });
    return work;
  }
  // The 30 turns still have all their 60 rows, since a stopped compaction replaces nothing.
  expect(await interrupted(socket.ask('session_compact', { sid }, 'session_compacted'), 1)).toMatchObject({
    outcome: { status: 'failed', error: t('web.compactStopped') },
    history: { length: 60 },
  });
  // The count is 2 because the first summary request came from the compaction that was asked for.
  expect(await interrupted(socket.ask('chat', { sid, content: 'More' }, 'chat_done'), 2)).toMatchObject({
    aborted: true,
  });
});

/*
 * Runs sessions against files on disk: a live session writes, a second one is loaded from the same
 * file, and the two are compared, or the file is read directly. The live session is often left
 * open while the other loads, which stands for a crash or a rival holder. Other cases replace the
 * file with a directory, or let a child process exit with entries still buffered. Editing and
 * branching are checked both in memory and through what they leave on disk.
 */
import { execFileSync } from 'node:child_process';
import { appendFileSync, existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmdirSync } from 'node:fs';
import { expect, test, vi } from 'vitest';
import { whenDone } from '../../../test/support/lifetime.ts';
import { entriesOf, sessionBench, textsOf } from '../../../test/support/sessions.ts';
import { assistantMessage, toolMessage, userMessage } from '../../common/message/record.ts';
import { setWriteErrorHandler } from '../../platform/foundation/json-file.ts';
import { branchSessionFrom } from './branch.ts';
import { getSessionSummary } from './listing.ts';
import { isSessionLocked } from './lock.ts';
import { readSessionDisk, readSessionMeta } from './readers.ts';
import type { Session } from './session.ts';

/**
 * Makes an assistant message with one tool call per id; a call stays open until a result with that
 * id follows.
 */
const calling = (...ids: string[]) =>
  assistantMessage(
    'calling',
    ids.map((id) => ({ id, name: 'exec' })),
  );
const result = (toolCallId: string) => toolMessage({ toolCallId, name: 'exec', content: `result ${toolCallId}` });
const usage = { promptTokens: 10, completionTokens: 5, totalTokens: 15, cachedTokens: 2 };

function compact(session: Session, keep: number, summary: string): void {
  // Counted from memory before the list is cut. Memory and file can differ in length, which the
  // compaction tests rely on.
  const replaced = session.messages.length - keep;
  session.summary = summary;
  session.replaceRecent(session.messages.slice(replaced));
  session.addCompaction({ summary, replaced, replace: true });
}

test('a load restores what the live session knew, except the plan', () => {
  const { start, load } = sessionBench();
  const live = start();
  live.addMessage(userMessage('hello'));
  live.addMessage(calling('a'));
  const file = { path: 'out/a.txt', name: 'a.txt', size: 3 };
  live.addMessage(toolMessage({ toolCallId: 'a', name: 'send_file', meta: { file } }));
  live.setModel('p/next');
  live.setTitle('Two\r\nlines');
  live.setWorkspace('own', '/own');
  // The stray space, the duplicate and the empty id must go, leaving b_1 and b_2.
  live.setKnowledge([' b_1', 'b_1', '', 'b_2']);
  live.setSourceApp({ id: 'notes' });
  // Has no effect, as the first app wins; replay likewise skips the entry once an app id is set.
  // Since no title was given, the id "notes" serves as one.
  live.setSourceApp({ id: 'other' });
  live.addUsage(usage);
  // Added twice to tell sums from the last call: the total becomes 30, while the used context
  // stays at 15.
  live.addUsage(usage);
  live.appendInteraction({ id: 'c', kind: 'confirm', status: 'pending', text: 'run?' });
  live.updateInteraction('c', { status: 'resolved' });
  live.setPlan([{ intent: 'x' }]);

  const loaded = load(live.id);
  expect(loaded).toMatchObject({
    model: 'p/next',
    channel: 'web',
    title: 'Two lines',
    workspaceRoot: '/own',
    workspaceOverride: 'own',
    knowledge: ['b_1', 'b_2'],
    sourceAppTitle: 'notes',
    usage: { totalTokens: 30, cachedTokens: 4 },
    plan: null,
  });
  // The answer came before the switch to p/next, so replay must credit it to the model in force at
  // that point.
  expect(loaded.messages[1]?.meta.model).toBe('p/m');
  expect(loaded.usedContextTokens()).toBe(15);
  // The live session followed its messages as they came, the loaded one starts from the file; both
  // must reach the same navigation.
  expect(loaded.historyNavState([1])).toEqual(live.historyNavState([1]));
  expect(live.historyNavState([1])).toMatchObject({ historyBeforeCursor: 3, fileNav: [file] });
});

test('after a crash the history is whole: open calls are answered, approvals expire, a torn line costs only itself', () => {
  const { paths, start, load } = sessionBench();
  const live = start();
  live.addMessage(calling('a'));
  live.appendInteraction({ id: 'c', kind: 'confirm', status: 'pending', text: 'run?' });
  // Three kinds of damage: valid JSON that is no entry, a message entry without its message, and a
  // last line cut off with no newline.
  appendFileSync(live.file, 'null\n{"type":"message"}\n{"type":"mess');
  expect(readSessionDisk(paths, live.id).interactions).toMatchObject([{ status: 'expired' }]);

  const loaded = load(live.id);
  expect(loaded.messages.map(({ role }) => role)).toEqual(['assistant', 'tool']);
  // Of the two stored rows, the window shows one, beside the placeholder.
  expect(loaded.historyNavState(loaded.messages).historyBeforeCursor).toBe(1);
  // With expirePending off, the status is the stored one, so the load itself wrote the expiry,
  // readable despite the torn line before it. The single message shows that the placeholder result
  // stays in memory.
  expect(readSessionDisk(paths, live.id, { expirePending: false })).toMatchObject({
    messages: [{ role: 'assistant' }],
    interactions: [{ status: 'expired' }],
  });
  // The first load did the repair, so a second one has nothing to write.
  const before = readFileSync(live.file, 'utf8');
  load(live.id);
  expect(readFileSync(live.file, 'utf8')).toBe(before);
});

test('what a killed program had shown of its answer is kept, unless the answer was stored after all', () => {
  const { paths, start, load } = sessionBench();
  // Time moves only when write advances it, by 1000 ms after each piece: 1, 1001, 2001 and so on.
  // No real waiting is needed.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(1);
  whenDone(() => clock.mockRestore());
  function write(live: Session, ...texts: string[]): void {
    for (const text of texts) {
      live.halfAnswer.append(text);
      clock.mockReturnValue(performance.now() + 1000);
    }
  }
  const killed = start();
  killed.addMessage(userMessage('Tell me'));
  write(killed, 'Once ', 'upon a ', 'time');
  // Stealing is needed because the killed session never released its lock, and its owner still
  // counts as live in this process.
  expect(load(killed.id).resume({ steal: true }).messages.at(-1)).toMatchObject({
    content: 'Once upon a time',
    meta: { interrupted: true },
  });
  // The rescued answer is now an ordinary message; a second resume must not add it again.
  expect(textsOf(load(killed.id).resume({ steal: true }))).toEqual(['Tell me', 'Once upon a time']);

  const ended = start();
  write(ended, 'All ', 'of it');
  ended.addMessage(assistantMessage('All of it'));
  // Here the full answer was stored, so the half one must not appear beside it.
  expect(textsOf(load(ended.id).resume({ steal: true }))).toEqual(['All of it']);
  expect(readdirSync(paths.sessions).filter((name) => name.endsWith('.half'))).toEqual([]);
});

test('two compactions across restarts keep the same messages, placeholders and orphans notwithstanding', () => {
  const { paths, start, load } = sessionBench();
  const first = start();
  for (const message of [userMessage('q1'), calling('a', 'b', 'c'), userMessage('q2'), assistantMessage('a2')]) {
    first.addMessage(message);
  }
  // Answers the open calls a, b and c in memory. The file still holds four messages, and a replay
  // that trimmed by the longer list in memory would cut q2 and a2 too.
  first.reconcile();
  compact(first, 2, 'one');

  const second = load(first.id);
  expect(textsOf(second)).toEqual(['q2', 'a2']);
  for (const message of [result('orphan'), userMessage('q3'), calling('d')]) second.addMessage(message);
  // Leaves four messages in memory against seven in the file, where the orphan remains. Dropping
  // the first five of those, orphan included, leaves q3, the call and its later result.
  second.messages = second.messages.filter(({ content }) => content !== 'result orphan');
  compact(second, 2, 'two');
  second.addMessage(result('d'));

  expect(textsOf(load(first.id))).toEqual(['q3', 'calling', 'result d']);
  // All three questions count as turns, q1 and q2 included, since compaction removes nothing from
  // the file.
  expect(readSessionMeta(paths, first.id)).toMatchObject({ summary: 'two', compactionCount: 2, turnCount: 3 });
});

test.each(['sync', 'async'] as const)('a failed %s write is reported and throws nothing off', async (persist) => {
  const { start, load } = sessionBench();
  const onFailure = vi.fn();
  setWriteErrorHandler(onFailure);
  whenDone(() => setWriteErrorHandler(null));
  const live = start({ persist });
  // An async session has no file until its first flush, and the rename below needs one.
  await live.flush();

  renameSync(live.file, `${live.file}.away`);
  // A directory at the file's path makes the append fail whatever the user's permissions are.
  mkdirSync(live.file);
  live.addMessage(userMessage('lost'));
  await live.flush();
  rmdirSync(live.file);
  renameSync(`${live.file}.away`, live.file);
  expect(onFailure).toHaveBeenCalledExactlyOnceWith(expect.any(Error), { file: live.file, op: 'append' });

  live.addMessage(userMessage('kept'));
  // Memory holds "lost" and "kept", so one message is replaced, but the file has only "kept".
  // Trimming one stored message would wrongly leave nothing.
  compact(live, 1, 'summary');
  await live.flush();
  expect(textsOf(load(live.id))).toEqual(['kept']);
});

test('batched entries reach the file in order', async () => {
  const { start, load } = sessionBench();
  const live = start({ persist: 'async' });
  expect(existsSync(live.file)).toBe(false);
  const texts = Array.from({ length: 50 }, (_, index) => `m${index}`);
  for (const text of texts) {
    live.addMessage(userMessage(text));
    // Starts a flush without waiting, then yields one microtask, so new entries arrive while
    // earlier writes may still be under way.
    void live.flush();
    await Promise.resolve();
  }
  await live.flush();
  expect(textsOf(load(live.id))).toEqual(texts);
});

test('a process that exits leaves its buffered entries, its index row, and a lock that is taken over', () => {
  const { paths, load } = sessionBench();
  // The child exits right after the title is set, before the 500 ms index timer can fire, so the
  // row depends on the exit handler. That handler flushes entries before the index.
  const script = `
    import { Session } from ${JSON.stringify(import.meta.resolve('./session.ts'))};
    new Session(${JSON.stringify(paths)}, null, { id: 's', persist: 'async' }).start().setTitle('Late');
    process.exit();`;
  execFileSync(process.execPath, ['--input-type=module', '-e', script]);
  expect(readFileSync(`${paths.sessions}/index.json`, 'utf8')).toContain('"title": "Late"');
  // No steal is needed: the child's process is dead, so its lock is stale and gets removed.
  expect(load('s').resume()).toMatchObject({ title: 'Late', locked: true });
});

test('a held lock is refused unless stolen, and then its old holder cannot release it', () => {
  const { paths, start, load } = sessionBench();
  const holder = start();
  const thief = load(holder.id);
  // Both sessions share a process id; the lock counts as held because its owner is among those
  // this process has written.
  expect(thief.acquireLock()).toBe(false);
  thief.resume({ steal: true });
  // The lock file now names the thief as owner, so this release must leave it in place.
  holder.releaseLock();
  expect(isSessionLocked(paths, holder.id)).toBe(true);
  thief.releaseLock();
  expect(isSessionLocked(paths, holder.id)).toBe(false);
});

test('editing the last question drops what followed it but for meta entries', async () => {
  const { paths, start } = sessionBench();
  const live = start({ persist: 'async' });
  const { id } = live.addMessage(userMessage('old', { meta: { interrupted: true, prompt: 'old prompt' } }));
  live.addMessage(assistantMessage('answer'));
  live.addUsage(usage);
  live.setTitle('Kept');
  // A notice has the user's role too, yet the edit must pass over it and find the real question.
  live.addMessage(userMessage('notice', { meta: { source: 'message' } }));

  // The answer, the usage and the notice are dropped; the title is a meta entry and stays.
  expect(await live.replaceLastUser(' new ', { expectId: id })).toEqual({ kept: 1, dropped: 3 });
  // The question keeps its id and its old prompt, loses the interrupted mark, and has its new text
  // trimmed.
  expect(live.messages).toEqual([
    { id, role: 'user', content: 'new', meta: { timestamp: expect.any(String), prompt: 'old prompt' } },
  ]);
  expect(live).toMatchObject({ title: 'Kept', usage: { totalTokens: 0 }, diskViewCount: 1 });
  // The file was rewritten, so the index row must be recomputed: one message is left of three.
  expect(getSessionSummary(paths, live.id)).toMatchObject({ messageCount: 1, lastUserMessage: 'new' });

  // A prompt equal to the text is not stored, and the old one goes as well.
  await live.replaceLastUser('newer', { prompt: 'newer' });
  expect(live.messages[0]?.meta).not.toHaveProperty('prompt');
});

// Each row gives the error code, the question to store first (none when empty), the new text and
// the expected id.
test.each([
  ['edit_content_empty', 'q', ' ', ''],
  ['edit_message_missing', '', 'new', ''],
  ['edit_stale', 'q', 'new', 'msg_other'],
  ['edit_has_attach', '<@ask:a.txt|a.txt> q', 'new', ''],
])('an edit refused with %s changes nothing', async (code, question, content, expectId) => {
  const live = sessionBench().start();
  if (question) live.addMessage(userMessage(question));
  const before = entriesOf(live);
  await expect(live.replaceLastUser(content, { expectId })).rejects.toMatchObject({ code });
  expect(entriesOf(live)).toEqual(before);
});

test('a branch takes the summary and the results of its last message, and is left closed', () => {
  const { paths, start, load } = sessionBench();
  const source = start();
  const trimmed = source.addMessage(userMessage('trimmed'));
  // Keeps nothing, so this message survives only in the file and through the summary.
  compact(source, 0, 'so far');
  source.setKnowledge(['b_1']);
  source.addMessage(userMessage('q'));
  const { id: at } = source.addMessage(calling('a', 'b'));
  source.addMessage(result('a'));
  source.addMessage(userMessage('later'));

  const branch = load(branchSessionFrom(paths, null, source, at, { title: 'Fork' }));
  expect(branch).toMatchObject({ summary: 'so far', title: 'Fork', knowledge: ['b_1'], channel: 'web' });
  // Call b had no result, so the branch stores a placeholder for it, unlike a load, which adds one
  // in memory only. The later question lies past the branch point.
  expect(textsOf(readSessionDisk(paths, branch.id))).toEqual([
    'q',
    'calling',
    'result a',
    expect.stringContaining('no result'),
  ]);
  expect(isSessionLocked(paths, branch.id)).toBe(false);
  // A compacted message is no longer a valid branch point, although the source file still has it.
  expect(() => branchSessionFrom(paths, null, source, trimmed.id)).toThrow(`branch message not found: ${trimmed.id}`);
});

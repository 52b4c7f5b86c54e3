/*
 * Turns the frames a user received into sets of message ids, task names, entry titles and file
 * marks, then checks a server against them. Frames must be recorded in the order they arrived,
 * because a tool result is credited to the latest request of its session. The sets only grow, so
 * one ledger can span several servers on the same home, and each check covers what was recorded
 * before it.
 */
import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { HistoryRow } from '../../src/common/history/rows.ts';
import type { EventFrame } from '../../src/common/protocol/frames.ts';
import type { TempHome } from '../support/home.ts';
import { contentOf, type User, workspaceOf } from './workload.ts';

/**
 * Rows are in order within a page but not across pages, since each earlier page is appended after
 * the later one. The caller only compares ids as a set.
 */
async function wholeHistory(user: User, sid: string): Promise<HistoryRow[]> {
  const { history, historyHasMore, historyBeforeCursor } = await user.ask('session_open', { sid }, 'session');
  let page = { history, hasMore: historyHasMore, beforeCursor: historyBeforeCursor };
  const rows = [...history];
  while (page.hasMore) {
    const query = { sid, before: page.history[0]?.id, beforeCursor: page.beforeCursor };
    page = await user.ask('session_history', query, 'session_history');
    rows.push(...page.history);
  }
  return rows;
}

/** All that the server has acknowledged to its user, and so must never lose. */
export function createLedger(home: TempHome) {
  const messages = new Map<string, string[]>();
  const [tasks, entries, files] = [new Set<string>(), new Set<string>(), new Set<string>()];
  // Keyed by job and tool together, so a "search" job's use of `knowledge` or a "file" job's
  // `read_file` finds no set and adds nothing.
  const madeBy: Record<string, Set<string>> = {
    'task tasks': tasks,
    'entry knowledge': entries,
    'file write_file': files,
  };
  // Kept between calls of `record`, so a result still finds its request when the frames come in
  // slices.
  const running = new Map<string, { mark: string; job: string }>();

  function note(frame: EventFrame, withMessages: boolean): void {
    const { sid = '' } = frame;
    if (withMessages && (frame.e === 'user' || frame.e === 'assistant') && frame.message.content) {
      messages.set(sid, [...(messages.get(sid) ?? []), frame.message.id]);
    }
    // Runs even when messages are left out, as tool results need the mark. For "Job m7x: file" it
    // keeps mark "m7x" and job "file".
    if (frame.e === 'user') {
      const [, mark = '', job = ''] = /^Job (\w+): (\w+)/.exec(frame.message.content) ?? [];
      running.set(sid, { mark, job });
    }
    const turn = running.get(sid);
    if (frame.e === 'tool_result' && frame.ok && turn) madeBy[`${turn.job} ${frame.name}`]?.add(turn.mark);
    if (frame.e === 'task_saved') tasks.add(frame.task.name);
  }

  return {
    /** Takes down what these frames acknowledge. */
    record(frames: EventFrame[], { messages: withMessages = true } = {}): void {
      for (const frame of frames) note(frame, withMessages);
    },

    /** Fails unless the server still has it all. Only the sessions `sids` are opened. */
    async verify(user: User, sids: Iterable<string> = messages.keys()): Promise<void> {
      // One-sided on purpose: work may be stored without its acknowledgement having arrived, so
      // extras are accepted.
      const missing = (expected: Iterable<string>, found: string[]) => [
        ...new Set(expected).difference(new Set(found)),
      ];
      for (const sid of sids) {
        if (!messages.has(sid)) continue;
        const ids = (await wholeHistory(user, sid)).map(({ id }) => id);
        assert.deepEqual(missing(messages.get(sid) ?? [], ids), [], `Messages of ${sid} are lost`);
      }

      const names = (await user.ask('task_list', {}, 'tasks')).items.map(({ name }) => name);
      assert.deepEqual(missing(tasks, names), [], 'Tasks are lost');

      const titles: string[] = [];
      // Ends at the first page that shows no mark.
      for (let offset = 0; entries.size > 0; offset += 50) {
        const page = await user.knowledge({ action: 'list', target: 'entry', offset, limit: 50 });
        assert.ok(page.e === 'invoke_result' && page.ok, `Entries cannot be listed: ${JSON.stringify(page)}`);
        const found = page.result.match(/\bm\d+x\b/g);
        if (!found) break;
        titles.push(...found);
      }
      assert.deepEqual(missing(entries, titles), [], 'Knowledge entries are lost');

      // Read straight from disk, where a missing file throws.
      for (const mark of files) assert.equal(readFileSync(join(workspaceOf(home), mark), 'utf8'), contentOf(mark));
    },

    summary: () =>
      `${[...messages.values()].flat().length} messages in ${messages.size} sessions, ${tasks.size} tasks, ` +
      `${entries.size} entries and ${files.size} files`,
  };
}

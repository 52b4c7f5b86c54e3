/*
 * Renders a message list as labelled plain text of bounded length. Messages become labelled
 * blocks, the blocks are gathered into turns that run from one user message to the next, and the
 * turns are joined whole when they fit. Otherwise whole turns are kept from both ends around a
 * note of how many were left out; when not even the first and last fit whole, those two are
 * clipped.
 */
import { localTimeText } from '../../common/message-time.ts';
import type { Message } from '../../common/message/record.ts';
import { clip } from '../../common/shorten.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import { trimmedContent } from './entries.ts';

export const DIALOGUE_MAX_CHARS = 5000;

const RESULT_PREVIEW_CHARS = 400;
const HEAD_SHARE = 0.45;
const GAP = '\n\n';

/** A conversation as labelled text; a long one keeps as many of its first and last turns as fit. */
export function formatSessionDialogue(messages: readonly Message[], t: Translate): string {
  const turns = turnsOf(messages, t);
  if (turns.length <= 1) return clip(turns[0] ?? '', DIALOGUE_MAX_CHARS);
  // Starts one gap below zero because n turns have n - 1 gaps: turns of 10 and 20 characters give
  // -2 + 12 + 22 = 32.
  const length = turns.reduce((sum, turn) => sum + GAP.length + turn.length, -GAP.length);
  return length <= DIALOGUE_MAX_CHARS ? turns.join(GAP) : fitTurns(turns, t);
}

/** The local hour of a time as `YYYY-MM-DD-HH`, or '' when it does not parse. */
export function dialogueHourKey(value: string | number | undefined): string {
  return localTimeText(value).slice(0, 13).replace(' ', '-');
}

function turnsOf(messages: readonly Message[], t: Translate): string[] {
  const turns: string[][] = [];
  let labelledHour = '';
  for (const message of messages) {
    const blocks = blocksOf(message, t);
    // Skipped before the hour is looked at, so a message that shows nothing cannot use up the
    // hour's label.
    if (blocks.length === 0) continue;
    const time = message.meta?.timestamp;
    const hour = dialogueHourKey(time);
    if (hour && hour !== labelledHour) {
      blocks[0] = `[${localTimeText(time)}] ${blocks[0]}`;
      labelledHour = hour;
    }
    const open = turns.at(-1);
    if (open && message.role !== 'user') open.push(...blocks);
    else turns.push(blocks);
  }
  return turns.map((blocks) => blocks.join(GAP));
}

function blocksOf(message: Message, t: Translate): string[] {
  const text = trimmedContent(message);
  if (message.role === 'assistant') {
    const calls = (message.toolCalls ?? []).map(({ name }) => `${t('sessionTool.dialogueTool')}: ${name || 'tool'}`);
    return text ? [`${t('sessionTool.dialogueAssistant')}: ${text}`, ...calls] : calls;
  }
  if (text && message.role === 'user') return [`${t('sessionTool.dialogueUser')}: ${text}`];
  if (text && message.role === 'tool') {
    const preview = clip(text.replace(/\s+/g, ' '), RESULT_PREVIEW_CHARS);
    return [`${t('sessionTool.dialogueToolResult')}: ${message.name || 'tool'} — ${preview}`];
  }
  return [];
}

function fitTurns(turns: string[], t: Translate): string {
  const marker = (kept: number) =>
    kept < turns.length ? t('sessionTool.dialogueOmitted', { n: turns.length - kept }) : '';
  const join = (pieces: string[]) => pieces.filter(Boolean).join(GAP);
  // `tail` must stay at least 1, since `slice(-0)` would return every turn.
  const keep = (head: number, tail: number) =>
    join([...turns.slice(0, head), marker(head + tail), ...turns.slice(-tail)]);
  const fits = (head: number, tail: number) =>
    head + tail <= turns.length && keep(head, tail).length <= DIALOGUE_MAX_CHARS;

  let [head, tail] = [1, 1];
  // Each pass tries one more turn at either end, and a long turn on one side does not stop the
  // other from growing. A pass that adds nothing ends the loop.
  for (let before = 0; head + tail > before;) {
    before = head + tail;
    if (fits(head + 1, tail)) head++;
    if (fits(head, tail + 1)) tail++;
  }
  if (fits(head, tail)) return keep(head, tail);

  const omitted = marker(2);
  // With an omission note of 30 characters the budget is 4968, split into 2235 for the head and
  // 2731 for the tail; with the note and two gaps that makes 5000.
  const budget = DIALOGUE_MAX_CHARS - (omitted ? omitted.length + GAP.length : 0);
  const headBudget = Math.floor(budget * HEAD_SHARE);
  return join([clip(turns[0] ?? '', headBudget), omitted, clip(turns.at(-1) ?? '', budget - headBudget - GAP.length)]);
}

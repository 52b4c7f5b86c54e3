// An uninterrupted stretch of thinking, tool calls and sub-agents is drawn as one run.

import type { AssistantItem, ChatItem, SubagentItem, ToolItem } from '../turn/items.ts';

export type Activity = ToolItem | SubagentItem;
export type Step = Activity | AssistantItem;

export interface Entry<Item = Step> {
  item: Item;
  /** The position in the whole list. */
  index: number;
}

type ItemRow = Entry<ChatItem> & { kind: 'item' };

export interface RunRow {
  kind: 'tools';
  key: string;
  list: Entry[];
  index: number;
}

export type Row = ItemRow | RunRow;

/** All that grouping needs to know of an item. A blank reply is a model call that only called tools. */
export type ItemRole = 'activity' | 'thinking' | 'live-thinking' | 'blank' | 'live-reply' | 'other';

const SUBAGENT_ENDS = ['done', 'error', 'killed', 'aborted'];

export function hasVisibleReply(content: string | null | undefined): boolean {
  return /\S/.test(content ?? '');
}

export function roleOf(item: ChatItem): ItemRole {
  if (item.kind === 'tool' || item.kind === 'subagent') return 'activity';
  if (item.kind !== 'assistant') return 'other';
  if (hasVisibleReply(item.content)) return item.streaming ? 'live-reply' : 'other';
  if (hasVisibleReply(item.thinking)) return item.streaming ? 'live-thinking' : 'thinking';
  return item.streaming ? 'other' : 'blank';
}

export function isThinkOnly(item: ChatItem): boolean {
  return roleOf(item) === 'thinking' || isLiveThinking(item);
}

export function isLiveThinking(item: ChatItem): boolean {
  return roleOf(item) === 'live-thinking';
}

export function subagentRunning(phase: string): boolean {
  return !SUBAGENT_ENDS.includes(phase);
}

export function isRunning(item: ChatItem): boolean {
  return item.kind === 'subagent' ? subagentRunning(item.phase) : item.kind === 'tool' && item.ok == null;
}

/** `role` may answer from a cache, so that a growing text does not have the whole list grouped again. */
export function buildRows(items: readonly ChatItem[], role = roleOf): Row[] {
  const rows: Row[] = [];
  let stretch: Entry[] = [];

  const joins = (item: ChatItem): item is Step => ['activity', 'thinking', 'live-thinking'].includes(role(item));

  function endStretch(): void {
    const [first, ...others] = stretch;
    if (!first) return;
    const isRun = others.length
      ? stretch.some(({ item }) => role(item) === 'activity')
      : role(first.item) === 'live-thinking';
    if (isRun) rows.push({ kind: 'tools', key: runGroupKey(first), list: stretch, index: first.index });
    else rows.push(...stretch.map((entry) => ({ kind: 'item' as const, ...entry })));
    stretch = [];
  }

  items.forEach((item, index) => {
    if (joins(item)) {
      stretch.push({ item, index });
    } else if (role(item) !== 'blank') {
      endStretch();
      rows.push({ kind: 'item', item, index });
    }
  });
  endStretch();
  return rows;
}

function runGroupKey({ item, index }: Entry): string {
  return item.kind === 'assistant' ? item.id || item.time || `th${index}` : itemId(item) || `t${index}`;
}

export function itemId(item: ChatItem): string {
  if (item.kind === 'tool') return item.callId;
  if (item.kind === 'subagent') return item.subId;
  return 'id' in item ? item.id : '';
}

export function rowKey(row: Row): string {
  return row.kind === 'tools' ? `tg-${row.key}` : itemId(row.item) || `i${row.index}`;
}

export function stepName(item: Activity): string {
  return (item.kind === 'tool' && item.title) || item.name;
}

export function summarizeToolRun(steps: readonly Step[]) {
  const activities = steps.filter((step) => step.kind !== 'assistant');
  const running = activities.filter(isRunning);
  const ok = activities.filter((step) => (step.kind === 'tool' ? step.ok === true : step.phase === 'done')).length;
  return {
    total: activities.length,
    running: running.length,
    ok,
    fail: activities.length - running.length - ok,
    thinks: steps.length - activities.length,
    names: [...new Set(activities.map(stepName).filter(Boolean))],
    current: running[0] ?? null,
    last: activities.at(-1) ?? null,
  };
}

/** Whatever comes after a run ends it, even when one of its tools never reported back. */
export function runGroupSealed({ list }: RunRow, items: readonly ChatItem[]): boolean {
  for (let index = (list.at(-1)?.index ?? Infinity) + 1; index < items.length; index++) {
    const item = items[index];
    if (item && (item.kind !== 'assistant' || hasVisibleReply(item.content) || hasVisibleReply(item.thinking)))
      return true;
  }
  return false;
}

/** While the turn is busy, a run keeps working through the gaps between its tools. */
export function runGroupActive(row: RunRow, items: readonly ChatItem[], busy: boolean): boolean {
  return !runGroupSealed(row, items) && (busy || row.list.some(({ item }) => isRunning(item) || isLiveThinking(item)));
}

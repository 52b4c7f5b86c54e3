import type { UserNavEntry } from '../../../src/common/history/outline.ts';
import type { ChatItem, UserItem } from '../../../web/chat/turn/items.ts';

export interface OutlineRow extends UserNavEntry {
  /** The question's place in the loaded list, or -1 when it is not loaded. */
  index: number;
  /** Counted from 1. */
  n: number;
}

export type OutlineLine = { key: string } & ({ type: 'date'; label: string } | ({ type: 'item' } & OutlineRow));

/** Tells questions apart, also one that the server has not given an id yet. */
export function navKey({ id, index }: { id: string; index: number | string }): string {
  return id || `i:${index}`;
}

/** The loaded questions by their keys. */
function userNavItems(items: readonly ChatItem[], labelOf: (question: UserItem) => string) {
  const loaded = new Map<string, Omit<OutlineRow, 'n'>>();
  items.forEach((item, index) => {
    if (item.kind !== 'user') return;
    const row = { id: item.id, index, label: labelOf(item), time: item.time };
    if (!loaded.has(navKey(row))) loaded.set(navKey(row), row);
  });
  return loaded;
}

/** The server's outline of the whole session, followed by the loaded questions that are newer than it. */
export function mergeUserNav(
  stored: readonly UserNavEntry[],
  items: readonly ChatItem[],
  labelOf: (question: UserItem) => string,
): OutlineRow[] {
  const loaded = userNavItems(items, labelOf);
  const rows = new Map<string, Omit<OutlineRow, 'n'>>();
  stored.forEach(({ id, label, time }, position) => {
    const twin = loaded.get(id);
    // The server labels a question by its stored text, in which a reference is a raw marker.
    const row = { id, index: twin?.index ?? -1, label: twin?.label || label, time: time || (twin?.time ?? '') };
    if (!rows.has(id)) rows.set(id || `stored:${position}`, row);
  });
  for (const [key, row] of loaded) if (!rows.has(key)) rows.set(key, row);
  return [...rows.values()].map((row, position) => ({ ...row, n: position + 1 }));
}

/** The rows with a date before the first of each day. */
export function userNavDateRows(rows: readonly OutlineRow[], locale: string): OutlineLine[] {
  const format = new Intl.DateTimeFormat(locale);
  let lastDate = '';
  return rows.flatMap((row): OutlineLine[] => {
    const line = { ...row, type: 'item' as const, key: `item:${row.id || row.index}` };
    const time = Date.parse(row.time);
    const date = Number.isNaN(time) ? lastDate : format.format(time);
    if (date === lastDate) return [line];
    lastDate = date;
    return [{ type: 'date', key: `date:${date}:${row.n}`, label: date }, line];
  });
}

/** Which of the rows with these top edges is being read: the last that has passed the reading line. */
export function userNavActive(tops: readonly number[], readingLine: number, atBottom = false): number {
  return Math.max(0, atBottom ? tops.length - 1 : tops.findLastIndex((top) => top <= readingLine));
}

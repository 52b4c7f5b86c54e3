import { computed, type ComputedRef } from 'vue';
import type { ChatItem } from '../turn/items.ts';
import { buildRows, type ItemRole, roleOf, type Row, rowKey } from './runs.ts';

/** The least number of rows in a part that another one follows. */
const PART_ROWS = 24;

/** Rows that share an element, so that one which grows has the browser lay out its own part and not hundreds of rows. */
interface Part {
  key: string;
  rows: { key: string; row: Row }[];
}

/** The rows of a list. They are grouped again when an item changes its role, not at every character that streams in. */
export function useRows(items: () => readonly ChatItem[]) {
  const roles = new WeakMap<ChatItem, ComputedRef<ItemRole>>();

  function cachedRole(item: ChatItem): ItemRole {
    if (item.kind !== 'assistant' || !item.streaming) return roleOf(item);
    const role = roles.get(item) ?? computed(() => roleOf(item));
    roles.set(item, role);
    return role.value;
  }

  const rows = computed(() => {
    // Some providers number their calls afresh in every turn, and keys must not repeat.
    const seen = new Set<string>();
    return buildRows(items(), cachedRole).map((row) => {
      const key = seen.has(rowKey(row)) ? `${rowKey(row)}@${row.index}` : rowKey(row);
      seen.add(key);
      return { key, row };
    });
  });

  /** The rows that begin a part. They go on to do so when others come before them, or each would be drawn anew. */
  const heads = new Set<string>();

  const parts = computed(() => {
    const found: Part[] = [];
    for (const { key, row } of rows.value) {
      const last = found.at(-1);
      const isQuestion = row.kind === 'item' && row.item.kind === 'user';
      if (last && !heads.has(key) && !(isQuestion && last.rows.length >= PART_ROWS)) {
        last.rows.push({ key, row });
        continue;
      }
      heads.add(key);
      found.push({ key, rows: [{ key, row }] });
    }
    return found;
  });

  return { parts, replyIsStreaming: computed(() => items().some((item) => cachedRole(item) === 'live-reply')) };
}

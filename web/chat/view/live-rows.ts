import { computed, type ComputedRef } from 'vue';
import type { ChatItem } from '../turn/items.ts';
import { buildRows, type ItemRole, roleOf, rowKey } from './runs.ts';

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

  return { rows, replyIsStreaming: computed(() => items().some((item) => cachedRole(item) === 'live-reply')) };
}

import type { ChatItem } from '../../../web/chat/turn/items.ts';

export const ITEMS_MAX = 600;
export const ITEMS_KEEP = 500;

/**
 * How many items to cut from the head of a list that has grown beyond `max`, so that about `keep` stay.
 * The cut falls on a stored message, whose id can page the rest back in: a question if there is one.
 */
export function headTrimCount(items: readonly ChatItem[], max = ITEMS_MAX, keep = ITEMS_KEEP): number {
  if (items.length <= max) return 0;
  const from = Math.max(1, items.length - keep);
  for (const kinds of [['user'], ['user', 'assistant']]) {
    const fits = (item: ChatItem) => kinds.includes(item.kind) && 'id' in item && !!item.id;
    const later = items.slice(from, -1).findIndex(fits);
    if (later >= 0) return from + later;
    const earlier = items.slice(0, from).findLastIndex(fits);
    if (earlier > 0) return earlier;
  }
  return 0;
}

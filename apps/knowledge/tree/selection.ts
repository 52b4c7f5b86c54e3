import { nodesAbove, type TreeIndex } from './loaded-tree.ts';

/** Names a selected document. Only documents can be selected; anything else has an empty key. */
export function selKey(item: { kind?: string; id?: string } | null | undefined): string {
  const isEntry = item?.kind === undefined || item.kind === 'entry';
  return isEntry && item?.id ? `entry:${item.id}` : '';
}

/** The keys from the anchor to the target, in the order of the list. */
export function selectRange(keys: readonly string[], anchor: string, target: string): string[] {
  const ends = [keys.indexOf(anchor), keys.indexOf(target)];
  if (ends.includes(-1)) return target ? [target] : [];
  return keys.slice(Math.min(...ends), Math.max(...ends) + 1);
}

/** Without the items that lie below others, so that moving or deleting takes each once. */
export function pruneNestedSelection<Item extends { id: string }>(items: readonly Item[], index: TreeIndex): Item[] {
  const ids = new Set(items.map(({ id }) => id));
  return items.filter(({ id }) => id && !nodesAbove(index, id).some((above) => above.id !== id && ids.has(above.id)));
}

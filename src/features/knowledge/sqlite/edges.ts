// What the two tables of related edges, the store's and the index's, have in common.
import type { RelatedEdge } from '../../../common/knowledge/records.ts';

/** Each source with its edges. */
export type GroupedEdges = [from: string, edges: RelatedEdge[]][];

/** The SQL condition for a target that is the entry `?1`, of this base or as `<kb>/<id>`. */
export const MENTIONS_ENTRY = "(to_ref = ?1 OR substr(to_ref, -length(?1) - 1) = '/' || ?1)";

/** Groups rows that are ordered by their source. */
export function groupEdges(rows: (RelatedEdge & { from: string })[]): GroupedEdges {
  const groups: GroupedEdges = [];
  for (const { from, ...edge } of rows) {
    const last = groups.at(-1);
    if (last?.[0] === from) last[1].push(edge);
    else groups.push([from, [edge]]);
  }
  return groups;
}

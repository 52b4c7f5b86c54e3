/*
 * Sorts the links around one entry into outgoing, incoming and missing rows. Edges of the graph
 * are first gathered by the key of their other end, and the entry's own links are then laid over
 * them, so that a link set by the user hides a found one to the same entry. Each surviving key is
 * filled in from its graph node, or from the key itself where there is none. Nothing is kept
 * between calls.
 */
import type { EntryLink } from '../../../src/common/knowledge/entry.ts';
import type { GraphEdge, GraphNode, RelatedGraph } from '../../../src/common/knowledge/graph.ts';
import { entryLinkKey, splitKey } from '../../../src/common/knowledge/link-keys.ts';

/** An entry that is linked with the open one. */
export interface RelatedRow extends Omit<GraphNode, 'dist'>, Pick<GraphEdge, 'rel' | 'origin' | 'via' | 'note'> {
  /** `<kb>/<id>`. */
  key: string;
  dist: number;
  dir: 'out' | 'in';
}

export interface RelatedRows {
  out: RelatedRow[];
  in: RelatedRow[];
  /** Links whose entry is gone. */
  missing: RelatedRow[];
}

type Relation = Pick<GraphEdge, 'rel' | 'origin' | 'via' | 'note'>;

/** The links of the entry `centre`: first those that the user set, then what was found around it. */
export function classifyRelatedRows(
  graph: Pick<RelatedGraph, 'nodes' | 'edges'> | null,
  centre: string,
  entryLinks: readonly Pick<EntryLink, 'to' | 'rel'>[] = [],
): RelatedRows {
  const { kb: ownKb } = splitKey(centre);
  const nodes = new Map((graph?.nodes ?? []).map((node) => [`${node.kb}/${node.id}`, node]));
  const outgoing = new Map<string, Relation>();
  const incoming = new Map<string, Relation>();
  for (const { from, to, rel, origin, via, note } of graph?.edges ?? []) {
    const relation = { rel: rel || 'related', origin: origin || 'inferred', via, note };
    // Links of the entry to itself are dropped. Of several edges to one target the last counts, of
    // several from one source the first.
    if (from === centre && to !== centre) outgoing.set(to, relation);
    else if (to === centre && from !== centre && !incoming.has(from)) incoming.set(from, relation);
  }

  function rowOf(key: string, dir: RelatedRow['dir'], relation: Relation, fallback = ''): RelatedRow {
    const node = nodes.get(key);
    // A key without a slash is taken as an id in the centre's own base.
    const { kb, id } = node ?? (key.includes('/') ? splitKey(key) : { kb: ownKb, id: key });
    const { path = '', tags = [], dist = 1 } = node ?? {};
    const title = node?.title || fallback || id;
    const place = { key, kb, id, title, path, tags, dist: dist || 1 };
    // An entry without a node in the graph counts as missing, so with a null graph all the user's
    // links do.
    return { ...place, ...relation, dir, missing: node?.missing ?? true };
  }

  const out = new Map<string, RelatedRow>();
  for (const { to, rel } of entryLinks) {
    const key = entryLinkKey(to, ownKb);
    const relation = { rel: rel || 'related', origin: 'manual', via: 'user', note: '' };
    // The first of duplicate links wins. The last part of `to` serves as title when the node has
    // none.
    if (key && !out.has(key)) out.set(key, rowOf(key, 'out', relation, to.split('/').at(-1)));
  }
  for (const [key, relation] of outgoing) if (!out.has(key)) out.set(key, rowOf(key, 'out', relation));
  const rows = [...out.values()];
  return {
    out: rows.filter((row) => !row.missing),
    in: [...incoming].flatMap(([key, relation]) => (out.has(key) ? [] : rowOf(key, 'in', relation))),
    missing: rows.filter((row) => row.missing),
  };
}

/** The label of where a link comes from. */
export function originLabelOf(origin: string, labels: Readonly<Partial<Record<string, string>>>): string {
  // Any other origin reads as `manual`; a word without a label is returned as it is.
  const known = ['declared', 'inferred', 'pending'].includes(origin) ? origin : 'manual';
  return labels[known] ?? known;
}

import type { EntryLink } from '../../../src/common/knowledge/entry.ts';
import type { RelatedGraph } from '../../../src/common/knowledge/graph.ts';
import { classifyRelatedRows } from './related-rows.ts';

const MAX_CHIPS = 8;

/** A related document, as it is named below a text. */
export interface RelatedChip {
  key: string;
  kb: string;
  id: string;
  title: string;
  origin: string;
}

export interface ReadRelated {
  chips: RelatedChip[];
  /** The length of the longest chain of parents above the document. */
  parents: number;
}

/** The documents that a reader can go to next: first those on the paths that lead away, then the others. */
export function readRelated(graph: RelatedGraph, centre: string, links: readonly EntryLink[]): ReadRelated {
  const paths = graph.paths ?? [];
  const rows = classifyRelatedRows(graph, centre, links);
  const near = [
    ...paths.flatMap(({ nodes }) => nodes.slice(1).map((node) => ({ ...node, origin: node.origin || 'declared' }))),
    ...rows.out,
    ...rows.in.filter(({ missing }) => !missing),
  ];
  const gone = new Set(graph.nodes.flatMap(({ kb, id, missing }) => (missing ? `${kb}/${id}` : [])));
  const chips = new Map<string, RelatedChip>();
  for (const { kb, id, title, origin } of near) {
    const key = `${kb}/${id}`;
    if (!chips.has(key) && !gone.has(key))
      chips.set(key, { key, kb, id, title: title || id, origin: origin || 'manual' });
  }
  const chains = paths.filter(({ rel }) => (rel || 'parent') === 'parent').map(({ nodes }) => nodes.length - 1);
  return { chips: [...chips.values()].slice(0, MAX_CHIPS), parents: Math.max(0, ...chains) };
}

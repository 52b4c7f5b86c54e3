// The documents of a base as stars, and their relations as lines. A star's key is `<kb>/<id>`, a line's `<from>><to>`.

import type { GraphEdge } from '../../../src/common/knowledge/graph.ts';
import type { TermCount } from '../../../src/common/knowledge/records.ts';
import { clipLabel } from '../links/related-chart.ts';

export interface PlanetNode {
  kb: string;
  id: string;
  title: string;
  path: string;
  tags: readonly string[];
  summary: string;
  /** It is known to have relations. */
  hasLinks: boolean;
  pinned: boolean;
  updatedAt: string;
  parentId: string;
}

export type PlanetEdge = Pick<GraphEdge, 'from' | 'to' | 'rel' | 'origin'>;

export interface PlanetGraph {
  nodes: readonly PlanetNode[];
  edges: readonly PlanetEdge[];
}

export const NO_GRAPH: PlanetGraph = { nodes: [], edges: [] };

export const PLANET_ORIGIN_ORDER = ['manual', 'declared', 'inferred'];
const PLANET_EDGE_MAX = 600;
const LEAST_TERM = 2;

export const nodeKey = ({ kb, id }: Pick<PlanetNode, 'kb' | 'id'>) => `${kb}/${id}`;
export const edgeKey = ({ from, to }: Pick<PlanetEdge, 'from' | 'to'>) => `${from}>${to}`;
export const relOf = ({ rel }: Pick<PlanetEdge, 'rel'>) => rel || 'related';
export const originOf = ({ origin }: Pick<PlanetEdge, 'origin'>) => origin || 'manual';

/** The document at the top of the tree that an entry belongs to. */
export const topDocOf = (path = ''): string => path.replace(/^\/+/, '').split('/')[0] ?? '';

export function planetDisplayTitle({ title, path, id }: Pick<PlanetNode, 'title' | 'path' | 'id'>): string {
  const leaf = path.split('/').at(-1)?.replace(/\.md$/i, '') ?? '';
  return title.trim() || leaf || id;
}

export function planetHoverText(node: PlanetNode, group: string): string {
  return [clipLabel(planetDisplayTitle(node), 24), group].filter(Boolean).join('\n');
}

/** What somebody has taken the trouble to give a document. */
export function planetComplete({ tags, summary, hasLinks }: Pick<PlanetNode, 'tags' | 'summary' | 'hasLinks'>) {
  return { tags: tags.length > 0, summary: summary.trim() !== '', links: hasLinks };
}

/** Something is missing. `linked` holds the keys of all stars with lines. */
export function planetIsGap(node: PlanetNode, linked?: ReadonlySet<string>): boolean {
  const { tags, summary, links } = planetComplete(node);
  return !tags || !summary || !(linked ? linked.has(nodeKey(node)) : links);
}

/** From 0 to 1, and always the same for the same text: the map looks alike at each visit. */
export function planetHash01(text: string): number {
  let hash = 0x811c9dc5;
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 0x01000193);
  return ((hash >>> 0) % 10_000) / 10_000;
}

/** How much a document matters: by its relations, and by the words of the base that name it. */
export function planetNodeScore(
  { title, path, tags }: Partial<PlanetNode>,
  { degree = 0, terms = [] }: { degree?: number; terms?: readonly TermCount[] } = {},
): number {
  const names = [title, path, ...(tags ?? [])].join('\n').toLowerCase();
  return terms.reduce(
    (score, { term, count }) => {
      const word = term.trim().toLowerCase();
      if (word.length < LEAST_TERM || !names.includes(word)) return score;
      return score + 0.35 + Math.min(1.2, 0.25 * Math.log(1 + (count || 1)));
    },
    Math.log(1 + Math.max(0, degree)),
  );
}

export function countDegrees(edges: readonly PlanetEdge[]): Map<string, number> {
  const degrees = new Map<string, number>();
  for (const key of edges.flatMap(({ from, to }) => [from, to])) degrees.set(key, (degrees.get(key) ?? 0) + 1);
  return degrees;
}

export type Scores = ReadonlyMap<string, number>;

export function planetScoreMap({ nodes, edges }: PlanetGraph, terms: readonly TermCount[]): Map<string, number> {
  const degrees = countDegrees(edges);
  return new Map(
    nodes.map((node) => [nodeKey(node), planetNodeScore(node, { degree: degrees.get(nodeKey(node)) ?? 0, terms })]),
  );
}

interface FillOptions {
  /** Keys of the stars that are there. */
  have: ReadonlySet<string>;
  terms: readonly TermCount[];
  /** Documents that have related ones below them. */
  linkedParents: ReadonlySet<string>;
  limit: number;
}

/** The documents without relations that are worth a star, the best first. */
export function pickPlanetFill(items: readonly PlanetNode[], { have, terms, linkedParents, limit }: FillOptions) {
  const pool = [...new Map(items.toReversed().map((item) => [nodeKey(item), item])).values()]
    .toReversed()
    .filter((item) => item.id && !have.has(nodeKey(item)));
  const byAge = pool.toSorted((a, b) => (a.updatedAt < b.updatedAt ? 1 : a.updatedAt > b.updatedAt ? -1 : 0));
  const freshness = new Map(byAge.map((item, at) => [item, 1 - at / pool.length]));
  const score = (item: PlanetNode) =>
    planetNodeScore(item, { terms }) +
    (item.pinned ? 2 : 0) +
    (linkedParents.has(item.parentId) ? 1 : 0) +
    (item.tags.length > 0 ? 0.3 : 0) +
    0.5 * (freshness.get(item) ?? 0);
  return pool
    .map((item) => ({ item, score: score(item) }))
    .toSorted((a, b) => b.score - a.score)
    .slice(0, Math.max(0, limit))
    .map(({ item }) => item);
}

/** The lines that are drawn: first those within a group, then those between the stars that matter. */
export function samplePlanetEdges({ nodes, edges }: PlanetGraph, scores: Scores, max = PLANET_EDGE_MAX): PlanetEdge[] {
  const groups = new Map(nodes.map((node) => [nodeKey(node), topDocOf(node.path)]));
  const degrees = countDegrees(edges);
  const weight = (key: string) => 8 * (scores.get(key) ?? 0) + (degrees.get(key) ?? 0);
  return edges
    .map((edge) => {
      const group = groups.get(edge.from);
      return { edge, score: (group && group === groups.get(edge.to) ? 400 : 0) + weight(edge.from) + weight(edge.to) };
    })
    .toSorted((a, b) => b.score - a.score)
    .slice(0, max)
    .map(({ edge }) => edge);
}

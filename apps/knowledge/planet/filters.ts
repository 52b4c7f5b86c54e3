import {
  edgeKey,
  nodeKey,
  originOf,
  planetDisplayTitle,
  type PlanetGraph,
  planetIsGap,
  type PlanetNode,
  relOf,
  topDocOf,
} from './model.ts';

export interface PlanetFilter {
  origin: string;
  group: string;
  rel: string;
}

/** Lines by their origin and relation, and only the stars that have one. A group keeps all of its stars. */
export function filterPlanetGraph(graph: PlanetGraph, { origin, group, rel }: PlanetFilter): PlanetGraph {
  const members = graph.nodes.filter(({ path }) => !group || topDocOf(path) === group);
  const keys = new Set(members.map(nodeKey));
  const edges = graph.edges.filter(
    (edge) =>
      keys.has(edge.from) &&
      keys.has(edge.to) &&
      (!origin || originOf(edge) === origin) &&
      (!rel || relOf(edge) === rel),
  );
  if (!origin && !rel) return { nodes: members, edges };
  const linked = new Set(edges.flatMap(({ from, to }) => [from, to]));
  return { nodes: members.filter((node) => linked.has(nodeKey(node))), edges };
}

const countBy = <Item>(items: readonly Item[], keyOf: (item: Item) => string): Map<string, number> =>
  new Map([...Map.groupBy(items, keyOf)].map(([key, group]) => [key, group.length]));

/** How many stars each group has, and how many lines each origin and relation. */
export function planetFacetRows({ nodes, edges }: PlanetGraph) {
  return {
    groups: countBy(nodes, ({ path }) => topDocOf(path)),
    origins: countBy(edges, originOf),
    rels: countBy(edges, relOf),
  };
}

/** "gaps" shows what lacks something, "pending" what has links that nobody has confirmed. */
export type PlanetLens = '' | 'gaps' | 'pending';

/** What stands out among the stars. */
export interface PlanetStyle {
  query: string;
  /** Keys of stars. */
  pending: ReadonlySet<string>;
  lens: PlanetLens;
  selected: string;
  /** Keys of stars and lines; all others step back. */
  highlight: ReadonlySet<string> | null;
  /** Pairs of keys that are joined though they have no line. */
  links: readonly (readonly [string, string])[];
}

export function planetNodeMatchesStyle(
  node: PlanetNode,
  { query, lens, pending }: Pick<PlanetStyle, 'query' | 'lens' | 'pending'>,
  linked: ReadonlySet<string>,
): boolean {
  const words = query.trim().toLowerCase();
  if (words && ![planetDisplayTitle(node), nodeKey(node)].some((name) => name.toLowerCase().includes(words))) {
    return false;
  }
  if (lens === 'gaps') return planetIsGap(node, linked);
  return lens !== 'pending' || pending.has(nodeKey(node));
}

/** The star, its lines and what is at their other ends. */
export function around({ edges }: PlanetGraph, key: string): Set<string> {
  const near = edges.filter(({ from, to }) => from === key || to === key);
  return new Set([key, ...near.flatMap((edge) => [edge.from, edge.to, edgeKey(edge)])]);
}

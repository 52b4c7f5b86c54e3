// Builds graphs from the stores and from snapshots of stored edges. Nothing here waits.
import type { GraphEdge, GraphNode, GraphPath, RelatedGraph } from '../../../common/knowledge/graph.ts';
import { entryLinkKey, splitKey } from '../../../common/knowledge/link-keys.ts';
import type { KbStore } from '../providers/complete-store.ts';
import type { RelatedSnapshot } from './store.ts';

/** The open bases, by id. */
export type Stores = ReadonlyMap<string, KbStore>;

export const MAX_DEPTH = 4;
const MAX_PATHS = 8;

export type Walk = 'out' | 'in' | 'both';

/** Each base's stored edges, by its id. */
export type Snapshots = ReadonlyMap<string, RelatedSnapshot>;

function* edgesOfBase(stores: Stores, kb: string, snapshot?: RelatedSnapshot): Generator<GraphEdge> {
  for (const { id, links } of stores.get(kb)?.allEntries() ?? []) {
    for (const { to: target, rel, note = '' } of links) {
      const to = resolveLinkTarget(stores, kb, target);
      if (to) yield { from: `${kb}/${id}`, to, rel, origin: 'manual', via: 'user', note };
    }
  }
  for (const [id, edges] of snapshot?.outbound ?? []) {
    for (const { to: target, rel, origin, via, note, score } of edges) {
      const to = !snapshot?.isDismissed(id, target) && resolveLinkTarget(stores, kb, target);
      if (to) yield { from: entryLinkKey(id, kb), to, rel, origin, via, note, score };
    }
  }
}

interface EdgeSources {
  stores: Stores;
  /** Without it, only the manual links. */
  extraByKb?: Snapshots;
  onlyKb?: string;
  /** The keys of the nodes that an edge must leave. */
  onlyFrom?: ReadonlySet<string>;
  rel?: string;
}

/** A manual link hides a stored edge of the same kind between the same two entries. */
export function collectMergedEdges({ stores, extraByKb, onlyKb, onlyFrom, rel }: EdgeSources): GraphEdge[] {
  const merged = new Map<string, GraphEdge>();
  for (const kb of onlyKb ? [onlyKb] : stores.keys()) {
    for (const edge of edgesOfBase(stores, kb, extraByKb?.get(kb))) {
      const key = `${edge.from}>${edge.to}:${edge.rel}`;
      const wanted = (!rel || edge.rel === rel) && (!onlyFrom || onlyFrom.has(edge.from));
      if (wanted && !merged.has(key)) merged.set(key, edge);
    }
  }
  return [...merged.values()];
}

type Step = [edge: GraphEdge, reached: string];

/** The steps that can be taken from each node, in the order of the edges. */
export function stepsOver(edges: readonly GraphEdge[], walk: Walk): (key: string) => Step[] {
  const steps = new Map<string, Step[]>();
  const add = (key: string, step: Step) => steps.get(key)?.push(step) ?? steps.set(key, [step]);
  for (const edge of edges) {
    if (walk !== 'in') add(edge.from, [edge, edge.to]);
    if (walk !== 'out') add(edge.to, [edge, edge.from]);
  }
  return (key) => steps.get(key) ?? [];
}

function graphNode(stores: Stores, key: string, dist: number): GraphNode {
  const { kb, id } = splitKey(key);
  const meta = stores.get(kb)?.getMeta(id);
  return { kb, id, dist, title: meta?.title ?? '', path: meta?.path ?? '', tags: meta?.tags ?? [], missing: !meta };
}

/** The first few paths that pass no node twice and can go no further, the longest first. */
function walkPaths(stepsFrom: (key: string) => Step[], start: string, depth: number): Step[][] {
  function* extend(path: Step[], at: string): Generator<Step[]> {
    const isNew = ([, key]: Step) => key !== start && path.every(([, passed]) => passed !== key);
    const onward = path.length < depth ? stepsFrom(at).filter(isNew) : [];
    if (onward.length === 0 && path.length > 0) yield path;
    for (const step of onward) yield* extend([...path, step], step[1]);
  }
  const endOf = (path: Step[]) => path.at(-1)?.[1] ?? '';
  return [...extend([], start).take(MAX_PATHS)].sort((a, b) => b.length - a.length || endOf(a).localeCompare(endOf(b)));
}

function decoratePath(stores: Stores, start: string, path: Step[]): GraphPath {
  function named(key: string) {
    const { kb, id, title } = graphNode(stores, key, 0);
    return { kb, id, title };
  }
  const nodes = [named(start), ...path.map(([{ origin, via }, key]) => ({ ...named(key), origin, via }))];
  const edges = path.map(([edge]) => edge);
  return { rel: edges[0]?.rel ?? 'related', nodes, edges, note: nodes.map(({ id, title }) => title || id).join(' → ') };
}

export interface Neighbourhood {
  start: string;
  depth: number;
  walk: Walk;
  rel?: string;
}

/** What lies within `depth` hops of an entry. Paths follow one direction: outward, unless the walk is inward. */
export function relatedGraph(request: EdgeSources & Neighbourhood & { paths?: boolean }): RelatedGraph {
  const { stores, start, depth, walk } = request;
  const all = collectMergedEdges(request);
  const stepsFrom = stepsOver(all, walk);
  const distances = new Map([[start, 0]]);
  const edges = new Set<GraphEdge>();
  // A map's iterator also visits what is added meanwhile, which makes it the queue of the search.
  for (const [key, dist] of distances) {
    for (const [edge, reached] of dist < depth ? stepsFrom(key) : []) {
      edges.add(edge);
      if (!distances.has(reached)) distances.set(reached, dist + 1);
    }
  }
  const graph = { nodes: [...distances].map(([key, dist]) => graphNode(stores, key, dist)), edges: [...edges] };
  if (!request.paths) return graph;
  const paths = walkPaths(stepsOver(all, walk === 'in' ? 'in' : 'out'), start, depth);
  return { ...graph, paths: paths.map((path) => decoratePath(stores, start, path)) };
}

export interface BaseScope {
  kb: string;
  rel?: string;
  /** Without it, edges of every origin. */
  origin?: string;
  /** The keys that an edge must have at both ends; null for any. */
  allow: ReadonlySet<string> | null;
}

/** Every edge that touches a base, and the nodes at their ends. */
export function relatedKbGraph(request: EdgeSources & BaseScope): RelatedGraph {
  const { stores, kb, origin, allow } = request;
  const isOwn = (key: string) => key.startsWith(`${kb}/`);
  const edges = collectMergedEdges(request)
    .filter((edge) => !origin || edge.origin === origin)
    .filter(({ from, to }) => (allow ? allow.has(from) && allow.has(to) : isOwn(from) || isOwn(to)));
  const keys = new Set(edges.flatMap(({ from, to }) => [from, to]));
  const isolated = (stores.get(kb)?.allEntries() ?? []).filter(({ id }) => !keys.has(`${kb}/${id}`)).length;
  return { nodes: [...keys].map((key) => graphNode(stores, key, isOwn(key) ? 1 : 2)), edges, isolated };
}

/**
 * The key that a link's target, which may also be a title, stands for. A key into an open base is believed; whether it
 * exists shows on the node.
 */
function resolveLinkTarget(stores: Stores, fromKb: string, to: string): string | null {
  const target = to.trim();
  if (stores.has(splitKey(target).kb)) return target;
  const store = stores.get(fromKb);
  const id = store?.hasEntry(target) ? target : store?.findByTitle(target)?.id;
  return id ? `${fromKb}/${id}` : null;
}

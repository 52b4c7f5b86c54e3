// Answers graph queries. A large base has too many edges to load, so each fetches only those it can show.
import { clamp } from '../../../common/clamp.ts';
import { isOneOf } from '../../../common/json.ts';
import type { RelatedGraph } from '../../../common/knowledge/graph.ts';
import { entryLinkKey, splitKey } from '../../../common/knowledge/link-keys.ts';
import type { RelatedEdge } from '../../../common/knowledge/records.ts';
import type { KbRuntime } from '../kernel-api.ts';
import { countEntries } from '../kernel/assembly.ts';
import type { Directory } from '../kernel/directory.ts';
import type { Runtimes } from '../kernel/runtimes.ts';
import type { KernelSetup } from '../kernel/setup.ts';
import { carriesTag } from '../search/filter.ts';
import {
  type BaseScope,
  collectMergedEdges,
  MAX_DEPTH,
  type Neighbourhood,
  relatedGraph,
  relatedKbGraph,
  type Snapshots,
  stepsOver,
  type Stores,
} from './graph.ts';
import { relatedSnapshot } from './store.ts';

const ORIGINS = ['manual', 'declared', 'inferred'] as const;

export interface GraphOptions {
  rel?: string;
  /** These three shape the graph of an entry. */
  depth?: number;
  walk?: string;
  paths?: boolean;
  /** These four, that of a base. A `limit` of 0 gives every node. */
  include?: string;
  under?: string;
  tag?: string;
  limit?: number;
}

/**
 * Null lets every node through, an empty set none, so a tag that no entry carries gives an empty
 * graph. With both `under` and `tag`, an entry must meet both.
 */
function kbAllowKeys({ meta, store }: KbRuntime, { under, tag }: GraphOptions): Set<string> | null {
  if (!under && !tag) return null;
  const below = under ? new Set(store.subtreeEntryIds(store.resolveParent(under))) : null;
  const inScope = store
    .allEntries()
    .filter(({ id, tags }) => (!below || below.has(id)) && (!tag || carriesTag(tags, tag)));
  return new Set(inScope.map(({ id }) => `${meta.id}/${id}`));
}

/** The `limit` best-connected nodes of a base, and always the ends of its manual links. */
async function relatedKbTop(rt: KbRuntime, stores: Stores, scope: BaseScope, limit: number): Promise<RelatedGraph> {
  const { kb, rel, origin, allow } = scope;
  // Manual links are kept in the entries, not among the stored edges, so `topSnapshot` has to be
  // told of their ends through `pin`. They are read only when `origin` lets them through.
  const links = !origin || origin === 'manual' ? collectMergedEdges({ stores, onlyKb: kb, rel }) : [];
  const manual = links.filter(({ from, to }) => !allow || (allow.has(from) && allow.has(to)));
  const pin = [...new Set(manual.flatMap(({ from, to }) => [from, to]))];
  const top = await rt.related.topSnapshot({ kb, limit, pin, allow: allow && [...allow], rel, origin });
  const graph = relatedKbGraph({ ...scope, stores, extraByKb: new Map([[kb, top.snap]]), onlyKb: kb });
  // `relatedKbGraph` would count entries that the cut dropped as isolated. With nine entries,
  // eight of them connected, and a limit of 3 it would give 6; the count over the whole base gives
  // 9 - 8 = 1. `truncated` is there only if nodes were left out.
  return {
    ...graph,
    isolated: Math.max(0, countEntries(rt) - top.own),
    ...(top.nodes > graph.nodes.length && { truncated: { nodes: top.nodes, edges: top.edges + manual.length } }),
  };
}

/** The stored edges within reach of an entry, asking each base once for each hop. */
async function relatedLocalExtra(
  bases: KbRuntime[],
  stores: Stores,
  { start, depth, walk, rel }: Neighbourhood,
): Promise<Snapshots> {
  // Manual links are at hand in the stores, but they must steer the search too: a stored edge that
  // starts behind a manual link would otherwise not be fetched.
  const manualSteps = stepsOver(collectMergedEdges({ stores, rel }), walk);
  const found = bases.map((rt) => ({ rt, kb: rt.meta.id, outbound: new Map<string, Map<string, RelatedEdge>>() }));
  const seen = new Set([start]);
  let frontier = [start];
  for (let hop = 0; hop < depth && frontier.length > 0; hop++) {
    const reached = new Set(frontier.flatMap(manualSteps).map(([, key]) => key));
    for (const { rt, kb, outbound } of found) {
      const ids = frontier.map(splitKey).flatMap((node) => (node.kb === kb ? [node.id] : []));
      // A base stores its sources as bare ids, but a target may be a full key, also one into
      // another base. So the outward question takes this base's ids, the inward one both forms.
      const touching = await rt.related.touching(
        walk === 'in' ? [] : ids,
        walk === 'out' ? [] : [...frontier, ...ids],
        rel,
      );
      for (const [from, edges] of touching) {
        // An edge can turn up in two hops, once from each end. Keying by target keeps it single,
        // and merging keeps what earlier hops found for the same source.
        outbound.set(from, new Map([...(outbound.get(from) ?? []), ...edges.map((edge) => [edge.to, edge] as const)]));
        // Both ends go in as full keys, so that a bare id and its key count as one node. This
        // settles only what is fetched; `relatedGraph` walks again to decide what is shown.
        for (const end of [from, ...edges.map(({ to }) => to)]) reached.add(entryLinkKey(end, kb));
      }
    }
    // Nodes already seen are not asked for again, which also ends the search in a cycle.
    frontier = [...reached.difference(seen)];
    for (const key of frontier) seen.add(key);
  }
  return new Map(
    found.map(({ rt, kb, outbound }) => {
      const pairs = [...outbound].map(([from, edges]): [string, RelatedEdge[]] => [from, [...edges.values()]]);
      return [kb, relatedSnapshot({ pairs, dismiss: rt.store.listDismissed([...outbound.keys()]) })];
    }),
  );
}

export function createGraphQuery(
  { t }: KernelSetup,
  { directory, runtimes }: { directory: Directory; runtimes: Runtimes },
) {
  /** The graph around an entry or, without an id, that of the base. */
  return async function related(base: string, id = '', options: GraphOptions = {}): Promise<RelatedGraph> {
    const { rel, include, limit = 0 } = options;
    const rt = await runtimes.requireRuntime(base);
    const kb = rt.meta.id;
    if (id && !rt.store.hasEntry(id)) throw new Error(t('knowledge.entryNotFound', { id }));
    // Edges cross from base to base.
    const bases = await runtimes.openAvailable([...new Set([...directory.ids(), kb])]);
    const stores: Stores = new Map(bases.map(({ meta, store }) => [meta.id, store]));

    if (id) {
      const walk = isOneOf(['in', 'out'], options.walk) ? options.walk : 'both';
      // No depth, or 0, becomes 1, and 9 becomes 4. Fetching and drawing share this object, since
      // a drawing that walked further than the fetch would lack edges.
      const around: Neighbourhood = { start: `${kb}/${id}`, depth: clamp(options.depth || 1, 1, MAX_DEPTH), walk, rel };
      return relatedGraph({
        ...around,
        stores,
        extraByKb: await relatedLocalExtra(bases, stores, around),
        paths: options.paths,
      });
    }
    const scope = { kb, rel, origin: ORIGINS.find((origin) => origin === include), allow: kbAllowKeys(rt, options) };
    if (limit > 0) return relatedKbTop(rt, stores, scope, limit);
    const snapshots = await Promise.all(
      bases.map(async (open) => [open.meta.id, await open.related.snapshot()] as const),
    );
    // Without `onlyKb`, edges that come in from other bases are drawn too; the limited graph has
    // just those that leave this one.
    return relatedKbGraph({ ...scope, stores, extraByKb: new Map(snapshots) });
  };
}

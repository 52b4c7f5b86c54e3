/*
 * Keeps the state of the map for one knowledge base and derives from it what the views show.
 * Entering the view, or changing the base or scope within it, resets that state and starts a load,
 * which joins the related documents with others worth a star. Selecting a star then works out its
 * highlight from that graph and from paths that are read separately. Answers can arrive late, so
 * each wait is followed by a check that its load, star or visit is still the current one. Search,
 * lens and filters change only computed values, never the loaded graph.
 */
import { computed, type InjectionKey, shallowRef, watch } from 'vue';
import { asRecord, isOneOf } from '../../../src/common/json.ts';
import { splitKey } from '../../../src/common/knowledge/link-keys.ts';
import type { ListedEntry, TermCount } from '../../../src/common/knowledge/records.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';
import type { BrowseApi } from '../browsing/browse-api.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import type { SharedKey } from '../data/storage-keys.ts';
import { originLabel, relLabel } from '../related/relation-texts.ts';
import { indexTermsFromStats } from '../statistics/word-cloud.ts';
import type { Tr } from '../texts/dictionary.ts';
import type { WindowState } from '../window/state.ts';
import { planetGroupColorMap, type PlanetTheme, planetThemeOf } from './colours.ts';
import {
  around,
  filterPlanetGraph,
  planetFacetRows,
  type PlanetLens,
  planetNodeMatchesStyle,
  type PlanetStyle,
} from './filters.ts';
import { PLANET_LAYOUTS, type PlanetLayout } from './layouts.ts';
import {
  edgeKey,
  NO_GRAPH,
  nodeKey,
  pickPlanetFill,
  PLANET_ORIGIN_ORDER,
  planetComplete,
  planetDisplayTitle,
  type PlanetEdge,
  type PlanetNode,
  topDocOf,
} from './model.ts';

const LOOK_KEY: SharedKey = 'planet.look';
/** Some layouts take time that grows with the square of this. */
const MAX_STARS = 400;
/**
 * This holds for each of the two listings, which can overlap: up to 1000 entries may come in, some
 * of them twice.
 */
const LISTED = 500;

/** What is highlighted around the selected star: its relations, what lies above it in the tree, or below. */
export const PLANET_MODES = ['hood', 'orbit', 'down'] as const;
export type PlanetMode = (typeof PLANET_MODES)[number];

interface Focus {
  /**
   * Keys of stars, and in the hood also keys of the lines along the paths.
   */
  highlight: ReadonlySet<string>;
  /**
   * Pairs from the tree, the upper star first. It stays empty for the hood, whose lines are
   * relations that the graph already has.
   */
  links: readonly (readonly [string, string])[];
}

/** A way from the selected star over its relations. */
export interface PlanetPath {
  note: string;
  nodes: readonly { kb: string; id: string; title: string; origin: string }[];
  highlight: ReadonlySet<string>;
}

export interface OpenOptions {
  /** The entry to select, in the current base. */
  id?: string;
  /**
   * When it is left out, opening the map clears the lens set before.
   */
  lens?: PlanetLens;
}

export type PlanetApi = ReturnType<typeof createPlanetApi>;
export const PLANET: InjectionKey<PlanetApi> = Symbol('nebula controller');

interface Context {
  os: Pick<Os, 'storage'>;
  tr: Tr;
  state: Pick<WindowState, 'kbId' | 'view'>;
  api: KnowledgeApi;
  browse: Pick<BrowseApi, 'scope' | 'setView' | 'topTitle'>;
}

/** One knowledge base as a nebula: what it holds, what of it is shown, and what is selected. */
export function createPlanetApi({ os, tr, state, api, browse }: Context) {
  const { kbId, view } = state;
  const { scopeAll, loadScopeStats } = browse.scope;

  // The refs here are shallow: a change inside the graph would go unnoticed, so it is replaced as
  // a whole.
  const planetGraph = shallowRef(NO_GRAPH);
  const planetTerms = shallowRef<readonly TermCount[]>([]);
  const planetLoading = shallowRef(false);
  const planetFailed = shallowRef(false);
  const look = shallowRef<{ shape: PlanetLayout; theme: PlanetTheme }>({ shape: 'shell', theme: 'auto' });

  const planetSelKey = shallowRef('');
  const planetMode = shallowRef<PlanetMode>('hood');
  const focus = shallowRef<Focus | null>(null);
  const planetSelEdge = shallowRef<PlanetEdge | null>(null);
  const planetPaths = shallowRef<readonly PlanetPath[]>([]);
  /** None is chosen at first. */
  const planetPathIdx = shallowRef(-1);

  const planetQuery = shallowRef('');
  const planetLens = shallowRef<PlanetLens>('');
  const planetGroup = shallowRef('');
  const planetOrigin = shallowRef('');
  const planetRelFilter = shallowRef('');
  /** Keys of the stars that wait for a decision on a suggested link. */
  const suggested = shallowRef<ReadonlySet<string>>(new Set());
  /** What the visit has begun with: a document, or the whole base when it is empty. */
  const visit = shallowRef({ id: '' });
  // The number of the newest load. A load that finds another number after its wait gives up, and a
  // reset raises it too.
  let latest = 0;
  // The load begun by the watcher, which `openPlanet` waits for before it selects a star.
  let loading: Promise<void> | undefined;
  let isLookRead = false;

  async function readLook(): Promise<void> {
    if (isLookRead) return;
    // It looks as usual when its look can't be had.
    const { shape, theme } = asRecord(await os.storage.get(LOOK_KEY, null).catch(() => null));
    // Asked a second time because `setLook` may have been called during the read, and what was
    // chosen then wins over what was stored.
    if (!isLookRead)
      look.value = { shape: isOneOf(PLANET_LAYOUTS, shape) ? shape : 'shell', theme: planetThemeOf(theme).key };
    isLookRead = true;
  }

  function setLook(change: Partial<typeof look.value>): void {
    isLookRead = true;
    look.value = { ...look.value, ...change };
    // The window has it already; only the next one would not.
    os.storage.set(LOOK_KEY, look.value).catch(() => {});
  }

  const starOf = (kb: string, entry: ListedEntry): PlanetNode => ({ ...entry, kb, hasLinks: entry.links.length > 0 });

  /** First the documents with relations, then those that matter most among the others. */
  async function loadPlanetGraph(): Promise<void> {
    const [load, kb] = [++latest, kbId.value];
    if (!kb || scopeAll.value) return;
    planetLoading.value = true;
    // It can be drawn without the statistics, which only tell what matters.
    const readStats = loadScopeStats().catch(() => null);
    const listing = { recursive: true, limit: LISTED };
    // Nothing is awaited yet, so these requests, the statistics and the look are read side by
    // side. The three here stand or fall together: if one fails, the load ends without touching
    // the graph that is there.
    const read = Promise.all([
      api.related(kb, '', { include: 'all', limit: MAX_STARS }),
      api.listEntries(kb, listing),
      api.listEntries(kb, { ...listing, sort: 'updated' }),
    ]);
    const [loaded, stats] = await Promise.all([read.catch(() => null), readStats, readLook()]);
    // The loading flag is left alone, since it may belong to a newer load by now, and a reset has
    // cleared it already.
    if (load !== latest) return;
    planetLoading.value = false;
    planetFailed.value = !loaded;
    if (!loaded) return;

    const [related, byPath, byTime] = loaded;
    const listed = [...byPath, ...byTime];
    // An entry found in both listings is kept once, as the listing by time has it, because the
    // later one replaces the earlier.
    const known = new Map(listed.map((entry) => [entry.id, entry]));
    const terms = indexTermsFromStats(stats);
    const linked = related.nodes.slice(0, MAX_STARS).map((node): PlanetNode => {
      // The listings cover this base only, so an equal id from another base would bring in the
      // wrong document. Stars without a listed entry get empty details, and lacking a `parentId`
      // they have nothing above them in the tree.
      const entry = node.kb === kb ? known.get(node.id) : undefined;
      const { summary = '', pinned = false, updatedAt = '', parentId = '' } = entry ?? {};
      const { id, title, path } = node;
      const tags = node.tags.length > 0 ? node.tags : (entry?.tags ?? []);
      return { kb: node.kb, id, title, path, tags, summary, pinned, updatedAt, parentId, hasLinks: true };
    });
    // Taken before the others are added. It keeps a document from becoming a star twice, and it
    // drops lines whose other end fell beyond the limit and has no star.
    const have = new Set(linked.map(nodeKey));
    const linkedParents = new Set(linked.map(({ parentId }) => parentId).filter(Boolean));
    // Only the places left over are filled: 150 related stars leave room for 250 others, and 400
    // leave none.
    const fill = pickPlanetFill(
      listed.map((entry) => starOf(kb, entry)),
      { have, terms, linkedParents, limit: MAX_STARS - linked.length },
    );
    planetTerms.value = terms;
    planetGraph.value = {
      nodes: [...linked, ...fill],
      edges: related.edges.filter(({ from, to }) => have.has(from) && have.has(to)),
    };
    // The highlight was worked out on the earlier graph, so a star that is still selected gets a
    // new one.
    if (planetSelKey.value) await loadPlanetFocus(planetSelKey.value);
  }

  const nodeOf = (key: string) => planetGraph.value.nodes.find((node) => nodeKey(node) === key);

  /** Above or below a star in the tree, as far as there are stars. */
  function treeFocus(key: string, below: boolean): Focus {
    const { nodes } = planetGraph.value;
    const highlight = new Set([key]);
    const links: [string, string][] = [];
    const waiting = nodes.filter((node) => nodeKey(node) === key);
    // The list grows while it is walked, so the search goes on level by level until nothing new
    // turns up. Stars already highlighted are not added again, which also ends a circle of
    // parents.
    for (const node of waiting) {
      // A parent without a star breaks the chain, and what lies above it isn't reached.
      const next = nodes.filter(
        (other) => other.kb === node.kb && (below ? other.parentId === node.id : other.id === node.parentId),
      );
      for (const other of next.filter((found) => !highlight.has(nodeKey(found)))) {
        highlight.add(nodeKey(other));
        links.push(below ? [nodeKey(node), nodeKey(other)] : [nodeKey(other), nodeKey(node)]);
        waiting.push(other);
      }
    }
    return { highlight, links };
  }

  async function readPaths(key: string): Promise<PlanetPath[]> {
    const { kb, id } = splitKey(key);
    // Its own lines are highlighted all the same.
    const { paths = [] } = await api
      .related(kb, id, { depth: 1, walk: 'both', paths: true })
      .catch(() => ({}) as never);
    return paths.map(({ note, nodes, edges }) => ({
      note,
      nodes: nodes.map((node) => ({ ...node, origin: node.origin || 'manual' })),
      highlight: new Set([...nodes.map(nodeKey), ...edges.map(edgeKey)]),
    }));
  }

  /** With `auto` it takes the first mode in which there is more to see than the star itself. */
  async function loadPlanetFocus(key: string, { auto = false } = {}): Promise<void> {
    planetSelKey.value = key;
    planetSelEdge.value = null;
    planetPaths.value = [];
    planetPathIdx.value = -1;
    // Shown at once from the graph alone, so that the selection doesn't wait for the paths.
    focus.value = { highlight: around(planetGraph.value, key), links: [] };
    const paths = await readPaths(key);
    // Read after the wait, so a mode chosen in the meantime is the one that counts.
    const mode = planetMode.value;
    // Another star has been selected by now, or none, and its state must not be overwritten.
    if (planetSelKey.value !== key) return;

    const hood = new Set([...around(planetGraph.value, key), ...paths.flatMap(({ highlight }) => [...highlight])]);
    const found: Record<PlanetMode, Focus> = {
      hood: { highlight: hood, links: [] },
      orbit: treeFocus(key, false),
      down: treeFocus(key, true),
    };
    // The current mode is tried first: from `orbit` the order is orbit, hood, down. If none shows
    // more than the star, the mode stays as it is, and without `auto` it can't change here at all.
    const modes = auto ? [mode, ...PLANET_MODES.filter((other) => other !== mode)] : [mode];
    const best = modes.find((each) => found[each].highlight.size > 1) ?? mode;
    planetMode.value = best;
    planetPaths.value = paths;
    focus.value = found[best];
  }

  const style = computed<PlanetStyle>(() => {
    // The narrowest choice wins: a chosen path, then a selected line, then the focus of the star.
    // An index of -1 finds no path. The pairs from the tree belong to the focus alone, so they go
    // when one of the others takes over.
    const path = planetPaths.value[planetPathIdx.value];
    const edge = planetSelEdge.value;
    const highlight = path?.highlight ?? (edge ? new Set([edge.from, edge.to, edgeKey(edge)]) : focus.value?.highlight);
    return {
      query: planetQuery.value,
      lens: planetLens.value,
      selected: planetSelKey.value,
      highlight: highlight ?? null,
      links: path || edge ? [] : (focus.value?.links ?? []),
      pending: new Set([
        ...suggested.value,
        ...planetGraph.value.edges.flatMap(({ from, to, origin }) => (origin === 'inferred' ? [from, to] : [])),
      ]),
    };
  });

  const filter = computed(() => ({
    origin: planetOrigin.value,
    group: planetGroup.value,
    rel: planetRelFilter.value,
  }));
  /** What is left by the filters. */
  const shownGraph = computed(() => filterPlanetGraph(planetGraph.value, filter.value));
  /** The stars that the search text names, the one with just that title first. */
  const planetFound = computed(() => {
    // The lens is left empty, so the search covers all stars that the filters let through,
    // whatever lens is set on the map.
    const wanted = { query: planetQuery.value, lens: '', pending: new Set<string>() } as const;
    if (!wanted.query.trim()) return [];
    return shownGraph.value.nodes
      .filter((node) => planetNodeMatchesStyle(node, wanted, wanted.pending))
      .toSorted((a, b) => planetDisplayTitle(a).length - planetDisplayTitle(b).length);
  });
  // Counted on the unfiltered graph, so the rows and their numbers stay the same while a filter is
  // set.
  const facets = computed(() => planetFacetRows(planetGraph.value));
  const palette = computed(() => planetThemeOf(look.value.theme).palette);
  const groupColors = computed(() => planetGroupColorMap(facets.value.groups, palette.value));
  const byCount = (rows: ReadonlyMap<string, number>) =>
    [...rows].map(([key, n]) => ({ key, n })).toSorted((a, b) => b.n - a.n || a.key.localeCompare(b.key));

  const nameOfGroup = (group: string) => browse.topTitle(group) || tr('planetRoot');

  // Choosing the key that is already set clears it, and an empty value stands for no choice.
  const toggled = (cell: { value: string }, key: string) => void (cell.value = cell.value === key ? '' : key);

  function clearSelection(): void {
    planetSelKey.value = '';
    planetSelEdge.value = null;
    focus.value = null;
    planetPaths.value = [];
    planetPathIdx.value = -1;
  }

  function reset(): void {
    // A load that is still running must not fill the emptied map afterwards.
    latest++;
    visit.value = { id: '' };
    // The dropped load returns before it would clear this itself.
    planetLoading.value = false;
    planetGraph.value = NO_GRAPH;
    planetQuery.value = planetGroup.value = planetRelFilter.value = '';
    planetLens.value = '';
    clearSelection();
  }

  // Whatever leads away from the nebula ends the visit.
  watch([view, kbId, scopeAll], () => {
    if (view.value !== 'planet') reset();
    else {
      reset();
      loading = loadPlanetGraph();
    }
  });

  return {
    planetGraph,
    planetTerms,
    planetLoading,
    planetFailed,
    loadPlanetGraph,

    async openPlanet({ id = '', lens = '' }: OpenOptions = {}): Promise<void> {
      const kb = kbId.value;
      if (!kb || scopeAll.value) return;
      // Entering the view resets the lens and the visit through the watcher, so both are set only
      // after the switch.
      if (view.value !== 'planet' && !(await browse.setView('planet'))) return;
      planetLens.value = lens;
      if (!id) return;
      // Compared below by identity, not by id: a reset or a later call puts another object here,
      // even for the same document, and this call then selects nothing.
      const current = (visit.value = { id });
      // What there is to see around the document shows only on the whole map.
      await loading;
      if (visit.value === current) await loadPlanetFocus(`${kb}/${id}`, { auto: true });
    },

    look,
    palette,
    setPlanetShape: (shape: PlanetLayout) => setLook({ shape }),
    setPlanetTheme: (theme: PlanetTheme) => setLook({ theme }),

    style,
    filter,
    nameOfGroup,
    shownGraph,
    planetFound,
    nodeOf,
    planetSelKey,
    planetSelEdge,
    clearSelection,
    loadPlanetFocus,
    planetMode,
    async setPlanetMode(mode: PlanetMode): Promise<void> {
      planetMode.value = mode;
      // Called without `auto`, so the chosen mode stays even when it shows the star alone, which
      // `planetFocusEmpty` then reports.
      if (planetSelKey.value) await loadPlanetFocus(planetSelKey.value);
    },
    planetFocusEmpty: computed(() => planetSelKey.value !== '' && focus.value?.highlight.size === 1),
    planetPaths,
    planetPathIdx,

    /** The selected star. */
    planetHud: computed(() => {
      // Looked up in the whole graph, so a filter that hides the star doesn't empty this. It is
      // null when the selected key has no star.
      const node = nodeOf(planetSelKey.value);
      if (!node) return null;
      return {
        node,
        title: planetDisplayTitle(node),
        group: nameOfGroup(topDocOf(node.path)),
        has: planetComplete(node),
      };
    }),

    visit,
    suggested,
    planetQuery,
    planetLens,
    setPlanetLens: (lens: PlanetLens) => toggled(planetLens, lens),
    planetGroup,
    planetOrigin,
    planetRelFilter,
    togglePlanetGroup: (key: string) => toggled(planetGroup, key),
    togglePlanetOrigin: (key: string) => toggled(planetOrigin, key),
    togglePlanetRel: (key: string) => toggled(planetRelFilter, key),
    planetGroupRows: computed(() =>
      byCount(facets.value.groups).map((row) => ({
        ...row,
        label: nameOfGroup(row.key),
        color: groupColors.value.get(row.key) ?? '',
      })),
    ),
    planetOriginRows: computed(() =>
      PLANET_ORIGIN_ORDER.flatMap((key) => {
        // The rows follow the fixed order of origins, not their counts, and an origin without
        // relations gets none.
        const n = facets.value.origins.get(key);
        return n ? [{ key, n, label: originLabel(tr, key) }] : [];
      }),
    ),
    planetRelRows: computed(() => byCount(facets.value.rels).map((row) => ({ ...row, label: relLabel(tr, row.key) }))),
  };
}

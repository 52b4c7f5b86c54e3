import { asNumber, asRecord, asText } from '../../../src/common/json.ts';
import type { IndexQueueStatus, ListedKb } from '../../../src/common/knowledge/base.ts';
import type { EntryMeta } from '../../../src/common/knowledge/entry.ts';
import type { EntryDetail, ListedEntry, TreeNode, TreeRoot } from '../../../src/common/knowledge/records.ts';
import {
  SEARCH_MAX_TOP_N,
  type SearchFilter,
  type SearchHit,
  type SearchMode,
} from '../../../src/common/knowledge/search.ts';
import type { StatsScope } from '../../../src/common/knowledge/statistics.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';
import type { ToolAnswer, ToolCall } from './tool-answers.ts';

/** The most ids that one call may ask for. */
const IDS_PER_CALL = 500;
const META_FIELDS = ['id', 'title', 'path', 'modality', 'updatedAt'] as const;

export type KnowledgeApi = ReturnType<typeof createKbApi>;
export type BriefMeta = Pick<EntryMeta, (typeof META_FIELDS)[number]>;

type CallOptions = Parameters<Os['invoke']>[2];

/**
 * For calls that work long, or that the user has to approve first. Waiting for a yes counts as silence, and the user is
 * given an hour at most (`security.confirmTimeoutSec`).
 */
export const LONG_CALL = { timeoutMs: 65 * 60_000 };

/** What a running call says of its progress. */
export const invokeDeltaText = (event: unknown): string =>
  typeof event === 'string' ? event : asText(asRecord(event).text);

export interface EntryListing {
  parent?: string;
  recursive?: boolean;
  embedded?: boolean;
  filter?: SearchFilter;
  query?: string;
  sort?: string;
  offset?: number;
  limit?: number;
}

export interface LookUp {
  mode: SearchMode;
  filter?: SearchFilter | undefined;
  under?: string;
  topN: number;
}

export interface RelatedOptions {
  depth?: number;
  rel?: string;
  walk?: 'both' | 'out' | 'in';
  paths?: boolean;
  include?: 'all' | 'manual' | 'declared' | 'inferred';
  under?: string;
  tag?: string;
  limit?: number;
}

/** Leaves out what is empty, so that the tool's own default holds. */
const given = (args: object) => Object.fromEntries(Object.entries(args).filter(([, value]) => value));

/** The window's way to the knowledge bases. What it answers is typed by the table in `tool-answers.ts`. */
export function createKbApi(os: Pick<Os, 'invoke'>) {
  /** Calls the knowledge tool. The literal `action` and `target` tell the answer's type. */
  async function inv<const Call extends ToolCall>(call: Call, options?: CallOptions): Promise<ToolAnswer<Call>> {
    const { data } = await os.invoke<ToolAnswer<Call>>('knowledge', call, options);
    return data as ToolAnswer<Call>;
  }

  /** Entries wherever they lie, in the order of their ids. Those that are gone are left out. */
  async function byIds<Meta>(kb: string, ids: readonly unknown[], fields: readonly string[] = []): Promise<Meta[]> {
    const wanted = [...new Set(ids.map(asText).filter(Boolean))];
    const found = new Map<string, Meta>();
    for (let start = 0; start < wanted.length; start += IDS_PER_CALL) {
      const batch = wanted.slice(start, start + IDS_PER_CALL);
      const call = { action: 'list', target: 'entry', kb, ids: batch, embedded: true } as const;
      const answer = await inv(fields.length > 0 ? { ...call, fields } : call);
      collect(answer?.tree, new Set(batch), found);
    }
    return wanted.flatMap((id) => found.get(id) ?? []);
  }

  return {
    inv,
    entryMetas: (kb: string, ids: readonly unknown[] = []) => byIds<BriefMeta>(kb, ids, META_FIELDS),
    entriesById: (kb: string, ids: readonly unknown[]) => byIds<ListedEntry>(kb, ids),

    listKbs: async (): Promise<ListedKb[]> => (await inv({ action: 'list', target: 'kb' }))?.kbs ?? [],

    /** Null when the base is gone, which is no failure. */
    kbBrief: async (kb: string): Promise<ListedKb | null> =>
      (await inv({ action: 'list', target: 'kb', kb }))?.kbs?.[0] ?? null,

    async listEntries(kb: string, listing: EntryListing = {}, options?: CallOptions): Promise<ListedEntry[]> {
      return (await inv({ action: 'list', target: 'entry', kb, limit: 500, ...listing }, options))?.items ?? [];
    },

    async listEntryPage(kb: string, listing: EntryListing = {}): Promise<{ items: ListedEntry[]; total: number }> {
      const page = await inv({ action: 'list', target: 'entry', kb, ...listing });
      return { items: page?.items ?? [], total: asNumber(page?.total) || 0 };
    },

    /** `track` counts the read as a view. A missing entry rejects, and doesn't mark the window as broken. */
    async getEntry(kb: string, id: string, track?: 'view' | 'search'): Promise<EntryDetail | undefined> {
      const call = { action: 'get', target: 'entry', kb, id, ...given({ track }) } as const;
      return (await inv(call, { reportError: false }))?.entry;
    },

    indexQueue: (kb: string): Promise<{ indexQueue: IndexQueueStatus }> =>
      inv({ action: 'stats', kb, queue_only: true }),

    stats: (kb: string, scope?: StatsScope) => inv({ action: 'stats', kb, ...given({ scope }) }),

    /** Without a base it searches them all. */
    search(kb: string, query: string, mode?: SearchMode, filter?: SearchFilter, under?: string, topN?: unknown) {
      const wanted = Number(topN);
      const top_n = wanted > 0 ? wanted : SEARCH_MAX_TOP_N;
      return inv({ action: 'search', query, mode, filter, top_n, ...given({ kb, under }) });
    },

    /** The same for what the user did not ask for: it leaves no trace in the statistics, and a failure no mark. */
    async lookUp(kb: string, query: string, { mode, filter, under, topN }: LookUp): Promise<SearchHit[]> {
      const call = {
        action: 'search',
        query,
        mode,
        filter,
        top_n: topN,
        track: false,
        ...given({ kb, under }),
      } as const;
      return (await inv(call, { reportError: false }))?.hits ?? [];
    },

    /** The documents around an entry, or without an id those of the whole base. Whoever asks deals with a failure. */
    related(kb: string, id: string, depth?: number | RelatedOptions, rel?: string) {
      const { depth: hops, ...options } = typeof depth === 'object' ? depth : { depth, rel };
      const target = id ? 'entry' : 'kb';
      const call = { action: 'related', target, kb, depth: hops, ...given({ id, ...options }) } as const;
      return inv(call, { reportError: false });
    },

    history: async (kb: string, id: string) =>
      (await inv({ action: 'list', target: 'history', kb, id }))?.revisions ?? [],
    tags: async (kb: string) => (await inv({ action: 'list', target: 'tag', kb }))?.tags ?? [],
    trash: async (kb: string) => (await inv({ action: 'list', target: 'trash', kb }))?.items ?? [],
  };
}

/** Finds the wanted entries in a tree that also holds their ancestors. */
function collect<Meta>(node: TreeRoot | TreeNode | undefined, wanted: Set<string>, found: Map<string, Meta>): void {
  if (!node) return;
  if (wanted.has(node.id)) {
    const { children: _children, ...meta } = asRecord(node);
    found.set(node.id, meta as unknown as Meta);
  }
  for (const child of node.children ?? []) collect(child, wanted, found);
}

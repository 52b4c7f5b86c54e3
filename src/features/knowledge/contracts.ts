// The five kinds of provider that serve a base. The kernel knows these and no implementation.
import { asRecord, isOneOf, type JsonObject } from '../../common/json.ts';
import type { Entry, Modality } from '../../common/knowledge/entry.ts';
import type { Hit, PinyinExpansion, SimilarEntry, TermCount } from '../../common/knowledge/records.ts';
import type { RetrieverStats } from '../../common/knowledge/statistics.ts';
import type { SqliteStore } from './store/sqlite-store.ts';

export const PROVIDER_KINDS = ['store', 'retriever', 'embedder', 'extractor', 'connector'] as const;
export type ProviderKind = (typeof PROVIDER_KINDS)[number];

export const CONTRACTS = {
  store: {
    required: [
      'listEntries',
      'getEntry',
      'putEntry',
      'removeEntry',
      'moveEntry',
      'listTree',
      'ancestors',
      'listTags',
      'upsertTag',
      'renameTag',
      'removeTag',
      'listHistory',
      'getRevision',
      'restore',
      'listTrash',
      'restoreTrash',
      'purge',
      'getAsset',
      'putAsset',
      'stats',
      'counts',
      'allEntries',
      'iterEntries',
      'findByPath',
      'resolveParent',
      'resolveTags',
      'subtreeEntryIds',
    ],
    optional: [
      'watch',
      'watchOthers',
      'noticeOthers',
      'ready',
      'close',
      'purgeExpiredTrash',
      'listAssets',
      'findByTitle',
      'hasEntry',
      'getMeta',
      'children',
    ],
  },
  retriever: {
    required: ['index', 'remove', 'search', 'reindex', 'capabilities'],
    optional: [
      'close',
      'stats',
      'similar',
      'indexBatch',
      'indexedIds',
      'hasEntry',
      'topTerms',
      'flush',
      'compact',
      'removeMany',
      'pinyinExpand',
    ],
  },
  embedder: { required: ['embed', 'info'], optional: [] },
  extractor: { required: ['match', 'extract'], optional: [] },
  connector: { required: ['list', 'fetch'], optional: ['watch', 'close'] },
} as const;

/** Names the required members that an implementation lacks. */
export function validateProvider(kind: string, impl: unknown): { ok: boolean; missing: string[] } {
  if (!isOneOf(PROVIDER_KINDS, kind)) return { ok: false, missing: [`unknown kind: ${kind}`] };
  const members = asRecord(impl);
  const missing = CONTRACTS[kind].required.filter((name) => typeof members[name] !== 'function');
  return { ok: missing.length === 0, missing };
}

export interface Provider<Kind extends ProviderKind> {
  kind: Kind;
  type: string;
}

/** A plug-in's store need have only the required members; what each does is what the built-in store's does. */
export type Store = Provider<'store'> &
  Pick<SqliteStore, (typeof CONTRACTS.store.required)[number]> &
  Partial<SqliteStore>;

type Eventually<T> = T | Promise<T>;

/** What a retriever reads of an entry. */
export type IndexableEntry = Partial<Pick<Entry, 'id' | 'title' | 'tags' | 'summary' | 'body' | 'contentHash'>>;
export type EntrySource = Iterable<IndexableEntry> | AsyncIterable<IndexableEntry>;

export interface Allowed {
  /** The entries that may appear; without it, all. */
  allow?: ReadonlySet<string> | null;
}

export interface SearchRequest extends Allowed {
  query: string;
  topK?: number;
  mode?: string;
}

export interface SimilarRequest extends Allowed {
  id: string;
  topK?: number;
}

export interface Capabilities {
  type: string;
  /** Without it, keywords only. */
  modes?: ('keyword' | 'semantic')[];
  filters?: string[];
  /** Whether `pinyinExpand` is to be used. */
  pinyin?: boolean;
  model?: string;
}

export interface BatchResult {
  indexed?: number;
  skipped?: number;
  chunks?: number;
  queued?: number;
  /** The entries whose indexed text really changed. */
  changedIds?: string[];
}

export interface ReindexResult {
  entries: number;
  chunks: number;
  pending?: number;
  embedded?: number;
  failed?: number;
}

export interface FlushOptions {
  /** The most chunks to embed. */
  max?: number;
  signal?: AbortSignal;
}

export interface FlushResult {
  done: number;
  failed: number;
  remaining: number;
  reason?: 'no-embedder';
}

export interface Retriever extends Provider<'retriever'> {
  /** Replaces whatever was indexed for the entry's id. */
  index(entry: IndexableEntry): Eventually<unknown>;
  remove(id: string): Eventually<unknown>;
  /** Best first. Scores of two retrievers cannot be compared. */
  search(request: SearchRequest): Eventually<Hit[]>;
  /** Rebuilds from every entry of the base. */
  reindex(entries: EntrySource, options?: { full?: boolean }): Eventually<ReindexResult>;
  capabilities(): Capabilities;
  close?(): Eventually<unknown>;
  stats?(scope?: Allowed): Eventually<RetrieverStats>;
  similar?(request: SimilarRequest): Eventually<SimilarEntry[]>;
  indexBatch?(entries: readonly IndexableEntry[]): Eventually<BatchResult>;
  /** The content hash that was indexed for each entry. */
  indexedIds?(): Eventually<Map<string, string>>;
  hasEntry?(id: string): Eventually<boolean>;
  topTerms?(limit?: number): Eventually<TermCount[]>;
  /** Finishes deferred work. */
  flush?(options?: FlushOptions): Eventually<FlushResult>;
  compact?(): Eventually<{ fileBytes: number }>;
  removeMany?(ids: readonly string[]): Eventually<unknown>;
  pinyinExpand?(tokens: readonly string[]): Eventually<PinyinExpansion>;
}

export interface Embedder extends Provider<'embedder'> {
  /** One vector for each text, in order. */
  embed(texts: readonly string[]): Promise<Float32Array[]>;
  /** `dims` is 0 until it is known. */
  info(): { model: string; dims: number };
}

/** A file, an address or a text. The type of a file is read from `path`, never from `name`. */
export interface ExtractInput {
  path?: string;
  /** What the file is called, when `path` is a blob. */
  name?: string;
  content?: string;
  url?: string;
  signal?: AbortSignal;
  /** The user asked for text recognition. */
  ocr?: boolean;
  /** The entry's body so far: recognition never replaces real text. */
  body?: string;
}

export interface Extraction {
  /** Empty when nothing could be read; the reason then goes into `hint`, never here. */
  text: string;
  title?: string;
  modality?: Modality;
  attachments?: { name: string; path: string }[];
  /** Only the source file is kept. */
  stored?: boolean;
  hint?: string;
  /** What produced the text; the extractor's type by default. */
  tool?: string;
  source?: string;
  truncated?: boolean;
  maxPages?: number;
  failedPages?: number[] | number;
}

export interface MatchCriteria {
  ext?: string;
  mime?: string;
  modality?: string;
}

export interface Extractor extends Provider<'extractor'> {
  match(subject: MatchCriteria): boolean;
  extract(input: ExtractInput): Promise<Extraction>;
}

export interface ListedItem {
  externalId: string;
  /** The item's folder within the source, empty at the top. */
  path?: string;
  title?: string;
  mtime?: number;
  /** When present, it alone decides whether the item changed. */
  hash?: string;
  size?: number;
}

export interface ListingPage {
  items: ListedItem[];
  nextCursor?: string | null;
  /** Why items may be missing. What such a listing lacks is not taken to be gone. */
  errors?: string[];
}

/** One of `content`, `path` (a local file) and `url`. */
export interface FetchedItem {
  content?: string;
  path?: string;
  url?: string;
  meta?: JsonObject;
}

export interface Connector extends Provider<'connector'> {
  list(page: { cursor?: string | null }): Eventually<ListingPage>;
  fetch(externalId: string): Eventually<FetchedItem>;
  /** Gives the function that ends the watch. */
  watch?(callback: () => void): () => void;
  close?(): Eventually<unknown>;
}

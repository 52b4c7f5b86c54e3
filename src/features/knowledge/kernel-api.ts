// What passes between the kernel and those around it: its host, its providers and its extensions.
import type { ToolContext } from '../../agent/tools/context.ts';
import type { ToolResult } from '../../agent/tools/result.ts';
import type { Config } from '../../common/config.ts';
import type { JsonObject } from '../../common/json.ts';
import type { KbMeta } from '../../common/knowledge/base.ts';
import type { Entry, EntryInput, EntryMeta } from '../../common/knowledge/entry.ts';
import type { RelatedEdge } from '../../common/knowledge/records.ts';
import type { SearchHit, SearchMode, SearchResult } from '../../common/knowledge/search.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import type { Logger } from '../../platform/foundation/log/logger.ts';
import type { Paths } from '../../platform/foundation/paths.ts';
import type { LLMClient } from '../../platform/llm/client.ts';
import type { SecurityPolicy } from '../../platform/security/security-policy.ts';
import type { Citations } from './citations.ts';
import type { Embedder, Retriever } from './contracts.ts';
import type { CommandRunner } from './extractors/run-command.ts';
import type { McpCaller } from './extractors/source-context.ts';
import type { DbBridge } from './index/bridge.ts';
import type { KbStore } from './providers/complete-store.ts';
import type { RelatedStore } from './related/store.ts';
import type { Author } from './store/revisions.ts';
import type { StoreOptions } from './store/sqlite-store.ts';
import type { StatsDb } from './store/stats-db.ts';
import type { Removal } from './store/trash.ts';
import type { MoveOptions } from './store/tree.ts';

/** An embedding host's audit hooks. Their answers are outside data. */
export interface KnowledgeLifecycle {
  /** May answer `{ allow: false, reason }`, or another `query` or `kbs`. */
  beforeSearch?(search: { kbs?: string[]; query: string; mode?: string; filter: unknown; sessionId: string }): unknown;
  /** May answer other `hits`. */
  afterSearch?(search: { query: string; mode: SearchMode; hits: SearchHit[]; sessionId: string }): unknown;
  beforeIngest?(ingest: JsonObject): unknown;
  afterIngest?(ingest: JsonObject): unknown;
}

/** Any member may be an accessor: each is read when it is needed. */
export interface KnowledgeDeps {
  llm?: LLMClient | null;
  getMcp?: () => McpCaller | null | undefined;
  security?: SecurityPolicy;
  runCommand?: CommandRunner;
  getBoundKbs?: (sessionId: string) => readonly string[] | Promise<readonly string[]>;
  lifecycle?: KnowledgeLifecycle | null;
  onEvent?: (name: string, payload: JsonObject) => unknown;
  /** A bridge to share. It stays the caller's to close. */
  db?: DbBridge;
  /** Shared with the kernels that replace this one, as a turn may span several. */
  citations?: Citations;
}

/** What every provider's factory gets beside its spec. */
export interface ProviderContext extends Pick<KnowledgeDeps, 'llm' | 'getMcp' | 'security' | 'runCommand'> {
  kbId: string;
  kbDir: string;
  indexDir: string;
  db: DbBridge;
  config: Config;
  paths: Partial<Paths>;
  logger: Logger;
  t: Translate;
  storeOptions: StoreOptions;
  /** For retrievers only. */
  embedder?: Embedder | null;
  fetchImpl?: typeof fetch;
}

/** An open base. */
export interface KbRuntime {
  unavailable: false;
  meta: KbMeta;
  store: KbStore;
  retrievers: Retriever[];
  embedder: Embedder | null;
  /** The optional providers that failed, as `<kind>:<type>`. */
  errors: string[];
  lastUsed: number;
  stats: StatsDb | null;
  related: RelatedStore;
}

/** A base that could not be opened; its one error says why. */
export interface UnavailableRuntime extends Pick<KbRuntime, 'meta' | 'errors' | 'lastUsed'> {
  unavailable: true;
  store: null;
  retrievers: never[];
  embedder: null;
}

export type AnyRuntime = KbRuntime | UnavailableRuntime;

/** What to turn into an entry's text. */
export interface ExtractSpec {
  kind: 'file' | 'url';
  /** The blob; empty for a web address. */
  path: string;
  url?: string;
  /** The file's name as the user knows it. */
  name?: string;
  tags: string[];
  source: string;
  title: string;
  /** The body when the request was made. One that was edited since is kept, unless `replaceBody`. */
  placeholder: string;
  replaceBody?: boolean;
  ocr?: boolean;
  /** Becomes the entry's `sourceBlob` when the extraction succeeds. */
  sourceSha?: string;
}

export interface ExtractJob {
  kb: string;
  id: string;
  title?: string;
  extract: ExtractSpec;
}

export interface ExtractOutcome {
  /** Text recognition stopped at `maxPages`. */
  truncated: boolean;
  maxPages: number;
  hint: string;
  /** The file was only stored. */
  stored: boolean;
  extractor: string;
  failedPages: number;
}

export interface NewEntry extends EntryInput {
  /** "docx", "xlsx" or "pptx" makes the entry an empty file of that kind. */
  blank?: unknown;
}

/** The three lists concern the entry's related edges. */
export interface EntryChange extends EntryInput {
  dismissLinks?: unknown;
  undismissLinks?: unknown;
  inferredLinks?: unknown;
}

export interface EntryWrites {
  /** With `also`, here and below, the caller writes more in the same transaction. */
  addEntry: (
    kb: string,
    input: NewEntry,
    place?: { parentId?: string; also?: (entry: Entry) => void },
  ) => Promise<Entry>;
  updateEntry: (
    kb: string,
    id: string,
    input: EntryChange,
    by?: { author?: Author; forceSnapshot?: boolean; also?: (entry: Entry) => void },
  ) => Promise<{ entry: Entry; changed: boolean }>;
  removeEntry: (kb: string, id: string, how?: { hard?: boolean }) => Promise<Removal>;
  moveEntry: (kb: string, id: string, where: MoveOptions) => Promise<{ entry: EntryMeta; order: string[] }>;
}

export interface KnowledgeSearch {
  query: string;
  kb?: string;
  kbs?: string[];
  mode?: string;
  filter?: unknown;
  /** Replaces the filter's own. */
  under?: string;
  top_n?: number;
  snippet?: boolean;
  /** With it, the hits become that session's citations. */
  sessionId?: string;
  /** False keeps the search out of the bases' query logs. */
  track?: boolean;
  /** The bases bound to the session; without it the host is asked. */
  bound?: readonly string[];
}

/** The kernel as ingest, sync, enrichment and batch see it. */
export interface KernelApi extends EntryWrites {
  deps: KnowledgeDeps;
  db: DbBridge;
  kbDir: (id: string) => string;
  providerCtx: (meta: KbMeta) => ProviderContext;
  requireRuntime: (id: string) => Promise<KbRuntime>;
  requireWritable: (rt: KbRuntime) => KbRuntime;
  search: (request: KnowledgeSearch) => Promise<SearchResult>;
  /** Holds a base's change notices back, so that a bulk write ends in one. */
  suppressChanged: (kb: string, on: boolean) => void;
  enqueueExtract: (job: ExtractJob) => void;
  /** Brings an entry back from the trash, with what was trashed along with it. False when it is not there. */
  reviveEntry: (kb: string, id: string) => Promise<boolean>;
  /** Never fails. */
  relatedOutbound: (kb: string, id: string) => Promise<RelatedEdge[]>;
  /** Announces the change, and has what waits for an embedding embedded. */
  afterMutation: (rt: KbRuntime) => void;
  emitEvent: (name: string, payload: JsonObject) => void;
}

/** A tool's context, or as much of one as a calling program has. */
export interface ExtensionContext extends Partial<ToolContext> {
  format?: string;
  fetchImpl?: typeof fetch;
}

/** How an extension answers: with the data for the format "json", else with the text. */
export interface Envelope {
  format: string;
  ok: (data: object, text: string, format?: string) => ToolResult;
  /** Gives the tool an error result, and throws at a program. */
  fail: (message: string) => ToolResult;
}

export type Extension = (args: JsonObject, ctx: ExtensionContext, envelope: Envelope) => Promise<ToolResult>;
export type ExtensionName = 'ingest' | 'sync' | 'enrich' | 'batch';

// A knowledge base as a whole: its settings, its summary, and the state of its background work.
import type { KnowledgeConfig } from '../config.ts';
import type { JsonObject } from '../json.ts';
import type { Visibility } from './entry.ts';
import type { PreviewStyle } from './official-doc.ts';

export interface KbMeta {
  version: number;
  /** Always the name of the base's folder. */
  id: string;
  title: string;
  description: string;
  visibility: Visibility;
  previewStyle: PreviewStyle;
  officialIssuer: string;
  tags: string[];
  /** Each member overrides that of `knowledge.providers`. */
  providers: KnowledgeConfig['providers'];
  /** `{ dir, glob }` for a base that mirrors a folder. */
  source: JsonObject | null;
  /** What the stored vectors were made with. */
  embedding: { model: string; dims: number };
  createdAt: string;
  updatedAt: string;
  /** The stored id, when it is not the folder's name. Never written back. */
  idMismatch?: string;
}

export type RecallMode = 'keyword' | 'semantic';

export interface KbSummary extends Omit<KbMeta, 'version' | 'providers' | 'embedding' | 'idMismatch'> {
  entries: number;
  modes: RecallMode[];
  /** The providers' types. */
  providers: { store: string; retrievers: string[]; embedder: string };
  unavailable: boolean;
  errors: string[];
}

export interface BaseLine {
  id: string;
  title: string;
  entries: number;
  modes: readonly string[];
  visibility: string;
}

/** The placeholders of a line that presents a base. */
export function baseLineVars({ id, title, entries, modes, visibility }: BaseLine) {
  return {
    id,
    title,
    count: entries,
    modes: modes.join('/') || 'keyword',
    visibility: visibility === 'normal' ? '' : ` [${visibility}]`,
  };
}

export interface ListedKb extends KbSummary {
  isDefault: boolean;
}

/** The phases that work on a whole base; the other two work on one entry. */
export const KB_PHASES = ['reindex', 'embed', 'rescan', 'backfill', 'reextract', 'related'] as const;
export type IndexPhase = (typeof KB_PHASES)[number] | 'index' | 'extract';

export interface IndexJobView {
  kb: string;
  /** An entry's id, or `*` for the base. */
  id: string;
  title: string;
  phase: IndexPhase;
  state: 'pending' | 'running' | 'failed';
  error: string;
  queuedAt: string;
  done?: number;
  total?: number;
}

export interface IndexQueueStatus {
  pending: number;
  running: number;
  failed: number;
  /** The running jobs, then the first pending ones, then the latest failures. */
  items: IndexJobView[];
}

export interface IndexQueueNotice extends IndexQueueStatus {
  byKb: Record<string, IndexQueueStatus>;
}

export interface KnowledgeChange {
  kb?: string;
  /** "kb": a base was created, updated or removed. "index": the queue's status. Absent: a base's content changed. */
  kind?: 'kb' | 'index';
  indexQueue?: IndexQueueNotice;
}

export interface OcrReport {
  attempted: number;
  /** Of those attempted, the files in which no text was found. */
  failed: number;
  /** Left alone because they have text. */
  skipped: number;
  skipHint: string;
  /** The base's PDF files that still have none. */
  remaining: number;
  /** Stopped at the page limit, which is then given as `maxPages`. */
  truncated: number;
  failedPages: number;
  hint: string;
  skippedReasons: { body: number; unavailable: number };
  maxPages?: number;
}

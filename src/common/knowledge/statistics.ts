import type { IndexQueueStatus, KbSummary } from './base.ts';
import type { Activity, QueryStats, StoreStats, TermCount } from './records.ts';

/** One entry, or a document and all below it. */
export interface StatsScope {
  entryId?: string;
  under?: string;
}

export interface RetrieverStats {
  type: string;
  chunks?: number;
  entries?: number;
  fileBytes?: number;
  topTerms?: TermCount[];
  /** Chunks that wait for an embedding. */
  pending?: number;
  /** Vectors of another model. */
  staleSegments?: number;
  model?: string;
  dims?: number;
}

export interface KbStats {
  kb: KbSummary;
  /** The declared and inferred links are counted over the whole base, whatever the scope. */
  store: StoreStats &
    Record<'manualLinkCount' | 'declaredLinkCount' | 'inferredLinkCount' | 'inferredNew' | 'unindexed', number>;
  index: (RetrieverStats & { error?: string })[];
  hotQueries: QueryStats['hot'];
  query: QueryStats['query'];
  indexQueue: IndexQueueStatus;
  scope: (StatsScope & { entries: number }) | null;
  activity: (Activity & { top: { title: string }[] }) | null;
}

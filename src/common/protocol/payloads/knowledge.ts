import type { IndexQueueNotice } from '../../knowledge/base.ts';

export interface KnowledgeOps {
  knowledge_bind: { sid: string; ids: string[] };
}

export interface KnowledgeEvents {
  /** The list of bases, something inside the base `kb`, or the state of the index queue. */
  knowledge_changed: { kind: 'kb' | 'entry' | 'index'; kb: string; indexQueue?: IndexQueueNotice };
  knowledge_bound: { ids: string[] };
}

import type { OpenPayload } from '../payload.ts';

export interface KnowledgeOps {
  knowledge_bind: { sid: string; ids: string[] };
}

export interface KnowledgeEvents {
  knowledge_changed: OpenPayload;
  knowledge_bound: { ids: string[] };
}

import type { OpenPayload } from '../payload.ts';

export interface KnowledgeOps {
  knowledge_bind: OpenPayload;
}

export interface KnowledgeEvents {
  knowledge_changed: OpenPayload;
  knowledge_bound: OpenPayload;
}

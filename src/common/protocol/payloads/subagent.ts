import type { OpenPayload } from '../payload.ts';

export interface SubagentEvents {
  subagent_progress: OpenPayload;
}

import type { OpenPayload } from '../payload.ts';

export interface MemoryEvents {
  memory_changed: OpenPayload;
}

/*
 * Types a bare signal that memory changed, without saying what changed.
 */
import type { NoPayload } from '../payload.ts';

export interface MemoryEvents {
  memory_changed: NoPayload;
}

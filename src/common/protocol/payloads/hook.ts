/*
 * Types the event that lists hook records beside a nullable running id.
 */
import type { HookRecord } from '../../hook.ts';

export interface HookEvents {
  hooks: { items: HookRecord[]; runningId: string | null };
}

import type { OpenPayload } from '../payload.ts';

export interface HookEvents {
  hooks: OpenPayload;
}

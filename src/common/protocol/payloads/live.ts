import type { OpenPayload } from '../payload.ts';

export interface LiveOps {
  live_stop: OpenPayload;
}

export interface LiveEvents {
  live_start: OpenPayload;
  live_frame: OpenPayload;
  live_stop: OpenPayload;
}

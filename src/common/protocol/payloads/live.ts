/**
 * Types live streams, whose frames carry the `streamId` of their start; `live_stop` travels in
 * both directions.
 */
export interface LiveOps {
  live_stop: { streamId: string };
}

export interface LiveEvents {
  live_start: { streamId: string; name: string; fps: number };
  /** `data` is a data URL. */
  live_frame: { streamId: string; data: string };
  live_stop: { streamId: string; reason: string; detail: string };
}

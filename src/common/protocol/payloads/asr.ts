import type { OpenPayload } from '../payload.ts';

export interface AsrOps {
  asr_start: OpenPayload;
  asr_audio: OpenPayload;
  asr_stop: OpenPayload;
  asr_file: OpenPayload;
}

export interface AsrEvents {
  asr_ready: OpenPayload;
  asr_partial: OpenPayload;
  asr_final: OpenPayload;
  asr_done: OpenPayload;
  asr_error: OpenPayload;
  asr_progress: OpenPayload;
}

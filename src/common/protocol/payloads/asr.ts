/** A stretch of speech by one speaker. The times are the recogniser's own, in seconds. */
export interface AsrSegment {
  speaker: string;
  start: number;
  end: number;
  text: string;
  definite?: boolean;
}

/** What is given replaces the setting; an empty `language` means no hint. */
export interface AsrOverrides {
  language?: string;
  enableSpeakerInfo?: boolean;
}

interface AsrResult {
  asrId: string;
  text: string;
  /** All that the channel has recognised so far, so each list replaces the one before. Never empty. */
  segments?: AsrSegment[];
}

/** "closed" is the recogniser hanging up, "cancelled" our own side doing so. */
export type AsrEndReason = 'done' | 'error' | 'closed' | 'timeout' | 'cancelled';

/** Why a file's transcription did not start. On "unavailable" a caller can try other means. */
export type AsrFileCode = 'busy' | 'unavailable' | 'path' | 'upstream';

export interface AsrOps {
  asr_start: AsrOverrides & { model?: string };
  /** Base64 of 16-bit little-endian mono PCM at 16 kHz. */
  asr_audio: { asrId: string; data: string };
  /** Without `cancel`, the last results are still delivered. */
  asr_stop: { asrId: string; cancel?: boolean };
  asr_file: AsrOverrides & { path: string };
}

export interface AsrEvents {
  asr_ready: { asrId: string };
  asr_partial: AsrResult;
  asr_final: AsrResult;
  asr_done: { asrId: string; reason: AsrEndReason };
  asr_error: { asrId?: string; error: string; code?: AsrFileCode };
  /** Seconds fed so far, and the file's length, which is 0 until it is known. */
  asr_progress: { asrId: string; at: number; total: number };
}

import type { AsrOverrides, AsrSegment } from '../../../src/common/protocol/payloads/asr.ts';

export interface Heard {
  text: string;
  segments?: AsrSegment[];
}

/** `meta` is there when the recogniser tells the speakers apart. */
export type TextListener = (text: string, meta?: { segments: AsrSegment[] }) => unknown;

export interface VoiceResult {
  /** The final texts, joined as they are. */
  text: string;
  segments: AsrSegment[];
  reason: 'done' | 'cancelled' | 'error' | 'timeout';
  error: string;
  /** The recording, when one was made and not cancelled. */
  blob?: Blob;
}

/** Collects what is recognised, and passes it on. */
export function createTranscript(listeners: { onPartial: TextListener; onFinal: TextListener }) {
  let finals = '';
  let latest: AsrSegment[] = [];

  function tell(listener: TextListener, { text, segments }: Heard): void {
    if (segments) latest = segments;
    listener(text, segments && { segments });
  }

  return {
    partial: (heard: Heard) => tell(listeners.onPartial, heard),
    final(heard: Heard): void {
      finals += heard.text;
      if (heard.text || heard.segments) tell(listeners.onFinal, heard);
    },
    result: (reason: VoiceResult['reason'], error = ''): VoiceResult => ({
      text: finals,
      segments: [...latest],
      reason,
      error,
    }),
  };
}

/** The overrides among an app's options. One that is absent leaves the setting in force. */
export function overridesOf({ language, enableSpeakerInfo }: AsrOverrides): AsrOverrides {
  return { language, enableSpeakerInfo: enableSpeakerInfo === undefined ? undefined : Boolean(enableSpeakerInfo) };
}

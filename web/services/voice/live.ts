import { store } from '../../core/store.ts';

interface LiveVoice {
  /** The page's one running voice session. */
  activeVoice: { stop(): unknown; cancel(): unknown } | null;
  /** The microphone's level, from 0 to 1. */
  voiceLevel: number;
}

/** Outside the store, because the level changes with every block of audio and nothing should render for that. */
export const liveVoice: LiveVoice = { activeVoice: null, voiceLevel: 0 };

/** Ends the dictation, or the error that it left on show, and discards what was heard. */
export function dropDictation(): void {
  liveVoice.activeVoice?.cancel();
  store.voiceClose = 'drop';
  store.voice = null;
}

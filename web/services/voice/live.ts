import { store } from '../../core/store.ts';

interface LiveVoice {
  /** The page's one running voice session. */
  activeVoice: { readonly active: boolean; stop(): void; cancel(): void } | null;
  /** The microphone's level, from 0 to 1. */
  voiceLevel: number;
  /** The element that the dictation writes into. */
  voiceTargetEl: Element | null;
}

/** Outside the store, because the level changes with every block of audio and nothing should render for that. */
export const liveVoice: LiveVoice = { activeVoice: null, voiceLevel: 0, voiceTargetEl: null };

/** Takes the overlay down. `voiceClose` goes first, since apps read it when they see the overlay go. */
export function closeDictation(outcome: 'commit' | 'drop'): void {
  store.voiceClose = outcome;
  liveVoice.voiceTargetEl = null;
  store.voice = null;
}

/** Ends the dictation, or the error that it left on show, and discards what was heard. */
export function dropDictation(): void {
  liveVoice.activeVoice?.cancel();
  closeDictation('drop');
}

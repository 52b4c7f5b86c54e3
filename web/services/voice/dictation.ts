import { reactive } from 'vue';
import { runGuarded } from '../../core/guarded.ts';
import type { VoiceState } from '../../core/records/desktop.ts';
import { store } from '../../core/store.ts';
import { deepActiveElement } from '../../widgets/active-element.ts';
import { insertDictation, isEditableElement } from './editable.ts';
import { closeDictation, liveVoice } from './live.ts';
import { createVoiceSession } from './session.ts';

/** Audio is kept from the first moment, so the user need not wait for the channel to be asked to speak. */
const SHOW_LISTENING_MS = 600;
const SHOW_ERROR_MS = 3000;

type Writer = (text: string) => unknown;

export interface DictateOptions {
  /** Where each final text goes; by default the focused element. One that is not editable gets nothing. */
  target?: Element | Writer | null;
  language?: string;
  model?: string;
  /** The key to name in the overlay's hint. */
  hotkey?: string;
}

/** Dictates with the overlay up. Never rejects: after a cancel or a failure it gives what was recognised until then. */
export async function voiceDictate({ target, language, model, hotkey = '' }: DictateOptions = {}): Promise<string> {
  const element = typeof target === 'function' ? null : (target ?? deepActiveElement());
  const write = typeof target === 'function' ? target : writerFor(element);

  liveVoice.activeVoice?.cancel();
  const overlay = reactive<VoiceState>({ status: 'connecting', partial: '', text: '', error: '', hotkey });
  const shown = () => store.voice === overlay;
  liveVoice.voiceTargetEl = element;
  store.voiceClose = 'open';
  store.voice = overlay;

  const listening = setTimeout(() => (overlay.status = 'listening'), SHOW_LISTENING_MS);
  const session = createVoiceSession({
    language,
    model,
    onPartial: (partial) => Object.assign(overlay, { status: 'listening', partial }),
    onFinal(text) {
      Object.assign(overlay, { status: 'listening', partial: '', text: overlay.text + text });
      runGuarded('[voice write]', write, text);
    },
    onEnd({ reason, error }) {
      clearTimeout(listening);
      if (!shown()) return;
      if (reason !== 'error' || !error) return closeDictation(reason === 'done' ? 'commit' : 'drop');
      Object.assign(overlay, { status: 'error', error });
      setTimeout(() => shown() && closeDictation('drop'), SHOW_ERROR_MS);
    },
  });
  return (await session.done).text;
}

function writerFor(element: Element | null): Writer | null {
  return element && isEditableElement(element) ? (text) => insertDictation(element, text) : null;
}

/*
 * Turns a long hold of one key into a dictation. A keydown arms a timer, the timer starts the
 * dictation, and a keyup or the window's loss of focus either clears the timer or stops the
 * session. The timer and the flag live in the closure of `watchVoiceHotkey`.
 */
import { store } from '../../core/store.ts';
import { deepActiveElement } from '../../widgets/active-element.ts';
import { voiceDictate } from './dictation.ts';
import { isEditableElement } from './editable.ts';
import { voiceHotkeyName } from './hotkey.ts';
import { liveVoice } from './live.ts';

const VOICE_LONGPRESS_MS = 350;

const shellIsBusy = () =>
  store.voice || store.dialogs.length > 0 || store.spotlightOpen || store.needsSetup || store.authFailed;

/** Dictates into the focused input while the voice key is held by itself. No key is kept from anybody else. */
export function watchVoiceHotkey(): void {
  let voiceHotkeyTimer: ReturnType<typeof setTimeout> | undefined;
  let voiceHotkeyLive = false;

  function disarm(): void {
    clearTimeout(voiceHotkeyTimer);
    voiceHotkeyTimer = undefined;
  }

  async function dictate(target: Element | null, hotkey: string): Promise<void> {
    disarm();
    voiceHotkeyLive = true;
    await voiceDictate({ target, hotkey });
    voiceHotkeyLive = false;
  }

  function onKeyDown({ key, repeat }: KeyboardEvent): void {
    const hotkey = voiceHotkeyName();
    // Another key makes this a shortcut and not a hold, so the timer must go.
    if (!hotkey || key !== hotkey) return disarm();
    // A held key repeats its keydown. Without `repeat` here, a dictation that ended early would
    // start again under the same press.
    if (repeat || voiceHotkeyTimer || voiceHotkeyLive || shellIsBusy()) return;
    const target = deepActiveElement();
    if (isEditableElement(target))
      voiceHotkeyTimer = setTimeout(() => void dictate(target, hotkey), VOICE_LONGPRESS_MS);
  }

  function release(): void {
    disarm();
    if (voiceHotkeyLive) liveVoice.activeVoice?.stop();
  }

  window.addEventListener('keydown', onKeyDown, true);
  window.addEventListener('keyup', ({ key }) => key === voiceHotkeyName() && release(), true);
  // The key may well come up in another program.
  window.addEventListener('blur', release);
}

import { voiceDictate } from './dictation.ts';
import { elementIsVoiceTarget } from './editable.ts';
import { voiceHotkeyLabel, voiceHotkeyName } from './hotkey.ts';
import { liveVoice } from './live.ts';
import { createVoiceSession } from './session.ts';
import { transcribeVoiceFile } from './transcribe-file.ts';

/** `os.voice`. The session belongs to the page, so `stop` and `cancel` also end one that another window began. */
export const osVoice = {
  /** A session without any interface of its own. */
  start: createVoiceSession,
  dictate: voiceDictate,
  transcribeFile: transcribeVoiceFile,
  stop: () => liveVoice.activeVoice?.stop(),
  cancel: () => liveVoice.activeVoice?.cancel(),
  /** Whether the running dictation writes into the element. */
  targets: (element: Node | null | undefined) => elementIsVoiceTarget(element, liveVoice.voiceTargetEl),
  /** Empty when the long press is switched off. */
  hotkeyLabel: () => voiceHotkeyLabel(voiceHotkeyName()),

  get active(): boolean {
    return liveVoice.activeVoice?.active ?? false;
  },
};

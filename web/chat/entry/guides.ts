import { t } from '../../core/i18n/translate.ts';
import { CHAT_GUIDE_IMG_RE } from '../wire/compose-file.ts';

/** The options that give a chat about an image its placeholder. */
export function chatGuideForImage(path: string): { composeHint?: string } {
  return CHAT_GUIDE_IMG_RE.test(path) ? { composeHint: t('chatGuideImageHandoff') } : {};
}

/** The Markdown that greets the first chat window. `hotkey` names the hold-to-talk key, and is empty when it is off. */
export function buildVoiceChatGuide(hotkey: string): string {
  return hotkey ? t('chatGuideVoice', { key: hotkey }) : t('chatGuideVoiceNoHotkey');
}

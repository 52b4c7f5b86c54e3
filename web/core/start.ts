import { watchEffect } from 'vue';
import { closeCtxMenuOnEscape } from './context-menu/interaction.ts';
import { resolveUiLanguage } from './i18n/translate.ts';
import { browserLanguage } from './platform.ts';
import { closePopupsOnOutsidePress } from './popups.ts';
import { type CorePorts, providePorts } from './ports.ts';
import { store } from './store.ts';
import { syncMetaWindowTitles } from './titles.ts';
import { intakeBootAddress } from './token-intake.ts';
import { applyWindowStyleAttributes } from './window-style.ts';
import { keepWindowsInViewport } from './windows/layout.ts';

/** The first thing that boot does. The listeners installed here live as long as the page. */
export function startCore(corePorts: CorePorts): void {
  providePorts(corePorts);
  applyWindowStyleAttributes();
  intakeBootAddress();
  closePopupsOnOutsidePress();
  closeCtxMenuOnEscape();
  keepWindowsInViewport();
  addEventListener('languagechange', followBrowserLanguage);
  // Screen readers choose their voice by it, and the browser its fonts.
  watchEffect(() => (document.documentElement.lang = resolveUiLanguage()));
}

function followBrowserLanguage(): void {
  const language = browserLanguage();
  if (store.languageConfigured !== 'auto' || store.language === language) return;
  store.language = language;
  syncMetaWindowTitles();
}

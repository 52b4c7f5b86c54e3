import { appDirHint } from '../../core/apps/app-error.ts';
import { bus } from '../../core/bus.ts';
import { t } from '../../core/i18n/translate.ts';
import type { WindowRecord } from '../../core/records/window.ts';
import { findRecentChatWindow } from '../../core/windows/lookup.ts';
import { restoreWindow } from '../../core/windows/minimize.ts';
import { openWindow } from '../../core/windows/open.ts';

const PHASE_HINTS = { mount: 'appErrorPromptMount', runtime: 'appErrorPromptRuntime' } as const;

/** The message that asks the agent to repair a window's app. */
export function buildAppErrorPrompt({ appId, title, appError }: WindowRecord): string {
  const message = appError?.message || 'unknown error';
  const stack = appError?.stack.trim();
  const paragraphs = [
    [t('appErrorPromptIntro', { appId, title: title || appId }), ...(appError ? [t(PHASE_HINTS[appError.phase])] : [])],
    [t('appErrorPromptSection'), message],
    ...(stack && stack !== message ? [[t('appErrorPromptStack'), '```', stack, '```']] : []),
    [appDirHint(appId)],
  ];
  return paragraphs.map((lines) => lines.join('\n')).join('\n\n');
}

export function reportAppError(win: WindowRecord): void {
  draftInChat(buildAppErrorPrompt(win));
}

/** Puts a message into the composer of the chat window used last, for the user to read and send. */
export function draftInChat(text: string): void {
  const open = findRecentChatWindow();
  const chat = open ?? openWindow('chat', { draft: text });
  if (chat) restoreWindow(chat);
  if (open) bus.emit('chat:fillInput', { winId: open.id, text, replace: true });
}

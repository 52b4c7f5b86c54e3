import { SYSTEM_OS_IDS } from '../../../src/common/app-list.ts';
import { isSystemOsApp } from '../apps/catalogue.ts';
import { markAppSeen } from '../apps/seen.ts';
import { bus } from '../bus.ts';
import { t } from '../i18n/translate.ts';
import { ports } from '../ports.ts';
import type { WindowOptions, WindowRecord } from '../records/window.ts';
import { findApp, store } from '../store.ts';
import { createWindowRecord } from './create.ts';
import { lastFocusedChatWinId, noteWindowUsed } from './focus.ts';
import { ensureWindowVisible } from './layout.ts';
import { findReusableChatWindow, windowsOf } from './lookup.ts';
import { raiseWindow, restoreWindow } from './minimize.ts';

/** The system apps that have one window only, for as long as there is no app list to say so. */
const ASSUMED_SINGLETONS = ['sessions', 'files', 'tasks', 'mivo', 'system', 'settings'];

export const isSingleton = (appId: string) => findApp(appId)?.singleton ?? ASSUMED_SINGLETONS.includes(appId);

/** Shows an app, in a window that it already has where that suits `options`. Null when there is no such app. */
export function openWindow(appId: string, given: WindowOptions = {}): WindowRecord | null {
  if (!findApp(appId) && !SYSTEM_OS_IDS.includes(appId)) {
    ports().notify(t('error'), `app not found: ${appId}`, { type: 'error' });
    return null;
  }
  const options = appId === 'preview' ? withSourceChat(given) : given;
  if (!isSystemOsApp(appId) && options.markSeen !== false) markAppSeen(appId);

  const reused = reuseWindow(appId, options);
  if (reused) (options.activate === false ? raiseWindow : restoreWindow)(reused);
  const win = reused ?? addWindow(appId, options);
  noteWindowUsed(win);
  return win;
}

/** A preview remembers the chat that it came from, so that quotes go back there. */
function withSourceChat(options: WindowOptions): WindowOptions {
  const fromChatWinId = lastFocusedChatWinId();
  return options.fromChatWinId == null && fromChatWinId ? { ...options, fromChatWinId } : options;
}

function addWindow(appId: string, options: WindowOptions): WindowRecord {
  const win = createWindowRecord(appId, options);
  store.windows.push(win);
  if (options.activate !== false) store.keyFocusId = win.id;
  ports().scheduleSaveWindowLayout();
  ensureWindowVisible(win);
  return win;
}

/** Finds the open window that can serve `options`, and tells its app about them. */
function reuseWindow(appId: string, options: WindowOptions): WindowRecord | undefined {
  const { sid, dedupe, forceNew } = options;
  const windows = windowsOf(appId);

  // One that is gone with the next start, such as a citation's, takes nothing else to show.
  const only = isSingleton(appId) && !forceNew && windows.find((win) => !win.options.ephemeral);
  if (only) {
    handOptions(only, options);
    if (appId === 'chat') handComposition(only, options);
    return only;
  }

  const sameSession = sid && windows.find((win) => win.options.sid === sid);
  if (sameSession) return handOptions(sameSession, options);

  const chat = appId === 'chat' && !forceNew && findReusableChatWindow();
  if (sid && chat) {
    bus.emit('chat:switchSession', { winId: chat.id, sid, readonly: Boolean(options.readonly) });
    return chat;
  }

  const sameKey = dedupe && windows.find((win) => win.options.dedupe === dedupe);
  return sameKey ? handOptions(sameKey, options) : undefined;
}

function handOptions(win: WindowRecord, options: WindowOptions): WindowRecord {
  if (Object.keys(options).length > 0) {
    win.options = { ...win.options, ...options };
    bus.emit('app:reopen', { appId: win.appId, winId: win.id, options });
  }
  return win;
}

function handComposition({ id: winId }: WindowRecord, options: WindowOptions): void {
  const { composeFiles, composeText = '', composeHint = '', multiLead = false, draft } = options;
  if (composeFiles?.length) {
    bus.emit('chat:compose', { winId, replace: true, composeFiles, composeText, composeHint, multiLead });
  } else if (draft != null) {
    bus.emit('chat:fillInput', { winId, text: String(draft), replace: true });
  }
}

/*
 * Ties a chat session to a window: the chat code receives the shell's translation, socket and
 * session watching, while the caller supplies `ask`. The session and the window's list of
 * disposables refer to each other.
 */
import { noticeText } from '../../chat/turn/notice-text.ts';
import {
  type ChatSession,
  type ChatSessionDeps,
  type ChatSessionOptions,
  createChatSession,
} from '../../chat/turn/session.ts';
import { t, translate } from '../../core/i18n/translate.ts';
import type { WindowRecord } from '../../core/records/window.ts';
import { request, wsSend } from '../../core/socket/client.ts';
import { addWinDisposable, removeWinDisposable } from '../../core/windows/resources.ts';
import type { Ask } from '../../services/agent/ask.ts';
import { watchSession } from '../../services/agent/watch-session.ts';

/** A chat session that asks through `ask`, and ends with its window at the latest. */
export function createWindowChatSession(win: WindowRecord, ask: Ask, options?: ChatSessionOptions): ChatSession {
  const deps: ChatSessionDeps = {
    t: translate,
    noticeText: (raw) => noticeText(raw, t('modelRequestTimeout'), t('connectionLost')),
    ask,
    watchSession,
    send: wsSend,
    request,
    // A session that ends before its window leaves the window's list. `session` is assigned below,
    // so this must not run before `createChatSession` has returned.
    onDispose: () => removeWinDisposable(win, session),
  };
  const session = createChatSession(deps, options);
  addWinDisposable(win, session);
  return session;
}

import type { ChatSessionOptions } from '../../chat/turn/session.ts';
import { resolveUiLanguage } from '../../core/i18n/translate.ts';
import type { WindowRecord } from '../../core/records/window.ts';
import { store } from '../../core/store.ts';
import { type Ask, sessionAsk } from '../../services/agent/ask.ts';
import { watchSession } from '../../services/agent/watch-session.ts';
import type { ChatPiece } from '../../services/knowledge/save-payload.ts';
import { saveToKnowledge } from '../../services/knowledge/save-to-knowledge.ts';
import { createWritingCapability } from '../../widgets/writing/writing.ts';
import { makePickApi } from '../picking/pick-api.ts';
import { createWindowChatSession } from './chat-session.ts';
import { createOsMentionSearch } from './mention-search.ts';
import { type ModelFilter, pickLlmModel } from './pick-model.ts';
import { currentAsk, currentInvoke, directAsk, guardedAsk, guardedInvoke } from './window-calls.ts';

export function agentMembers(win: WindowRecord) {
  // A chat session shows its failures in the conversation.
  const askOfSession: Ask = (prompt, options) =>
    sessionAsk(prompt, { ...options, reportError: false }, currentAsk(win), directAsk(win));
  // An editor shows a failure in the place of the text that it asked for.
  const askOfEditor: Ask = (prompt, options) => currentAsk(win)(prompt, { ...options, reportError: false });
  return {
    /** Calls one of the agent's tools directly, without the model. */
    invoke: guardedInvoke(win),
    /** Runs a whole turn of the agent. */
    ask: guardedAsk(win),
    watchSession,
    writing: createWritingCapability({ ask: askOfEditor, lang: resolveUiLanguage }),
    chat: { createSession: (options?: ChatSessionOptions) => createWindowChatSession(win, askOfSession, options) },
    mentionSearch: createOsMentionSearch(currentInvoke(win), () => win.mentionWorkspace),
    pick: makePickApi(win),
    /** Adds a quote or another piece of context to the window's chat pane. False when there is none to take it. */
    addToChat: (...args: Parameters<NonNullable<WindowRecord['addToChat']>>) => Boolean(win.addToChat?.(...args)),
    pickModel: (filter?: ModelFilter) => pickLlmModel(currentInvoke(win), filter, store),
    saveToKnowledge: (piece: ChatPiece | null, anchor?: unknown) => saveToKnowledge(piece, anchor, win.kbId ?? ''),
  };
}

import { computed } from 'vue';
import { asText } from '../../../src/common/json.ts';
import type { LockSummary } from '../../../src/common/protocol/payloads/session.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { ChatState } from '../../../web/chat/turn/items.ts';
import { noticeText } from '../../../web/chat/turn/notice-text.ts';
import { createTurnReducer } from '../../../web/chat/turn/reducer.ts';

/** How long the server may take to open, read or change a session. */
export const SESSION_RPC_MS = 30_000;

export interface ChatWindowState extends ChatState {
  /** Empty until the server has made the window's session. */
  sid: string;
  /** The window only looks at the session, and has no slot on the server. */
  readonly: boolean;
  /** The other process that holds the session. */
  lock: LockSummary | null;
  sessionChannel: string;
  /** The app that started the session, if one did. */
  sessionAppId: string;
  sessionAppTitle: string;
  /** The server knows of nothing that was said in the session. */
  blank: boolean;
}

export type Session = ReturnType<typeof createSession>;

const BLANK = { lock: null, sessionChannel: '', sessionAppId: '', sessionAppTitle: '' };

/** What a window knows of the session that it shows. The other parts of the window read and change it. */
export function createSession({ win, t }: Pick<Shell, 'win' | 't'>) {
  const applyNoticeText = (raw: string) => noticeText(raw, t('modelRequestTimeout'), t('connectionLost'));
  const reducer = createTurnReducer({ t, noticeText: applyNoticeText, keepUsage: true });
  const { items } = reducer;
  const state: ChatWindowState = Object.assign(reducer.state, BLANK, {
    sid: asText(win.options.sid),
    readonly: win.options.readonly === true,
    blank: !win.options.sid,
  });
  const leaveListeners: (() => void)[] = [];

  const hasConversation = computed(() =>
    items.some((item) => item.kind === 'user' || (item.kind === 'assistant' && !!(item.content || item.thinking))),
  );

  return {
    state,
    items,
    reducer,
    hasConversation,

    /** The shell finds and restores chat windows by their options, so those follow the state. */
    point(sid: string, readonly: boolean): void {
      Object.assign(state, { sid, readonly });
      Object.assign(win.options, { sid, readonly });
    },

    /** Each part says here what it forgets when the window moves on to another session. */
    onLeave(forget: () => void): void {
      leaveListeners.push(forget);
    },

    resetSession(): void {
      for (const forget of leaveListeners) forget();
      reducer.reset();
      reducer.localEcho = false;
      Object.assign(state, BLANK, { model: '', usage: null, contextPct: 0, contextTokens: 0, contextWindow: 0 });
    },

    /** Gives the answer, or null when the window has moved to another session while it was on its way. */
    async unlessLeft<Answer>(answer: Promise<Answer>): Promise<Answer | null> {
      const { sid } = state;
      const value = await answer;
      return state.sid === sid ? value : null;
    },
  };
}

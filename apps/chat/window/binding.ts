import { onScopeDispose, ref } from 'vue';
import { hasErrorCode } from '../../../src/common/errors.ts';
import type { EventFrame } from '../../../src/common/protocol/frames.ts';
import { WS_EVENTS, WS_OPS } from '../../../src/common/protocol/names.ts';
import type { SessionPeek, SessionSnapshot } from '../../../src/common/protocol/payloads/session.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { REFUSED, WS_DISCONNECTED, WS_TIMEOUT } from '../../../src/common/protocol/request.ts';
import { takeContextFigures } from '../../../web/chat/turn/items.ts';
import { createTimer } from '../../../web/widgets/lifetime.ts';
import { SESSION_RPC_MS, type Session } from './session.ts';

const RETRY_MS = 800;
const REPEEK_MS = 250;

/** What the rest of the window does at each step of binding. */
export interface BindingHooks {
  /** A live event of the session. */
  onEvent(event: EventFrame): void;
  /** The window has a new picture of the session, live or read-only. */
  onShown(snapshot: SessionSnapshot | SessionPeek): void;
  /** The window has joined the session; follows `onShown`. */
  onAttached(snapshot: SessionSnapshot): Promise<void>;
  /** Runs `move`, in which the window leaves its session and points at the next. */
  onMove(move: () => void): void;
}

export type Binding = ReturnType<typeof createBinding>;

/** Joins the window to its session on the server, or lets it look on when another process holds the session. */
export function createBinding(shell: Shell, session: Session, hooks: BindingHooks) {
  const { os, win, t } = shell;
  const { state } = session;
  const attachRetryTimer = createTimer(RETRY_MS);
  const repeekTimer = createTimer(REPEEK_MS);
  const opening = { timeoutMs: SESSION_RPC_MS, fallback: t('sessionAttachFailed') };
  /** Until it is "shown", the list may be empty or out of date, and the server may not take a message. */
  const phase = ref<'attaching' | 'shown' | 'failed'>('attaching');
  let offSession: (() => void) | undefined;
  /** Rises whenever the window lets go of a session, and so dates every answer that is still on its way. */
  let era = 0;

  function follow(listener: (event: EventFrame) => void): void {
    offSession?.();
    offSession = os.bus.on(`session:${state.sid}`, listener);
  }

  function show(snapshot: SessionSnapshot | SessionPeek): void {
    state.model = snapshot.model || '';
    state.sessionChannel = session.reducer.channel = snapshot.channel || 'web';
    state.sessionAppId = snapshot.appId || '';
    state.sessionAppTitle = snapshot.appTitle || '';
    state.busy = !!snapshot.busy;
    state.blank = snapshot.history.length === 0;
    state.lock = ('lock' in snapshot && snapshot.lock) || null;
    if ('contextPct' in snapshot) takeContextFigures(state, snapshot);
    phase.value = 'shown';
    hooks.onShown(snapshot);
  }

  /** `force` takes the session over from whoever holds it. Never rejects. */
  async function attach({ force = false, retry = true } = {}): Promise<void> {
    if (state.readonly && !force) return enterReadonlyPeek();
    const { sid } = state;
    const began = era;
    phase.value = 'attaching';
    try {
      const snapshot = await (sid ? openStored(sid, force) : shell.request('session_new', {}, opening));
      if (began !== era) return snapshot ? release(snapshot.sid) : undefined;
      await (snapshot ? bind(snapshot) : enterReadonlyPeek());
    } catch (error) {
      if (began !== era) return;
      if (retry && state.sid) scheduleAttachRetry(force);
      notifyAttachFailed(error);
    }
  }

  /** Null when the server refuses, most often because another process holds the session. */
  async function openStored(sid: string, force: boolean): Promise<SessionSnapshot | null> {
    try {
      return await shell.request('session_open', { sid, ...(force && { force }) }, opening);
    } catch (error) {
      if (hasErrorCode(error, REFUSED)) return null;
      throw error;
    }
  }

  function scheduleAttachRetry(force: boolean): void {
    attachRetryTimer.start(() => void attach({ force, retry: false }));
  }

  async function bind(snapshot: SessionSnapshot): Promise<void> {
    session.point(snapshot.sid, false);
    state.usage = snapshot.usage ?? state.usage;
    show(snapshot);
    follow((event) => hooks.onEvent(event));
    await hooks.onAttached(snapshot);
  }

  async function peek(): Promise<void> {
    const began = era;
    const options = { timeoutMs: SESSION_RPC_MS, fallback: 'peek failed' };
    const snapshot = await shell.request('session_peek', { sid: state.sid }, options);
    if (began === era && state.readonly) show(snapshot);
  }

  async function enterReadonlyPeek(): Promise<void> {
    session.point(state.sid, true);
    // First, because a sub-agent that has only just begun has nothing on disk: its first progress reads it again.
    follow(onReadonlyEvent);
    await peek().catch(notifyAttachFailed);
  }

  function onReadonlyEvent({ e }: EventFrame): void {
    if (e === WS_EVENTS.subagent.subagentProgress) scheduleRepeek();
  }

  function scheduleRepeek(): void {
    repeekTimer.start(() => {
      // The next progress of the session tries again.
      if (state.readonly && state.sid) peek().catch(() => {});
    });
  }

  function notifyAttachFailed(error: unknown): void {
    if (phase.value === 'attaching') phase.value = 'failed';
    const unreachable = hasErrorCode(error, WS_DISCONNECTED, WS_TIMEOUT);
    shell.notifyFailure(unreachable ? t('sessionAttachFailed') : error);
  }

  /** The server counts watchers by connection, so a session that any window still shows must not be left. */
  function release(sid: string): void {
    const shown = os.state.windows.some((other) => other.appId === 'chat' && other.options.sid === sid);
    if (!shown) os.ws.send({ op: WS_OPS.sessionDetach, sid });
  }

  function unbind(): void {
    era++;
    offSession?.();
    attachRetryTimer.cancel();
    repeekTimer.cancel();
    if (state.sid && !state.readonly) os.ws.send({ op: WS_OPS.sessionDetach, sid: state.sid });
  }

  /** An empty id starts a new session. False when the window stayed where it was. */
  async function switchSession(sid: string, { readonly = false } = {}): Promise<boolean> {
    if (sid && sid === state.sid) return false;
    const showsIt = (other: typeof win) => other.appId === 'chat' && other.id !== win.id && other.options.sid === sid;
    if (sid && os.state.windows.some(showsIt)) {
      os.open('chat', { sid, readonly });
      return false;
    }
    hooks.onMove(() => {
      session.resetSession();
      unbind();
      session.point(sid, readonly);
      state.blank = !sid;
    });
    phase.value = 'attaching';
    await attach();
    return true;
  }

  onScopeDispose(unbind);
  return { phase, attach, switchSession, scheduleRepeek };
}

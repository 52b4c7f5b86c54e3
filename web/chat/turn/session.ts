import { markRaw, reactive } from 'vue';
import { errorMessage, hasErrorCode } from '../../../src/common/errors.ts';
import { asRecord, asText } from '../../../src/common/json.ts';
import type { EventFrame, OpFrame } from '../../../src/common/protocol/frames.ts';
import { TURN_EVENTS, WS_EVENTS, WS_OPS } from '../../../src/common/protocol/names.ts';
import type { SessionSnapshot } from '../../../src/common/protocol/payloads/session.ts';
import type { Request } from '../../../src/common/protocol/request.ts';
import { nowIso } from '../../../src/common/time.ts';
import { ASK_TIMEOUT } from '../../services/agent/ask-error.ts';
import type { AskOptions, AskResult } from '../../services/agent/ask.ts';
import { createCardAnswers } from './card-answers.ts';
import { isCard } from './cards.ts';
import { takeContextFigures } from './items.ts';
import { type ApplyHint, createTurnReducer, type TurnReducer, type TurnReducerOptions } from './reducer.ts';

export interface ChatSessionDeps extends Pick<TurnReducerOptions, 't' | 'noticeText'> {
  ask(prompt: string, options: AskOptions): Promise<AskResult>;
  watchSession(sid: string, listener: (event: EventFrame) => void): () => void;
  send(frame: OpFrame): boolean;
  request: Request;
  onDispose?(session: ChatSession): void;
}

export interface ChatSessionOptions extends Pick<TurnReducerOptions, 'onUsage' | 'onToolResult'> {
  sid?: string | null;
  channel?: string;
  onEvent?(event: EventFrame, hint: ApplyHint): void;
  /** Called for each copy of a turn's end, and there may be two. */
  onTurnEnd?(event: EventFrame<'turn_end'>): void;
}

interface SessionAskOptions extends Pick<AskOptions, 'timeoutMs' | 'app' | 'model' | 'knowledge'> {
  /** The text of the user's bubble, when it is not the prompt. False leaves the bubble to the server's event. */
  echo?: string | boolean;
}

/** The end of a turn that outlasted the ask's patience. */
type ResumedResult = Pick<AskResult, 'sid' | 'text' | 'aborted' | 'error'> & { resumed: true };

export interface ChatSession
  extends
    ReturnType<typeof createCardAnswers>,
    Readonly<Pick<TurnReducer, 'items' | 'state' | 'resolvedLabel' | 'reset' | 'pushNotice' | 'pushUser'>> {
  /** Empty until the first turn has made the session. */
  sid: string;
  readonly busy: boolean;
  /** Why the last ask failed. */
  readonly error: string;
  readonly attached: boolean;
  readonly disposed: boolean;
  readonly reducer: TurnReducer;
  ask(prompt: string, options?: SessionAskOptions): Promise<AskResult | ResumedResult>;
  stop(): void;
  /** Follows every turn of the session, whoever starts it. */
  attach(sid?: string): void;
  detach(): void;
  loadHistory(options?: { attach?: boolean }): Promise<SessionSnapshot | null>;
  dispose(): void;
}

/** "joined": the history was loaded while a turn ran, whose start the reducer has therefore not seen. */
type Phase = 'idle' | 'running' | 'joined';

/** One conversation with the agent, ready for a view to bind to. */
export function createChatSession(deps: ChatSessionDeps, options: ChatSessionOptions = {}): ChatSession {
  const { t = String, noticeText = String } = deps;
  const reducer = createTurnReducer({ t, noticeText, onUsage: options.onUsage, onToolResult: options.onToolResult });
  reducer.channel = options.channel || reducer.channel;
  const status = reactive({
    sid: asText(options.sid),
    phase: 'idle' as Phase,
    error: '',
    attached: false,
    disposed: false,
  });
  let watch: { sid: string; stop(): void } | undefined;
  let waiters: ((result: ResumedResult) => void)[] = [];
  let lastText = '';
  let lastEvent: EventFrame | undefined;

  function handle(event: EventFrame): void {
    // A watch and every ask still open each bring the same frame, which must be folded once.
    if (status.disposed || event === lastEvent) return;
    lastEvent = event;
    status.sid ||= event.sid ?? '';
    const hint = reducer.apply(event);
    if (event.e === TURN_EVENTS.assistant) lastText = event.message.content || lastText;
    if (event.e === TURN_EVENTS.turnStart) status.phase = 'running';
    const inTurn = reducer.state.busy || status.phase === 'joined';
    if (event.e === WS_EVENTS.session.session && inTurn) catchUp(event);
    options.onEvent?.(event, hint);
    if (event.e !== TURN_EVENTS.turnEnd) return;
    finishTurn(event);
    options.onTurnEnd?.(event);
  }

  /** The turn's questions have their cards here, so nobody else needs to ask them. */
  function takeEvent(event: EventFrame): true {
    // A watch brings the same events, and reaches past the end of the ask.
    if (!status.attached) handle(event);
    return true;
  }

  function finishTurn({ text = '', aborted = false, error = '' }): void {
    status.phase = 'idle';
    for (const settle of waiters.splice(0)) {
      settle({ sid: status.sid, text: text || lastText, aborted, error, resumed: true });
    }
  }

  /** A snapshot in mid-turn follows a reconnection: a card, the turn's end or the whole server may have gone by unseen. */
  function catchUp({ busy, history, partial, pendingInteractions = [] }: SessionSnapshot): void {
    if (busy) {
      const shown = new Set(reducer.items.filter(isCard).map(({ id }) => id));
      if (partial) reducer.transcript.resumeReply(partial);
      reducer.applyPending(pendingInteractions.filter(({ id }) => !shown.has(id)));
      return;
    }
    reducer.applyHistory(history);
    reducer.closeTurn({});
    finishTurn({});
  }

  async function ask(prompt: string, { echo, timeoutMs, app, model, knowledge }: SessionAskOptions = {}) {
    if (status.disposed) throw new Error('chat session disposed');
    Object.assign(status, { error: '', phase: 'running' });
    lastText = '';
    const text = asText(prompt);
    const shown = typeof echo === 'string' && echo.trim() ? echo : text;
    if (echo !== false) {
      reducer.pushUser(shown);
      reducer.localEcho = true;
    }

    try {
      const result = await deps.ask(text, {
        ...(status.sid && { sid: status.sid }),
        timeoutMs,
        app,
        onEvent: takeEvent,
        ...(shown !== text && { echo: shown }),
        ...(model && { model: String(model) }),
        ...(knowledge && { knowledge }),
      });
      Object.assign(status, { sid: result.sid || status.sid, phase: 'idle' });
      return result;
    } catch (error) {
      const [message, runningSid] = [errorMessage(error), asText(asRecord(error).sid)];
      if (hasErrorCode(error, ASK_TIMEOUT) && runningSid) return awaitTurnEnd(runningSid);
      Object.assign(status, { phase: 'idle', error: message });
      reducer.localEcho = false;
      reportFailure(noticeText(message));
      throw error;
    }
  }

  /** A turn that fails has usually said so itself, in an `error` event. */
  function reportFailure(text: string): void {
    const last = reducer.items.at(-1);
    if (last?.kind !== 'notice' || last.text !== text) reducer.pushNotice('error', text, nowIso());
  }

  function awaitTurnEnd(sid: string): Promise<ResumedResult> {
    if (!status.disposed) attach(sid);
    return new Promise((settle) => waiters.push(settle));
  }

  function attach(given?: string): void {
    const sid = asText(given) || status.sid;
    if (!sid) throw new Error('chat.attach: sid required');
    if (watch?.sid === sid) return;
    detach();
    Object.assign(status, { sid, attached: true });
    watch = { sid, stop: deps.watchSession(sid, handle) };
  }

  function detach(): void {
    watch?.stop();
    watch = undefined;
    status.attached = false;
  }

  async function loadHistory({ attach: follow = false } = {}): Promise<SessionSnapshot | null> {
    if (!status.sid) return null;
    const reply = await deps.request('session_open', { sid: status.sid }, { fallback: 'session open failed' });
    reducer.channel = reply.channel || reducer.channel;
    reducer.state.model = reply.model || reducer.state.model;
    takeContextFigures(reducer.state, reply);
    reducer.applyHistory(reply.history ?? [], reply.partial);
    reducer.applyPending(reply.pendingInteractions);
    Object.assign(status, { sid: reply.sid || status.sid, phase: reply.busy ? 'joined' : 'idle' });
    if (follow && !status.disposed) attach();
    return reply;
  }

  function dispose(): void {
    if (status.disposed) return;
    status.disposed = true;
    detach();
    waiters = [];
    deps.onDispose?.(session);
  }

  const { items, state, resolvedLabel, reset, pushNotice, pushUser } = reducer;
  // Raw, so that it is still the same object after a stay on a window record.
  const session: ChatSession = markRaw({
    items,
    state,
    reducer,
    resolvedLabel,
    reset,
    pushNotice,
    pushUser,
    ask,
    attach,
    detach,
    loadHistory,
    dispose,
    ...createCardAnswers({ sid: () => status.sid, send: deps.send, t }),
    stop() {
      if (status.sid) deps.send({ op: WS_OPS.interrupt, sid: status.sid });
    },
    get sid() {
      return status.sid;
    },
    set sid(sid: string) {
      status.sid = asText(sid);
    },
    get busy() {
      return status.phase !== 'idle';
    },
    get error() {
      return status.error;
    },
    get attached() {
      return status.attached;
    },
    get disposed() {
      return status.disposed;
    },
  });
  return session;
}

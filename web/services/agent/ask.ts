import type { EventFrame } from '../../../src/common/protocol/frames.ts';
import { TURN_EVENTS, WS_EVENTS, WS_OPS } from '../../../src/common/protocol/names.ts';
import type { TurnEndPayload } from '../../../src/common/protocol/payloads/turn.ts';
import { bus } from '../../core/bus.ts';
import { DisconnectedError, nextRequestId, pendingChats, wsRequest, wsSend } from '../../core/socket/client.ts';
import type { AppIdentity } from './app-identity.ts';
import { type AskFile, type AskTool, emptyYield, endedWith, gather, type TurnYield } from './turn-yield.ts';

const ASK_IDLE_MS = 30 * 60_000;

export interface AskOptions {
  /** The session to go on with. Without one, a new session is begun. */
  sid?: string | null;
  /** How long the session may be silent. */
  timeoutMs?: number;
  onEvent?: ((event: EventFrame) => void) | null;
  app?: AppIdentity | null;
  /** What the chat shows as the user's message, when that is not the prompt. */
  echo?: string;
  /** Switches the session to this model first, and for good. */
  model?: string;
}

export interface AskResult {
  sid: string;
  text: string;
  aborted: boolean;
  /** Each file once, in the order in which they appeared. */
  files: AskFile[];
  tools: AskTool[];
  /** A turn that failed after it had said something still yields that text, with this set. */
  error: string;
  maxIterations: boolean;
}

/** The turn failed or fell silent. After a time-out it may still be running, and `watchSession(sid)` follows it. */
class AskError extends Error {
  readonly sid: string;
  readonly reqId: string;

  constructor(message: string, { sid, reqId }: Chat) {
    super(message);
    this.sid = sid;
    this.reqId = reqId;
  }
}

interface Chat {
  sid: string;
  reqId: string;
  content: string;
}

/** Runs one whole turn of the agent and collects what it produced. */
export async function askAgent(prompt: string, options: AskOptions = {}): Promise<AskResult> {
  const { echo, app } = options;
  const sid = await openSession(options);
  const content = typeof echo === 'string' && echo.trim() ? echo : prompt;
  const chat = { sid, reqId: nextRequestId('c'), content };

  const sent = wsSend({ op: WS_OPS.chat, ...chat, ...(content !== prompt && { prompt }), ...(app?.id && { app }) });
  if (!sent) throw new DisconnectedError('not connected');

  const { end, turn } = await followChat(chat, options);
  const text = end.text || turn.text;
  if (end.error && !text) throw new AskError(end.error, chat);
  const { aborted, error, maxIterations } = end;
  return { sid, text, aborted, files: turn.files, tools: turn.tools, error, maxIterations };
}

async function openSession({ sid, model }: AskOptions): Promise<string> {
  const opened = await wsRequest(sid ? { op: WS_OPS.sessionOpen, sid: String(sid) } : { op: WS_OPS.sessionNew });
  if (!opened.sid) throw new Error((opened.e === TURN_EVENTS.error && opened.message) || 'session open failed');

  const wanted = model?.trim();
  if (wanted && !(opened.e === WS_EVENTS.session.session && opened.model === wanted)) {
    const switched = await wsRequest({ op: WS_OPS.setModel, sid: opened.sid, model: wanted });
    if (switched.e === TURN_EVENTS.error) throw new Error(switched.message || 'model switch failed');
  }
  return opened.sid;
}

/**
 * Waits for the end of this very chat. It may be queued behind other turns, whose events look just like its own:
 * only `chat_done` carries the request id.
 */
function followChat(chat: Chat, { timeoutMs = ASK_IDLE_MS, onEvent }: AskOptions) {
  const { sid, reqId } = chat;
  const { promise, resolve, reject } = Promise.withResolvers<{ end: TurnEndPayload; turn: TurnYield }>();
  let current = emptyYield();
  let reconnected = false;
  let idleTimer: ReturnType<typeof setTimeout> | undefined;

  const stops = [
    bus.on(`session:${sid}`, onSessionEvent),
    bus.on('ws:open', () => {
      reconnected = true;
      void recover(current);
    }),
  ];
  pendingChats.set(reqId, { sid, resolve: (end) => complete(end, current) });
  restartIdleTimer();
  return promise;

  function stop(): void {
    clearTimeout(idleTimer);
    pendingChats.delete(reqId);
    for (const unsubscribe of stops) unsubscribe();
  }

  function restartIdleTimer(): void {
    clearTimeout(idleTimer);
    idleTimer = setTimeout(() => {
      stop();
      reject(new AskError('ask timeout', chat));
    }, timeoutMs);
  }

  function complete(end: TurnEndPayload, turn: TurnYield): void {
    stop();
    // A turn whose end fell into a gap in the connection can only be recognised by its question.
    const ours = endedWith(turn, end) || (reconnected && isOursSoFar(turn));
    resolve({ end, turn: ours ? turn : emptyYield() });
  }

  function isOursSoFar(turn: TurnYield): boolean {
    return !turn.end && turn.question === chat.content.trim();
  }

  function onSessionEvent(event: EventFrame): void {
    restartIdleTimer();
    // Whoever both asked and watches is told of the end twice.
    if (event.e === TURN_EVENTS.turnEnd && endedWith(current, event)) return;
    try {
      onEvent?.(event);
    } catch (error) {
      console.error('[ask onEvent]', error);
    }
    if (event.e === TURN_EVENTS.turnStart) current = emptyYield();
    gather(current, event);
    if (reconnected && event.e === TURN_EVENTS.turnEnd) void recover(current);
  }

  /** `chat_done` goes to the connection that asked, and that is gone. The session's snapshot keeps a copy. */
  async function recover(turn: TurnYield): Promise<void> {
    // When this fails, the next reconnection or the next turn's end asks again.
    const reply = await wsRequest({ op: WS_OPS.sessionOpen, sid, pendingChatReqId: reqId }).catch(() => null);
    if (reply?.e !== WS_EVENTS.session.session) return;
    if (reply.lastChatDone?.reqId === reqId) complete(reply.lastChatDone, turn);
    else if (reply.pendingChatReqId === reqId && turn === current && !isOursSoFar(turn)) current = emptyYield();
  }
}

export type Ask = typeof askAgent;

/**
 * The ask of an app's chat session. It goes through the app's own `os.ask`, where a self-test can intercept it,
 * unless it names a model, which `os.ask` refuses.
 */
export function sessionAsk(prompt: string, options: AskOptions, appAsk: Ask | null | undefined, agentAsk: Ask) {
  return (options.model?.trim() || typeof appAsk !== 'function' ? agentAsk : appAsk)(prompt, options);
}

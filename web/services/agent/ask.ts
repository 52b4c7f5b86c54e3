import { genId } from '../../../src/common/ids.ts';
import type { EventFrame, OpFrame } from '../../../src/common/protocol/frames.ts';
import { TURN_EVENTS, WS_OPS } from '../../../src/common/protocol/names.ts';
import type { SessionSnapshot } from '../../../src/common/protocol/payloads/session.ts';
import type { TurnEndPayload } from '../../../src/common/protocol/payloads/turn.ts';
import { bus } from '../../core/bus.ts';
import { DisconnectedError, nextRequestId, pendingChats, request, wsSend } from '../../core/socket/client.ts';
import { followSession } from '../../core/socket/follow-session.ts';
import type { AppIdentity } from './app-identity.ts';
import { ASK_TIMEOUT, AskError } from './ask-error.ts';
import { createQuestions } from './questions.ts';
import { type AskFile, type AskTool, emptyYield, endedWith, gather, type TurnYield } from './turn-yield.ts';

const ASK_IDLE_MS = 30 * 60_000;

export interface AskOptions {
  /** The session to go on with. Without one, a new session is begun. */
  sid?: string | null;
  /** How long the session may be silent. */
  timeoutMs?: number;
  /** Hears every event of the session. One that returns true has taken the turn's questions upon itself. */
  onEvent?: ((event: EventFrame) => unknown) | null;
  app?: AppIdentity | null;
  /** What the chat shows as the user's message, when that is not the prompt. */
  echo?: string;
  /** Switches the session to this model first, and for good. */
  model?: string;
  /** The knowledge bases to bind the session to first. A refusal does not stop the ask: see `knowledgeBound`. */
  knowledge?: readonly string[];
  /** False is for failures that the app shows by itself: they do not mark its window. */
  reportError?: boolean;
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
  /** Only when `knowledge` was given. */
  knowledgeBound?: boolean;
}

type Chat = OpFrame<'chat'> & { reqId: string };

/** Runs one whole turn of the agent and collects what it produced. */
export async function askAgent(prompt: string, options: AskOptions = {}): Promise<AskResult> {
  const { echo, app, knowledge } = options;
  const session = await openSession(options);
  const { sid } = session;
  const knowledgeBound = knowledge && (await bindKnowledge(session, knowledge));
  const content = typeof echo === 'string' && echo.trim() ? echo : prompt;
  const chat: Chat = {
    op: WS_OPS.chat,
    sid,
    reqId: nextRequestId('c'),
    messageId: genId('msg'),
    content,
    ...(content !== prompt && { prompt }),
    ...(app?.id && { app }),
  };
  if (!wsSend(chat)) throw new DisconnectedError('not connected');

  const { end, turn } = await followChat(chat, options);
  const text = end.text || turn.text;
  if (end.error && !text) throw new AskError(end.error, chat);
  const { aborted, error, maxIterations } = end;
  const { files, tools } = turn;
  return { sid, text, aborted, files, tools, error, maxIterations, ...(knowledge && { knowledgeBound }) };
}

async function openSession({ sid, model }: AskOptions): Promise<SessionSnapshot> {
  const fallback = 'session open failed';
  const opened = await (sid
    ? request('session_open', { sid: String(sid) }, { fallback })
    : request('session_new', {}, { fallback }));

  const wanted = model?.trim();
  if (wanted && opened.model !== wanted) {
    await request('set_model', { sid: opened.sid, model: wanted }, { fallback: 'model switch failed' });
  }
  return opened;
}

/** Tells whether the session uses these bases. The server refuses to change them while a turn runs. */
async function bindKnowledge({ sid, knowledge }: SessionSnapshot, ids: readonly string[]): Promise<boolean> {
  if (new Set(knowledge).symmetricDifference(new Set(ids)).size === 0) return true;
  return request('knowledge_bind', { sid, ids: [...ids] }).then(
    () => true,
    () => false,
  );
}

/**
 * Waits for the end of this very chat. It may be queued behind other turns, whose events look just like its own:
 * only `chat_done` carries the request id.
 */
function followChat(chat: Chat, { timeoutMs = ASK_IDLE_MS, onEvent, app }: AskOptions) {
  const { sid, reqId } = chat;
  const { promise, resolve, reject } = Promise.withResolvers<{ end: TurnEndPayload; turn: TurnYield }>();
  let current = emptyYield();
  let reconnected = false;
  let idleTimer: ReturnType<typeof setTimeout> | undefined;
  const questions = createQuestions(sid, app);
  let questionsTaken = false;

  const stops = [
    followSession(sid, onSessionEvent),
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
      if (!questionsTaken) questions.hearToEnd();
      reject(new AskError('ask timeout', chat, ASK_TIMEOUT));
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
      questionsTaken = onEvent?.(event) === true;
    } catch (error) {
      console.error('[ask onEvent]', error);
    }
    if (!questionsTaken) questions.hear(event);
    if (event.e === TURN_EVENTS.turnStart) current = emptyYield();
    gather(current, event);
    if (reconnected && event.e === TURN_EVENTS.turnEnd) void recover(current);
  }

  /** `chat_done` goes to the connection that asked, and that is gone. The session's snapshot keeps a copy. */
  async function recover(turn: TurnYield): Promise<void> {
    // When this fails, the next reconnection or the next turn's end asks again.
    const session = await request('session_open', { sid, pendingChatReqId: reqId }).catch(() => null);
    if (!session) return;
    if (session.lastChatDone?.reqId === reqId) complete(session.lastChatDone, turn);
    // The dead connection may have swallowed the question. The server takes each one once.
    else if (session.pendingChatReqId !== reqId) wsSend(chat);
    else if (turn === current && !isOursSoFar(turn)) current = emptyYield();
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

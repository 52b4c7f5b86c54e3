/*
 * Keeps one WebSocket to the WeCom gateway alive and matches responses to commands by request id.
 * After the socket opens, the bot subscribes, and only once that is accepted does call let
 * commands through. When the socket closes, connect fails whatever is still waiting and throws an
 * error that tells the retry loop whether to go on. A displaced bot or refused credentials end the
 * loop for good.
 */
import { randomUUID } from 'node:crypto';
import { errorMessage, toError } from '../../../../common/errors.ts';
import { asNumber, asRecord, asText, asTrimmed, type JsonObject, parseJson } from '../../../../common/json.ts';
import { timerDelay } from '../../../../common/time.ts';
import { SERVICE_ADDRESSES } from '../../../../platform/foundation/service-addresses.ts';
import { waitAtMost } from '../../../../platform/foundation/waiting.ts';
import type { WsConnection } from '../../../../platform/net/websocket.ts';
import type { PluginContext } from '../../contract.ts';
import { holdSocket, keepTrying } from '../shared/connection-loop.ts';
import type { Replies } from '../shared/replies.ts';
import { sendFailure } from '../shared/requests.ts';

const PING_MS = 30_000;
/**
 * Three times the ping interval, so a single lost ping doesn't end the connection.
 */
const SILENCE_MS = 90_000;
const CALL_TIMEOUT_MS = 15_000;
/** How long an answer waits for a lost connection. */
const READY_MS = 60_000;

interface CallOptions {
  /** That of the callback which the command answers. */
  reqId?: string;
  timeoutMs?: number;
}

interface Waiting {
  resolve: (response: JsonObject) => void;
  reject: (error: Error) => void;
}

interface Options {
  signal: AbortSignal;
  replies: Replies;
  onMessage: (reqId: string, body: JsonObject) => void;
}

export type WecomConnection = ReturnType<typeof openWecomConnection>;

/** The bot's one long connection, on which commands go out and messages come in. */
export function openWecomConnection(ctx: PluginContext, { signal, replies, onMessage }: Options) {
  let state: 'idle' | 'connecting' | 'connected' | 'failed' = 'idle';
  let socket: WsConnection | undefined;
  let isDisplaced = false;
  /** Settles once the gateway has accepted the bot. */
  let ready = Promise.withResolvers<void>();
  // Commands under way, by request id. An entry leaves when its promise settles, whether by
  // response, timeout or a closed socket.
  const pending = new Map<string, Waiting>();

  function send(cmd: string, body: JsonObject | undefined, { reqId, timeoutMs }: CallOptions): Promise<JsonObject> {
    // An answer to a callback has to carry the callback's id. Other commands get an id of their
    // own.
    const id = reqId || randomUUID();
    const { promise, resolve, reject } = Promise.withResolvers<JsonObject>();
    const fail = (reason: string) => reject(sendFailure(`wecom ${cmd}: ${reason}`, { retryable: true }));
    const timer = setTimeout(() => fail('timeout'), timerDelay(timeoutMs ?? CALL_TIMEOUT_MS)).unref();
    pending.set(id, { resolve, reject });
    // Without a socket, or when it doesn't take the text, the command fails now and doesn't wait
    // for the timeout.
    if (!socket?.send(JSON.stringify({ cmd, headers: { req_id: id }, body }))) fail('ws not connected');
    return promise.finally(() => {
      clearTimeout(timer);
      pending.delete(id);
    });
  }

  async function command(cmd: string, body?: JsonObject, options: CallOptions = {}): Promise<JsonObject> {
    const response = await send(cmd, body, options);
    // Anything but the number 0 is a refusal, a missing errcode included.
    if (response.errcode === 0) return response;
    const { errcode, errmsg } = response;
    const message = `wecom ${cmd}: ${asText(errcode)} ${asText(errmsg)}`.trimEnd();
    // The added errcode shows that the gateway itself said no. subscribe relies on it to tell a
    // refusal from a timeout or a lost connection.
    throw Object.assign(sendFailure(message), { errcode: asNumber(errcode) });
  }

  function onEvent(reqId: string, { event }: JsonObject): void {
    const type = asRecord(event).eventtype;
    if (type === 'disconnected_event') {
      // Somebody else has connected as this bot. Coming back would only displace them in turn.
      isDisplaced = true;
      // Ends holdSocket, after which connect finds the flag and throws the fatal error.
      socket?.close();
    } else if (type === 'enter_chat' && reqId) {
      const body = { msgtype: 'text', text: { content: ctx.t('plugins.wecomWelcome') } };
      // Not awaited, so further frames aren't held up. A welcome that fails is reported and
      // nothing more.
      command('aibot_respond_welcome_msg', body, { reqId, timeoutMs: 5000 }).catch((error: unknown) =>
        replies.report(error, 'welcome: '),
      );
    }
  }

  function receive(text: string): void {
    const frame = parseJson(text);
    if (frame === undefined) return;
    const { cmd, headers, body } = asRecord(frame);
    const reqId = asText(asRecord(headers).req_id);
    // A frame without a cmd is a response. If its command has timed out meanwhile, nobody waits
    // for it and it is dropped.
    if (!cmd) pending.get(reqId)?.resolve(asRecord(frame));
    else if (cmd === 'aibot_msg_callback') onMessage(reqId, asRecord(body));
    else if (cmd === 'aibot_event_callback') onEvent(reqId, asRecord(body));
  }

  async function connect(): Promise<void> {
    state = 'connecting';
    let refusal: unknown;
    let heartbeat: NodeJS.Timeout | undefined;
    let isSubscribed = false;

    async function subscribe(): Promise<void> {
      const { botId, secret } = ctx.config;
      try {
        // Uses command and not call, because the state is still "connecting" and call would turn
        // it away.
        await command('aibot_subscribe', { bot_id: asTrimmed(botId), secret: asTrimmed(secret) });
      } catch (error) {
        // Trying the same credentials again would only get the bot locked out.
        if ('errcode' in asRecord(error)) refusal = sendFailure(errorMessage(error), { fatal: true });
        // Closing lets connect go on to its end, where a refusal is fatal and anything else is
        // tried again.
        socket?.close();
        return;
      }
      isSubscribed = true;
      state = 'connected';
      replies.logStep('ws-connected');
      // Answers that waited for the connection may go out now.
      ready.resolve();
      // A failed ping needs no report. If the connection is dead, the limit on silence ends it.
      const ping = () => void command('ping').catch(() => {});
      heartbeat = setInterval(ping, PING_MS).unref();
      ping();
    }

    const address = (asTrimmed(ctx.config.wsUrl) || SERVICE_ADDRESSES.wecomSocket).replace(/\/$/, '');
    const failure = await holdSocket(address, {
      signal,
      silenceMs: SILENCE_MS,
      onOpen(opened) {
        // Set before subscribing, since send goes through this variable.
        socket = opened;
        void subscribe();
      },
      onMessage(bytes) {
        try {
          // Caught here so that one frame that can't be handled doesn't take the connection down.
          receive(bytes.toString());
        } catch (error) {
          replies.report(error, 'frame: ');
        }
      },
    }).then(() => undefined, toError);
    // Read before the next line clears the socket, as the errors below depend on it.
    const wasOpen = socket !== undefined;
    socket = undefined;
    clearInterval(heartbeat);
    // The old promise is settled and would let everybody through. If the bot was never accepted,
    // it is still open and must stay, because answers may be waiting on it.
    if (isSubscribed) ready = Promise.withResolvers();
    // These commands can't get a response any more, so they fail at once and are marked as worth
    // repeating.
    for (const { reject } of pending.values()) reject(sendFailure('ws closed', { retryable: true }));
    state = 'idle';
    // The order matters: being displaced and being refused also close the socket, and the plain
    // errors further down would make the loop try again.
    if (isDisplaced) throw sendFailure('kicked by new connection', { fatal: true });
    if (refusal) throw toError(refusal);
    if (wasOpen && !isSubscribed) throw new Error('ws closed before subscribe ack');
    if (failure) throw failure;
  }

  async function run(): Promise<void> {
    const fatal = await keepTrying(connect, { signal, baseMs: 2000, onFailure: (error) => replies.report(error) });
    state = fatal ? 'failed' : 'idle';
    // No connection will come after this, so whoever waits is let go at once. A later call then
    // fails by the state.
    ready.resolve();
    // Without a fatal error the loop ended in the ordinary way, and there is nothing to tell the
    // user.
    if (!fatal) return;
    const body = isDisplaced
      ? ctx.t('plugins.wecomKicked')
      : ctx.t('plugins.wecomWsFatal', { message: errorMessage(fatal) });
    replies.giveUp(fatal, ctx.t('plugins.wecomTitle'), body);
  }
  void run();

  return {
    state: () => state,

    /** Waits a while for a connection that is being made again. */
    whenReady: (ms = READY_MS) => waitAtMost(ready.promise, ms),

    /** Sends a command and gives the response. Until the bot is accepted, everything fails as worth repeating. */
    async call(cmd: string, body?: JsonObject, options?: CallOptions): Promise<JsonObject> {
      // After a fatal end, repeating is pointless, so the error is no longer marked as retryable.
      if (state !== 'connected') throw sendFailure(`wecom ${cmd}: ws not connected`, { retryable: state !== 'failed' });
      return command(cmd, body, options);
    },
  };
}

/*
 * Asks the platform for a WebSocket address, holds that socket open and turns its binary frames
 * into events. `run` starts at once and hands `connect` to `keepTrying`; each frame goes through
 * `decodeFrame` to `receive`, which joins fragments, acknowledges and then calls `onEvent`. The
 * ping period and the unfinished fragments are shared by successive connections, while the ping
 * timer belongs to one. The caller gets back only a way to read the state.
 */
import { errorMessage } from '../../../../common/errors.ts';
import { asNumber, asRecord, asText, type JsonObject, parseJson } from '../../../../common/json.ts';
import type { WsConnection } from '../../../../platform/net/websocket.ts';
import type { PluginContext } from '../../contract.ts';
import { holdSocket, keepTrying } from '../shared/connection-loop.ts';
import type { Replies } from '../shared/replies.ts';
import { askWithin, sendFailure } from '../shared/requests.ts';
import { baseUrlOf } from './api.ts';
import { decodeFrame, encodeFrame, type FeishuFrame } from './frames.ts';

const FRAME_CONTROL = 0;
const FRAME_DATA = 1;
/** With these the credentials or the app are wrong, and trying again cannot help. */
const FATAL_ENDPOINT_CODES = new Set([403, 514, 1000040350]);
const FRAGMENT_MS = 10_000;
/** How much longer than a ping period nothing may arrive. */
const PONG_MS = 30_000;

interface Options {
  signal: AbortSignal;
  replies: Replies;
  /** An event, acknowledged already. */
  onEvent: (event: JsonObject) => void;
}

/** Receives the app's events over a WebSocket for which it asks the platform. */
export function openLongConnection(ctx: PluginContext, { signal, replies, onEvent }: Options) {
  let state: 'idle' | 'connecting' | 'connected' | 'failed' = 'idle';
  let pingMs = 120_000;
  const fragments = new Map<string, { parts: (Buffer | undefined)[]; at: number }>();

  // Takes seconds and keeps milliseconds. Anything but a positive number leaves the period as it
  // was.
  function setPingInterval(seconds: unknown): void {
    if (typeof seconds === 'number' && seconds > 0) pingMs = seconds * 1000;
  }

  async function pullEndpoint(): Promise<string> {
    const { appId, appSecret } = ctx.config;
    const address = `${baseUrlOf(ctx)}/callback/ws/endpoint`;
    const { response, answer } = await askWithin({ ms: 15_000, signal }, 'ws endpoint', address, {
      method: 'POST',
      headers: { 'content-type': 'application/json', locale: 'zh' },
      body: JSON.stringify({ AppID: appId, AppSecret: appSecret }),
    });
    const { code, msg, data } = answer;
    if (code !== 0) {
      const fatal = FATAL_ENDPOINT_CODES.has(asNumber(code));
      throw sendFailure(`ws endpoint: code=${asText(code) || response.status} ${asText(msg)}`, { fatal });
    }
    const { URL: url, ClientConfig: client } = asRecord(data);
    if (!asText(url)) throw new Error('ws endpoint: empty URL');
    setPingInterval(asRecord(client).PingInterval);
    return asText(url);
  }

  /** The whole message, once its last fragment has come. */
  function merge(id: string, sum: number, seq: number, part: Buffer | undefined): Buffer | undefined {
    // Old entries are swept only when another fragment comes. Age counts from a message's first
    // fragment, and later ones do not renew it.
    for (const [key, { at }] of fragments) if (Date.now() - at > FRAGMENT_MS) fragments.delete(key);
    const entry = fragments.get(id) ?? {
      parts: Array.from<undefined>({ length: Math.min(sum, 10_000) }),
      at: Date.now(),
    };
    fragments.set(id, entry);
    // `seq` counts from 0, and one out of range is ignored. With a sum of 3, fragments 0 and 2
    // fill two of three slots and the message waits; 1 completes it. A repeated fragment
    // overwrites its slot and so is not counted twice.
    if (part && seq >= 0 && seq < entry.parts.length) entry.parts[seq] = part;
    const parts = entry.parts.filter((each) => each !== undefined);
    if (parts.length < entry.parts.length) return undefined;
    fragments.delete(id);
    return Buffer.concat(parts);
  }

  function receive(
    frame: ReturnType<typeof decodeFrame>,
    send: (answer: FeishuFrame) => void,
    onPong: () => void,
  ): void {
    const headers = new Map(frame.headers);
    if (frame.method === FRAME_CONTROL && headers.get('type') === 'pong') {
      // The new period has to be set before `onPong`, which works out the allowed silence from it.
      setPingInterval(asRecord(parseJson(String(frame.payload))).PingInterval);
      onPong();
    }
    if (frame.method !== FRAME_DATA || headers.get('type') !== 'event') return;
    const sum = asNumber(headers.get('sum'));
    const whole =
      sum > 1
        ? merge(headers.get('message_id') ?? '', sum, asNumber(headers.get('seq')), frame.payload)
        : frame.payload;
    // An unfinished message and a payload that does not parse both end here without an
    // acknowledgement.
    const event = whole && parseJson(whole.toString());
    if (event === undefined) return;
    // Before anything is done with it, or a slow turn would bring the event again.
    send({ ...frame, headers: [...frame.headers, ['biz_rt', '0']], payload: Buffer.from('{"code":200}') });
    try {
      onEvent(asRecord(event));
    } catch (error) {
      replies.report(error);
    }
  }

  async function connect(): Promise<void> {
    state = 'connecting';
    // Comes before `pingMs` is read below, since the answer may change the period.
    const url = await pullEndpoint();
    const service = asNumber(URL.parse(url)?.searchParams.get('service_id'));
    let socket: WsConnection | undefined;
    let pingTimer: NodeJS.Timeout | undefined;
    // The period of the ping already scheduled. If that is 120 s and a pong asks for 30 s, silence
    // is still allowed for 150 s; 60 s would cut the connection before its next ping.
    let nextPingMs = pingMs;
    const send = (frame: FeishuFrame) => void socket?.send(encodeFrame(frame));

    // Schedules its successor before it sends. The timer is unreferenced, so it does not keep the
    // process running.
    function ping(): void {
      nextPingMs = pingMs;
      pingTimer = setTimeout(ping, nextPingMs).unref();
      send({ service, method: FRAME_CONTROL, headers: [['type', 'ping']] });
    }
    // A shorter period only begins with the next ping.
    const onPong = () => socket?.limitSilence(Math.max(pingMs, nextPingMs) + PONG_MS);

    try {
      await holdSocket(url, {
        signal,
        silenceMs: pingMs + PONG_MS,
        onOpen(opened) {
          socket = opened;
          state = 'connected';
          replies.logStep('ws-connected');
          ping();
        },
        onMessage(bytes) {
          try {
            receive(decodeFrame(bytes), send, onPong);
          } catch (error) {
            replies.report(new Error(`frame: ${errorMessage(error)}`));
          }
        },
      });
    } finally {
      // Without this the pings of a closed connection would go on beside those of the next.
      clearTimeout(pingTimer);
      state = 'idle';
    }
  }

  async function run(): Promise<void> {
    const fatal = await keepTrying(connect, { signal, baseMs: 2000, onFailure: (error) => replies.report(error) });
    state = fatal ? 'failed' : 'idle';
    if (!fatal) return;
    const body = ctx.t('plugins.feishuWsFatal', { message: errorMessage(fatal) });
    replies.giveUp(fatal, ctx.t('plugins.feishuTitle'), body);
  }
  void run();

  return { state: () => state };
}

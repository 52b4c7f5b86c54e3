import { errorMessage } from '../../../../common/errors.ts';
import { asRecord, asText, type JsonObject, parseJson } from '../../../../common/json.ts';
import type { WsConnection } from '../../../../platform/net/websocket.ts';
import type { PluginContext } from '../../contract.ts';
import { holdSocket, keepTrying } from '../shared/connection-loop.ts';
import type { Replies } from '../shared/replies.ts';
import type { SlackApi } from './api.ts';

/** The platform pings far more often. */
const SILENCE_MS = 90_000;

interface Options {
  api: SlackApi;
  signal: AbortSignal;
  replies: Replies;
  /** The payload of an event, acknowledged already. */
  onEvent: (payload: JsonObject) => void;
}

/** Receives the app's events over "Socket Mode". */
export function openSocketMode(ctx: PluginContext, { api, signal, replies, onEvent }: Options) {
  let state: 'idle' | 'connecting' | 'connected' | 'failed' = 'idle';

  function receive(socket: WsConnection, text: string): void {
    const envelope = asRecord(parseJson(text));
    if (envelope.type === 'hello') {
      state = 'connected';
      replies.logStep('ws-connected');
    } else if (envelope.type === 'disconnect') {
      replies.logStep('disconnect', { reason: envelope.reason });
      socket.close();
    } else {
      // Within three seconds, or the platform sends it again.
      const id = asText(envelope.envelope_id);
      if (id) socket.send(JSON.stringify({ envelope_id: id }));
      if (envelope.type === 'events_api') onEvent(asRecord(envelope.payload));
    }
  }

  async function connect(): Promise<void> {
    state = 'connecting';
    const url = await api.openConnection(signal);
    let socket: WsConnection | undefined;
    try {
      await holdSocket(url, {
        signal,
        silenceMs: SILENCE_MS,
        onOpen: (opened) => (socket = opened),
        onMessage(bytes) {
          try {
            if (socket) receive(socket, bytes.toString());
          } catch (error) {
            replies.report(new Error(`frame: ${errorMessage(error)}`));
          }
        },
      });
    } finally {
      state = 'idle';
    }
  }

  async function run(): Promise<void> {
    const fatal = await keepTrying(connect, { signal, baseMs: 2000, onFailure: (error) => replies.report(error) });
    state = fatal ? 'failed' : 'idle';
    if (!fatal) return;
    const body = ctx.t('plugins.slackWsFatal', { message: errorMessage(fatal) });
    replies.giveUp(fatal, ctx.t('plugins.slackTitle'), body);
  }
  void run();

  return { state: () => state };
}

import { asText } from '../../../src/common/json.ts';
import type { EventFrame } from '../../../src/common/protocol/frames.ts';
import { WS_EVENTS, WS_OPS } from '../../../src/common/protocol/names.ts';
import { bus } from '../../core/bus.ts';
import { runGuarded } from '../../core/guarded.ts';
import { request, wsSend } from '../../core/socket/client.ts';
import { fromBase64, toBase64 } from '../../widgets/base64.ts';

/** The user may have to allow the service first, for which the server can be set to wait up to an hour. */
const OPEN_TIMEOUT_MS = 3_630_000;

type Outgoing = string | ArrayBuffer | ArrayLike<number> | null | undefined;

/** Adds a handler, and returns the function that removes it. */
type Subscribe<Payload> = (handler: (payload: Payload) => unknown) => () => void;

/** A byte stream to an app's service. It stays open, also after an exit or an error, until the app closes it. */
export interface ServiceChannel {
  channelId: string;
  name: string;
  send(data?: Outgoing): void;
  ctrl(message?: Record<string, unknown>): void;
  close(): void;
  onData: Subscribe<string | Uint8Array>;
  onCtrl: Subscribe<EventFrame<'service_ctrl'>>;
  onExit: Subscribe<EventFrame<'service_exit'>>;
  onError: Subscribe<EventFrame<'service_error'>>;
  onPtyProgress: Subscribe<EventFrame<'service_pty_progress'>>;
}

/** Opens a channel to the service of the app `name`, which the server starts if need be. */
export async function serviceOpen(
  name: string,
  args: Record<string, unknown> = {},
  { timeoutMs }: { timeoutMs?: number } = {},
): Promise<ServiceChannel> {
  const options = { timeoutMs: timeoutMs || OPEN_TIMEOUT_MS, fallback: 'service open failed' };
  const { channelId } = await request('service_open', { name, args }, options);
  return createChannel(name, channelId);
}

function createChannel(name: string, channelId: string): ServiceChannel {
  const data = handlers<string | Uint8Array>('onData');
  const ctrl = handlers<EventFrame<'service_ctrl'>>('onCtrl');
  const exit = handlers<EventFrame<'service_exit'>>('onExit');
  const error = handlers<EventFrame<'service_error'>>('onError');
  const progress = handlers<EventFrame<'service_pty_progress'>>('onPtyProgress');

  const ofChannel = (event: { channelId?: string }) => event.channelId === channelId;
  const ofService = (event: { name?: string }) => !event.name || event.name === name;
  let ended = false;
  const subscriptions = [
    bus.on('ev:service_data', (event) => ofChannel(event) && data.emit(decodeServiceData(event))),
    bus.on('ev:service_ctrl', (event) => ofChannel(event) && ctrl.emit(event)),
    bus.on('ev:service_exit', (event) => {
      if (!ofChannel(event)) return;
      ended = true;
      exit.emit(event);
    }),
    bus.on('ev:service_error', (event) => (event.channelId ? ofChannel(event) : ofService(event)) && error.emit(event)),
    bus.on('ev:service_pty_progress', (event) => ofService(event) && progress.emit(event)),
    // The server has closed the channel then, but can no longer say so.
    bus.on('ws:close', () => {
      if (!ended) exit.emit({ e: WS_EVENTS.service.exit, channelId, code: -1, reason: 'disconnected' });
      ended = true;
    }),
  ];
  let closed = false;

  return {
    channelId,
    name,
    send(payload) {
      if (!closed) wsSend({ op: WS_OPS.serviceSend, channelId, ...encodeServiceSend(payload) });
    },
    ctrl(message) {
      // The message comes first, so that a field of its own cannot turn it into another op.
      if (!closed) wsSend({ ...message, op: WS_OPS.serviceCtrl, channelId });
    },
    close() {
      if (closed) return;
      closed = true;
      wsSend({ op: WS_OPS.serviceClose, channelId });
      for (const unsubscribe of subscriptions) unsubscribe();
      for (const group of [data, ctrl, exit, error, progress]) group.clear();
    },
    onData: data.add,
    onCtrl: ctrl.add,
    onExit: exit.add,
    onError: error.add,
    onPtyProgress: progress.add,
  };
}

function handlers<Payload>(member: string) {
  const group = new Set<(payload: Payload) => unknown>();
  const add: Subscribe<Payload> = (handler) => {
    group.add(handler);
    return () => void group.delete(handler);
  };
  const emit = (payload: Payload) => group.forEach((handler) => runGuarded(`[os.service ${member}]`, handler, payload));
  return { add, emit, clear: () => group.clear() };
}

function decodeServiceData({ data, encoding }: EventFrame<'service_data'>): string | Uint8Array {
  const text = asText(data);
  if (encoding === 'utf8') return text;
  try {
    return fromBase64(text);
  } catch {
    // A service that wrote plain text without saying so is still understood.
    return text;
  }
}

function encodeServiceSend(data: Outgoing): { data: string; encoding: 'b64' } {
  const bytes = typeof data === 'string' ? new TextEncoder().encode(data) : new Uint8Array(data ?? []);
  return { data: toBase64(bytes), encoding: 'b64' };
}

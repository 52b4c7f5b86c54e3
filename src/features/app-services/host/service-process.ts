import { errorMessage } from '../../../common/errors.ts';
import { genId } from '../../../common/ids.ts';
import { asNumber, asText, type JsonObject } from '../../../common/json.ts';
import type { EventFrame } from '../../../common/protocol/frames.ts';
import { killTree } from '../../../platform/foundation/kill-tree.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import { denialRecorder, onChildGone } from '../../../platform/security/piped-child.ts';
import { decodeLines, encodeLine, type HostLine } from '../protocol.ts';
import type { Launched } from './launch.ts';
import type { AnswerRequest } from './requests.ts';

const READY_TIMEOUT_MS = 15_000;
const IDLE_MS = 30_000;
const KILL_GRACE_MS = 1000;

export interface ServiceProcess<Client> {
  readonly name: string;
  readonly pid: number | null;
  readonly stopping: boolean;
  /** Who opened each channel. */
  readonly channels: ReadonlyMap<string, Client>;
  /** Fails when the service ends, or stays silent, before it is ready. */
  readonly ready: Promise<void>;
  openChannel(client: Client, args: object, reqId: string): void;
  closeChannel(channelId: string): void;
  /** False when the service's input is closed. */
  write(line: HostLine): boolean;
  stop(reason: 'idle' | 'user' | 'shutdown'): void;
}

interface ProcessDeps<Client> {
  logger?: Logger;
  send: (client: Client, event: EventFrame) => void;
  answerRequest: AnswerRequest;
  /** Called when it is being stopped, and when it has ended. */
  onGone: () => void;
}

/** One running service, and the channels that bridge it to its clients. It can reach no other service's channels. */
export function superviseService<Client>(
  name: string,
  { child, sandboxed, ptyPrefix, logsDir }: Launched,
  { logger, send, answerRequest, onGone }: ProcessDeps<Client>,
): ServiceProcess<Client> {
  const channels = new Map<string, Client>();
  const ready = Promise.withResolvers<void>();
  const readyTimer = setTimeout(() => ready.reject(new Error('service ready timeout')), READY_TIMEOUT_MS).unref();
  const recordDenial = denialRecorder('service', name, logsDir);
  let idleTimer: NodeJS.Timeout | undefined;
  let stopping = false;

  function write(line: HostLine): boolean {
    if (!child.stdin.writable) return false;
    child.stdin.write(encodeLine(line));
    return true;
  }

  function armIdleTimer(): void {
    clearTimeout(idleTimer);
    if (channels.size === 0 && !stopping) idleTimer = setTimeout(stop, IDLE_MS, 'idle').unref();
  }

  function forget(channelId: string): void {
    channels.delete(channelId);
    armIdleTimer();
  }

  function end(farewell: (channelId: string) => EventFrame): void {
    stopping = true;
    clearTimeout(readyTimer);
    clearTimeout(idleTimer);
    for (const [channelId, client] of channels) send(client, farewell(channelId));
    channels.clear();
    onGone();
  }

  function stop(reason: string): void {
    if (stopping) return;
    end((channelId) => ({ e: 'service_exit', channelId, code: -1, reason }));
    child.stdin.end();
    killTree(child, sandboxed, 'SIGTERM');
    const force = setTimeout(() => killTree(child, sandboxed, 'SIGKILL'), KILL_GRACE_MS);
    child.once('exit', () => clearTimeout(force));
  }

  function reply(request: JsonObject): void {
    const audience = new Set(channels.values());
    const tell = (event: EventFrame) => audience.forEach((client) => send(client, event));
    const { id } = request;
    answerRequest({ name, ptyPrefix, tell }, request)
      .then((data) => write({ t: 'reply', id, ok: true, data }))
      .catch((error: unknown) => write({ t: 'reply', id, ok: false, error: errorMessage(error) }));
  }

  function relay(client: Client, channelId: string, { t, ch: _, ...fields }: JsonObject): void {
    if (t === 'data') {
      const encoding = fields.enc === 'utf8' ? 'utf8' : 'b64';
      send(client, { e: 'service_data', channelId, data: asText(fields.d), encoding });
    } else if (t === 'ctrl') {
      send(client, { ...fields, e: 'service_ctrl', channelId });
    } else if (t === 'error') {
      send(client, { e: 'service_error', channelId, name, error: asText(fields.error) });
    } else if (t === 'exit') {
      send(client, { e: 'service_exit', channelId, code: asNumber(fields.code) });
      forget(channelId);
    }
  }

  function onLine(line: JsonObject): void {
    const channelId = asText(line.ch);
    const client = channels.get(channelId);
    if (line.t === 'ready') {
      ready.resolve();
      // Whoever asked for it may have left in the meantime.
      armIdleTimer();
    } else if (line.t === 'ostrel') reply(line);
    else if (client) relay(client, channelId, line);
    else if (line.t === 'error') logger?.warn('service.error', { name, error: asText(line.error) });
  }

  child.stdout.on('data', decodeLines(onLine));
  child.stderr.setEncoding('utf8').on('data', (text: string) => {
    recordDenial(text);
    logger?.debug('service.stderr', { name, text: text.slice(0, 500) });
  });
  // A broken pipe shows as the next write's failure, and as the exit that caused it.
  child.stdin.on('error', () => {});
  child.on('error', (error) => {
    ready.reject(error);
    end((channelId) => ({ e: 'service_error', channelId, name, error: error.message }));
  });
  onChildGone(child, (code, signal) => {
    ready.reject(new Error(`service exited before ready (${code ?? signal})`));
    end((channelId) => ({ e: 'service_exit', channelId, code: code ?? -1, signal: signal ?? '' }));
  });

  return {
    name,
    pid: child.pid ?? null,
    get stopping() {
      return stopping;
    },
    channels,
    ready: ready.promise,
    write,
    stop,

    openChannel(client, args, reqId) {
      const channelId = genId('sch');
      channels.set(channelId, client);
      clearTimeout(idleTimer);
      send(client, { e: 'service_opened', reqId, channelId, name });
      if (write({ t: 'open', ch: channelId, args })) return;
      forget(channelId);
      throw new Error('service stdin closed');
    },

    closeChannel(channelId) {
      write({ t: 'close', ch: channelId });
      forget(channelId);
    },
  };
}

// Keeps a service running, and pairs calls with their answers. No call outlives the child that it was sent to.
import { toError } from '../../../common/errors.ts';
import { genId } from '../../../common/ids.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import { resolveNodeBinary } from '../../../platform/foundation/process/runtime-probe.ts';
import { type ServiceChild, spawnChild } from './child.ts';
import { type Answer, BOOT_ID, type Call, type Delta, type HostLine, type ServiceLine } from './protocol.ts';

const RPC_TIMEOUT_MS = 180_000;
const RESTART_DELAY_MS = 300;
const CLOSED = 'knowledge client closed';

interface ChannelSetup {
  logger?: Logger;
  t: Translate;
  /** The first line for each new child. */
  bootLine: () => HostLine;
  /** Hears every line; `reply` writes to the child that sent it. */
  onLine: (line: ServiceLine, reply: (line: HostLine) => unknown) => void;
}

interface PendingCall extends PromiseWithResolvers<Answer> {
  onDelta?: (delta: Delta) => void;
}

export function createChannel({ logger, t, bootLine, onLine }: ChannelSetup) {
  const pending = new Map<string, PendingCall>();
  let child: ServiceChild | undefined;
  /** Until a child has said that it is ready; it passes from a child that died to the next. */
  let startup: PromiseWithResolvers<void> | undefined;
  let restartTimer: NodeJS.Timeout | undefined;
  let sequence = 0;
  let closed = false;

  function endStartup(failure?: Error): void {
    if (failure) startup?.reject(failure);
    else startup?.resolve();
    startup = undefined;
  }

  function failPending(failure: Error): void {
    for (const call of pending.values()) call.reject(failure);
  }

  function handleLine(line: ServiceLine, from: ServiceChild): void {
    onLine(line, (answer) => from.send(answer));
    if (line.t === 'ready') endStartup();
    else if (line.t === 'ok') pending.get(line.id)?.resolve(line);
    else if (line.t === 'delta') pending.get(line.id)?.onDelta?.(line.payload);
    else if (line.t === 'err') {
      const failure = new Error(line.error || 'knowledge rpc error');
      if (line.id !== BOOT_ID) return pending.get(line.id)?.reject(failure);
      // The child stays, so that a reload with a mended configuration can boot it.
      logger?.warn(EVENTS.knowledge.serviceError, { error: failure.message });
      endStartup(failure);
    }
  }

  function onLost(cause: Error | string | number): void {
    child = undefined;
    failPending(cause instanceof Error ? cause : new Error(t('knowledge.serviceExit', { code: cause })));
    restartTimer = setTimeout(() => void start(), RESTART_DELAY_MS);
  }

  function launch(): void {
    clearTimeout(restartTimer);
    const node = resolveNodeBinary();
    if (!node) {
      logger?.warn(EVENTS.knowledge.serviceError, { error: t('knowledge.nodeMissing') });
      closed = true;
      return endStartup(new Error(t('knowledge.nodeMissing')));
    }
    try {
      const spawned: ServiceChild = spawnChild(node, logger, { onLine: (line) => handleLine(line, spawned), onLost });
      child = spawned;
      spawned.send(bootLine());
      logger?.info(EVENTS.knowledge.serviceStart, { pid: spawned.pid });
    } catch (error) {
      logger?.warn(EVENTS.knowledge.serviceError, { error: toError(error).message });
      onLost(toError(error));
    }
  }

  function start(): Promise<void> {
    if (closed) return Promise.reject(new Error(CLOSED));
    if (child) return startup?.promise ?? Promise.resolve();
    const { promise } = (startup ??= Promise.withResolvers());
    // Whoever waits hears of a failure; a start that nobody waits for must not end the host.
    promise.catch(() => {});
    launch();
    return promise;
  }

  async function halt(reason: string): Promise<void> {
    clearTimeout(restartTimer);
    failPending(new Error(reason));
    endStartup(new Error(reason));
    const last = child;
    child = undefined;
    await last?.stop();
  }

  /** The time limit includes the wait for a child, which may die at every start. */
  async function rpc(call: Call, onDelta?: PendingCall['onDelta']): Promise<Answer> {
    const id = `${++sequence}_${genId('kr')}`;
    const waiting = { ...Promise.withResolvers<Answer>(), onDelta };
    const timer = setTimeout(() => waiting.reject(new Error('knowledge rpc timeout')), RPC_TIMEOUT_MS);
    try {
      await Promise.race([start(), waiting.promise]);
      pending.set(id, waiting);
      if (!child?.send({ t: 'call', id, ...call }))
        throw new Error(t('knowledge.serviceError', { error: 'stdin closed' }));
      return await waiting.promise;
    } finally {
      clearTimeout(timer);
      pending.delete(id);
    }
  }

  return {
    start,
    rpc,
    pid: () => child?.pid ?? 0,

    /** The next call starts a new child. */
    stop: () => halt('knowledge service stopped'),

    restart(this: void): Promise<void> {
      closed = false;
      void halt('knowledge client restarting');
      return start();
    },

    close(this: void): Promise<void> {
      closed = true;
      return halt(CLOSED);
    },
  };
}

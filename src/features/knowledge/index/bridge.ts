import { setTimeout as sleep } from 'node:timers/promises';
import { type Transferable, Worker } from 'node:worker_threads';
import { errorMessage } from '../../../common/errors.ts';
import { entryFile } from '../../../platform/foundation/install-tree.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import type { DbWorkerReply, DbWorkerRequest, OpArgs, OpName, OpResult } from './ops.ts';
import { type Role, ROLES } from './schema.ts';

/** The way to the index files, which only worker threads open. */
export interface DbBridge {
  /** Buffers in `transfer` pass to the worker without a copy, and are of no more use here. */
  call<R extends Role, Op extends OpName<R>>(
    role: R,
    file: string,
    op: Op,
    ...rest: object extends OpArgs<R, Op>
      ? [args?: OpArgs<R, Op>, transfer?: Transferable[]]
      : [args: OpArgs<R, Op>, transfer?: Transferable[]]
  ): Promise<OpResult<R, Op>>;
  /** The roles that have a live worker. */
  roles(): Role[];
  close(): Promise<void>;
  readonly closed: boolean;
}

interface Slot {
  worker: Worker;
  pending: Map<number, PromiseWithResolvers<unknown>>;
}

/** Tight, so that the garbage of a large import is collected early and the process does not grow with it. */
const WORKER_RESOURCE_LIMITS = { maxOldGenerationSizeMb: 256, maxYoungGenerationSizeMb: 48 };
const SHUTDOWN_WAIT_MS = 1000;

/** A worker starts with the first call for its role, and keeps the process alive only while a call is in flight. */
export function createDbBridge({ logger }: { logger?: Pick<Logger, 'warn'> } = {}): DbBridge {
  const slots = new Map<Role, Slot>();
  let lastId = 0;
  let closed = false;

  function startWorker(role: Role): Slot {
    // The process's own flags, such as `--input-type`, are not meant for this entry.
    const options = { workerData: { role }, resourceLimits: WORKER_RESOURCE_LIMITS, execArgv: [] };
    const slot: Slot = { worker: new Worker(entryFile('knowledge-db-worker'), options), pending: new Map() };
    function retire(error: unknown): void {
      if (slots.get(role) === slot) slots.delete(role);
      for (const call of slot.pending.values()) call.reject(error);
    }
    slot.worker.on('message', (reply: DbWorkerReply) => {
      const call = slot.pending.get(reply.id);
      if (reply.ok) call?.resolve(reply.data);
      else call?.reject(new Error(reply.error || 'knowledge db error'));
    });
    slot.worker.on('error', (error) => {
      logger?.warn(EVENTS.knowledge.dbError, { role, error: errorMessage(error) });
      retire(error);
    });
    slot.worker.on('exit', (code) => retire(new Error(`knowledge db worker exited (${role}, code ${code})`)));
    slots.set(role, slot);
    return slot;
  }

  async function send({ worker, pending }: Slot, request: Omit<DbWorkerRequest, 'id'>, transfer?: Transferable[]) {
    const id = ++lastId;
    const call = Promise.withResolvers<unknown>();
    pending.set(id, call);
    worker.ref();
    try {
      worker.postMessage({ id, ...request }, transfer);
      return await call.promise;
    } finally {
      pending.delete(id);
      if (pending.size === 0) worker.unref();
    }
  }

  async function stop(slot: Slot): Promise<void> {
    const answered = Promise.allSettled([send(slot, { db: '', op: '__shutdown', args: {} })]);
    await Promise.race([answered, sleep(SHUTDOWN_WAIT_MS, undefined, { ref: false })]);
    await slot.worker.terminate();
  }

  async function call(role: Role, db: string, op: string, args: unknown = {}, transfer?: Transferable[]) {
    if (closed) throw new Error('knowledge db bridge closed');
    if (!ROLES.includes(role)) throw new Error(`unknown db role: ${role}`);
    return send(slots.get(role) ?? startWorker(role), { db, op, args }, transfer);
  }

  return {
    call: call as DbBridge['call'],
    roles: () => [...slots.keys()],
    async close() {
      closed = true;
      const stopping = [...slots.values()].map(stop);
      slots.clear();
      await Promise.allSettled(stopping);
    },
    get closed() {
      return closed;
    },
  };
}

let shared: DbBridge | undefined;

/** The process-wide bridge, for whoever was not handed one. */
export function sharedDbBridge(): DbBridge {
  if (!shared || shared.closed) shared = createDbBridge();
  return shared;
}

/** Lets go of an index file. Where no worker runs, or it dies meanwhile, the file is closed already. */
export async function closeIndexFile(db: DbBridge, role: Role, file: string): Promise<void> {
  if (db.roles().includes(role)) await db.call(role, file, 'db.close').catch(() => {});
}

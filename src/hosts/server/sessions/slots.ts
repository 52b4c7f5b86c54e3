import { deleteSessionFiles } from '../../../agent/sessions/listing.ts';
import { asText } from '../../../common/json.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { createHarness } from '../../../runtime/harness/harness.ts';
import type { HarnessOptions } from '../../../runtime/harness/options.ts';
import type { Connection } from '../bus/bus.ts';
import { type OpRequest, Refusal } from '../bus/dispatch.ts';
import type { Core } from '../core.ts';
import { createStagger } from './stagger.ts';
import { createSlot, interruptSlot, isOccupied, rejectPendingWakes, type SessionSlot, turnEnded } from './slot.ts';

/** How long a closing slot waits for its aborted turn to write its last lines. */
const LAST_WORDS_MS = 2000;

/** A start takes many milliseconds without a pause, so a crowd of them would hold up every running stream. */
const STARTS_PER_ROUND = 4;

interface OpenOptions {
  channel?: string;
  /** Take the session over from the process that holds it. */
  stealLock?: boolean;
}

/** The open sessions, and who watches them. */
export interface Slots {
  readonly table: ReadonlyMap<string, SessionSlot>;
  get(sid: string): SessionSlot | undefined;
  /** False once the slot has been closed or deleted. */
  isOpen(slot: SessionSlot): boolean;
  /** The open slot, or a refusal with `web.sessionNotOpen`. */
  require(sid: string): SessionSlot;
  /** As `require`, and refuses a busy slot with `web.sessionBusy`. */
  requireIdle(sid: string): SessionSlot;
  /**
   * Keeps the slot, which has to be free, busy until `work` has ended. Everyone is told of both; the watchers are told
   * of a turn first. Whatever waits for the slot then goes on.
   */
  occupy<T>(slot: SessionSlot, work: (signal: AbortSignal) => Promise<T>, opening?: 'turn_start'): Promise<T>;
  /** Keeps everything from starting in the slot but what `work` itself starts. */
  hold<T>(slot: SessionSlot, work: () => Promise<T>): Promise<T>;
  /** `listener` hears of every slot that has become busy or free. */
  onOccupation(listener: (slot: SessionSlot) => void): void;
  /** A session that is missing or held elsewhere gives a new one, so compare the ids. */
  openSlot(sid?: string, options?: OpenOptions): SessionSlot;
  /** Completes when the session is saved. Never fails. */
  closeSlot(sid: string): Promise<void>;
  /** Closes a session that was opened for one turn, unless somebody watches it, who may want to go on with it. */
  closeUnwatched(sid: string): Promise<void>;
  /** Closes every slot, and also waits for those that were closing already. */
  closeAll(): Promise<void>;
  /** Deletes a session, open or not. */
  purgeSlot(sid: string): void;
  /** `listener` hears of every session that is closed or deleted. */
  onRelease(listener: (sid: string) => void): void;
  watch(slot: SessionSlot, conn: Connection): void;
  unwatch(sid: string, conn: Connection): void;
  /** Full access belongs only to turns that a person watches. */
  revokeFullAccess(slot: SessionSlot, rule: 'detach' | 'wake'): void;
  /** Answers a chat that will never run. */
  replyChatFailed(conn: Connection, msg: OpRequest<'chat'>, error: string): void;
  rejectPendingChats(slot: SessionSlot): void;
  /** Whether a sub-agent of any open slot, at any depth, is running that session. */
  findRunningChild(sid: string): boolean;
  killRunningChild(sid: string): void;
}

/** What the server adds to a slot's harness. `slot` gives nothing while the harness is still being built. */
export type HarnessWiring = (slot: () => SessionSlot | undefined) => Partial<HarnessOptions>;

export function createSlots(core: Core, wiring: HarnessWiring): Slots {
  const { paths, logger, settings, bus, lifetime, desktopProfile } = core;
  const { t } = settings;
  const table = new Map<string, SessionSlot>();
  const saving = new Set<Promise<void>>();
  const releaseListeners: ((sid: string) => void)[] = [];
  const occupationListeners: ((slot: SessionSlot) => void)[] = [];
  const stagger = createStagger(STARTS_PER_ROUND);

  function openSlot(sid = '', { channel = 'web', stealLock = false }: OpenOptions = {}): SessionSlot {
    let slot = table.get(sid);
    if (slot) return slot;
    if (lifetime.closing) throw new Error('server closing');

    // A harness takes the file as it is now for the one it was given, and would never see an edit not yet polled.
    lifetime.background(settings.maybeReloadServerConfig);
    const harness = createHarness({
      config: settings.config,
      paths,
      logger,
      configOverlay: desktopProfile?.overlay,
      channel,
      sessionId: sid || undefined,
      stealLock,
      ...wiring(() => slot),
    });
    slot = createSlot(harness, channel);
    table.set(slot.sid, slot);
    logger.info(EVENTS.session.start, { id: slot.sid, channel });
    return slot;
  }

  function requireOpen(sid: string): SessionSlot {
    const slot = table.get(sid);
    if (!slot) throw new Refusal(t('web.sessionNotOpen'));
    return slot;
  }

  function announceOccupation(slot: SessionSlot): void {
    for (const listener of occupationListeners) lifetime.background(() => listener(slot));
  }

  async function occupy<T>(
    slot: SessionSlot,
    work: (signal: AbortSignal) => Promise<T>,
    opening?: 'turn_start',
  ): Promise<T> {
    const ended = Promise.withResolvers<void>();
    const abort = new AbortController();
    Object.assign(slot, { running: ended.promise, abort, lastActive: Date.now() });
    try {
      const turnToStart = stagger();
      if (turnToStart) await turnToStart;
      if (opening) bus.broadcastSlot(slot, { e: opening });
      announceOccupation(slot);
      return await work(abort.signal);
    } finally {
      Object.assign(slot, { running: undefined, abort: undefined, lastActive: Date.now() });
      ended.resolve();
      announceOccupation(slot);
    }
  }

  async function hold<T>(slot: SessionSlot, work: () => Promise<T>): Promise<T> {
    const ended = Promise.withResolvers<void>();
    slot.held = ended.promise;
    try {
      return await work();
    } finally {
      slot.held = undefined;
      ended.resolve();
      announceOccupation(slot);
    }
  }

  function retire(slot: SessionSlot): void {
    interruptSlot(slot);
    rejectPendingChats(slot);
    rejectPendingWakes(slot, 'session closed');
    for (const conn of slot.clients) conn.watched.delete(slot.sid);
    table.delete(slot.sid);
  }

  function released(sid: string): void {
    for (const listener of releaseListeners) listener(sid);
  }

  async function save(slot: SessionSlot): Promise<void> {
    try {
      if (slot.busy) await turnEnded(slot, LAST_WORDS_MS);
      await slot.harness.saveState();
    } catch {
      // The session store reports its own failed writes, and one slot must not keep the others from closing.
    }
  }

  async function closeSlot(sid: string): Promise<void> {
    const slot = table.get(sid);
    if (!slot) return;
    retire(slot);
    released(sid);
    logger.info(EVENTS.session.end, { id: sid, channel: 'web' });
    const saved = save(slot);
    saving.add(saved);
    await saved;
    saving.delete(saved);
  }

  async function closeUnwatched(sid: string): Promise<void> {
    if (!table.get(sid)?.clients.size) await closeSlot(sid);
  }

  function purgeSlot(sid: string): void {
    const slot = table.get(sid);
    if (slot && isOccupied(slot)) throw new Refusal(t('web.sessionBusy'));
    released(sid);
    if (slot) {
      retire(slot);
      slot.harness.dispose();
      // A title that the model is still looking for would bring the session's file back.
      slot.harness.session.releaseLock();
    }
    if (!deleteSessionFiles(paths, sid) && !slot) throw new Refusal(t('web.sessionNotFound'));
    logger.info(EVENTS.session.end, { id: sid, channel: 'delete' });
  }

  function unwatch(sid: string, conn: Connection): void {
    conn.watched.delete(sid);
    const slot = table.get(sid);
    slot?.clients.delete(conn);
    if (slot?.clients.size === 0) revokeFullAccess(slot, 'detach');
  }

  function revokeFullAccess(slot: SessionSlot, rule: 'detach' | 'wake'): void {
    const { harness } = slot;
    if (harness.access !== 'full') return;
    const access = harness.setAccessMode('default', { rule, reason: `${rule} 自动撤销` });
    bus.broadcastSlot(slot, { e: 'session_access', access, sandbox: harness.sandboxKind });
  }

  function replyChatFailed(conn: Connection, { sid, reqId }: OpRequest<'chat'>, error: string): void {
    const failure = { error, text: '', aborted: false, maxIterations: false };
    if (asText(reqId)) bus.send(conn, { e: 'chat_done', reqId: asText(reqId), sid, ...failure });
    bus.sendError(conn, sid, error, reqId);
  }

  function rejectPendingChats({ pendingChats, questionIds }: SessionSlot): void {
    for (const { conn, msg } of pendingChats.splice(0)) {
      questionIds.delete(asText(msg.messageId));
      replyChatFailed(conn, msg, t('web.sessionBusy'));
    }
  }

  bus.onDisconnect((conn) => {
    for (const sid of conn.watched) unwatch(sid, conn);
  });

  return {
    table,
    get: (sid) => table.get(sid),
    isOpen: (slot) => table.get(slot.sid) === slot,
    require: requireOpen,
    requireIdle(sid) {
      const slot = requireOpen(sid);
      if (isOccupied(slot)) throw new Refusal(t('web.sessionBusy'));
      return slot;
    },
    occupy,
    hold,
    onOccupation: (listener) => void occupationListeners.push(listener),
    openSlot,
    closeSlot,
    closeUnwatched,
    async closeAll() {
      await Promise.all([...saving, ...[...table.keys()].map(closeSlot)]);
    },
    purgeSlot,
    onRelease: (listener) => void releaseListeners.push(listener),
    watch(slot, conn) {
      slot.clients.add(conn);
      conn.watched.add(slot.sid);
      slot.lastActive = Date.now();
    },
    unwatch,
    revokeFullAccess,
    replyChatFailed,
    rejectPendingChats,
    findRunningChild: (sid) => table.values().some(({ harness }) => harness.supervisor.runningSession(sid)),
    killRunningChild: (sid) => void table.values().some(({ harness }) => harness.supervisor.killDeep(sid).ok),
  };
}

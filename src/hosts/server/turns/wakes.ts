import { errorMessage } from '../../../common/errors.ts';
import { type ExecJob, type JobEvent, sharedJobs } from '../../../features/exec/jobs.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { notifyBody } from '../bus/bus.ts';
import type { Core } from '../core.ts';
import { isOccupied, type SessionSlot, slotChannel, type WakeItem } from '../sessions/slot.ts';
import type { Slots } from '../sessions/slots.ts';
import type { ChatRoad } from './chat.ts';
import type { GetChannels, ImChat } from './im-channels.ts';
import type { TurnPlan, TurnRunner } from './runner.ts';
import { wakeMessage, wakeTitle } from './wake-texts.ts';

const WAKE_QUEUE_MAX = 8;
/** Between the starts of two wake-ups of one session, so that a chatty job cannot storm the model. */
const WAKE_MIN_INTERVAL_MS = 30_000;

/** Runs what waits for a slot: the user's own queued chats first, then one wake-up at a time. */
export interface Wakes {
  /** A full queue drops its oldest item, but never for a hook, which is refused instead. */
  enqueueWake(slot: SessionSlot, item: WakeItem): void;
  /**
   * A turn that a chat has asked for. News of the jobs and sub-agents that it starts go to that chat, though others may
   * share the session and have written since.
   */
  runTurnFor(chat: ImChat | undefined, slot: SessionSlot, plan: TurnPlan): ReturnType<TurnRunner['runSlotTurn']>;
  /** To be called when the slot may have become free. */
  drainWakes(slot: SessionSlot): void;
  /** Wakes the job's session, or only notifies when that is closed. */
  onJobEvent(event: JobEvent): void;
}

interface WakeDeps {
  slots: Slots;
  runner: TurnRunner;
  chat: ChatRoad;
  getChannels: GetChannels;
}

/** Folds news of a job or a sub-agent into its queued item; false when it has none. */
function mergeInto(queue: WakeItem[], item: WakeItem): boolean {
  for (const queued of queue) {
    if (queued.kind === 'job' && item.kind === 'job' && queued.job.id === item.job.id) {
      Object.assign(queued, { job: item.job, type: queued.type === 'done' ? 'done' : item.type });
      return true;
    }
    if (queued.kind === 'subagent' && item.kind === 'subagent' && queued.snap.id === item.snap.id) {
      queued.snap = item.snap;
      return true;
    }
  }
  return false;
}

export function createWakes(
  { bus, settings, logger, lifetime }: Core,
  { slots, runner, chat, getChannels }: WakeDeps,
): Wakes {
  const { t } = settings;
  const deferred = new WeakMap<SessionSlot, () => void>();
  /** Jobs may outlive the slot. */
  const jobAskers = new WeakMap<ExecJob, ImChat>();

  function askerOf(item: WakeItem, slot?: SessionSlot): ImChat | undefined {
    if (item.kind === 'job') return jobAskers.get(item.job);
    return item.kind === 'subagent' ? slot?.subagentAskers.get(item.snap.id) : undefined;
  }

  const runTurnFor: Wakes['runTurnFor'] = (chat, slot, plan) => {
    if (!chat) return runner.runSlotTurn(slot, plan);
    const since = Date.now();
    return runner.runSlotTurn(slot, {
      ...plan,
      onEnd(end) {
        for (const job of sharedJobs.list())
          if (job.sessionId === slot.sid && job.startAt >= since) jobAskers.set(job, chat);
        for (const { id, startedAt } of slot.harness.supervisor.list())
          if (startedAt >= since) slot.subagentAskers.set(id, chat);
        plan.onEnd?.(end);
      },
    });
  };

  function enqueueWake(slot: SessionSlot, item: WakeItem): void {
    const queue = slot.pendingWakes;
    if (!mergeInto(queue, item)) queue.push(item);
    if (queue.length > WAKE_QUEUE_MAX) {
      const dropped = item.kind === 'hook' ? queue.pop() : queue.shift();
      if (dropped?.kind === 'hook') dropped.done({ ok: false, summary: t('hooks.err.queueFull'), sid: slot.sid });
    }
    drainWakes(slot);
  }

  function drainWakes(slot: SessionSlot): void {
    if (!slots.isOpen(slot) || chat.drainPendingChats(slot)) return;
    const [item] = slot.pendingWakes;
    if (!item || lifetime.closing || isOccupied(slot)) return;

    deferred.get(slot)?.();
    const wait = slot.lastWakeAt + WAKE_MIN_INTERVAL_MS - Date.now();
    if (wait > 0) {
      const cancel = lifetime.after(wait, () => drainWakes(slot));
      deferred.set(slot, cancel);
      return;
    }

    slot.pendingWakes.shift();
    slot.lastWakeAt = Date.now();
    runWakeTurn(slot, item).catch((error: unknown) => {
      logger.error(EVENTS.tool.error, { name: 'exec', error: errorMessage(error) });
    });
  }

  async function runWakeTurn(slot: SessionSlot, item: WakeItem): Promise<void> {
    const { sid } = slot;
    slot.hookTurn = item.kind === 'hook' ? item.hookId : undefined;
    const asker = askerOf(item, slot);
    const { ok, summary, text, aborted } = await runTurnFor(asker, slot, {
      content: wakeMessage(t, item),
      userMeta: { source: item.kind },
      unattended: true,
      handlers: () => (slot.clients.size > 0 ? {} : runner.nobodyAnswers(slot, item.kind)),
    });

    if (item.kind === 'hook') item.done({ ok, summary, sid, aborted });
    bus.notifyAll(wakeTitle(t, item), notifyBody(summary) || t('web.jobNoReply'), ok ? 'info' : 'error', {
      sid,
      category: 'task',
      source: item.kind === 'hook' ? 'job' : item.kind,
      priority: ok ? 'normal' : 'high',
    });
    if (text) pushToChat(asker, slotChannel(slot), sid, text);
  }

  function pushToChat(asker: ImChat | undefined, channel: string, sid: string, text: string): void {
    if (asker) lifetime.background(() => getChannels().pushPeer(asker.plugin, asker.peer, { text }));
    else if (channel.startsWith('plugin:') && sid) lifetime.background(() => getChannels().pushTo(sid, { text }));
  }

  function onJobEvent(event: JobEvent): void {
    const item: WakeItem = { kind: 'job', ...event };
    const { sessionId: sid, channel } = event.job;
    const slot = slots.get(sid);
    if (slot) return enqueueWake(slot, item);

    const title = wakeTitle(t, item);
    const body = notifyBody(wakeMessage(t, item));
    bus.notifyAll(title, body, 'info', { sid, category: 'task', source: 'job', priority: 'normal' });
    pushToChat(askerOf(item), channel, sid, `${title}\n${body}`);
  }

  return { enqueueWake, runTurnFor, drainWakes, onJobEvent };
}

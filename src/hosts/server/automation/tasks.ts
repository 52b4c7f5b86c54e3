/*
 * Looks for due tasks at a fixed interval and runs them one by one, each as a headless turn in a
 * fresh session. The clock, `startTask` and the lent runner all end in `executeTask`, where
 * `runningTaskId` serves as the lock. A run records its start, opens a session, takes its turn,
 * then reports the result, closes the session and frees the lock. Hooks hear of the start and the
 * end, and clients get a new `tasks` frame at both. Tasks that fall due together are remembered,
 * so the later ones still get their turn.
 */
import { errorMessage } from '../../../common/errors.ts';
import type { EventFrame } from '../../../common/protocol/frames.ts';
import { isDue } from '../../../common/schedule.ts';
import { preview } from '../../../common/shorten.ts';
import { resolveTaskNotify, type TaskRecord, type TaskTrigger } from '../../../common/task.ts';
import { logCronTaskEnd, logCronTaskStart } from '../../../features/automation/cron-log.ts';
import type { HookEngine } from '../../../features/automation/hook-engine.ts';
import { setTaskRunner } from '../../../features/automation/runners.ts';
import { type RunResult, taskRunPrompt, type TaskStore } from '../../../features/automation/task-store.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { type NoticeMeta, notifyBody } from '../bus/bus.ts';
import type { Core } from '../core.ts';
import type { Sessions } from '../sessions/sessions.ts';
import type { SessionSlot } from '../sessions/slot.ts';
import type { GetChannels } from '../turns/im-channels.ts';
import type { TurnRunner } from '../turns/runner.ts';

const TICK_MS = 30_000;
const HOOK_SUMMARY_CHARS = 500;

/** Runs scheduled tasks, one at a time in the whole server, each in a session of its own. */
export interface Tasks {
  readonly store: TaskStore;
  readonly runningId: string | null;
  tasksEvent(): EventFrame<'tasks'>;
  /** Does nothing while another task runs. */
  startTask(task: TaskRecord, trigger: TaskTrigger): void;
}

interface TaskDeps {
  store: TaskStore;
  sessions: Sessions;
  runner: TurnRunner;
  hooks: HookEngine;
  getChannels: GetChannels;
  /** A restart waits for the server to fall idle, which new runs would keep it from. */
  restartQueued: () => boolean;
}

type TaskResult = Required<RunResult>;

/** Starts the schedule's clock, and lends the runner to the tools of this process. */
export function startTasks(
  core: Core,
  { store, sessions, runner, hooks, getChannels, restartQueued }: TaskDeps,
): Tasks {
  const { bus, settings, logger, lifetime } = core;
  const { slots, listing } = sessions;
  const { t } = settings;
  // The lock of the whole server. It is set before the first await of `executeTask`, so two starts
  // cannot both find it free.
  let runningTaskId: string | null = null;

  const tasksEvent = (): EventFrame<'tasks'> => ({ e: 'tasks', items: store.list(), runningId: runningTaskId });

  function deliverTaskNotify(task: TaskRecord, title: string, body: string, type: string, meta: NoticeMeta): void {
    const notify = resolveTaskNotify(task);
    if (notify.mode === 'off') return;
    // The legacy mode tells the clients and pushes to the channels as well, without a list to
    // choose from.
    if (notify.mode === 'legacy') {
      bus.notifyAll(title, body, type, meta);
      return lifetime.background(() => getChannels().push(title, body));
    }
    // Only what is listed is told, so an empty list notifies nobody. `desktop` means the connected
    // clients, and any other name is a channel that gets title and body as one text.
    for (const channel of notify.channels) {
      if (channel === 'desktop') bus.notifyAll(title, body, type, meta);
      else lifetime.background(() => getChannels().pushNotice(channel, body ? `${title}\n${body}` : title));
    }
  }

  function report(task: TaskRecord, sid: string, result: TaskResult): void {
    const { ok, summary } = result;
    // Stored before anyone is told, because the updated record shows whether this result has
    // switched the task off.
    const marked = store.markResult(task.id, result);
    const meta = { sid, taskId: task.id, category: 'task', source: 'cron', priority: ok ? 'normal' : 'high' };
    const body = notifyBody(summary) || t(ok ? 'web.taskDone' : 'web.taskFailed');
    deliverTaskNotify(task, `⏰ ${task.name}`, body, ok ? 'info' : 'error', meta);
    // Goes straight to the bus, so even a task whose notifications are off announces that it was
    // disabled.
    if (marked?.disabled) bus.notifyAll(`⏸ ${task.name}`, t('web.taskAutoDisabled'), 'error', meta);
  }

  // A failure here is logged and the task runs all the same, without the knowledge it asked for.
  function bindKnowledge({ harness }: SessionSlot, { id: taskId, knowledge }: TaskRecord): void {
    try {
      if (knowledge?.length) harness.setKnowledge(knowledge);
    } catch (error) {
      logger.warn(EVENTS.cron.taskWarn, { taskId, knowledge, error: errorMessage(error) });
    }
  }

  async function runTaskTurn(slot: SessionSlot, task: TaskRecord, trigger: TaskTrigger): Promise<TaskResult> {
    const { ok, summary, aborted } = await runner.runHeadlessTurn(slot, taskRunPrompt(t, task, { trigger }), {
      source: 'cron',
      onError: (error) => logger.warn(EVENTS.cron.taskWarn, { taskId: task.id, error: errorMessage(error) }),
    });
    // Whoever stops a task has had enough of it, but a shutdown leaves it undone.
    const cutOff = aborted && lifetime.closing;
    // `cutOff` is set in both cases, as `TaskResult` requires it, and tells the store that a
    // shutdown ended the run.
    return cutOff ? { ok: false, summary: t('web.taskCutOff'), cutOff } : { ok, summary, cutOff };
  }

  /** Fails only when no session could be opened for the task. */
  async function executeTask(task: TaskRecord, trigger: TaskTrigger): Promise<void> {
    // A busy or closing server drops the start silently. Callers that need to know, such as
    // `runNow`, check for themselves first.
    if (runningTaskId !== null || lifetime.closing) return;
    // A start that is not on disk would leave the task due, to be run again at every tick.
    if (!store.markStart(task.id)?.recorded && trigger === 'cron') return;
    runningTaskId = task.id;

    const startedAt = Date.now();
    // `sid` stays empty until a session is open, which the catch below uses to tell the two kinds
    // of failure apart.
    const run = { taskId: task.id, name: task.name, schedule: task.schedule, sid: '', trigger };
    // Stands as the result if anything throws before the turn returns; the catch then adds the
    // error's message.
    let result: TaskResult = { ok: false, summary: '', cutOff: false };
    try {
      bus.broadcastAll(tasksEvent());
      const slot = slots.openSlot('', { channel: `task:${task.id}` });
      run.sid = slot.sid;
      bindKnowledge(slot, task);
      logCronTaskStart(logger, run);
      void hooks.emit('task.start', run);
      result = await runTaskTurn(slot, task, trigger);
    } catch (error) {
      result = { ...result, summary: errorMessage(error) };
      // With a session open, the failure is fully told by the report. Without one it is also
      // passed on to the caller, after the cleanup below has run.
      if (!run.sid) throw error;
    } finally {
      const { ok, summary } = result;
      const end = { ...run, ms: Date.now() - startedAt, ok, summary };
      lifetime.background(() => report(task, run.sid, result));
      logCronTaskEnd(logger, end);
      // The lock is held until the session is closed, so the next task starts only after that.
      await slots.closeUnwatched(run.sid);
      // Cleared before the broadcast, so that the frame carries a `runningId` of null.
      runningTaskId = null;
      bus.broadcastAll(tasksEvent());
      listing.scheduleSessionsBroadcast();
      // Hooks get a shortened summary, while the log and the report above have the whole of it.
      if (!lifetime.closing) void hooks.emit('task.end', { ...end, summary: preview(summary, HOOK_SUMMARY_CHARS) });
    }
  }

  function startTask(task: TaskRecord, trigger: TaskTrigger): void {
    // Nobody awaits this run, so a rejection has to be caught here or it would go unhandled.
    executeTask(task, trigger).catch((error: unknown) => {
      logger.error(EVENTS.cron.taskEnd, { taskId: task.id, ok: false, error: errorMessage(error), trigger });
    });
  }

  /** Tasks that were due together with one that was started. Their minute may have passed when it ends. */
  let waiting: TaskRecord[] = [];
  /** One that has been run or rescheduled since then waits no longer. */
  const isWaiting = ({ id, schedule, lastRun }: TaskRecord) =>
    waiting.some((task) => task.id === id && task.schedule === schedule && task.lastRun === lastRun);

  lifetime.every(TICK_MS, () => {
    // Leaves `waiting` as it is, so tasks passed over earlier are still remembered at the first
    // tick that may start one.
    if (runningTaskId !== null || restartQueued()) return;
    const enabled = store.list().filter((task) => task.enabled);
    // Picked from the fresh list, so a task that was deleted or disabled while it waited drops
    // out.
    const late = enabled.filter(isWaiting);
    const due = enabled.filter((task) => !late.includes(task) && isDue(String(task.schedule), task.lastRun));
    // Late tasks go first. If A, B and C are due at 9:00, A starts and B and C wait. Should A end
    // at 9:07, the next tick starts B although its minute is over, and C stays for the tick after
    // B.
    const [next, ...others] = [...late, ...due];
    waiting = others;
    if (next) startTask(next, 'cron');
  });

  setTaskRunner({
    isBusy: () => runningTaskId !== null,
    async runNow(id, { trigger = 'manual' } = {}) {
      const task = store.get(id);
      if (!task) throw new Error(t('tasks.notFound', { id }));
      // `executeTask` would return without a word when busy, and the caller would take that for a
      // finished run.
      if (runningTaskId !== null) throw new Error(t('tasks.busy'));
      // Settles when the run is over. A turn that failed does not reject; its outcome is in the
      // store.
      await executeTask(task, trigger);
    },
    notifyChanged: () => bus.broadcastAll(tasksEvent()),
  });
  lifetime.onClose(() => setTaskRunner(null));

  return {
    store,
    // A getter, because a plain property would keep the null it had when the server started.
    get runningId() {
      return runningTaskId;
    },
    tasksEvent,
    startTask,
  };
}

/*
 * Carries out the named action on the task store and answers in translated text or, for list and
 * get, in JSON on request. Changes go to the store first and then through `told`, which logs them,
 * notifies the clients and gives the names for the reply; if the store throws, none of that
 * happens. A run needs the web server's runner, while the other actions work without one.
 */
import { fail, ok, type ToolResult } from '../../agent/tools/result.ts';
import { asTrimmed, type JsonObject } from '../../common/json.ts';
import { parseSchedule } from '../../common/schedule.ts';
import type { TaskRecord } from '../../common/task.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import type { Logger } from '../../platform/foundation/log/logger.ts';
import { logCronTaskMutate } from './cron-log.ts';
import { getTaskRunner, type TaskRunner } from './runners.ts';
import type { TaskStore } from './task-store.ts';
import { actionName, answering, asJson, findRecord, given } from './tools/management.ts';
import { taskDetail, taskList, taskView } from './tools/task-views.ts';

export interface TaskActionOptions {
  t: Translate;
  /** The process's runner unless given. */
  runner?: TaskRunner | null;
  logger?: Logger;
  /** Who asks, for the log. */
  source?: string;
}

/**
 * The fields a caller may set. Anything else in the arguments, such as run bookkeeping, is not
 * taken over.
 */
const EDITABLE = ['schedule', 'prompt', 'name', 'notify', 'enabled', 'notifyChannels', 'knowledge'];

/** Carries out one action on the scheduled tasks, for any channel. Every failure is an error result. */
export function handleTasksAction(
  store: TaskStore,
  requested: string,
  args: JsonObject,
  { t, runner, logger, source = 'tool' }: TaskActionOptions,
): Promise<ToolResult> {
  const action = actionName(requested);
  const json = args.format === 'json';
  const find = () => findRecord('tasks', store, args, t);

  const host = runner ?? getTaskRunner();

  /** Has the log and the clients know what was done to a task. */
  function told(task: TaskRecord) {
    const { id, name, schedule, enabled } = task;
    logCronTaskMutate(logger, { action, source, id, name, schedule, enabled });
    host?.notifyChanged?.();
    return { id, name, schedule };
  }

  function save(task: JsonObject) {
    // The store makes the same two checks but throws untranslated messages, so these must come
    // before upsert.
    if (!parseSchedule(asTrimmed(task.schedule)).ok) throw new Error(t('tasks.invalidSchedule'));
    if (!asTrimmed(task.prompt)) throw new Error(t('tasks.promptRequired'));
    return told(store.upsert(task));
  }

  function update(): ToolResult {
    const task = find();
    const change = given(args, EDITABLE);
    if (Object.keys(change).length === 0) return fail(t('tasks.nothingToUpdate'));
    // The store ignores a value that is no list and would keep the old knowledge, so null becomes
    // [], which clears it.
    if ('knowledge' in change && !Array.isArray(change.knowledge)) change.knowledge = [];
    // Who is told and whether anybody is are two fields, of which a call that wants notices may name either.
    if ('notifyChannels' in change) change.notify ??= true;
    else if (change.notify === true && task.notifyChannels?.length === 0) change.notifyChannels = ['desktop'];
    // The stored task goes underneath because the store demands schedule and prompt and takes a
    // missing `enabled` as true: without it, renaming a disabled task would fail or switch it on.
    return ok(t('tasks.updated', save({ ...task, ...change })));
  }

  async function run(): Promise<ToolResult> {
    const task = find();
    if (!host) return fail(t('tasks.webRequired'));
    // runNow fails while another task runs, so a busy runner is answered here first.
    if (host.isBusy()) return fail(t('tasks.busy'));
    const names = told(task);
    await host.runNow(task.id, { trigger: source === 'tool' ? 'tool' : 'cli' });
    return ok(t('tasks.runStarted', names));
  }

  return answering(() => {
    switch (action) {
      case 'list': {
        const tasks = store.list();
        if (tasks.length === 0) return ok(t('tasks.listEmpty'));
        return ok(json ? asJson({ tasks: tasks.map(taskView) }) : taskList(tasks, t));
      }
      case 'get':
        return ok(json ? asJson(taskView(find())) : taskDetail(find(), t));
      case 'add':
        return ok(t('tasks.added', save(given(args, EDITABLE))));
      case 'update':
        return update();
      case 'remove': {
        // Looked up before the removal, since the log and the reply need its name and schedule.
        const task = find();
        store.remove(task.id);
        return ok(t('tasks.removed', told(task)));
      }
      case 'enable':
      case 'disable':
        return ok(t(`tasks.${action}d`, told(store.upsert({ ...find(), enabled: action === 'enable' }))));
      case 'run':
        return run();
      default:
        return fail(t('tasks.usage'));
    }
  });
}

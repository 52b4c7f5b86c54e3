/*
 * Lists, saves, removes and starts scheduled tasks through the shared task store. Saving and
 * removing write a log entry, answer the caller and then send the new list to all clients.
 */
import { asRecord, asText } from '../../../common/json.ts';
import { WS_OPS } from '../../../common/protocol/names.ts';
import { logCronTaskMutate } from '../../../features/automation/cron-log.ts';
import type { Tasks } from '../automation/tasks.ts';
import { type OpHandlers, Refusal } from '../bus/dispatch.ts';
import type { Core } from '../core.ts';

/** Editing and starting scheduled tasks. */
export function taskOps({ bus, settings: { t }, logger }: Core, tasks: Tasks): OpHandlers {
  const { store } = tasks;
  return {
    [WS_OPS.taskList]: (conn, msg) => bus.reply(conn, msg, tasks.tasksEvent()),

    [WS_OPS.taskSave](conn, msg) {
      // Has to be asked before the upsert, after which the task would exist in both cases.
      const action = store.get(asText(asRecord(msg.task).id)) ? 'update' : 'add';
      const task = store.upsert(msg.task);
      // The log and the reply use the task as the store returned it, not as the client sent it.
      const { id, name, schedule, enabled } = task;
      logCronTaskMutate(logger, { action, source: 'web', id, name, schedule, enabled });
      bus.reply(conn, msg, { e: 'task_saved', task });
      bus.broadcastAll(tasks.tasksEvent());
    },

    [WS_OPS.taskRemove](conn, msg) {
      const id = asText(msg.id);
      const task = store.get(id);
      // The task was fetched first because the log needs its name and schedule after the removal.
      // An unknown id is not logged but is answered in the same way.
      if (task && store.remove(id)) {
        logCronTaskMutate(logger, { action: 'remove', source: 'web', id, name: task.name, schedule: task.schedule });
      }
      bus.reply(conn, msg, { e: 'task_removed', id });
      bus.broadcastAll(tasks.tasksEvent());
    },

    [WS_OPS.taskRun](conn, msg) {
      const task = store.get(asText(msg.id));
      if (!task) throw new Refusal(t('web.taskNotFound'));
      if (tasks.runningId !== null) throw new Refusal(t('web.taskBusy'));
      // The reply goes out before the start, so the caller hears of it ahead of anything the run
      // sends.
      bus.reply(conn, msg, { e: 'task_started', id: task.id });
      tasks.startTask(task, 'manual');
    },
  };
}

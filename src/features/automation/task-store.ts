import { join } from 'node:path';
import { genId } from '../../common/ids.ts';
import { asTrimmed, type JsonObject } from '../../common/json.ts';
import { parseSchedule } from '../../common/schedule.ts';
import type { TaskRecord, TaskTrigger } from '../../common/task.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import type { Paths } from '../../platform/foundation/paths.ts';
import { asRecord } from '../../common/json.ts';
import { idsOf, nameOf } from './stores/input.ts';
import { createRecordFile } from './stores/record-file.ts';
import { disableIfFailing, neverRun, noteResult, noteStart, type RunResult } from './stores/run-state.ts';

const CHANNEL_ID = /^[a-z0-9][\w.-]*$/i;
const KNOWLEDGE_BASE_ID = /^[\w-]{1,64}$/;

export type { RunResult };
export type TaskStore = ReturnType<typeof createTaskStore>;

export function taskStoreForPaths(paths: Pick<Paths, 'web'>): TaskStore {
  return createTaskStore(join(paths.web, 'tasks.json'));
}

/** The scheduled tasks of one file. `upsert` and `remove` throw when the input is refused or the write fails. */
export function createTaskStore(file: string) {
  const tasks = createRecordFile(file, 'tasks', reviveTask);
  return {
    file,
    list: tasks.list,
    get: tasks.get,
    remove: tasks.remove,

    /** Changes the task that `input.id` names, else adds one. Bookkeeping is never taken from the input. */
    upsert(input: unknown): TaskRecord {
      const fields = asRecord(input);
      return tasks.put(fields.id, (existing) => normalizeTask(fields, existing));
    },

    /** Call before the run. A due task whose start is not `recorded` must be skipped, or every tick would rerun it. */
    markStart: (id: string) => tasks.mark(id, noteStart),

    /** `disabled` says that this failure has switched the task off. */
    markResult: (id: string, result: RunResult) =>
      tasks.mark(id, (task) => {
        noteResult(task, result);
        return { disabled: !result.cutOff && disableIfFailing(task) };
      }),
  };
}

/** The valid channel ids of a list, each once; null when no list was given. */
export function normalizeNotifyChannels(input: unknown): string[] | null {
  return input === null || input === undefined ? null : idsOf(input).filter((id) => CHANNEL_ID.test(id));
}

/** The task's prompt behind a preamble that tells the model that nobody is watching. */
export function taskRunPrompt(
  t: Translate,
  { name, schedule, prompt }: Pick<TaskRecord, 'name' | 'schedule' | 'prompt'>,
  { trigger = 'cron' }: { trigger?: TaskTrigger } = {},
): string {
  const startedBy = t(trigger === 'cron' ? 'web.taskTriggerCron' : 'web.taskTriggerManual');
  return `${t('web.taskRunPreamble', { name, schedule: schedule || '-', trigger: startedBy })}\n${prompt}`;
}

function normalizeTask(input: JsonObject, existing: TaskRecord | null): TaskRecord {
  const schedule = asTrimmed(input.schedule);
  if (!parseSchedule(schedule).ok) throw new Error(`invalid schedule: ${schedule}`);
  const prompt = asTrimmed(input.prompt);
  if (!prompt) throw new Error('prompt required');

  const task: TaskRecord = {
    ...(existing ?? { id: genId('task'), ...neverRun(Date.now()) }),
    name: nameOf(input.name, prompt),
    schedule,
    prompt,
    enabled: input.enabled !== false,
    notify: input.notify !== false,
  };
  const channels = Array.isArray(input.notifyChannels) && normalizeNotifyChannels(input.notifyChannels);
  if (channels) {
    task.notifyChannels = channels;
    task.notify &&= channels.length > 0;
  }
  if (Array.isArray(input.knowledge)) {
    task.knowledge = idsOf(input.knowledge).filter((id) => KNOWLEDGE_BASE_ID.test(id));
    if (task.knowledge.length === 0) delete task.knowledge;
  }
  return task;
}

/** A record written by hand may lack fields. What it has is kept, known to us or not. */
function reviveTask(stored: JsonObject): TaskRecord {
  return { id: '', name: '', schedule: '', prompt: '', enabled: true, notify: true, ...neverRun(0), ...stored };
}

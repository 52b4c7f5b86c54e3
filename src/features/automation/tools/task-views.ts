import type { TaskRecord } from '../../../common/task.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { lastRunText, runStateOf } from './management.ts';

/** The record as callers get it: the known fields only, in a fixed order. */
export function taskView(task: TaskRecord): TaskRecord {
  const { id, name, schedule, prompt, enabled, notify, notifyChannels, knowledge } = task;
  return {
    id,
    name,
    schedule,
    prompt,
    enabled,
    notify,
    ...runStateOf(task),
    ...(Array.isArray(notifyChannels) && { notifyChannels }),
    ...(Array.isArray(knowledge) && { knowledge }),
  };
}

export function taskList(tasks: readonly TaskRecord[], t: Translate): string {
  const rows = tasks.map((task) => {
    const { id, schedule, name } = task;
    const state = t(task.enabled ? 'tasks.stateOn' : 'tasks.stateOff');
    return t('tasks.row', { id, state, schedule, name, last: lastRunText('tasks', task, t) });
  });
  return [t('tasks.listHeader', { count: tasks.length }), ...rows].join('\n');
}

export function taskDetail(task: TaskRecord, t: Translate): string {
  const { id, name, schedule, prompt, enabled, notify, notifyChannels, knowledge } = taskView(task);
  const yesOrNo = (value: boolean) => t(value ? 'tasks.yes' : 'tasks.no');
  return [
    t('tasks.detailId', { id }),
    t('tasks.detailEnabled', { enabled: yesOrNo(enabled) }),
    t('tasks.detailSchedule', { schedule }),
    t('tasks.detailName', { name }),
    t('tasks.detailNotify', { notify: yesOrNo(notify) }),
    ...(notifyChannels ? [t('tasks.detailNotifyChannels', { channels: notifyChannels.join(', ') || '-' })] : []),
    ...(knowledge?.length ? [t('tasks.detailKnowledge', { kbs: knowledge.join(', ') })] : []),
    t('tasks.detailPrompt'),
    prompt,
    t('tasks.detailLast', { last: lastRunText('tasks', task, t) }),
  ].join('\n');
}

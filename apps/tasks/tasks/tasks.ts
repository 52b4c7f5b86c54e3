import { onScopeDispose, shallowRef } from 'vue';
import { parseSchedule } from '../../../src/common/schedule.ts';
import type { TaskRecord } from '../../../src/common/task.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { useRecords } from '../records.ts';
import { type Builder, builderError, compileBuilder, parseToBuilder } from '../schedule/builder.ts';
import { hasText, type Text } from '../texts/texts.ts';

const DESKTOP = 'desktop';

export interface TaskDraft {
  /** Null for a new task. */
  task: TaskRecord | null;
  name: string;
  prompt: string;
  builder: Builder;
  channels: string[];
}

export type Tasks = ReturnType<typeof createTasks>;

/** The channels that are told of a task's results. Records that the agent makes may have no list. */
export const channelsOf = ({ notify, notifyChannels }: TaskRecord): readonly string[] =>
  notifyChannels ?? (notify ? [DESKTOP] : []);

/** An example's text without what leads it in. */
export const instructionOf = (example: string): string => example.replace(/^[^:：]*[:：]\s*/, '');

/** The server's scheduled tasks, and the form that changes them. */
export function createTasks({ os, request, attempt, notifyFailure }: Shell, t: Text) {
  const { members, openForm, save, starting } = useRecords<TaskRecord, TaskDraft>(os, 'ev:tasks', () =>
    request('task_list'),
  );
  const { draft: edited, textMissed, runningId } = members;
  /** Channel plugins that can be told now. */
  const targets = shallowRef<string[]>([]);

  async function loadPlugins(): Promise<void> {
    const answer = await request('plugins_list').catch(() => null);
    const reachable = (answer?.items ?? []).filter(({ enabled, running, paired }) => enabled && running && paired > 0);
    targets.value = reachable.map(({ name }) => name);
  }

  function edit(fields: Partial<TaskDraft>, schedule = 'every 1h'): void {
    const empty = { task: null, name: '', prompt: '', channels: [DESKTOP] };
    openForm({ ...empty, ...fields, builder: parseToBuilder(schedule) });
  }

  async function store({ task, name, prompt, builder, channels }: TaskDraft): Promise<void> {
    // A record without a list is told everywhere, which it stays unless the user chose otherwise.
    const isChosen = !task || String(channels) !== String(channelsOf(task));
    const changed = {
      ...(task ?? { enabled: true }),
      name,
      prompt,
      schedule: compileBuilder(builder),
      ...(isChosen && { notifyChannels: [...channels], notify: channels.length > 0 }),
    };
    await request('task_save', { task: changed });
  }

  function refuse(message: string): void {
    os.notify(message, '', { type: 'error' });
  }

  onScopeDispose(os.bus.on('ws:open', () => void loadPlugins()));
  void loadPlugins();

  return {
    ...members,
    targets,

    startNew(): void {
      if (!edited.value) edit({});
    },
    startEdit(task: TaskRecord): void {
      const { name, prompt } = task;
      edit({ task, name, prompt, channels: [...channelsOf(task)] }, task.schedule);
    },
    applyExample(example: 1 | 2): void {
      const isChinese = os.lang === 'zh-CN';
      const examples = {
        1: { name: isChinese ? '每日工作区摘要' : 'Daily workspace summary', schedule: '0 8 * * *' },
        2: { name: isChinese ? '日志错误巡检' : 'Log ERROR watch', schedule: 'every 30m' },
      };
      const { name, schedule } = examples[example];
      edit({ name, prompt: instructionOf(t(`ex${example}`)) }, schedule);
    },

    async save(): Promise<void> {
      const draft = edited.value;
      if (!draft) return;
      const error = builderError(draft.builder);
      if (error) return refuse(t(error));
      if (!parseSchedule(compileBuilder(draft.builder)).ok) return refuse(t('invalid'));
      if (!draft.prompt.trim()) {
        textMissed.value++;
        return refuse(t('promptRequired'));
      }
      await save(store).catch(notifyFailure);
    },

    toggle: (task: TaskRecord) => attempt(() => request('task_save', { task: { ...task, enabled: !task.enabled } })),
    async runNow({ id }: TaskRecord): Promise<void> {
      if (runningId.value) return;
      starting.value = id;
      await attempt(() => request('task_run', { id }));
      starting.value = null;
    },
    openHistory: ({ id, name }: TaskRecord) => os.open('sessions', { task: { id, name } }),
    async removeTask({ id, name }: TaskRecord): Promise<void> {
      if (await os.confirm(t('removeConfirm', { name }))) await attempt(() => request('task_remove', { id }));
    },

    channelLabel(id: string): string {
      const key = id === DESKTOP ? 'chDesktop' : `ch_${id.replaceAll('-', '_')}`;
      return hasText(key) ? t(key) : id;
    },
    imChannelCount: (task: TaskRecord) => channelsOf(task).filter((id) => id !== DESKTOP).length,
  };
}

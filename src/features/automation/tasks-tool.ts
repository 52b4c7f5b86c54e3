import { defineTool, type Tool } from '../../agent/tools/tool.ts';
import { type I18n, tEnglish } from '../../platform/foundation/i18n/i18n.ts';
import type { Paths } from '../../platform/foundation/paths.ts';
import type { TaskRunner } from './runners.ts';
import { taskStoreForPaths } from './task-store.ts';
import { CHANGING_ACTIONS, dangerOfAction, describeChange } from './tools/management.ts';

interface TasksToolOptions {
  getI18n?: () => I18n | null | undefined;
  getRunner?: () => TaskRunner | null | undefined;
}

export function createTasksTool(paths: Pick<Paths, 'web'>, { getI18n, getRunner }: TasksToolOptions = {}): Tool {
  const translator = () => getI18n?.()?.t ?? tEnglish;
  const t = translator();
  return defineTool({
    name: 'tasks',
    description: t('tasks.toolDescription'),
    parameters: {
      type: 'object',
      properties: {
        action: { type: 'string', enum: ['list', 'get', ...CHANGING_ACTIONS], description: t('tasks.paramAction') },
        id: { type: 'string', description: t('tasks.paramId') },
        name: { type: 'string', description: t('tasks.paramName') },
        schedule: { type: 'string', description: t('tasks.paramSchedule') },
        prompt: { type: 'string', description: t('tasks.paramPrompt') },
        notify: { type: 'boolean', description: t('tasks.paramNotify') },
        notifyChannels: { type: 'array', items: { type: 'string' }, description: t('tasks.paramNotifyChannels') },
        enabled: { type: 'boolean', description: t('tasks.paramEnabled') },
        knowledge: { type: 'array', items: { type: 'string' }, description: t('tasks.paramKnowledge') },
        format: { type: 'string', enum: ['text', 'json'], description: t('tasks.paramFormat') },
      },
      required: ['action'],
    },
    danger: dangerOfAction,
    describe: (args, translate) => describeChange('tasks', taskStoreForPaths(paths), args, translate),
    async handler(args, { logger }) {
      const { handleTasksAction } = await import('./task-actions.ts');
      const options = { t: translator(), runner: getRunner?.(), logger, source: 'tool' };
      return handleTasksAction(taskStoreForPaths(paths), args.action, args, options);
    },
  });
}

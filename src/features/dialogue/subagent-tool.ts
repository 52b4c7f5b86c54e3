import type { Supervisor } from '../../agent/subagents/supervisor.ts';
import { withDetails } from '../../agent/tools/describe.ts';
import { PATH_PARAMETER } from '../../agent/tools/parameters.ts';
import { defineTool, type Tool } from '../../agent/tools/tool.ts';
import { preview } from '../../common/shorten.ts';
import type { I18n } from '../../platform/foundation/i18n/i18n.ts';

/** Puts the supervisor's controls into the model's hands. */
export function createSubagentTool({ getI18n, getSupervisor }: { getI18n(): I18n; getSupervisor(): Supervisor }): Tool {
  const { t } = getI18n();
  const text = { type: 'string' } as const;
  return defineTool({
    name: 'subagent',
    description: t('subagentTool.toolDescription'),
    parameters: {
      type: 'object',
      properties: {
        action: {
          ...text,
          enum: ['fork', 'run', 'await', 'kill', 'list', 'status'],
          description: t('subagentTool.paramAction'),
        },
        task: { ...text, description: t('subagentTool.paramTask') },
        name: { ...text, description: t('subagentTool.paramName') },
        dir: { ...PATH_PARAMETER, description: t('subagentTool.paramDir') },
        model: { ...text, description: t('subagentTool.paramModel') },
        tasks: {
          type: 'array',
          description: t('subagentTool.paramTasks'),
          items: {
            type: 'object',
            properties: { task: text, name: text, dir: PATH_PARAMETER, model: text },
            required: ['task'],
          },
        },
        id: { ...text, description: t('subagentTool.paramId') },
        ids: { type: 'array', items: text, description: t('subagentTool.paramIds') },
        timeout: { type: 'number', description: t('subagentTool.paramTimeout') },
      },
      required: ['action'],
    },
    // Without a task nothing starts, so there is nothing to ask about.
    danger: ({ action, task, tasks }) =>
      (action === 'fork' && task?.trim()) || (action === 'run' && tasks?.length) ? 'confirm' : 'safe',
    describe({ action, task, tasks = [] }, translate) {
      if (action !== 'fork' && action !== 'run') return undefined;
      const all = [task, ...tasks.map((entry) => entry.task)].map((text) => preview(text, 120)).filter(Boolean);
      return withDetails(translate('tools.describeSubagent'), { task: all.join(' | ') });
    },
    async handler(args, { signal }) {
      const { SUBAGENT_ACTIONS } = await import('./subagent/actions.ts');
      return SUBAGENT_ACTIONS[args.action](args, { supervisor: getSupervisor(), signal, t: getI18n().t });
    },
  });
}

import { defineTool, type Tool } from '../../agent/tools/tool.ts';
import { commandDanger } from './command-line.ts';
import type { OstrelRuntime } from './runtime.ts';

/** Lets the model administer the system it runs in, with commands like those of the terminal chat. */
export function createOstrelTool(runtime: OstrelRuntime): Tool {
  const { t } = runtime.harness.i18n;
  return defineTool({
    name: 'ostrel',
    description: t('ostrel.toolDescription'),
    parameters: {
      type: 'object',
      properties: { command: { type: 'string', description: t('ostrel.paramCommand') } },
      required: ['command'],
    },
    danger: ({ command }) => commandDanger(command),
    handler: async ({ command }, ctx) => (await import('./commands.ts')).runCommand(runtime, command, ctx),
  });
}

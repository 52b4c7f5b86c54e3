/*
 * Defines the tool through which a model sends one command line to the running system. The same
 * line goes first to `commandDanger`, which decides whether approval is needed, and then to
 * `runCommand`, which carries it out with the shared runtime. The traits are registered when the
 * module loads, so a call can be titled without creating the tool.
 */
import { defineTool, type Tool } from '../../agent/tools/tool.ts';
import { asText, type JsonObject } from '../../common/json.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import { defineTraits } from '../../platform/foundation/tool-traits.ts';
import { commandDanger } from './command-line.ts';
import type { OstrelRuntime } from './runtime.ts';

const title = ({ command }: JsonObject, t: Translate) => t('tools.describeOstrel', { command: asText(command) });

defineTraits('ostrel', { title, describe: title, described: ['command'] });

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
    // The commands are imported at the first call, so creating the tool does not load them.
    handler: async ({ command }, ctx) => (await import('./commands.ts')).runCommand(runtime, command, ctx),
  });
}

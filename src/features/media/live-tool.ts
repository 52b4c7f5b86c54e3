import { defineTool, type Tool } from '../../agent/tools/tool.ts';
import type { I18n } from '../../platform/foundation/i18n/i18n.ts';
import { liveParameters } from './live-parameters.ts';
import type { LiveHost } from './live/start.ts';

/** Shows the user a moving picture of a screen, a video, a file, an address, a command or an MCP tool. */
export function createLiveTool({ getI18n, ...host }: { getI18n(): I18n } & Partial<LiveHost>): Tool {
  const { t } = getI18n();
  return defineTool({
    name: 'live',
    description: t('liveTool.toolDescription'),
    parameters: liveParameters(t),
    danger: ({ action }) => (action === 'start' ? 'confirm' : 'safe'),
    exclusive: true,
    handler: async (args, ctx) => (await import('./live/actions.ts')).runLiveAction(args, ctx, host),
  });
}

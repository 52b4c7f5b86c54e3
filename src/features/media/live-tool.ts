/*
 * Defines the live tool and the text that describes a call to it. The module that does the work is
 * imported only when the handler runs, so defining the tool does not load it. A start needs
 * confirmation, and its description therefore names the source and the input.
 */
import { defineTool, type Tool } from '../../agent/tools/tool.ts';
import { asTrimmed, type JsonObject } from '../../common/json.ts';
import type { I18n } from '../../platform/foundation/i18n/i18n.ts';
import { defineTraits } from '../../platform/foundation/tool-traits.ts';
import { liveParameters } from './live-parameters.ts';
import type { LiveHost } from './live/start.ts';

function sourceLine(args: JsonObject): string {
  const input = asTrimmed(args.input);
  // Without a source, "screen" or "Screen:1" counts as a screen and any other input as media.
  const source = asTrimmed(args.source).toLowerCase() || (/^screen(:\d+)?$/i.test(input) ? 'screen' : 'media');
  if (source === 'media') return `${args.format ? `-f ${asTrimmed(args.format)} ` : ''}-i ${input}`.trim();
  // With source "cmd", input "ls" and `stream` true this gives "cmd(stream): ls".
  return `${source}${source === 'cmd' && args.stream === true ? '(stream)' : ''}: ${input}`;
}

defineTraits('live', {
  title: ({ input, action }, t) => t('tools.describeLive', { command: asTrimmed(input || action) }),
  describe: (args, t) => (args.action === 'start' ? t('tools.describeLive', { command: sourceLine(args) }) : undefined),
});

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

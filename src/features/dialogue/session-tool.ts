import { defineTool, type Tool } from '../../agent/tools/tool.ts';
import { asText, type JsonObject } from '../../common/json.ts';
import { preview } from '../../common/shorten.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import { defineTraits } from '../../platform/foundation/tool-traits.ts';
import type { SessionToolHost } from './session-api.ts';

function callTitle({ action, title }: JsonObject, t: Translate): string {
  const shown = preview(asText(title), 40);
  return t('tools.describeSession', { action: asText(action), title: shown && ` ${shown}` });
}

defineTraits('session', { title: callTitle, describe: callTitle });

/** Lets the agent look at its own conversation and the others on disk, retitle its own and compact it. */
export function createSessionTool({ getI18n, getApi }: SessionToolHost): Tool {
  const { t } = getI18n();
  return defineTool({
    name: 'session',
    description: t('sessionTool.toolDescription'),
    parameters: {
      type: 'object',
      properties: {
        action: {
          type: 'string',
          enum: ['get', 'set_title', 'list', 'summary', 'compact'],
          description: t('sessionTool.paramAction'),
        },
        title: { type: 'string', description: t('sessionTool.paramTitle') },
        id: { type: 'string', description: t('sessionTool.paramId') },
        limit: { type: 'number', description: t('sessionTool.paramLimit') },
        format: { type: 'string', enum: ['text', 'json'], description: t('sessionTool.paramFormat') },
      },
      required: ['action'],
    },
    danger: ({ action }) => (action === 'compact' ? 'confirm' : 'safe'),
    handler: async ({ action, ...args }) =>
      (await import('./session/actions.ts')).handleSessionAction(getApi(), action, args, getI18n()),
  });
}

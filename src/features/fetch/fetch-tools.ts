import { defineTool } from '../../agent/tools/tool.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import { fetchLinksParameters, fetchParameters } from './fetch-parameters.ts';

/** Needs no approval: it reaches no private address, and a save that would need one is not made. */
export const createFetchTool = (t: Translate) =>
  defineTool({
    name: 'fetch',
    description: t('builtin.fetchDescription'),
    parameters: fetchParameters(t),
    danger: 'safe',
    handler: async (args, ctx) => (await import('./request/handler.ts')).runFetch(args, ctx),
  });

export const createFetchLinksTool = (t: Translate) =>
  defineTool({
    name: 'fetch_links',
    description: t('builtin.fetchLinksDescription'),
    parameters: fetchLinksParameters(t),
    danger: 'safe',
    handler: async (args, ctx) => (await import('./links/handler.ts')).runFetchLinks(args, ctx),
  });

/*
 * Defines the web_search tool as the model sees it, and the line that describes a call to the
 * user. The schema is built from the same topic and type lists that the argument check uses, so
 * the two cannot drift apart. The search itself lives in the handler module, which is loaded when
 * the tool is called.
 */
import { defineTool, type Tool } from '../../agent/tools/tool.ts';
import type { Config } from '../../common/config.ts';
import { asText } from '../../common/json.ts';
import { clip } from '../../common/shorten.ts';
import type { I18n } from '../../platform/foundation/i18n/i18n.ts';
import { defineTraits } from '../../platform/foundation/tool-traits.ts';
import { TOPICS, TYPES } from './search-kinds.ts';

const TEXTS = { type: 'array', items: { type: 'string' } } as const;

defineTraits('web_search', {
  // The arguments are taken as they come, so a groups value that is not an array counts as none
  // and a blank query shows as '...'.
  describe({ query, query_keyword_groups: groups, topic }, t) {
    const count = Array.isArray(groups) ? groups.length : 0;
    return t('tools.describeWebSearch', {
      query: clip(asText(query).trim(), 40) || '...',
      extra: count > 0 ? t('tools.describeWebSearchGroups', { count }) : '',
      topic: topic && topic !== 'general' ? ` · ${asText(topic)}` : '',
    });
  },
});

export function isWebSearchEnabled({ webSearch }: Pick<Config, 'webSearch'>): boolean {
  // Only an explicit false switches the search off; a missing setting leaves it on.
  return webSearch.enabled !== false;
}

export function createWebSearchTool({ getI18n, getConfig }: { getI18n: () => I18n; getConfig: () => Config }): Tool {
  // The translator is fetched once, so the descriptions keep the language that was set when the
  // tool was created.
  const { t } = getI18n();
  return defineTool({
    name: 'web_search',
    description: t('builtin.webSearchDescription'),
    parameters: {
      type: 'object',
      properties: {
        query: { type: 'string', minLength: 2, description: t('builtin.webSearchQueryDescription') },
        query_keyword_groups: { ...TEXTS, description: t('builtin.webSearchGroupsDescription') },
        topic: { type: 'string', enum: TOPICS, description: t('builtin.webSearchTopicDescription') },
        type: { type: 'string', enum: TYPES, description: t('builtin.webSearchTypeDescription') },
        engines: { description: t('builtin.webSearchEnginesDescription') },
        allowed_domains: { ...TEXTS, description: t('builtin.webSearchAllowedDescription') },
        blocked_domains: { ...TEXTS, description: t('builtin.webSearchBlockedDescription') },
      },
      required: ['query'],
      additionalProperties: false,
    },
    danger: 'safe',
    // The import is cached after the first call. The configuration is read anew on each call, from
    // the context if it offers one.
    handler: async (args, ctx) =>
      (await import('./run/handler.ts')).runWebSearch(args, ctx, (ctx.getConfig ?? getConfig)()),
  });
}

/*
 * Describes the arguments of the two fetch tools once, for the model and for the compiler. Each
 * schema is built by a function of the translator, so its descriptions come out in the language in
 * use, while the argument types are derived from what those functions return. The lists of formats
 * and redirect modes likewise serve both as schema enums and as the source of types.
 */
import { type ArgsOf, PATH_PARAMETER, URL_PARAMETER } from '../../agent/tools/parameters.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';

/**
 * Only "text" alters a body, and only an HTML one, by stripping its markup; decodeBody gives the
 * same decoded text for the other two.
 */
export const FETCH_FORMATS = ['text', 'html', 'raw'] as const;
/**
 * The cache sets "follow" apart from the other two: for those, an entry that ended at another
 * address is a miss.
 */
export const REDIRECT_MODES = ['follow', 'manual', 'error'] as const;

/**
 * The union of the list's members, so a format added there widens the type and both schemas
 * together.
 */
export type FetchFormat = (typeof FETCH_FORMATS)[number];

/**
 * Nothing is required, because the address may come as url, in urls or inside requests, where each
 * item can name its own save_to. The const assertion keeps the literal type names and enum values,
 * from which the argument type is derived; without it they would widen to plain strings.
 */
export const fetchParameters = (t: Translate) =>
  ({
    type: 'object',
    properties: {
      url: { ...URL_PARAMETER, description: t('builtin.fetchUrlDescription') },
      urls: { type: 'array', items: URL_PARAMETER, description: t('builtin.fetchUrlsDescription') },
      requests: {
        type: 'array',
        items: { type: 'object', properties: { url: URL_PARAMETER, save_to: PATH_PARAMETER } },
        description: t('builtin.fetchRequestsDescription'),
      },
      method: { type: 'string', description: t('builtin.fetchMethodDescription') },
      headers: { type: 'object', description: t('builtin.fetchHeadersDescription') },
      user_agent: { type: 'string', description: t('builtin.fetchUserAgentDescription') },
      body: { type: 'string', description: t('builtin.fetchBodyDescription') },
      timeout: { type: 'integer', description: t('builtin.fetchTimeoutDescription') },
      redirect: { type: 'string', enum: REDIRECT_MODES, description: t('builtin.fetchRedirectDescription') },
      format: { type: 'string', enum: FETCH_FORMATS, description: t('builtin.fetchFormatDescription') },
      include_headers: { type: 'boolean', description: t('builtin.fetchIncludeHeadersDescription') },
      save_to: { ...PATH_PARAMETER, description: t('builtin.fetchSaveToDescription') },
      refresh: { type: 'boolean', description: t('builtin.fetchRefreshDescription') },
    },
    required: [],
  }) as const;

/**
 * Nothing is required here either, since the page may come from url, html or html_path. The tool's
 * title treats follow set to true and action set to "follow" as the same wish.
 */
export const fetchLinksParameters = (t: Translate) =>
  ({
    type: 'object',
    properties: {
      action: { type: 'string', enum: ['list', 'follow'], description: t('builtin.fetchLinksActionDescription') },
      follow: { type: 'boolean', description: t('builtin.fetchLinksFollowDescription') },
      url: { ...URL_PARAMETER, description: t('builtin.fetchLinksUrlDescription') },
      html: { type: 'string', description: t('builtin.fetchLinksHtmlDescription') },
      html_path: { ...PATH_PARAMETER, description: t('builtin.fetchLinksHtmlPathDescription') },
      same_origin: { type: 'boolean', description: t('builtin.fetchLinksSameOriginDescription') },
      path_prefix: { type: 'string', description: t('builtin.fetchLinksPathPrefixDescription') },
      href_match: { type: 'string', description: t('builtin.fetchLinksHrefMatchDescription') },
      text_match: { type: 'string', description: t('builtin.fetchLinksTextMatchDescription') },
      exclude: { type: 'string', description: t('builtin.fetchLinksExcludeDescription') },
      include_fragments: { type: 'boolean', description: t('builtin.fetchLinksIncludeFragmentsDescription') },
      limit: { type: 'integer', description: t('builtin.fetchLinksLimitDescription') },
      format: { type: 'string', enum: FETCH_FORMATS, description: t('builtin.fetchLinksFormatDescription') },
      timeout: { type: 'integer', description: t('builtin.fetchLinksTimeoutDescription') },
      user_agent: { type: 'string', description: t('builtin.fetchLinksUserAgentDescription') },
      headers: { type: 'object', description: t('builtin.fetchLinksHeadersDescription') },
    },
    required: [],
  }) as const;

/**
 * Taken from the function's return type, so a property added to or removed from the schema changes
 * this type too, with no second list to keep in step.
 */
export type FetchArgs = ArgsOf<ReturnType<typeof fetchParameters>>;

/** `redirect` is honoured for the page's own request, although the model is not told of it. */
export type FetchLinksArgs = ArgsOf<ReturnType<typeof fetchLinksParameters>> & { redirect?: unknown };

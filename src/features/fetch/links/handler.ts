/*
 * Answers a fetch_links call: it obtains one page, selects the links that pass the caller's
 * filters, and either lists them or fetches each of them. runFetchLinks checks the settings first,
 * then resolves the page, and only then compiles and runs the patterns. The resulting Selection
 * feeds both outputs, so a list and a follow group the links alike. A problem at any of these
 * steps returns as a failed result with a message.
 */
import { runInNewContext } from 'node:vm';
import type { ToolContext } from '../../../agent/tools/context.ts';
import { fail, ok, type ToolResult } from '../../../agent/tools/result.ts';
import { clamp } from '../../../common/clamp.ts';
import { errorMessage } from '../../../common/errors.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { FETCH_SENSITIVE_HEADERS } from '../../../platform/net/guarded-fetch.ts';
import type { FetchLinksArgs } from '../fetch-parameters.ts';
import { fetchAll } from '../request/fetch-one.ts';
import { DEFAULT_SETTINGS, fetchMaxRequests, type FetchRequestSpec, readSettings } from '../request/spec.ts';
import { extractLinks, linkFiltersFromArgs } from './extraction.ts';
import { groupLinksForDisplay, type LinkGroup } from './grouping.ts';
import { resolvePageHtml } from './page-source.ts';

const FETCH_LINKS_LIST_MAX = 30;
const PATTERN_TIME_LIMIT_MS = 3000;

interface Selection {
  baseUrl: string;
  groups: LinkGroup[];
  /** How many links passed the filters, and how many of them the groups hold. */
  matched: number;
  kept: number;
}

export async function runFetchLinks(args: FetchLinksArgs, ctx: ToolContext): Promise<ToolResult> {
  const { t } = ctx;
  const { url = '', format, redirect, timeout, user_agent, headers } = args;
  const settings = readSettings({ format, redirect, timeout, user_agent, headers }, DEFAULT_SETTINGS, ctx);
  // A string in place of settings is the message that refuses them.
  if (typeof settings === 'string') return fail(settings);
  const spec = { ...settings, url };
  const page = await resolvePageHtml(args, spec, ctx);
  if ('failure' in page) return fail(page.failure);

  const following = args.follow === true || args.action === 'follow';
  // Following is bounded by the number of requests a call may make, a plain list by its own
  // maximum.
  const most = following ? fetchMaxRequests(ctx) : FETCH_LINKS_LIST_MAX;
  let selection: Selection;
  try {
    // A missing limit or 0 means the maximum, and other values are brought into range: for a list,
    // 50 becomes 30 and -1 becomes 1.
    selection = selectLinks(page.html, page.baseUrl, args, clamp(args.limit || most, 1, most));
  } catch (error) {
    return fail(t('builtin.fetchLinksBadPattern', { message: errorMessage(error) }));
  }
  if (selection.matched === 0) return ok(t('builtin.fetchLinksNoMatch'));
  return following ? formatFetchLinksFollow(selection, spec, ctx) : ok(formatFetchLinksList(selection, t));
}

/** Throws for a pattern that does not compile, or that backtracks for so long that it would stall the process. */
function selectLinks(html: string, baseUrl: string, args: FetchLinksArgs, limit: number): Selection {
  const filters = linkFiltersFromArgs(args, baseUrl);
  const extract = () => extractLinks(html, filters, limit);
  // The time limit of node:vm also interrupts synchronous code, which a timer in this process
  // could not do while a pattern is running. The new context serves only for this limit; the
  // function it calls is the closure from here. Without a pattern the links are extracted
  // directly.
  const { links, matched }: ReturnType<typeof extract> =
    (filters.hrefMatch ?? filters.textMatch ?? filters.exclude)
      ? runInNewContext('extract()', { extract }, { timeout: PATTERN_TIME_LIMIT_MS })
      : extract();
  return { baseUrl, groups: groupLinksForDisplay(links), matched, kept: links.length };
}

function renderGroupedLinkLines(groups: LinkGroup[], t: Translate): string[] {
  // The number runs on through all groups instead of starting again under each prefix.
  let number = 0;
  return groups.flatMap(({ prefix, items }) => {
    const lines = items.map(({ label }) => `${++number}. ${label}`);
    return prefix ? [t('builtin.fetchLinksPrefix', { prefix }), ...lines, ''] : lines;
  });
}

function formatFetchLinksList({ baseUrl, groups, matched, kept }: Selection, t: Translate): string {
  const lines = [
    t('builtin.fetchLinksSource', { url: baseUrl }),
    t('builtin.fetchLinksMatched', { matched, showing: kept }),
    '',
    ...renderGroupedLinkLines(groups, t),
  ];
  // With 31 matches and 30 shown, this reports 1 hidden link.
  if (matched > kept) lines.push(t('builtin.fetchLinksListTruncated', { hidden: matched - kept, limit: kept }));
  // Each group with a prefix ends in a blank line, and the last of them is cut off here.
  return lines.join('\n').trimEnd();
}

/** The page chooses its links, so credentials go only to the origin that the caller named. */
function requestForLink(url: string, page: FetchRequestSpec): FetchRequestSpec {
  // Compares with the address in the call, not with the one that answered. If the page was
  // redirected to another origin, links on that origin do not get the credentials.
  const named = new URL(url).origin === new URL(page.url).origin;
  const headers = Object.entries(page.headers).filter(
    ([name]) => named || !FETCH_SENSITIVE_HEADERS.has(name.toLowerCase()),
  );
  // Links are fetched with redirects followed, whatever the caller chose for the page itself.
  return { ...page, url, redirect: 'follow', headers: Object.fromEntries(headers) };
}

async function formatFetchLinksFollow(
  { baseUrl, groups, matched, kept: total }: Selection,
  page: FetchRequestSpec,
  ctx: ToolContext,
): Promise<ToolResult> {
  const { t } = ctx;
  // Labels and outcomes are matched by position, so the requests must keep the order of these
  // items.
  const items = groups.flatMap((group) => group.items);
  const requests = items.map(({ href }) => requestForLink(href, page));
  const outcomes = await fetchAll(requests, ctx);
  const sections = outcomes.map(({ lines }, at) => {
    const title = t('builtin.fetchLinksFollowSection', { index: at + 1, total, label: items[at]?.label ?? '' });
    return [title, ...lines].join('\n');
  });
  const parts = [
    t('builtin.fetchLinksFollowHeader', { url: baseUrl, matched, fetching: total }),
    ...groups.flatMap(({ prefix }) => (prefix ? [t('builtin.fetchLinksPrefix', { prefix })] : [])),
    '',
    ...sections,
  ];
  // One link that fails marks the whole result as an error, although the other sections are still
  // shown.
  return { content: parts.join('\n\n'), isError: outcomes.some(({ isError }) => isError) };
}

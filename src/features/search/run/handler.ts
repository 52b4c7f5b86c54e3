/*
 * Runs one web search from raw arguments to the tool's answer. The arguments are checked into a
 * plan before anything is fetched, so a bad argument ends the call early. The rows that come back
 * are logged, merged, cut to the wanted count and rendered as text, and a successful answer also
 * carries the merged hits as data. A failing engine does not throw here; it arrives as a row whose
 * ok is false.
 */
import type { ToolContext } from '../../../agent/tools/context.ts';
import { fail, ok, type ToolResult, withData } from '../../../agent/tools/result.ts';
import type { Config } from '../../../common/config.ts';
import { errorMessage } from '../../../common/errors.ts';
import { asList, type JsonObject } from '../../../common/json.ts';
import { DEFAULT_CONFIG } from '../../../platform/foundation/config/defaults.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { BrowserSessions } from '../../browser/sessions.ts';
import { hostOf } from '../engines/result-pages.ts';
import { getSearchBrowserSessions } from '../search-browser.ts';
import { gatherRows } from './gathering.ts';
import { mergeHits } from './merging.ts';
import { renderSearch } from './output.ts';
import { readSearch, type Search, type WebSearchRow } from './plan.ts';

declare module '../../../agent/tools/context.ts' {
  interface ToolContext {
    /** In place of the platform's client, for result pages and the gateway's search. */
    searchFetch?: typeof fetch;
    /** In place of the process's search browser. */
    searchSessions?: BrowserSessions;
  }
}

const RESULTS_MAX = 20;
const RESULTS_PER_EXTRA_QUERY = 2;

/**
 * Each limit falls back on its own: a maxResults of 0, -3 or 2.5 gives way to the default and
 * leaves timeoutMs as configured.
 */
function limitsOf({ timeoutMs, maxResults }: Config['webSearch']) {
  const defaults = DEFAULT_CONFIG.webSearch;
  return {
    timeoutMs: Number.isFinite(timeoutMs) ? timeoutMs : defaults.timeoutMs,
    maxResults: Number.isInteger(maxResults) && maxResults > 0 ? maxResults : defaults.maxResults,
  };
}

/** The query stays out of the log. */
function logRow(row: WebSearchRow, { logger, toolCallId, sessionId, channel }: ToolContext): void {
  const { engine, path, status, ms, error } = row;
  const events = EVENTS.web_search;
  const about = { toolCallId, sessionId, channel, engine, path };
  // The address contains the query, so only its host is logged. Both events are written once the
  // row is finished, not when the request starts.
  logger?.info(events.request, { ...about, host: hostOf(row.url) });
  const outcome = { status, ms, count: row.hits.length, ...(error && { error }) };
  logger?.info(row.ok ? events.response : events.error, { ...about, ...outcome });
}

export async function runWebSearch(args: JsonObject, ctx: ToolContext, config: Config): Promise<ToolResult> {
  const started = Date.now();
  let search: Search;
  try {
    search = readSearch(args, asList(config.webSearch.defaultEngines));
  } catch (error) {
    ctx.logger?.warn(EVENTS.web_search.error, { message: errorMessage(error) });
    return fail(errorMessage(error));
  }

  const { timeoutMs, maxResults } = limitsOf(config.webSearch);
  // With maxResults 10 and two extra queries this is 14. The cap of 20 also holds when maxResults
  // itself is larger.
  const wanted = Math.min(RESULTS_MAX, maxResults + RESULTS_PER_EXTRA_QUERY * search.extraQueries.length);
  const useBrowser = config.webSearch.useBrowser !== false;
  // The process's search browser is asked for only when the browser is enabled and the context
  // brings no sessions. The gateway's count is not widened for extra queries.
  const { rows, note: browserNote } = await gatherRows(search, {
    signal: ctx.signal,
    fetchImpl: ctx.searchFetch,
    sessions: useBrowser ? (ctx.searchSessions ?? getSearchBrowserSessions(() => config)) : undefined,
    gateway: { count: Math.min(RESULTS_MAX, maxResults), config },
    timeoutMs,
    wanted,
  });
  for (const row of rows) logRow(row, ctx);

  const hits = mergeHits(rows, search).slice(0, wanted);
  const render = (note: string) =>
    renderSearch(search, { rows, hits, note: browserNote || note, ms: Date.now() - started });
  // One row that is ok makes the call a success, even if it holds no hits.
  if (hits.length === 0 && !rows.some((row) => row.ok)) return fail(render('no results'));
  const filteredAway = hits.length === 0 && search.allowed.length + search.blocked.length > 0;
  return withData(ok(render(filteredAway ? 'no results after filter' : '')), ctx, { results: hits });
}

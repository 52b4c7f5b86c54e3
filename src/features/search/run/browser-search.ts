/*
 * Reads a result page through a headless browser, for use where a plain download does not do.
 * `searchViaBrowser` opens a blank tab, loads the page, checks that it is still on one of the
 * engine's hosts, and runs an extraction script inside it. The script's answer is treated as
 * untyped data and cleaned before it becomes hits. Failures become an error text in the result,
 * and the tab is closed on each way out.
 */
import { errorMessage } from '../../../common/errors.ts';
import { asList, asRecord, asText, type JsonObject } from '../../../common/json.ts';
import { pageScript } from '../../browser/page-script.ts';
import type { BrowserSessions } from '../../browser/sessions.ts';
import type { PageEngine } from '../engines/engine-choice.ts';
import { hostInFamily, hostOf } from '../engines/result-pages.ts';
import { SNIPPET_MAX, TITLE_MAX } from '../hits/fragments.ts';
import { GOOGLE_AD_HOST, type RawSerpHit, sanitizeHit, SO360_AD_HOST } from '../hits/sanitizing.ts';
import { unwrapBingUrl } from '../pages/readers.ts';
import { MAX_HITS } from '../pages/scanning.ts';
import { BROWSER_NAV_MS } from '../search-browser.ts';

export interface BrowserSearchResult {
  ok: boolean;
  error: string;
  hits: RawSerpHit[];
  /** The browser's start included. */
  ms: number;
}

function searchExtractScript(engine: PageEngine): string {
  return pageScript('features/search/assets/extract-results.js', {
    engine,
    maxHits: MAX_HITS,
    titleMax: TITLE_MAX,
    snippetMax: SNIPPET_MAX,
    googleAdHost: GOOGLE_AD_HOST,
    so360AdHost: SO360_AD_HOST,
  });
}

function cleanHits({ results }: JsonObject): RawSerpHit[] {
  return asList(results)
    .map(asRecord)
    .flatMap(({ title, url, snippet }) => {
      // The click-counting link is unwrapped first, so that `sanitizeHit` judges the real target
      // and not the engine's own address.
      const hit = sanitizeHit({ title: asText(title), url: unwrapBingUrl(asText(url)), snippet: asText(snippet) });
      // An empty array makes `flatMap` leave the rejected result out.
      return hit ? [{ title: hit.title, url: hit.url, snippet: hit.snippet }] : [];
    });
}

interface BrowserSearch {
  engine: PageEngine;
  /** The address of the result page. */
  url: string;
  sessions?: BrowserSessions | undefined;
  signal?: AbortSignal | undefined;
  /** For loading the page, and once more for reading it. */
  timeoutMs?: number;
}

/** Reads one result page in a tab of its own. Never throws. */
export async function searchViaBrowser({
  engine,
  url,
  sessions,
  signal,
  timeoutMs = BROWSER_NAV_MS,
}: BrowserSearch): Promise<BrowserSearchResult> {
  // Without sessions nothing is started, so there is no tab to close.
  if (!sessions) return { ok: false, error: 'no_sessions', hits: [], ms: 0 };
  const started = Date.now();
  const result = (error: string, hits: RawSerpHit[] = []) => ({ ok: !error, error, hits, ms: Date.now() - started });
  let targetId: string | undefined;
  try {
    await sessions.ensureBrowser({ signal, headless: true });
    // The tab starts blank so that its id is known before the page loads. If `navigate` then
    // fails, the `finally` block can still close it.
    ({ targetId } = await sessions.newTab('about:blank', { signal }));
    const inTab = { targetId, timeoutMs, signal };
    await sessions.navigate(url, { ...inTab, waitUntil: 'load' });
    // The tab's current address is used, because redirects may have led away from `url`. When no
    // host can be read from it, the check is skipped.
    const host = hostOf(sessions.status().tabs.find((tab) => tab.targetId === targetId)?.url ?? '');
    if (host && !hostInFamily(engine, host)) return result('redirect_offsite');
    const extraction = asRecord(await sessions.evaluate(searchExtractScript(engine), inTab));
    const hits = cleanHits(extraction);
    // Hits outweigh an error reported by the script: with at least one the search is ok, and
    // without any the script's error or `empty` is given.
    return result(hits.length > 0 ? '' : asText(extraction.error) || 'empty', hits);
  } catch (error) {
    return result(errorMessage(error));
  } finally {
    // Without the signal, since an aborted search closes its tab too; and never by starting a browser that has gone.
    if (targetId && sessions.getBrowser()) await sessions.closeTab(targetId).catch(() => {});
  }
}

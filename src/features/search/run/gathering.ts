import { mergeAbortSignals } from '../../../platform/foundation/abort-signals.ts';
import type { LLMConfig } from '../../../platform/llm/types.ts';
import type { BrowserSessions } from '../../browser/sessions.ts';
import { BROWSER_ONLY } from '../engines/engine-choice.ts';
import { diagnoseFetchFailure } from '../pages/diagnosis.ts';
import { fetchSerp, type SearchTransport } from '../pages/fetch-serp.ts';
import { parseSerp } from '../pages/readers.ts';
import { searchViaBrowser } from './browser-search.ts';
import { searchDeepseek } from './gateway-search.ts';
import { mergeHits } from './merging.ts';
import { planJobs, type Search, type WebSearchJob, type WebSearchRow } from './plan.ts';

/** Before this, no engine is cut short, whatever the others have brought. */
const SOFT_MS = 1800;
const BROWSER_MAX_ENGINES = 2;
/** With fewer usable hits, engines that failed are tried again in the browser. */
const RESCUE_BELOW = 3;
const BROWSER_SKIPPED = 'browser skipped';

interface Means extends SearchTransport {
  /** Absent when the browser may not be used. */
  sessions?: BrowserSessions;
  /** How many hits will be shown. */
  wanted: number;
  gateway: { count: number; config: LLMConfig };
}

interface Gathered {
  rows: WebSearchRow[];
  note: string;
}

async function runFetchJob(job: WebSearchJob, transport: SearchTransport): Promise<WebSearchRow> {
  const { ok, error: failure, html, finalUrl, status, ms } = await fetchSerp(job, transport);
  const hits = parseSerp(job.engine, html, job);
  const error = ok ? (diagnoseFetchFailure(html, hits, finalUrl) ?? '') : failure;
  return { ...job, path: 'fetch', ok: !error, error, hits, status, ms };
}

async function runBrowserJobs(jobs: WebSearchJob[], { sessions, signal }: Means): Promise<WebSearchRow[]> {
  if (!sessions) {
    const skipped = { path: 'browser', ok: false, error: BROWSER_SKIPPED, status: 0, ms: 0 } as const;
    return jobs.map((job) => ({ ...job, ...skipped, hits: [] }));
  }
  return Promise.all(
    jobs.slice(0, BROWSER_MAX_ENGINES).map(async (job): Promise<WebSearchRow> => {
      const result = await searchViaBrowser({ ...job, sessions, signal });
      return { ...job, ...result, path: 'browser', status: result.ok ? 200 : 0 };
    }),
  );
}

/** The result pages in the order they arrived. Once they suffice, the slower ones and the gateway are cut off. */
async function runDirect(jobs: WebSearchJob[], search: Search, means: Means) {
  const fetched: WebSearchRow[] = [];
  const gate = new AbortController();
  const paced = { ...means, signal: mergeAbortSignals([means.signal, gate.signal]) };
  let softPointPassed = false;

  function stopIfReady(): void {
    const addresses = new Set(fetched.flatMap(({ hits }) => hits.map(({ url }) => url)));
    if (softPointPassed && addresses.size >= means.wanted && fetched.filter(({ ok }) => ok).length >= 2) gate.abort();
  }
  const timer = setTimeout(() => {
    softPointPassed = true;
    stopIfReady();
  }, SOFT_MS);

  try {
    const [gateway] = await Promise.all([
      search.engines.includes('deepseek') ? searchDeepseek(search, means.gateway, paced) : undefined,
      ...jobs.map(async (job) => {
        fetched.push(await runFetchJob(job, paced));
        stopIfReady();
      }),
    ]);
    return { fetched, gateway: gateway ? [gateway] : [] };
  } finally {
    clearTimeout(timer);
  }
}

/** Searches again, in the browser and for the main query, the first engines whose page could not be used. */
async function rescue(rows: WebSearchRow[], jobs: WebSearchJob[], means: Means): Promise<Gathered> {
  const failed = rows.filter(({ path, ok }) => path === 'fetch' && !ok);
  const engines = [...new Set(failed.map(({ engine }) => engine))].slice(0, BROWSER_MAX_ENGINES);
  const again = engines.flatMap((engine) => jobs.find((job) => job.engine === engine) ?? []);
  if (again.length === 0) return { rows, note: jobs.length > 0 ? BROWSER_SKIPPED : '' };
  const kept = rows.filter((row) => !(failed.includes(row) && engines.includes(row.engine)));
  return { rows: [...kept, ...(await runBrowserJobs(again, means))], note: '' };
}

/** Asks all the engines at once. One that fails has a row like any other. */
export async function gatherRows(search: Search, means: Means): Promise<Gathered> {
  const jobs = planJobs(search);
  const fetchJobs = jobs.filter(({ engine }) => !BROWSER_ONLY.has(engine));
  const browserJobs = jobs.filter(({ engine }) => BROWSER_ONLY.has(engine));
  const [{ fetched, gateway }, browsed] = await Promise.all([
    runDirect(fetchJobs, search, means),
    runBrowserJobs(browserJobs, means),
  ]);
  const rows = [...fetched, ...browsed, ...gateway];
  if (browserJobs.length > 0) return { rows, note: means.sessions ? '' : BROWSER_SKIPPED };
  const needsRescue = means.sessions && !means.signal?.aborted && mergeHits(rows, search).length < RESCUE_BELOW;
  return needsRescue ? rescue(rows, fetchJobs, means) : { rows, note: '' };
}

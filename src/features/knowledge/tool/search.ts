import { asNumber } from '../../../common/json.ts';
import type { SearchHit } from '../../../common/knowledge/search.ts';
import { simhash64 } from '../../../platform/security/knowledge-copy.ts';
import { createRateLimiter } from '../../../platform/security/rate-limiter.ts';
import { type Call, type Handler, lines, tagSuffix } from './call.ts';
import { addPrints, MAX_PRINTS } from './prints.ts';

const DEFAULT_SEARCHES_PER_MINUTE = 30;
const PRINT_CHARS = 500;

/** One for each limit, shared by the whole process: a reload must not reset the counts. */
const limiters = new Map<number, ReturnType<typeof createRateLimiter>>();

function searchLimiter({ getConfig }: Call['ctx']) {
  const max = Math.max(1, asNumber(getConfig?.().security.knowledgeSearchPerMinute) || DEFAULT_SEARCHES_PER_MINUTE);
  const limiter = limiters.get(max) ?? createRateLimiter({ max });
  limiters.set(max, limiter);
  return limiter;
}

/** The turn's answer is held against these, to catch a verbatim copy. The list is the turn's, and changes in place. */
function keepPrints(ctx: Call['ctx'], hits: SearchHit[]): void {
  const snippets = hits.flatMap(({ snippet }) => snippet?.slice(0, PRINT_CHARS) || []).slice(-MAX_PRINTS);
  if (snippets.length === 0) return;
  const prints = snippets.map((snippet) => ({ snippet, hash: simhash64(snippet) }));
  addPrints((ctx.kbPrints ??= []), prints);
}

function hitItem({ ref, title, heading, tags, snippet }: SearchHit, index: number): string {
  return `${index + 1}. [${ref}] ${title}${heading ? ` › ${heading}` : ''}${tagSuffix(tags)}\n   ${snippet}`;
}

/** A search passes over bases that don't exist, which must not look as if they held nothing. */
async function missingBases({ args: { kb, kbs = [] }, api, t }: Call): Promise<string[]> {
  const named = kb ? [kb] : kbs;
  const found = await Promise.all(named.map((id) => api.listKbs({ id })));
  return named.filter((_, index) => found[index]?.length === 0).map((id) => t('knowledge.kbNotFound', { kb: id }));
}

export const searchEntries: Handler = async (call) => {
  const { args, ctx, api, t, need } = call;
  const query = need('query');
  const { kb = '', kbs, filter, under, top_n, snippet } = args;
  const { sessionId } = ctx;
  // The limit is for a model that searches without end. Apps have no session, and one expanded search of theirs takes six.
  const verdict = sessionId ? searchLimiter(ctx)(sessionId) : { ok: true as const };
  if (!verdict.ok) throw new Error(t('knowledge.rateLimited', { seconds: verdict.retryAfter }));

  const track = args.track !== false;
  const result = await api.search({ kb, kbs, query, mode: args.mode, filter, under, top_n, snippet, sessionId, track });
  const { hits, mode, waiting = 0 } = result;
  keepPrints(ctx, hits);
  const degraded = result.degraded ? t('knowledge.searchDegraded') : '';
  const header = t('knowledge.searchHeader', { count: hits.length, mode, degraded });
  const unread = waiting > 0 && t('knowledge.searchWaiting', { waiting });
  const text =
    hits.length > 0
      ? lines(header, hits.map(hitItem), t('knowledge.citeHint'), unread)
      : lines(t('knowledge.searchNone', { mode }), await missingBases(call), unread);
  return { data: { ...result, kb }, text };
};

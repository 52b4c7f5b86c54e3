import { asRecord, asTexts, type JsonObject } from '../../../common/json.ts';
import type { Entry } from '../../../common/knowledge/entry.ts';
import type { KbRuntime, KernelApi } from '../kernel-api.ts';
import { type PinCandidate, pinCandidates } from '../related/pin-candidates.ts';

export interface LinkCandidate extends PinCandidate {
  pinned?: boolean;
}

const SEARCH_HITS = 8;
const SNIPPET_CHARS = 120;
const QUERY_BODY_CHARS = 200;

/** A link's target as `<kb>/<id>`, also when it names an entry of the same base by id alone. */
export const fullRef = (kb: string, target: string) => (target.includes('/') ? target : `${kb}/${target}`);

/** What the indexer merely inferred is left out: the model may promote that to a real link. */
async function existingLinkRefs(kernel: KernelApi, kb: string, entry: Entry): Promise<string[]> {
  const edges = await kernel.relatedOutbound(kb, entry.id);
  const settled = edges.filter(({ origin, via }) => origin !== 'inferred' || via === 'llm');
  return [...entry.links, ...settled].map(({ to }) => fullRef(kb, to));
}

async function similarEntries(
  kernel: KernelApi,
  kb: string,
  { title, summary, body }: Entry,
): Promise<LinkCandidate[]> {
  try {
    const query = [title, summary, body.slice(0, QUERY_BODY_CHARS)].join(' ');
    const { hits } = await kernel.search({ kb, query, top_n: SEARCH_HITS, snippet: true, track: false });
    return hits.map((hit) => ({
      ref: `${hit.kb}/${hit.id}`,
      title: hit.title,
      snippet: (hit.snippet ?? '').slice(0, SNIPPET_CHARS),
    }));
  } catch {
    // The pinned candidates and the other operations do not depend on the search.
    return [];
  }
}

/** The entries that the model may link to: search hits first, then those that the caller pinned. */
export async function collectLinkCandidates(
  kernel: KernelApi,
  { meta: { id: kb }, store }: KbRuntime,
  entry: Entry,
  { signals, candidates }: JsonObject,
): Promise<LinkCandidate[]> {
  const taken = new Set([fullRef(kb, entry.id), ...(await existingLinkRefs(kernel, kb, entry))]);
  const searches = !Array.isArray(signals) || asTexts(signals).includes('similar');
  const similar = searches ? await similarEntries(kernel, kb, entry) : [];
  const pinned = pinCandidates(store, kb, asRecord(candidates), entry.id).map((one) => ({ ...one, pinned: true }));
  return [...similar, ...pinned].filter(({ ref }) => !taken.has(ref) && taken.add(ref));
}

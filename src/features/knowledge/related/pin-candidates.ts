import { asTexts } from '../../../common/json.ts';
import type { KbStore } from '../providers/complete-store.ts';
import { carriesTag } from '../search/filter.ts';

export interface PinCandidate {
  ref: string;
  title: string;
  snippet: string;
}

const SNIPPET_CHARS = 120;

const names = (list: unknown) =>
  asTexts(list)
    .map((name) => name.trim())
    .filter(Boolean);

function subtreeOf(store: KbStore, doc: string): string[] {
  try {
    const id = store.resolveParent(doc);
    return id ? store.subtreeEntryIds(id) : [];
  } catch {
    // A document that is not there offers no candidates.
    return [];
  }
}

/** The entries under the given documents or with the given tags, for a model to choose link targets from. */
export function pinCandidates(
  store: KbStore,
  kbId: string,
  wanted: { docs?: unknown; tags?: unknown },
  exceptId = '',
): PinCandidate[] {
  const below = new Set(names(wanted.docs).flatMap((doc) => subtreeOf(store, doc)));
  const tags = names(wanted.tags);
  if (below.size + tags.length === 0) return [];
  return store
    .allEntries()
    .filter((meta) => meta.id !== exceptId && (below.has(meta.id) || tags.some((tag) => carriesTag(meta.tags, tag))))
    .map(({ id, title, summary }) => ({ ref: `${kbId}/${id}`, title, snippet: summary.slice(0, SNIPPET_CHARS) }));
}

import { isBlankBoard, unpackBody } from '../../../src/common/board/body/body.ts';
import { payloadMarkerAt } from '../../../src/common/board/marker.ts';
import type { DraftRecord } from './draft-record.ts';

/** SHA-256 of the empty text. */
const EMPTY_HASH = 'e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855';

/** There is nothing in it that anybody would want back. */
export function isBlankDraft(draft: DraftRecord): boolean {
  if (draft.type === 'office') return !draft.file;
  if (draft.file) return false;
  if (payloadMarkerAt(draft.body) >= 0) {
    const board = unpackBody(draft.body);
    // What can't be read may be worth keeping.
    return !!board && isBlankBoard({ ...board, doc: board.canvas });
  }
  return !draft.body.trim() && (draft.state === 'new' || draft.baseHash === EMPTY_HASH);
}

export interface SortedDrafts {
  live: DraftRecord[];
  /** To be removed. */
  orphans: DraftRecord[];
}

/** Parts the drafts that can be offered from those whose document is gone, or was stored since. */
export function splitDraftOrphans(
  drafts: Iterable<DraftRecord>,
  entryExists: (draft: DraftRecord) => boolean,
): SortedDrafts {
  const sorted: SortedDrafts = { live: [], orphans: [] };
  for (const draft of drafts) {
    // A new board may have been stored without this page having heard of it.
    const isExpected = draft.type === 'canvas' || draft.state === 'edit';
    const isLive = !isBlankDraft(draft) && (entryExists(draft) ? isExpected : draft.state === 'new');
    sorted[isLive ? 'live' : 'orphans'].push(draft);
  }
  return sorted;
}

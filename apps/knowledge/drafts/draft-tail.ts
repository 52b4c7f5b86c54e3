// A page that goes away can only send little. Of a long text it sends what has changed since the draft was stored.

import { asRecord } from '../../../src/common/json.ts';
import type { TextDraft } from './draft-record.ts';

/** A draft whose `body` takes the place of a stretch of the stored one's. */
export type DraftTail = TextDraft & {
  /** `updatedAt` of the stored draft. */
  after: number;
  from: number;
  to: number;
};

export function tailOf(draft: TextDraft, stored: TextDraft): DraftTail {
  const [next, last] = [draft.body, stored.body];
  let from = 0;
  while (from < next.length && next[from] === last[from]) from++;
  let kept = 0;
  while (kept < next.length - from && kept < last.length - from && next.at(-1 - kept) === last.at(-1 - kept)) kept++;
  const body = next.slice(from, next.length - kept);
  return { ...draft, body, after: stored.updatedAt, from, to: last.length - kept };
}

/** The draft with its tail; null when the tail belongs to an older one. */
export function withTail(stored: TextDraft, value: unknown): TextDraft | null {
  if (asRecord(value).after !== stored.updatedAt) return null;
  const { after: _after, from, to, body, ...fields } = value as DraftTail;
  return { ...fields, body: stored.body.slice(0, from) + body + stored.body.slice(to) } as TextDraft;
}

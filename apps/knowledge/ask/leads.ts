// What the model is told ahead of the user's own words: where to look, and what is on screen. English in any language of
// the window.

import type { PickContext } from '../../../web/chat/picks.ts';
import type { AskScope } from '../../../web/shell/chat-pane/window-fields.ts';

const oneLine = (text = '') => text.replaceAll(/\s+/g, ' ').trim();

/** Which base to search, and which entry to stay within. */
export function buildAskLead(scope: AskScope | null, kb: string, opening: string, { all = false } = {}): string {
  if (all) {
    return `${opening} (all knowledge bases). Search across all bases with the knowledge tool; do not limit to a single kb.`;
  }
  const base = `${opening} (kb=${kb})`;
  if (scope?.kind !== 'entry' || !scope.id) return base;
  const { id, title = '' } = scope;
  return (
    `${base}\nUse only this document and its child documents: id=${id} title=${title}. ` +
    `Answer from indexed extracted text using knowledge search under=${id}. Do not read the original file. ` +
    `Do not knowledge get the whole entry. List children with list entry parent=${id}.`
  );
}

/** Names the document on screen, without limiting the search to it. */
export function buildReadingLead(context: PickContext | null): string {
  const id = context?.id?.trim();
  if (!id) return '';
  const [kb, title] = [oneLine(context?.kb), oneLine(context?.title)];
  return (
    `Open document (not a search limit): kb=${kb} id=${id} title=${title}. References to the document on screen mean ` +
    `this entry (knowledge search under=${id}). Library-wide questions search normally.`
  );
}

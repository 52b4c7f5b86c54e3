// The sources of an answer, as the chat lists them below it. The server sends its own list at the end of a turn; until
// then the window gathers one, which that list takes in.

import type { KnowledgeCitation } from '../../../src/common/citation.ts';
import { citeChunkOf } from '../../../web/chat/bubbles/citations.ts';
import type { AssistantItem, ChatItem, CitationsItem } from '../../../web/chat/turn/items.ts';

/** Whether two cards name the same passage, or the same whole entry. */
export function citeSame(a: KnowledgeCitation, b: KnowledgeCitation): boolean {
  if (a.ref && a.ref === b.ref) return true;
  const chunk = citeChunkOf(a);
  return chunk !== null && chunk === citeChunkOf(b) && a.kb === b.kb && a.id === b.id;
}

/** What the new card leaves out stays as it was. */
export function mergeCiteItem(box: CitationsItem, card: KnowledgeCitation): void {
  const known = box.items.find((other) => citeSame(other, card));
  if (known) Object.assign(known, card);
  else box.items.push(card);
}

/** The turn around an item ends before the next question. */
function turnEnd(items: readonly ChatItem[], from: number): number {
  const next = items.findIndex(({ kind }, at) => at > from && kind === 'user');
  return next < 0 ? items.length : next;
}

/** History that was loaded anew holds other objects for the same answers. */
function placeOf(items: readonly ChatItem[], answer: AssistantItem): number {
  const at = items.lastIndexOf(answer);
  if (at >= 0 || !answer.id) return at;
  return items.findLastIndex((item) => item.kind === 'assistant' && item.id === answer.id);
}

/** Puts what the window has gathered for the last turn into the server's list, once that is there. */
export function settleCiteCards(items: ChatItem[]): void {
  const question = items.findLastIndex(({ kind }) => kind === 'user');
  let official: CitationsItem | undefined;
  for (let at = items.length - 1; at > question; at--) {
    const item = items[at];
    if (item?.kind !== 'citations') continue;
    if (!item.synthetic) {
      official ??= item;
    } else if (official) {
      for (const card of item.items) mergeCiteItem(official, card);
      items.splice(at, 1);
    }
  }
}

/** Adds a source of an answer to the list of its turn. */
export function placeCiteCard(items: ChatItem[], card: KnowledgeCitation, answer: AssistantItem): void {
  const from = placeOf(items, answer);
  if (from < 0) return;
  const end = turnEnd(items, from);
  const box = items.slice(from, end).findLast((item) => item.kind === 'citations');
  if (box) mergeCiteItem(box, card);
  else items.splice(end, 0, { kind: 'citations', items: [card], open: false, synthetic: true });
}

/** The sources of the turn that an answer belongs to. */
export function turnCiteCards(items: readonly ChatItem[], answer: AssistantItem): CitationsItem[] {
  const from = placeOf(items, answer);
  return from < 0 ? [] : items.slice(from, turnEnd(items, from)).filter((item) => item.kind === 'citations');
}

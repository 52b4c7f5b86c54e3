import type { BoardState } from './board-state.ts';
import type { Passage } from '../../window/browse-port.ts';

/** The headings of a board's searchable text, each of which begins with the id of its item. */
const HEADING = /^## (\S+)/gm;

/** The card that a citation means: the one that shows an entry, or whose words stand at the passage. Empty for none. */
export function citedCard(
  { doc }: BoardState,
  body: string,
  { attached, offset, length = 0 }: Pick<Passage, 'attached' | 'offset' | 'length'>,
): string {
  if (attached) {
    const cards = attached.flatMap((id) => doc.nodes.find(({ entry, doc: zone }) => (entry ?? zone) === id) ?? []);
    return cards[0]?.id ?? '';
  }
  if (offset === undefined) return '';
  const before = [...body.slice(0, offset + Math.max(length, 1)).matchAll(HEADING)];
  const inside = before.find(({ index }) => index >= offset);
  return (inside ?? before.at(-1))?.[1] ?? '';
}

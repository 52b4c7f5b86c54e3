// Citations and wiki links in a text that is on screen as its Markdown. The editor turns the element back into Markdown,
// so nothing is put into it: highlights mark the places, and a click is matched with the text below it.

import { citeSpans, type InlineCite, isKnownCite } from '../../../web/chat/bubbles/citations.ts';
import { type TextSpan, wikiIdSpans, wikiLinkSpans } from '../links/wiki-spans.ts';
import type { Passage } from '../window/browse-port.ts';

export interface LinkTarget {
  /** Empty for the document's own base. */
  kb: string;
  id: string;
  passage: Passage | null;
}

/** A page's own window knows them; the frame's type doesn't say so. */
type HighlightWindow = Pick<typeof globalThis, 'Highlight' | 'CSS'>;

/** The citations, without ordinary brackets such as "[yes/no]". */
export const documentCites = (text: string): (InlineCite & TextSpan)[] =>
  citeSpans(text)
    .filter((cite) => isKnownCite(cite))
    .map((cite) => ({ ...cite, length: cite.ref.length }));

export function textNodesOf(root: Node): Text[] {
  const walker = root.ownerDocument?.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const nodes: Text[] = [];
  while (walker?.nextNode()) nodes.push(walker.currentNode as Text);
  return nodes;
}

/** What stands beside other text: the node itself, or the element that the editor gives a character with a backslash. */
const pieceOf = (node: Text): Node => node.parentElement?.closest('[data-type="backslash"]') ?? node;

/** The nodes of each text. A link in a table has a character with a backslash, which doesn't end its text. */
function textsOf(root: Node): Text[][] {
  const texts: Text[][] = [];
  let last: Node | null = null;
  for (const node of textNodesOf(root)) {
    const piece = pieceOf(node);
    if (last && (piece === last || piece.previousSibling === last)) texts.at(-1)?.push(node);
    else texts.push([node]);
    last = piece;
  }
  return texts;
}

const dataOf = (nodes: readonly Text[]): string => nodes.map(({ data }) => data).join('');

/** Marks stretches of the text under a name that style sheets know. */
export function highlightSpans(root: Node, name: string, spansIn: (text: string) => readonly TextSpan[]): void {
  const view = root.ownerDocument?.defaultView as HighlightWindow | null | undefined;
  if (!view?.Highlight || !view.CSS?.highlights) return;
  const ranges = textsOf(root).flatMap((nodes) =>
    spansIn(dataOf(nodes)).flatMap(({ index, length }) => {
      let from = 0;
      return nodes.flatMap((node) => {
        const [start, end] = [Math.max(0, index - from), Math.min(node.length, index + length - from)];
        from += node.length;
        if (start >= end) return [];
        const range = node.ownerDocument.createRange();
        range.setStart(node, start);
        range.setEnd(node, end);
        return [range];
      });
    }),
  );
  view.CSS.highlights.set(name, new view.Highlight(...ranges));
}

export function highlightLinks(root: Node): void {
  highlightSpans(root, 'omd-cite', documentCites);
  highlightSpans(root, 'omd-wiki-id', wikiIdSpans);
}

/** Where a link at a place of a text leads. Its brackets belong to it. */
export function linkAt(text: string, offset: number): LinkTarget | null {
  const isHit = ({ index, length }: TextSpan) => offset >= index && offset <= index + length;
  const cite = documentCites(text).find(isHit);
  if (cite) {
    const { kb, id, chunk } = cite;
    return { kb, id, passage: chunk === null ? { kb, whole: true } : { kb, chunkIdx: chunk } };
  }
  const link = wikiLinkSpans(text).find(isHit);
  return link ? { kb: link.kb, id: link.id, passage: null } : null;
}

export function linkAtPoint({ clientX, clientY, target }: MouseEvent): LinkTarget | null {
  const page = (target as Node | null)?.ownerDocument;
  const caret = page?.caretPositionFromPoint?.(clientX, clientY);
  if (caret?.offsetNode.nodeType !== Node.TEXT_NODE) return null;
  const node = caret.offsetNode as Text;
  const nodes = textsOf(pieceOf(node).parentNode ?? node).find((text) => text.includes(node)) ?? [node];
  return linkAt(dataOf(nodes), dataOf(nodes.slice(0, nodes.indexOf(node))).length + caret.offset);
}

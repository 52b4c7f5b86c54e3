import { isElement, placeCaretAt, selectedRange, topBlockOf, unwrapElement } from './dom.ts';
import { contentRoot, dispatchEditorInput } from './library.ts';

/** The blocks that the selection touches, or the caret's. */
export function quoteTargets(doc: Document): { root: HTMLElement; blocks: Element[] } | null {
  const root = contentRoot(doc);
  const range = selectedRange(doc);
  if (!root || !range) return null;
  const touched = [...root.children].filter((block) => range.intersectsNode(block));
  const own = topBlockOf(range.startContainer, root);
  const blocks = touched.length > 0 ? touched : own ? [own] : [];
  return blocks.length > 0 ? { root, blocks } : null;
}

export function quoteEnabled(doc: Document): boolean {
  return quoteTargets(doc) !== null;
}

/** Puts the selected blocks into one quotation, or takes them out when each is one. Quotations are never nested. */
export function toggleQuote(doc: Document): boolean {
  const targets = quoteTargets(doc);
  if (!targets) return false;
  const { root, blocks } = targets;
  const isQuote = (block: Element) => block.localName === 'blockquote';
  let caret: Element | undefined;
  /** The caret ends up in the first block; the library finds its place by this element. */
  const mark = (block: Element) => {
    if (caret) return;
    caret = doc.createElement('wbr');
    const first = isQuote(block) ? block.firstChild : null;
    (isElement(first) ? first : block).prepend(caret);
  };
  if (blocks.every(isQuote)) {
    for (const block of blocks) {
      mark(block);
      unwrapElement(block);
    }
  } else {
    const quote = doc.createElement('blockquote');
    const marker = blocks.find((block) => block.hasAttribute('data-block'))?.getAttribute('data-block');
    if (marker) quote.dataset.block = marker;
    blocks[0]?.before(quote);
    for (const block of blocks) {
      mark(block);
      if (isQuote(block)) {
        quote.append(...block.childNodes);
        block.remove();
      } else {
        quote.append(block);
      }
    }
  }
  const parent = caret?.parentNode;
  if (!caret || !parent) return false;
  placeCaretAt(doc, parent, [...parent.childNodes].indexOf(caret) + 1);
  dispatchEditorInput(root, 'formatQuote');
  caret.remove();
  return true;
}

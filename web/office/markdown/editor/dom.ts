/**
 * Stateless helpers over nodes, text and the selection. Where the types allow a missing node, text
 * or document, the answer is null, false or an empty string. The climb to a block starts from the
 * nearest element, so a text node serves as well.
 */
export function isElement(node?: Node | null): node is Element {
  return node?.nodeType === Node.ELEMENT_NODE;
}

export function isText(node?: Node | null): node is Text {
  return node?.nodeType === Node.TEXT_NODE;
}

/** The node itself, or the element around a text. */
export function nodeElement(node?: Node | null): Element | null {
  return isElement(node) ? node : (node?.parentElement ?? null);
}

export function withoutZeroWidth(text?: string | null): string {
  return (text ?? '').replaceAll('\u200b', '');
}

/**
 * The list is complete before it is returned, so a caller may change the tree while going through
 * it. The root itself is never in it.
 */
export function textNodes(root: Node): Text[] {
  const walker = (root.ownerDocument ?? document).createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const texts: Text[] = [];
  for (let node; (node = walker.nextNode());) texts.push(node as Text);
  return texts;
}

export function unwrapElement(element: Element): void {
  element.replaceWith(...element.childNodes);
}

export function selectedRange(doc?: Document | null): Range | null {
  const selection = doc?.getSelection();
  return selection && selection.rangeCount > 0 ? selection.getRangeAt(0) : null;
}

export function select(doc: Document, range: Range): void {
  const selection = doc.getSelection();
  // A selection that already has a range ignores another, so the old one goes first.
  selection?.removeAllRanges();
  selection?.addRange(range);
}

export function placeCaretAt(doc: Document, node: Node, offset: number): void {
  doc.getSelection()?.collapse(node, offset);
}

/** The direct child of `root` that holds the node. */
export function topBlockOf(node: Node | null, root: Element): Element | null {
  for (let element = nodeElement(node); element; element = element.parentElement) {
    if (element.parentElement === root) return element;
  }
  // Reached for the root itself and for nodes outside it.
  return null;
}

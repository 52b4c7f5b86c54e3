import { isElement, isText, placeCaretAt, textNodes, topBlockOf, withoutZeroWidth } from './dom.ts';

// On paper a blank paragraph keeps its line, so it holds one zero-width space, behind which the caret stands.

const ZWSP = '\u200b';

/** No-break and wide spaces count as text: they are indentation, or a blank line that is to stay. */
export function hasPaperText(text?: string | null): boolean {
  return /[\u00a0\u3000]|\S/.test(withoutZeroWidth(text));
}

export function isBlankPaperParagraph(element?: Element | null): element is HTMLParagraphElement {
  if (element?.localName !== 'p' || hasPaperText(element.textContent)) return false;
  return [...element.childNodes].every((node) => isText(node) || node.nodeName === 'BR');
}

function isZwspParagraph(element: Element): boolean {
  const [only, ...others] = element.childNodes;
  return others.length === 0 && isText(only) && only.data === ZWSP;
}

/** Gives an emptied document a paragraph for the caret. */
export function seatEmptyBodyCaret(doc: Document, root: Element): boolean {
  const selection = doc.getSelection();
  if (root.hasChildNodes() || !selection?.isCollapsed || selection.anchorNode !== root) return false;
  placeCaretAt(doc, appendParagraph(root, doc.createElement('br')), 0);
  return true;
}

function appendParagraph(root: Element, content: Node): Element {
  const paragraph = root.ownerDocument.createElement('p');
  paragraph.dataset.block = '0';
  paragraph.append(content);
  root.append(paragraph);
  return paragraph;
}

/** In an empty cell the arrows lead on to the next one. */
export function blankCellArrow(
  text: string,
  key: string,
  mods: { shift?: boolean; ctrl?: boolean; alt?: boolean; meta?: boolean },
): 'next' | 'prev' | null {
  if (Object.values(mods).some(Boolean) || /[^\s\u200b-\u200d\u2060]/.test(text)) return null;
  if (key === 'ArrowRight') return 'next';
  return key === 'ArrowLeft' ? 'prev' : null;
}

/** How many paragraphs at the end the library would leave out. */
export function collapsedTrailingBlanks(root: Element | readonly Element[]): number {
  const blocks = [...('children' in root ? root.children : root)];
  return blocks.length - 1 - blocks.findLastIndex((block) => !isBlankPaperParagraph(block));
}

/** The page for the library to write out, with a text in the blank lines between others, which it would leave out. */
export function htmlWithBlankLines(root: Element): string {
  const blocks = [...root.children];
  const end = blocks.length - collapsedTrailingBlanks(blocks);
  const isKept = (block: Element, index: number) => index < end && isBlankPaperParagraph(block);
  if (!blocks.some(isKept)) return root.innerHTML;
  return blocks.map((block, i) => (isKept(block, i) ? '<p data-block="0">\u00a0</p>' : block.outerHTML)).join('');
}

/** Keeps the blank lines at the end, but for the one where every document ends. */
export function withTrailingBreaks(markdown: string, blankCount: number): string {
  if (blankCount < 2) return markdown;
  const stem = markdown.replace(/\n+$/, '');
  const blanks = Array.from({ length: blankCount - 1 }, () => '\u00a0').join('\n\n');
  return `${stem ? `${stem}\n\n` : ''}${blanks}\n`;
}

function paperCaretNeeded(root: Element): boolean {
  if (root.childElementCount === 0)
    return ![...root.childNodes].some((node) => isText(node) && hasPaperText(node.data));
  return blankParagraphs(root).length > 0;
}

function blankParagraphs(root: Element): HTMLParagraphElement[] {
  return [...root.children].filter((child) => isBlankPaperParagraph(child)).filter((child) => !isZwspParagraph(child));
}

/** Gives every blank paragraph its line. `beforeChange` can refuse. */
export function ensurePaperCaret(root: Element, beforeChange: () => boolean): boolean {
  if (!paperCaretNeeded(root) || !beforeChange()) return false;
  const doc = root.ownerDocument;
  const selection = doc.getSelection();
  const anchor = selection?.isCollapsed ? selection.anchorNode : null;
  if (root.childElementCount === 0) {
    const text = doc.createTextNode(ZWSP);
    appendParagraph(root, text);
    if (anchor === root) placeCaretAt(doc, text, 1);
    return true;
  }
  const blanks = blankParagraphs(root);
  const own = caretBlank(anchor, selection?.anchorOffset ?? 0, root, blanks);
  for (const blank of blanks) {
    const text = fillPaperZwsp(blank);
    if (blank === own) placeCaretAt(doc, text, 1);
  }
  return blanks.length > 0;
}

function caretBlank(anchor: Node | null, offset: number, root: Element, blanks: readonly Element[]) {
  const around = blanks.find((blank) => blank.contains(anchor));
  if (around || anchor !== root || ![...root.children].every((child) => isBlankPaperParagraph(child))) return around;
  const child = root.children[offset] ?? root.children[offset - 1];
  return blanks.find((blank) => blank === child);
}

function fillPaperZwsp(paragraph: Element): Text {
  const text = paragraph.ownerDocument.createTextNode(ZWSP);
  paragraph.replaceChildren(text);
  return text;
}

/** The blocks before Enter, by which the new one is found. */
export interface EnterMark {
  blocks: readonly Element[];
  origin: Element | null;
}

export function capturePaperEnter(root: Element): EnterMark {
  const anchor = root.ownerDocument.getSelection()?.anchorNode ?? null;
  return { blocks: [...root.children], origin: topBlockOf(anchor, root) };
}

/** After Enter the caret can stand between the paragraphs; it belongs in the new one. */
export function reseatEscapedPaperEnter(root: Element, { blocks, origin }: EnterMark): boolean {
  const doc = root.ownerDocument;
  const selection = doc.getSelection();
  if (!selection?.isCollapsed || selection.anchorNode !== root) return false;
  const isFresh = (block?: Element | null) => !!block && !blocks.includes(block) && isBlankPaperParagraph(block);
  const target = origin?.parentElement === root ? origin.nextElementSibling : [...root.children].find(isFresh);
  if (!target || !isFresh(target)) return false;
  const text = isZwspParagraph(target) ? textNodes(target)[0] : fillPaperZwsp(target);
  if (text) placeCaretAt(doc, text, 1);
  return true;
}

/** A blank line that the document keeps holds one no-break space. */
function isKeptBlankLine(element: Element): boolean {
  return (
    element.localName === 'p' && element.childElementCount === 0 && withoutZeroWidth(element.textContent) === '\u00a0'
  );
}

/** Empties a blank paragraph, so that one Backspace takes it away. */
export function releasePaperBackspace(root: Element): boolean {
  const doc = root.ownerDocument;
  const selection = doc.getSelection();
  const block = selection?.isCollapsed ? topBlockOf(selection.anchorNode, root) : null;
  if (!isElement(block) || block === root.firstElementChild) return false;
  if (!isBlankPaperParagraph(block) && !isKeptBlankLine(block)) return false;
  block.replaceChildren();
  placeCaretAt(doc, block, 0);
  return true;
}

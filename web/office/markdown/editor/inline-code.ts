/*
 * Turns the selected text in the content root into inline code, or takes the code away again. The
 * selection is split into one range for each text block it touches, because inline code can't span
 * blocks. Within a block, code that the selection stands for is unwrapped, and otherwise the text
 * is wrapped. A bare caret gets a new piece of code to type in. However many blocks changed, the
 * library is told once, at the end, by a single input event.
 */
import { INLINE_MARK } from '../headings.ts';
import { isText, nodeElement, placeCaretAt, selectedRange, textNodes, unwrapElement, withoutZeroWidth } from './dom.ts';
import { contentRoot, CURRENT, dispatchEditorInput, SPECIAL_BLOCK, toolbarButton } from './library.ts';

const TEXT_BLOCK_SELECTOR = 'p, li, h1, h2, h3, h4, h5, h6, td, th, blockquote';
/** What can't stand within a line of text. */
const BLOCK_ELEMENTS =
  'address, article, aside, blockquote, div, dl, fieldset, figcaption, figure, footer, form, h1, h2, h3, h4, h5, h6, ' +
  'header, hr, li, main, nav, ol, p, pre, section, table, tbody, td, tfoot, th, thead, tr, ul';

export function inCodeBlock(node: Node | null): boolean {
  return !!nodeElement(node)?.closest(SPECIAL_BLOCK);
}

function inlineCodeElement(node: Node | null, root: Element): Element | null {
  // The marks that show HTML tags are code elements too, so one that matches INLINE_MARK doesn't
  // count as code.
  const code = nodeElement(node)?.closest('code');
  return code && root.contains(code) && !code.matches(INLINE_MARK) && !inCodeBlock(code) ? code : null;
}

function textBlockOf(node: Node | null, root: Element): Element | null {
  const block = nodeElement(node)?.closest(TEXT_BLOCK_SELECTOR);
  return block && block !== root && root.contains(block) && !inCodeBlock(block) ? block : null;
}

function selectedTextBlocks(root: Element, range: Range): Element[] {
  // Each touched text gives its nearest block, so a paragraph in a list item stands for itself.
  // The Set keeps a block with several texts from being toggled twice.
  const touched = textNodes(root).filter((text) => range.intersectsNode(text));
  return [...new Set(touched.flatMap((text) => textBlockOf(text, root) ?? []))];
}

function selectionIn(doc: Document): { root: HTMLElement; range: Range } | null {
  const root = contentRoot(doc);
  const range = selectedRange(doc);
  return root && range && root.contains(range.commonAncestorContainer) ? { root, range } : null;
}

/** Whether the selection can become inline code, or stop being it. */
export function inlineCodeEnabled(doc: Document): boolean {
  const found = selectionIn(doc);
  if (!found) return false;
  const { root, range } = found;
  if (range.collapsed) return !inCodeBlock(range.startContainer) && textBlockOf(range.startContainer, root) !== null;
  return withoutZeroWidth(range.toString()) !== '' && selectedTextBlocks(root, range).length > 0;
}

export function toggleInlineCode(doc: Document): boolean {
  const found = inlineCodeEnabled(doc) && selectionIn(doc);
  if (!found) return false;
  const { root, range } = found;
  if (!withoutZeroWidth(range.toString())) {
    startCode(doc, range);
    finish(root, true);
    return true;
  }
  const blocks = selectedTextBlocks(root, range);
  let [changed, added] = [false, false];
  for (const block of blocks) {
    const isWhole = blocks.length === 1 && block.contains(range.startContainer) && block.contains(range.endContainer);
    const part = isWhole ? range : clipRangeToBlock(range, block);
    if (part.collapsed || inCodeBlock(part.startContainer)) continue;
    const code = selectedCodeInBlock(part, block, root);
    if (code) unwrapElement(code);
    else added = true;
    // The wrapping comes before `|| changed`: the other way round, the first success would leave
    // all later blocks unwrapped.
    changed = (code ? true : wrapRangeInCode(doc, part)) || changed;
  }
  if (changed) finish(root, added);
  return changed;
}

/** An empty piece of code with the caret in it. */
function startCode(doc: Document, range: Range): void {
  const code = doc.createElement('code');
  // The zero-width space gives the caret a text node to stand in; offset 1 below is just behind
  // it.
  code.textContent = '\u200b';
  range.insertNode(code);
  if (code.firstChild) placeCaretAt(doc, code.firstChild, 1);
}

function finish(root: Element, isCode: boolean): void {
  toolbarButton(root.ownerDocument, 'inline-code')?.classList.toggle(CURRENT, isCode);
  dispatchEditorInput(root, 'formatInlineCode');
}

function clipRangeToBlock(range: Range, block: Element): Range {
  // The copy is cut to the block, so the selection's own ends stay put for the blocks that follow.
  const part = range.cloneRange();
  if (!block.contains(range.startContainer)) part.setStart(block, 0);
  if (!block.contains(range.endContainer)) part.setEnd(block, block.childNodes.length);
  return part;
}

/** The piece of code for which the selection stands. */
function selectedCodeInBlock(range: Range, block: Element, root: Element): Element | null {
  const { startContainer, startOffset, endContainer, endOffset } = range;
  const around = inlineCodeElement(startContainer, root);
  if (around) return around;
  if (startContainer === endContainer && !isText(startContainer)) {
    // With an element as container, offsets count child nodes: from 1 to 2 selects just the second
    // child. Texts of nothing but zero-width spaces are ignored.
    const nodes = [...startContainer.childNodes].slice(startOffset, endOffset);
    const shown = nodes.filter((node) => !isText(node) || withoutZeroWidth(node.data));
    const only = shown.length === 1 && inlineCodeElement(shown[0] ?? null, root);
    if (only) return only;
  }
  // The ends may also lie in the text beside the code, so the block's only piece of code counts if
  // its text equals the selected text.
  const codes = [...block.querySelectorAll('code')].filter((code) => inlineCodeElement(code, root) === code);
  const text = withoutZeroWidth(range.toString());
  return codes.length === 1 && text && withoutZeroWidth(codes[0]?.textContent) === text ? (codes[0] ?? null) : null;
}

function wrapRangeInCode(doc: Document, range: Range): boolean {
  if (range.collapsed) return false;
  // This is tried on a clone, since extracting would already have changed the page. A selection
  // that runs from an item's text into its nested list has a `ul` here and is refused.
  if ([...range.cloneContents().children].some((child) => child.matches(BLOCK_ELEMENTS))) return false;
  const code = doc.createElement('code');
  code.append(range.extractContents());
  range.insertNode(code);
  return true;
}

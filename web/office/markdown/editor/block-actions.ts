/*
 * Turns a pressed panel button into a request about a passage of the document, and first settles
 * which buttons the panel has. The shell's writing actions are merged with the host's, then
 * filtered and ordered by the host's choice. For a press, the selection or the caret's block is
 * cut out of a copy of the page, and the Markdown on both sides of the cut gives the passage's
 * offsets and the frame for its replacement. The payload describes the document as it was at the
 * press, so its `apply` compares the current text with that first.
 */
import { nodeElement, selectedRange, topBlockOf, withoutZeroWidth } from './dom.ts';
import type { BlockAction, BlockActionPayload, Box, EditorShell, WritingAction } from './contract.ts';
import { contentRoot, type EditorInstance } from './library.ts';

/** The shell's writing actions as entries of the panel. */
function markdownWritingActions(writing?: EditorShell['writing']): BlockAction[] {
  // Submenu entries go through the same function, so they get the `ai-` prefix too; an empty menu
  // leaves no `menu` key.
  const asBlockAction = ({ name, label, title, menu }: WritingAction): BlockAction => ({
    name: `ai-${name}`,
    label,
    tip: title,
    ...(menu?.length && { menu: menu.map(asBlockAction) }),
  });
  return (writing?.actions?.() ?? []).map(asBlockAction);
}

/**
 * Where both have a name, the shell's action stays and the host's is dropped.
 */
export function mergeBlockActions(writing: EditorShell['writing'], actions?: BlockAction[] | null): BlockAction[] {
  const own = markdownWritingActions(writing);
  return [...own, ...(actions ?? []).filter(({ name }) => !own.some((action) => action.name === name))];
}

/** The host's choice, in its order; without one, all. */
export function selectBlockActions(
  actions: BlockAction[],
  selected?: readonly (string | Partial<BlockAction>)[] | null,
): BlockAction[] {
  if (!Array.isArray(selected)) return actions;
  // A bare name that matches no action drops out, while a record with an unknown name becomes an
  // action of its own. `{ name: 'x', label: 'Y' }` keeps the tip and menu of a known `x` and
  // changes only its label.
  return selected.flatMap((wanted: string | Partial<BlockAction>) => {
    const name = typeof wanted === 'string' ? wanted : wanted.name;
    const known = actions.find((action) => action.name === name);
    const chosen = typeof wanted === 'string' ? known : { ...known, ...wanted };
    return chosen?.name ? [{ ...chosen, name: chosen.name }] : [];
  });
}

interface PayloadSource {
  name: string;
  blockType?: string;
  /** Where the panel stood. */
  anchor?: Box | null;
  doc: Document;
  editor: EditorInstance;
  /** The document's Markdown as the library writes it. */
  value: () => string;
  profile: string;
}

/** What a pressed action is about: the selected text, or all of the caret's block, and how to replace it. */
export function createBlockActionPayload(source: PayloadSource): BlockActionPayload | null {
  const { name, blockType = 'block', anchor, doc, editor, profile } = source;
  const range = selectedRange(doc);
  const root = contentRoot(doc);
  const block = range && root && topBlockOf(range.startContainer, root);
  if (!range || !root || !block) return null;
  const selected = range.collapsed ? '' : withoutZeroWidth(range.toString()).trim();
  if (name === 'add-to-chat' && !selected) return null;
  const text = selected || withoutZeroWidth(block.textContent).trim();
  if (!text) return null;

  const value = source.value();
  const [before, after] = aroundRange(selected ? range : wholeBlock(block), root, editor);
  // With the value "one two three" and "two" selected, `before` is "one " and `after` is " three",
  // so `from` is 4 and `to` is 13 - 6 = 7. If either side doesn't match the value, or the two
  // overlap, both offsets become -1.
  const from = value.startsWith(before) ? before.length : -1;
  const to = from >= 0 && value.endsWith(after) ? value.length - after.length : -1;
  const rect = boxOf(block.getBoundingClientRect());
  const lines = range.cloneRange();
  return {
    name,
    kind: 'block',
    from: to < from ? -1 : from,
    to: to < from ? -1 : to,
    blockType,
    source: text,
    value,
    profile,
    anchorRect() {
      if (!block.isConnected) return null;
      const now = boxOf(block.getBoundingClientRect());
      // The panel's box is shifted by as much as the block has moved since the press, as by
      // scrolling.
      return anchor ? movedBox(anchor, now.left - rect.left, now.top - rect.top) : now;
    },
    selectionRect() {
      if (!block.isConnected) return null;
      const line = [...lines.getClientRects()].findLast(({ width, height }) => width > 0 && height > 0);
      const whole = lines.getBoundingClientRect();
      return line ? boxOf(line) : whole.height > 0 ? boxOf(whole) : null;
    },
    contentRect: () => (block.isConnected ? boxOf(block.getBoundingClientRect()) : null),
    apply(replacement) {
      const trimmed = replacement.trim();
      // Any change in the document counts, even far from the passage, because `before` and `after`
      // hold all the rest of the text. A blank replacement is refused in the same way.
      if (!trimmed || source.value() !== value) return { ok: false, stale: true };
      return { ok: true, stale: false, value: before + trimmed + after };
    },
  };
}

function wholeBlock(block: Element): Range {
  const range = block.ownerDocument.createRange();
  range.selectNodeContents(block);
  return range;
}

/** A character of a private area, which the library passes through. */
const GAP = '\ue0f0';

/**
 * The document's Markdown before and after a range. The range is cut out of a copy of the page: the same words may stand
 * in the text more than once, and formats that end within the range are closed where it begins.
 */
export function aroundRange(range: Range, root: HTMLElement, editor: EditorInstance): [before: string, after: string] {
  const copy = root.cloneNode(true) as HTMLElement;
  // Finds a node's twin by its child indexes from the root down. Both ends must be looked up
  // before `deleteContents`, which shifts those indexes.
  const inCopy = (node: Node) => {
    const path: number[] = [];
    for (let at = node; at !== root && at.parentNode; at = at.parentNode) {
      path.unshift([...at.parentNode.childNodes].indexOf(at as ChildNode));
    }
    return path.reduce<Node>((parent, index) => parent.childNodes[index] ?? parent, copy);
  };
  const cut = root.ownerDocument.createRange();
  cut.setStart(inCopy(range.startContainer), range.startOffset);
  cut.setEnd(inCopy(range.endContainer), range.endOffset);
  cut.deleteContents();
  cut.insertNode(root.ownerDocument.createTextNode(GAP));
  const [before = '', after = ''] = editor.vditor.lute.VditorDOM2Md(copy.innerHTML).split(GAP);
  return [before, after];
}

export function boxOf({ left, top, right, bottom, width, height }: DOMRect | Box): Box {
  return { left, top, right, bottom, width, height };
}

export function movedBox(box: Box, x: number, y: number): Box {
  return { ...box, left: box.left + x, right: box.right + x, top: box.top + y, bottom: box.bottom + y };
}

export function selectedText(doc: Document): string {
  const range = selectedRange(doc);
  const root = contentRoot(doc);
  // A selection that reaches beyond the text's root counts as none.
  if (!range || range.collapsed || !root?.contains(nodeElement(range.commonAncestorContainer))) return '';
  return withoutZeroWidth(range.toString()).trim();
}

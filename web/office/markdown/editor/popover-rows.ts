/*
 * Turns a block's panel into rows of writing controls and back, and adapts the library's move and
 * remove buttons to a selection. Each call of the mounting function decides by block type whether
 * to build or release the rows, adds the controls that are still missing, and then refreshes the
 * state of those already there. The library's own nodes are moved, not copied, so their listeners
 * live on. Moving a block keeps the selection as character offsets, whereas removing works on a
 * stored range.
 */
import { icon } from '../../config.ts';
import type { BlockAction } from './contract.ts';
import { placeCaretAt, select, selectedRange, textNodes, topBlockOf, withoutZeroWidth } from './dom.ts';
import { inlineCodeEnabled } from './inline-code.ts';
import { contentRoot, dispatchEditorInput } from './library.ts';
import {
  actionButton,
  currentFontTag,
  mountActionMenu,
  mountFontMenu,
  type OnAction,
  rememberSelection,
  restoreSelection,
  syncFontMenu,
} from './popover-menus.ts';

const WRITING_BLOCK_TYPES = ['block', 'blockquote', 'li', 'heading'];
const TABLE_BAR = 'omd-table-bar';
const BLOCK_ICON_NAME = { up: 'chevronUp', down: 'chevronDown', remove: 'trash' };
/** Formulas and HTML report the type of a paragraph, and get no writing actions all the same. */
const SPECIAL = '.vditor-wysiwyg__block, [data-type="html-inline"], [data-type="math-inline"]';

interface PopoverOptions {
  actions: BlockAction[];
  onAction: OnAction;
  /** The host shows its own bar at a selection. */
  hideFormat: boolean;
}

/**
 * Turns the panel that the library shows at a block into a panel for writing: a row for the format and one for the
 * assistant. Every other block keeps the library's own panel. Gives the number of controls that were added.
 */
export function mountWysiwygActions(type: string, popover: HTMLElement, options: PopoverOptions): number {
  const { actions, onAction, hideFormat } = options;
  const doc = popover.ownerDocument;
  // The type alone isn't enough, so the place of the selection is checked as well.
  const isWriting = WRITING_BLOCK_TYPES.includes(type) && !isSpecialBlock(doc);
  // The library has one panel for all blocks, and a table's has a look of its own.
  if (type !== 'table') popover.classList.remove(TABLE_BAR);
  popover.classList.toggle('omd-popover-off', hideFormat && isWriting);
  if (hideFormat && isWriting) return 0;
  popover.classList.toggle('omd-code-popover', type === 'code-block');
  const named = actions.filter(({ name }) => name.trim());
  if (!isWriting || named.length === 0) {
    releaseWritingPopover(popover);
    return 0;
  }
  // The old position is dropped and the panel marked as pending; the observer in
  // bindWysiwygPopoverPosition sees that class and places the panel anew.
  popover.style.removeProperty('--omd-popover-left');
  popover.style.removeProperty('--omd-popover-top');
  popover.classList.add('omd-writing-popover', 'omd-popover-pending');
  const [formats, assistant] = ensureWritingRows(popover, named);
  let added = 0;
  for (const action of named) {
    // The panel may still hold controls from an earlier call. They are kept, so a second call with
    // the same actions adds nothing and gives 0.
    if (popover.querySelector(`[data-omd-action="${CSS.escape(action.name)}"]`)) continue;
    const mount = action.kind === 'font' ? mountFontMenu : action.menu?.length ? mountActionMenu : actionButton;
    const isFormat = action.kind === 'font' || action.name.startsWith('fmt-');
    // Without a row for the assistant its actions join the formats.
    (isFormat ? formats : (assistant ?? formats)).append(mount(popover, action, onAction, type));
    added++;
  }
  const fonts = popover.querySelector<HTMLElement>('.omd-font');
  // Runs also when nothing was added, because the caret or the block type may have changed under a
  // kept menu.
  if (fonts) syncFontMenu(fonts, currentFontTag(doc), type);
  dressBlockButtons(formats);
  const code = popover.querySelector<HTMLButtonElement>('[data-omd-action="fmt-code"]');
  if (code) code.disabled = !inlineCodeEnabled(doc);
  return added;
}

function isSpecialBlock(doc: Document): boolean {
  const anchor = doc.getSelection()?.anchorNode;
  const element = anchor?.nodeType === Node.TEXT_NODE ? anchor.parentElement : (anchor as Element | null);
  return !!element?.closest(SPECIAL);
}

function ensureWritingRows(popover: HTMLElement, actions: BlockAction[]): [HTMLElement, HTMLElement | null] {
  const row = (className: string) => popover.querySelector<HTMLElement>(`:scope > .${className}`);
  const made = row('omd-popover-fmt');
  if (made) return [made, row('omd-popover-ai')];
  const make = (className: string) => Object.assign(popover.ownerDocument.createElement('div'), { className });
  const formats = make('omd-popover-fmt');
  // Done before the row is attached, or the row would be among the nodes it takes in.
  formats.append(...popover.childNodes);
  popover.append(formats);
  if (actions.every(({ name }) => name.startsWith('fmt-'))) return [formats, null];
  const assistant = make('omd-popover-ai');
  popover.append(make('omd-popover-break'), assistant);
  return [formats, assistant];
}

/** Gives a panel its own form back. */
function releaseWritingPopover(popover: HTMLElement): void {
  popover.classList.remove('omd-writing-popover', 'omd-popover-pending', 'omd-popover-dismissed');
  popover.style.removeProperty('--omd-popover-left');
  popover.style.removeProperty('--omd-popover-top');
  const formats = popover.querySelector(':scope > .omd-popover-fmt');
  // Text nodes have no matches method and so count as the library's own.
  const own = [...(formats?.childNodes ?? [])].filter(
    (node) => !(node as Element).matches?.('[data-omd-action], .omd-ai-menu, .omd-font'),
  );
  // The library's nodes must leave the row first, since the rows are then removed with all that is
  // left in them.
  formats?.before(...own);
  for (const row of popover.querySelectorAll(':scope > :is(.omd-popover-fmt, .omd-popover-break, .omd-popover-ai)')) {
    row.remove();
  }
}

/**
 * Keeps a button that is met again from getting its listeners twice.
 */
const dressed = new WeakSet<Element>();

/** The library's buttons for moving and removing a block act on blocks alone; a selection is kept, or removed itself. */
function dressBlockButtons(row: HTMLElement): void {
  for (const [type, iconName] of Object.entries(BLOCK_ICON_NAME)) {
    const button = row.querySelector<HTMLButtonElement>(`[data-type="${type}"]`);
    if (!button || dressed.has(button)) continue;
    dressed.add(button);
    const svg = icon(iconName);
    if (svg) button.innerHTML = svg;
    if (type === 'remove') bindBlockRemove(button);
    else keepSelectionOnMove(button);
  }
}

function bindBlockRemove(button: HTMLButtonElement): void {
  const doc = button.ownerDocument;
  const options = { capture: true };
  const hold = (event: Event) => {
    event.preventDefault();
    rememberSelection(doc, button);
  };
  button.addEventListener('mousedown', hold, options);
  button.addEventListener(
    'click',
    (event) => {
      // The selection is put back before it is judged. If text was deleted, the click ends here
      // and the block stays; otherwise it goes on to the library, which removes the block.
      restoreSelection(doc, button);
      if (!deleteEditorSelection(doc)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    options,
  );
}

/** Deletes the selected text, if there is any. */
function deleteEditorSelection(doc: Document): boolean {
  const root = contentRoot(doc);
  const range = selectedRange(doc);
  // A selection of nothing but white space or zero-width characters counts as empty, so the button
  // then acts on the block.
  if (!root || !range || range.collapsed || !withoutZeroWidth(range.toString()).trim()) return false;
  // A selection that reaches outside the text is left alone.
  if (!root.contains(range.commonAncestorContainer)) return false;
  range.deleteContents();
  // The caret is set before the input event, so that its listeners find it at the place of the
  // deletion.
  placeCaretAt(doc, range.startContainer, range.startOffset);
  dispatchEditorInput(root, 'deleteContent');
  return true;
}

function keepSelectionOnMove(button: HTMLButtonElement): void {
  const doc = button.ownerDocument;
  let saved: BlockSelection | null = null;
  // Taken at the press, as the selection may be gone by the click. A selection across blocks gives
  // null and isn't restored.
  button.addEventListener('mousedown', () => (saved = blockSelection(doc)), { capture: true });
  button.addEventListener('click', () => {
    const selection = saved;
    // Waits until the click has been handled and the block has moved.
    if (selection) setTimeout(() => restoreBlockSelection(doc, selection));
  });
}

/** A selection within one block, by characters from the block's start. */
interface BlockSelection {
  block: Element;
  start: number;
  end: number;
}

function blockSelection(doc: Document): BlockSelection | null {
  const root = contentRoot(doc);
  const range = selectedRange(doc);
  const block = root && range && !range.collapsed ? topBlockOf(range.startContainer, root) : null;
  if (!root || !range || !block || topBlockOf(range.endContainer, root) !== block) return null;
  // The text from the block's start to the selection gives the offset: with "two" selected in "one
  // two three", "one " makes the start 4 and the end 7. Offsets still hold if the text nodes are
  // split differently afterwards.
  const before = doc.createRange();
  before.setStart(block, 0);
  before.setEnd(range.startContainer, range.startOffset);
  const start = before.toString().length;
  return { block, start, end: start + range.toString().length };
}

function restoreBlockSelection(doc: Document, { block, start, end }: BlockSelection): void {
  // If the move put a new element in place of the block, there is nothing to restore.
  if (!block.isConnected) return;
  const range = doc.createRange();
  let length = 0;
  let started = false;
  // With the nodes "one " and "two", offsets 4 and 7 set the start at the end of the first node
  // and the end at 3 in the second. If the text has become too short for the end, the selection
  // isn't touched.
  for (const text of textNodes(block)) {
    if (!started && length + text.length >= start) {
      range.setStart(text, start - length);
      started = true;
    }
    if (started && length + text.length >= end) {
      range.setEnd(text, end - length);
      select(doc, range);
      return;
    }
    length += text.length;
  }
}

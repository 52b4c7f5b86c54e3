/*
 * Takes over Enter, Tab, Space and the pipe while the caret is in a table cell, and leaves other
 * keys to the library. The keydown and beforeinput listeners find the cell, stop the event and
 * pass it to onEnter, addRow or onPipe, which change the table and report an input. What a key
 * does depends on row, which lasts from one key to the next and is dropped on a click or a key
 * that doesn't write.
 */
import { nodeElement, placeCaretAt, select, selectedRange, withoutZeroWidth } from './dom.ts';
import { CONTENT_ROOT, contentRoot, dispatchEditorInput } from './library.ts';

/**
 * The groups catch the colons at either end, so a cell counts from a single dash on.
 */
const DASHES = /^(:?)-+(:?)$/;
/** Keys that may come while a row is being written. */
const WRITING_KEY = /^(.|Shift|AltGraph|Backspace|Process|Dead|Unidentified)$/u;

const textOf = (cell: Element) => withoutZeroWidth(cell.textContent).trim();
const isBlank = ({ cells }: HTMLTableRowElement) =>
  [...cells].every((cell) => !textOf(cell) && !cell.querySelector('img'));

/**
 * Typing in tables. The library turns a first line of Markdown into a table at once, and would take the pipes of the
 * lines after it for new cells, which push out what stands in the last ones.
 */
export function bindTableKeys(doc: Document, isWriting: () => boolean, signal: AbortSignal): void {
  /** How the caret's row came about: its cells are being parted by pipes, or Enter has just added it. */
  let row: 'piped' | 'added' | null = null;

  function cellAtCaret(): HTMLTableCellElement | null {
    const node = isWriting() ? doc.getSelection()?.anchorNode : null;
    return nodeElement(node)?.closest<HTMLTableCellElement>(`${CONTENT_ROOT} :is(td, th)`) ?? null;
  }

  function changed(): void {
    const root = contentRoot(doc);
    if (root) dispatchEditorInput(root, 'insertText');
  }

  function enter(element?: Element | null): void {
    if (element) placeCaretAt(doc, element, 0);
  }

  function insert(...nodes: [Node, ...Node[]]): void {
    const range = selectedRange(doc);
    if (!range) return;
    range.deleteContents();
    // Each insertNode puts its node at the start of the range, so going backwards keeps the given
    // order. The caret then goes behind the first node, which for two line breaks is between them.
    for (const node of nodes.toReversed()) range.insertNode(node);
    range.setStartAfter(nodes[0]);
    range.collapse(true);
    select(doc, range);
    changed();
  }

  function addRow(after: HTMLTableRowElement): void {
    // Cloning keeps the number of cells and their attributes, such as the alignment; only the
    // content is cleared.
    const added = after.cloneNode(true) as HTMLTableRowElement;
    for (const cell of added.cells) cell.textContent = ' ';
    after.after(added);
    enter(added.cells[0]);
    changed();
    row = 'added';
  }

  /** The line of dashes under the head says how the columns are aligned. */
  function align(line: HTMLTableRowElement): void {
    for (const [index, cell] of [...line.cells].entries()) {
      // ":--:" centres the column, "--:" sets it right and ":--" left; "---" leaves the alignment
      // as it was.
      const [, left, right] = DASHES.exec(textOf(cell)) ?? [];
      const side = left && right ? 'center' : right ? 'right' : left ? 'left' : '';
      for (const { cells } of line.closest('table')?.rows ?? []) {
        if (side) cells[index]?.setAttribute('align', side);
      }
      cell.textContent = ' ';
    }
    enter(line.cells[0]);
    changed();
  }

  function leave(line: HTMLTableRowElement): void {
    const paragraph = doc.createElement('p');
    paragraph.dataset.block = '0';
    paragraph.append(doc.createElement('br'));
    // Before the row is removed, since it finds its table only while it stands in it.
    line.closest('table')?.after(paragraph);
    line.remove();
    enter(paragraph);
    changed();
  }

  function onEnter(cell: HTMLTableCellElement): void {
    const line = cell.parentElement as HTMLTableRowElement;
    const came = row;
    // Cleared before the branches, so that addRow can set it anew: a second Enter in a row that is
    // still blank then leaves the table.
    row = null;
    if (came === 'added' && isBlank(line)) return leave(line);
    if (came !== 'piped') {
      const rest = restOf(cell);
      const isEnd = !!rest && !rest.cloneContents().querySelector('br') && !withoutZeroWidth(rest.toString()).trim();
      if (isEnd) rest.deleteContents();
      // A line break at the end shows only when another one follows.
      return insert(doc.createElement('br'), ...(isEnd ? [doc.createElement('br')] : []));
    }
    // Only a row written with pipes gets here. If each cell holds dashes it sets the alignment and
    // is emptied for the first entries; otherwise it is finished and a new row follows.
    if ([...line.cells].every((each) => DASHES.test(textOf(each)))) return align(line);
    addRow(line);
  }

  /** What stands in the cell after the caret. */
  function restOf(cell: Element): Range | undefined {
    // A copy, so that moving its ends doesn't move the user's selection.
    const range = selectedRange(doc)?.cloneRange();
    range?.collapse(false);
    range?.setEnd(cell, cell.childNodes.length);
    return range;
  }

  function onPipe(cell: HTMLTableCellElement): void {
    const line = cell.parentElement as HTMLTableRowElement;
    // For "| a | b |" in a blank row of two cells, the first pipe only sets the state below, the
    // second moves to the next cell, and the third finds no next cell and leaves the caret where
    // it is.
    if (row === 'piped') return enter(cell.nextElementSibling);
    if (cell.localName === 'td' && cell.cellIndex === 0 && isBlank(line)) {
      row = 'piped';
      return;
    }
    // Any other pipe is text: it goes in behind a hidden backslash, so that it doesn't part cells.
    const pipe = doc.createElement('span');
    pipe.dataset.type = 'backslash';
    const mark = doc.createElement('span');
    mark.style.display = 'none';
    mark.textContent = '\\';
    pipe.append(mark, '|');
    insert(pipe);
  }

  function take(event: Event): void {
    event.preventDefault();
    event.stopImmediatePropagation();
  }

  function onKey(event: KeyboardEvent): void {
    const { key, ctrlKey, metaKey, altKey, shiftKey } = event;
    if (event.isComposing || event.keyCode === 229) return;
    const isPlain = !ctrlKey && !metaKey && !altKey;
    const cell = isPlain ? cellAtCaret() : null;
    if (cell && key === 'Enter') {
      take(event);
      onEnter(cell);
    } else if (cell && key === ' ' && row === 'piped' && !textOf(cell)) {
      // The space after a pipe is dropped while the cell is empty, so "| a" writes just "a".
      take(event);
    } else if (
      cell &&
      key === 'Tab' &&
      !shiftKey &&
      cell === [...(cell.closest('table')?.querySelectorAll('td') ?? [])].at(-1)
    ) {
      take(event);
      addRow(cell.parentElement as HTMLTableRowElement);
    } else if (!WRITING_KEY.test(key)) row = null;
  }

  const onText = (event: InputEvent) => {
    // Judged by the text about to be inserted, not by the key, as layouts differ in how a pipe is
    // typed.
    const cell = event.data === '|' && !event.isComposing && cellAtCaret();
    if (!cell) return;
    take(event);
    onPipe(cell);
  };
  doc.addEventListener('keydown', onKey, { capture: true, signal });
  doc.addEventListener('beforeinput', onText, { capture: true, signal });
  doc.addEventListener('pointerdown', () => (row = null), { capture: true, signal });
}

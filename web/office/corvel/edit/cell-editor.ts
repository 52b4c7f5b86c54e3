/*
 * Runs the typing of an entry from the first character until it is stored or dropped. Two text
 * fields, one over the cell and the formula bar, mirror each other, and one record of the edit in
 * progress tells whether there is one. Input leads to start or updates the edit, keys and clicks
 * on the grid can put references into a formula, and commit turns the text into a cell and writes
 * it as one edit of the workspace. A refused entry leaves the edit open. The paint handler of the
 * grid keeps the field in its place.
 */
import { isComposing } from '../../../widgets/composing.ts';
import { h } from '../../suite/core/dom.ts';
import { PX_PER_PT } from '../../suite/core/units.ts';
import { correctField, withLastWordCorrected } from '../../suite/proofing/autocorrect.ts';
import { t } from '../../suite/page/i18n.ts';
import { msg } from '../../suite/ui/message.ts';
import type { Grid } from '../grid/grid.ts';
import { widenFor } from '../grid/fitting.ts';
import { fontCss, fontFamily } from '../grid/fonts.ts';
import { Cell } from '../model/cell.ts';
import { withoutFiltered } from '../model/filtered-rows.ts';
import { isBehindMerge } from '../model/merges.ts';
import { cellName, contains, intersection, type SheetRange } from '../model/ranges.ts';
import { shownText } from '../model/shown-text.ts';
import type { CellPlace } from '../model/workbook.ts';
import type { Workspace } from '../workspace.ts';
import { copiedFormula } from '../formula/copied-formula.ts';
import { FUNCTION_NAMES } from '../formula/functions/registry.ts';
import { Completion } from './completion.ts';
import { extendTable } from './extend-table.ts';
import { editText, entryOf, isPartOfArray } from './entry.ts';
import { nextAnchoring, referenceMarks, referencesIn, referenceText, takesReference } from './pointing.ts';

/**
 * The place is fixed when the edit begins, so it stays right while the user points at cells on
 * another sheet.
 */
interface Editing extends CellPlace {
  /** What was typed replaces the cell, and arrows leave it. Otherwise they move the caret. */
  replaces: boolean;
  /** The reference that pointing has put into the formula last. */
  pointed: { start: number; end: number; r: number; c: number } | null;
}

/**
 * Typing into cells. The field over the active cell has the keyboard all the time, so that input methods can begin there;
 * it shows once there is something in it. The formula bar has the same text.
 */
export class CellEditor {
  readonly field = h('textarea', {
    class: 'grid-input',
    rows: 1,
    spellcheck: 'false',
    autocomplete: 'off',
    autocapitalize: 'off',
    wrap: 'off',
  });
  /**
   * Belongs to the caller; the editor listens to it and sets its text.
   */
  readonly bar: HTMLTextAreaElement;
  private readonly workspace: Workspace;
  private readonly grid: Grid;
  /**
   * After "=SU" with SUM chosen, the two typed letters are replaced and the text is "=SUM(".
   * Setting text by script fires no input event, so typed is called by hand.
   */
  private readonly completion = new Completion(FUNCTION_NAMES, (name, typed) => {
    const field = this.source;
    const caret = field.selectionStart;
    field.setRangeText(`${name}(`, caret - typed, caret, 'end');
    this.typed(field);
  });
  /**
   * Null means that no edit is going on; nearly every method asks this first.
   */
  private editing: Editing | null = null;
  /** Refuses an entry, and says why itself. */
  accepts: (place: CellPlace, cell: Cell) => boolean = () => true;

  constructor(workspace: Workspace, grid: Grid, bar: HTMLTextAreaElement) {
    this.workspace = workspace;
    this.grid = grid;
    this.bar = bar;
    grid.element.append(this.field, this.completion.element);
    for (const field of [this.field, bar]) {
      field.addEventListener('input', (event) => {
        const { data } = event as InputEvent;
        // Formulas are left out, as a correction could change their meaning. Deleting gives no
        // data and corrects nothing.
        if (data && !field.value.startsWith('=')) correctField(field, data);
        this.typed(field);
      });
    }
    // The bar can regain the focus in the middle of an edit, which must not begin another.
    bar.addEventListener('focus', () => {
      if (!this.editing) this.start({ from: 'bar' });
    });
    for (const field of [this.field, bar]) {
      field.addEventListener('keydown', (event) => this.key(event));
      // Moving a selection can change which of the two fields or references matters, so the marks
      // are drawn anew.
      field.addEventListener('select', () => this.showMarks());
    }
    grid.onPaint(() => this.place());
    workspace.on((event) => {
      // With another workbook the edited cell is gone, so the entry is dropped before the new
      // active cell is shown.
      if (event === 'book') this.cancel();
      this.showCell();
    });
  }

  get active(): boolean {
    return this.editing !== null;
  }

  /** The one of the two fields that the user types into. */
  private get source(): HTMLTextAreaElement {
    // The field over the cell also counts when neither has the focus.
    return document.activeElement === this.bar ? this.bar : this.field;
  }

  get text(): string {
    return this.source.value;
  }

  focus(): void {
    // Without preventScroll the browser could scroll the page to bring the field into view.
    this.field.focus({ preventScroll: true });
  }

  /** Begins to edit the active cell, with its own text or with another one. */
  start({ text, from = 'cell' }: { text?: string; from?: 'cell' | 'bar' } = {}): void {
    const { sheet, selection } = this.workspace;
    const { r, c } = selection;
    if (this.editing || sheet.kind !== 'worksheet') return;
    // A refusal leaves the editing record null. Callers have to look at it afterwards, as typed
    // does.
    if (!this.workspace.mayChange([{ r1: r, c1: c, r2: r, c2: c }])) {
      this.focus();
      return;
    }
    const value = text ?? editText({ sheet, r, c });
    // Opening a cell with its own text makes arrows move the caret; starting with typed text makes
    // them leave the cell.
    this.editing = { sheet, r, c, replaces: text !== undefined, pointed: null };
    setText(this.field, value);
    setText(this.bar, value);
    // Typed text already has its caret in the right place, so it is moved only when the cell's own
    // text is opened.
    if (from === 'cell' && text === undefined) {
      this.focus();
      this.field.setSelectionRange(value.length, value.length);
    }
    this.grid.scrollTo(r, c);
    this.showMarks();
  }

  private typed(field: HTMLTextAreaElement): void {
    const { value } = field;
    if (!this.editing) {
      if (value === '') return;
      this.start({ text: value, from: field === this.bar ? 'bar' : 'cell' });
      // The edit was refused, so the characters already in the field have to go, or they would
      // remain there and open the next one.
      if (!this.editing) field.value = '';
      return;
    }
    // Typing settles the reference pointed at before, so the next one goes in at the caret instead
    // of replacing it. The method point relies on this order and sets the record again after
    // calling here.
    this.editing.pointed = null;
    setText(field === this.field ? this.bar : this.field, value);
    // Completion sees the text up to the caret, since what follows is no part of the word being
    // typed.
    this.completion.update(value.slice(0, field.selectionStart));
    this.showMarks();
  }

  private showMarks(): void {
    this.grid.isEditing = this.editing !== null;
    const marks = this.editing ? referenceMarks(this.text, this.editing.sheet) : [];
    this.grid.marks.set('references', marks);
    this.grid.paint();
  }

  /* ------------------------------------------------------------------ ending */

  cancel(): void {
    // Safe to call at any time; without an edit it does nothing.
    if (!this.editing) return;
    this.end();
  }

  private end(): void {
    const { editing } = this;
    // Cleared first, because the calls below ask whether an edit is going on: showMarks then
    // removes the marks and showCell fills the bar again.
    this.editing = null;
    this.completion.close();
    this.field.value = '';
    this.showMarks();
    if (document.activeElement === this.bar) this.focus();
    // The sheet has to be back before showCell, which reads the active cell of the sheet in view.
    if (editing) this.returnTo(editing);
    this.showCell();
  }

  /** Pointing may have led to another sheet. */
  private returnTo({ sheet }: Editing): void {
    // After a change of workbook the old sheet no longer belongs to the one in view, and there is
    // nowhere to return to.
    if (sheet.wb === this.workspace.wb) this.workspace.activate(sheet.wb.sheets.indexOf(sheet));
  }

  /** Takes the entry over. False when it is refused, and the user goes on editing. */
  commit({ fill = false, array = false } = {}): boolean {
    const { editing } = this;
    if (!editing) return true;
    const { sheet, r, c } = editing;
    const { text } = this;
    // An unchanged text writes nothing, so just opening and leaving a cell makes no edit. Filling
    // and arrays go on even so, as they concern other cells too.
    if (text === editText(editing) && !fill && !array) {
      this.end();
      return true;
    }
    // A part of an array cannot be replaced alone, but entering an array anew may do so.
    if (isPartOfArray(editing) && !array) {
      void msg('You cannot change part of an array.', { icon: 'warn' });
      return false;
    }
    const entry = entryOf(text.startsWith('=') ? text : withLastWordCorrected(text), editing);
    if ('fault' in entry) {
      // The caret is set after the message has been closed, since the message may take the focus.
      void msg(t('There is a problem with this formula: {0}.', t(entry.fault)), { icon: 'warn' }).then(() => {
        this.source.focus();
        this.source.setSelectionRange(entry.at + 1, entry.at + 1);
      });
      return false;
    }
    if (!this.accepts(editing, entry.cell)) return false;
    // Taken from the edited sheet, not from the one in view, which may be another after pointing.
    const { ranges } = sheet.selection;
    this.workspace.edit('Typing', () => {
      // Plain text entered as an array has no formula and is put into the one cell like any other
      // entry.
      if (array && entry.cell.f) this.putArray(editing, entry.cell, ranges.at(-1));
      else if (fill) this.fillRanges(editing, entry.cell, ranges);
      else {
        this.put(editing, entry.cell);
        widenFor(sheet, r, c);
      }
    });
    // Comes after the entry is written, as a table beside it can only take in what is already
    // there.
    extendTable(this.workspace, { r1: r, c1: c, r2: r, c2: c });
    this.end();
    this.grid.scrollTo(r, c);
    return true;
  }

  private put({ sheet, r, c }: CellPlace, cell: Cell): void {
    const old = sheet.get(r, c);
    // A blank without a format of its own needs no cell.
    const isNothing = cell.v === null && !cell.f && cell.s === 0 && !old?.s;
    sheet.put(r, c, isNothing ? undefined : cell);
  }

  private putArray({ sheet, r, c }: CellPlace, cell: Cell, range: SheetRange | undefined): void {
    // The last selected range is used if the edited cell lies in it; otherwise the array has this
    // one cell.
    const whole = range && contains(range, r, c) ? range : { r1: r, c1: c, r2: r, c2: c };
    if (!cell.f) return;
    const { text } = cell.f;
    // All cells share one formula object that names the whole area, counted from its first cell.
    // Their values are null until calculated, and each keeps its own format.
    const formula = { text, r: whole.r1, c: whole.c1, array: whole };
    for (let row = whole.r1; row <= whole.r2; row++) {
      for (let column = whole.c1; column <= whole.c2; column++) {
        sheet.put(row, column, new Cell(null, sheet.styleNumber(row, column), formula));
      }
    }
  }

  /** Ctrl+Enter puts the entry into every selected cell that no filter hides. */
  private fillRanges(place: CellPlace, cell: Cell, ranges: readonly SheetRange[]): void {
    const { sheet } = place;
    for (const range of withoutFiltered(sheet, ranges)) {
      const { r1, c1, r2, c2 } = range;
      // Picked once per range, so that the test for each cell has fewer merges to go through.
      const merges = sheet.merges.filter((merge) => intersection(merge, range));
      for (let r = r1; r <= r2; r++) {
        for (let c = c1; c <= c2; c++) {
          if (isBehindMerge({ merges }, { r, c })) continue;
          // Relative references move along: =A1 entered in B1 becomes =A2 in B2.
          this.put({ sheet, r, c }, new Cell(cell.v, cell.s, copiedFormula(cell.f, r, c), cell.rich));
        }
      }
    }
  }

  /* -------------------------------------------------------------------- keys */

  private key(event: KeyboardEvent): void {
    // Without an edit the keys are left to others. During composition Enter belongs to the input
    // method and must not store half a word.
    if (!this.editing || isComposing(event)) return;
    const { key, shiftKey } = event;
    const isCommand = event.ctrlKey || event.metaKey;
    // Keeps both the browser and the grid from acting on a key that is used here.
    const take = () => {
      event.preventDefault();
      event.stopPropagation();
    };
    // Completion is asked first, so that a key which picks a suggestion does not also end the
    // entry.
    if (this.completion.key(event)) {
      take();
      return;
    }
    if (key === 'Escape') {
      take();
      this.cancel();
    } else if (key === 'Enter' && event.altKey) {
      // Stands before the plain Enter, which would otherwise store the entry instead of breaking
      // the line.
      take();
      this.insert('\n');
    } else if (key === 'Enter') {
      take();
      const stays = isCommand;
      // Ctrl+Enter fills the selection and Ctrl+Shift+Enter makes an array; both stay on the cell.
      // A refused entry does not move on either.
      if (this.commit({ fill: isCommand && !shiftKey, array: isCommand && shiftKey }) && !stays)
        this.next(key, shiftKey);
    } else if (key === 'Tab') {
      take();
      if (this.commit()) this.next(key, shiftKey);
    } else if (key === 'F4') {
      take();
      this.turnAnchoring();
    } else if (key === 'F2') {
      take();
      // Switches what the arrows do: leave the cell or point, or move the caret.
      this.editing.replaces = !this.editing.replaces;
    } else if (ARROWS[key] && this.editing.replaces && document.activeElement === this.field && !isCommand) {
      const [rows, columns] = ARROWS[key];
      const { pointed } = this.editing;
      take();
      // After "=" in B3, the up arrow points at B2, and pressed again it replaces that with B1.
      // Where no reference fits, the arrow stores the entry and moves on. Rows and columns count
      // from 0, which is the limit here.
      if (pointed || takesReference(this.text, this.field.selectionStart)) {
        const from = pointed ?? this.editing;
        this.point({ r: Math.max(0, from.r + rows), c: Math.max(0, from.c + columns) });
      } else if (this.commit()) {
        this.step(rows, columns);
      }
    } else {
      // The field's own keys: the grid's must not act on them too.
      event.stopPropagation();
    }
  }

  /** Goes to a neighbour, or through a selection of several cells. */
  step: (rows: number, columns: number) => void = () => {};

  /** Goes where Enter or Tab leads. */
  next: (key: 'Enter' | 'Tab', back: boolean) => void = () => {};

  insert(text: string): void {
    const field = this.source;
    // Replaces what is selected and leaves the caret behind the new text.
    field.setRangeText(text, field.selectionStart, field.selectionEnd, 'end');
    this.typed(field);
  }

  private turnAnchoring(): void {
    const field = this.source;
    const caret = field.selectionStart;
    // The caret may touch the reference at either end, so it works right after typing it.
    const found = referencesIn(field.value).find(({ start, end }) => caret >= start && caret <= end);
    if (!found) return;
    const next = nextAnchoring(found.cells);
    // Replaces the cells alone, counted back from the end, so that a sheet name in front of them
    // stays.
    field.setRangeText(next, found.end - found.cells.length, found.end, 'end');
    this.typed(field);
  }

  /* ---------------------------------------------------------------- pointing */

  /** Whether a click on the grid belongs to the formula that is being typed. */
  get points(): boolean {
    if (!this.editing) return false;
    // True as well while a reference has just been pointed at: another click then replaces it,
    // though the caret stands behind a complete reference.
    return this.editing.pointed !== null || takesReference(this.text, this.source.selectionStart);
  }

  /** Puts the name of cells into the formula, in place of those pointed at just before. */
  point(cell: { r: number; c: number }, to = cell): void {
    const { editing } = this;
    if (!editing) return;
    const field = this.source;
    const caret = field.selectionStart;
    // In "=SUM(" a click on B2 goes in at 5 and ends at 7. Dragging on to B4 replaces 5 to 7 with
    // B2:B4, so the formula does not collect a reference per move.
    const { start, end } = editing.pointed ?? { start: caret, end: field.selectionEnd };
    // Dragging may go up or left, so the corners are sorted.
    const range = {
      r1: Math.min(cell.r, to.r),
      c1: Math.min(cell.c, to.c),
      r2: Math.max(cell.r, to.r),
      c2: Math.max(cell.c, to.c),
    };
    const text = referenceText(this.workspace.sheet, range, editing.sheet);
    field.setRangeText(text, start, end, 'end');
    this.typed(field);
    // Has to follow typed, which clears it. It keeps the end of the drag, and the next arrow goes
    // on from there.
    editing.pointed = { start, end: start + text.length, ...to };
    this.grid.scrollTo(to.r, to.c);
    field.focus({ preventScroll: true });
  }

  /* ----------------------------------------------------------------- showing */

  /** Says the active cell in the formula bar, and to screen readers. */
  showCell(): void {
    // During an edit the bar holds the entry, which must not be overwritten.
    if (this.editing) return;
    const { sheet, selection } = this.workspace;
    const { r, c } = selection;
    const text = sheet.kind === 'worksheet' ? editText({ sheet, r, c }) : '';
    const { hidden } = sheet.styleOf(r, c);
    // On a protected sheet the bar stays empty for a cell whose style hides its formula.
    this.bar.value = hidden && sheet.protection ? '' : text;
    const shown = shownText(sheet, r, c);
    // A cell with a formula reads like "B2, 12, =A1*2"; empty parts are left out, and a text that
    // equals what shows is not said twice.
    this.field.setAttribute('aria-label', [cellName(r, c), shown, text !== shown && text].filter(Boolean).join(', '));
  }

  private place(): void {
    const { field, grid, editing } = this;
    const { sheet, selection } = this.workspace;
    const { r, c } = editing ?? selection;
    // While the user points on another sheet, the field stays in use but does not show as an
    // editor there.
    const isHere = !editing || editing.sheet === sheet;
    // In a merge the field covers the whole of it.
    const merge = sheet.merges.find((range) => contains(range, r, c)) ?? { r1: r, c1: c, r2: r, c2: c };
    const { x, y, w, h: height } = grid.viewport.cellBox(merge);
    const { clientWidth, clientHeight } = grid.bars.element;
    field.classList.toggle('editing', editing !== null && isHere);
    // Kept within the view even if the cell is scrolled out of it, since the field holds the
    // focus.
    Object.assign(field.style, {
      left: `${Math.min(Math.max(x, 0), clientWidth)}px`,
      top: `${Math.min(Math.max(y, 0), clientHeight)}px`,
    });
    // Without an edit the position is enough; the field has no text to lay out.
    if (!editing) return;
    const { font, align } = sheet.styleOf(r, c);
    field.style.font = fontCss(fontFamily(sheet.wb, font), font, grid.zoom);
    field.style.whiteSpace = align.wrap ? 'pre-wrap' : 'pre';
    // The size goes back to that of the cell before scrollWidth and scrollHeight are read.
    // Otherwise they would include the earlier growth, and the field could not shrink again.
    field.style.width = `${w}px`;
    field.style.height = `${height}px`;
    // One line stands where the cell has it.
    const free = height - Math.round((font.sz ?? 11) * PX_PER_PT * grid.zoom * 1.2) - 1;
    // With 20 pixels free, the text starts at 1 for top, 10 for centre and 20 for any other
    // alignment. A font taller than its row gives a negative number, which becomes 0.
    field.style.paddingTop = `${align.v === 'top' ? 1 : Math.max(0, align.v === 'center' ? free / 2 : free)}px`;
    // It grows with its text, as far as there is room.
    if (!align.wrap)
      field.style.width = `${Math.min(Math.max(w, field.scrollWidth + 4), Math.max(w, clientWidth - x))}px`;
    // A text 90 high with 60 left below gets 60, and then scrolls. The field is not made lower
    // than its cell.
    const shown = Math.min(Math.max(height, field.scrollHeight), Math.max(height, clientHeight - y));
    field.style.height = `${shown}px`;
    Object.assign(this.completion.element.style, { left: `${x}px`, top: `${y + shown + 4}px` });
  }
}

/** Setting a text anew, even the same, would end an input method's composition. */
function setText(field: HTMLTextAreaElement, text: string): void {
  if (field.value !== text) field.value = text;
}

/**
 * Keys that are not listed give undefined, so the table also tells whether a key is an arrow.
 */
const ARROWS: Readonly<Record<string, readonly [rows: number, columns: number]>> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
};

/*
 * Lets a user edit the text of a shape or a table cell in the page, while the document's records
 * stay the source of truth. Plain letters are left to the browser and read back into the records
 * by `sync`. Changes across paragraphs or with a chosen look are cancelled in `beforeinput`,
 * worked out on the records and painted again by `apply`. Both paths finish in `after`, which fits
 * the shape, text or table rows to the new content and tells the host. One `State` lives from
 * `begin` to `end`, and records are looked up by id each time because every store replaces them.
 */
import { N } from '../../page/i18n.ts';
import { autocorrect } from '../../proofing/autocorrect.ts';
import { edited } from '../../source/origins.ts';
import type { DrawingHost } from '../edit/host.ts';
import { changeObjects, movedTo } from '../edit/records.ts';
import { withShownRows } from '../edit/table-drags.ts';
import { insertRow, tableSize } from '../edit/tables.ts';
import { followTies } from '../edit/connectors.ts';
import type { DrawingObject, Paragraph, ParagraphProps, RunProps, Shape, TextBody } from '../model.ts';
import { redrawAround } from '../paint/object.ts';
import { followTyping, paintParagraphs } from '../paint/text.ts';
import { cellTextStyles } from '../paint/table.ts';
import { bodyLook, objectTextStyles, type TextStyles } from '../paint/text-look.ts';
import { findObject, onPage, placementOf } from '../placement.ts';
import {
  breakLine,
  caretAt,
  type Changed,
  formatParagraphs,
  formatText,
  isCaret,
  paragraphLength,
  paragraphText,
  propsAt,
  replaceText,
  rewordText,
  selectedRuns,
  selectedText,
  type TextSelection,
  wholeText,
} from './changes.ts';
import { readSelection, readText, showSelection } from './dom.ts';
import { missingHeight, shrink } from './fit.ts';

/**
 * Both indexes count from 0. Joined with a dot they give the `data-cell` value in the page, so
 * `[1, 2]` is `1.2`.
 */
export type Cell = readonly [row: number, column: number];

/**
 * A snapshot of one moment. After a store its object and text are the old records, so a method
 * that goes on working has to call `target()` again.
 */
export interface TextTarget {
  /** The editable element, whose children are the paragraphs. */
  root: HTMLElement;
  object: DrawingObject;
  text: TextBody;
  cell: Cell | null;
}

export interface TextHost extends DrawingHost {
  /** A letter that may end a word was typed. */
  wordEnded?: (typed: string) => void;
  /** The text has changed, by typing or otherwise. */
  typed?: (target: TextTarget) => void;
  /**
   * Called with pasted image files once editing has ended. Without it a paste is treated as plain
   * text.
   */
  insertPictures?: (files: File[]) => void;
  /**
   * Runs when the session is already cleared, so `active()` is false by then. Going from cell to
   * cell calls it too, since `begin` ends the session before.
   */
  ended?: (id: string) => void;
  /**
   * Asked once in `begin`, so another answer takes effect with the next session. Without it the
   * browser's spell check stays off.
   */
  spelling?: () => boolean;
}

interface State {
  id: string;
  cell: Cell | null;
  root: HTMLElement;
  /** The records that the elements were made from. */
  shown: readonly Paragraph[];
  /**
   * While this is true, `beforeinput` is let through and `input` only syncs, because painting the
   * paragraphs again would take away the letters being composed.
   */
  composing: boolean;
  /** How the next letters look, when that was chosen at a caret. */
  next: Partial<RunProps> | null;
  /** Where an input method began to put letters. */
  composedFrom: TextSelection | null;
  /**
   * A single abort takes off every listener that `listen` has put on the root.
   */
  listening: AbortController;
}

/**
 * Not anchored, so typed data of several signs counts as soon as one of them ends a word.
 */
const WORD_END = /[\s.,;:!?)]/;
/**
 * One paragraph without runs, not an empty list, so that the caret has a paragraph to stand in.
 */
const EMPTY: TextBody = { paragraphs: [{ props: {}, runs: [] }] };

/**
 * Undefined for a table without a cell, a cell that is no longer there, a shape without text and
 * other kinds of object. `target` turns that into null, and the methods then do nothing.
 */
function textOf(object: DrawingObject | undefined, cell: Cell | null): TextBody | undefined {
  if (object?.kind === 'table' && cell) return object.table.rows[cell[0]]?.cells[cell[1]]?.text;
  return object?.kind === 'shape' ? object.text : undefined;
}

/**
 * Only the records on the way to the cell are replaced. Other rows and cells are passed on as the
 * same objects, and an object that cannot hold the text comes back unchanged.
 */
function withText(object: DrawingObject, cell: Cell | null, text: TextBody): DrawingObject {
  if (object.kind === 'shape') return edited(object, { text });
  if (object.kind !== 'table' || !cell) return object;
  const [r, c] = cell;
  const rows = object.table.rows.map((row, at) =>
    at === r ? edited(row, { cells: row.cells.map((old, i) => (i === c ? edited(old, { text }) : old)) }) : row,
  );
  return edited(object, { table: edited(object.table, { rows }) });
}

/** Edits the text of a shape or of a table's cell where it stands. */
export class TextEditor {
  private readonly host: TextHost;
  private current: State | null = null;
  /**
   * Gives each `apply` without a join key one of its own, `change 1`, then `change 2`. Two
   * commands thus stay apart, while what follows from one command shares its key.
   */
  private changes = 0;

  constructor(host: TextHost) {
    this.host = host;
  }

  get state(): { root: HTMLElement | null; cell: Cell | null } {
    return { root: this.current?.root ?? null, cell: this.current?.cell ?? null };
  }

  active(): boolean {
    return this.current !== null;
  }

  /**
   * Null also when the session is still open but its object or cell has gone from the document,
   * which is how `update` notices that.
   */
  target(): TextTarget | null {
    if (!this.current) return null;
    const { id, cell, root } = this.current;
    const object = findObject(this.host.objects(), id);
    const text = textOf(object, cell);
    return object && text ? { root, object, text, cell } : null;
  }

  /* ------------------------------------------------------------- begin and end */

  /** Begins at a selection, at the place of a click, or behind the last letter. */
  begin(id: string, options: { cell?: Cell | null; sel?: TextSelection; at?: MouseEvent | null } = {}): boolean {
    // Ending first writes the earlier session's text into the document, so the lookup below
    // already sees it.
    this.end();
    const { drawing } = this.host;
    const object = findObject(this.host.objects(), id);
    // A cell that the caller names wins over the one under the click, and the first cell is the
    // last resort.
    const cell = object?.kind === 'table' ? (options.cell ?? cellAt(options.at) ?? [0, 0]) : null;
    // No session is open at this point, so `store` also draws the shape. The query below depends
    // on that to find elements for the new empty text.
    if (object?.kind === 'shape' && !object.text) this.store(object, null, EMPTY, N('Typing'));
    const element = drawing.elementOf(id);
    const root = element?.querySelector<HTMLElement>(
      cell ? `[data-cell="${cell.join('.')}"] .drawn-words` : ':scope > .drawn-text > .drawn-words',
    );
    // Looked up again because the store above may have replaced the object. When nothing is found,
    // the former session has ended all the same.
    const text = textOf(findObject(this.host.objects(), id), cell);
    if (!root || !text) return false;

    const listening = new AbortController();
    // Has to be set before `listen`, which takes the state from here for its composition handlers.
    this.current = {
      id,
      cell,
      root,
      shown: text.paragraphs,
      composing: false,
      next: null,
      composedFrom: null,
      listening,
    };
    root.contentEditable = 'true';
    root.spellcheck = this.host.spelling?.() ?? false;
    this.listen(root, listening.signal);
    root.focus({ preventScroll: true });
    const clicked = options.at && selectionAt(root, options.at);
    const { p1, o1 } = wholeText(text.paragraphs);
    // A given selection comes first, then the clicked place, then the end of the text. A click
    // outside the text gives null and so falls through to the end.
    showSelection(root, options.sel ?? clicked ?? caretAt(p1, o1));
    return true;
  }

  end(): void {
    const state = this.current;
    if (!state) return;
    // Needs the session, so it comes before the session is cleared. Afterwards the last typed
    // letters could no longer be read back.
    this.sync();
    // Cleared before the blur, so handlers which that sets off find no session, and a nested `end`
    // returns at once.
    this.current = null;
    state.listening.abort();
    state.root.removeAttribute('contenteditable');
    state.root.blur();
    this.host.ended?.(state.id);
  }

  private listen(root: HTMLElement, signal: AbortSignal): void {
    // The composition handlers keep this very state, so a late event writes to the session it
    // belongs to and not to a newer one.
    const state = this.current;
    root.addEventListener('beforeinput', (event) => this.onBeforeInput(event), { signal });
    root.addEventListener('input', (event) => this.onInput(event as InputEvent), { signal });
    root.addEventListener('paste', (event) => this.onPaste(event), { signal });
    root.addEventListener('keydown', (event) => this.onKey(event), { signal });
    if (!state) return;
    root.addEventListener(
      'compositionstart',
      () => {
        state.composing = true;
        // Taken before the first composed letter is there. `formatComposed` uses its start as the
        // beginning of the range to format.
        state.composedFrom = this.getSel();
      },
      { signal },
    );
    root.addEventListener(
      'compositionend',
      () => {
        // The order matters: with the flag down, `settle` brings the composed letters into the
        // records, and only then can `formatComposed` give them their look there.
        state.composing = false;
        this.settle();
        this.formatComposed(state);
      },
      { signal },
    );
  }

  /* --------------------------------------------------------- records and elements */

  private styles(object: DrawingObject, cell: Cell | null): TextStyles {
    const { surroundings } = this.host.drawing;
    if (object.kind === 'table' && cell) return cellTextStyles(object, ...cell, surroundings, object);
    return objectTextStyles(object, surroundings);
  }

  /** Stores a text in the document without drawing it: its elements show it already. */
  private store(object: DrawingObject, cell: Cell | null, text: TextBody, label: string, joins?: string): void {
    const { drawing } = this.host;
    const changed = changeObjects(this.host.objects(), new Set([object.id]), (old) => withText(old, cell, text));
    // The edited shape may sit within a group, and then the group is the top-level record that the
    // drawing has to take over.
    const top = changed.find((item) => item.id === object.id || isIn(item, object.id));
    if (top && this.current) drawing.adopt(top);
    this.host.change(label, changed, joins);
    // Without a session no element shows the new text yet, so the drawing has to be told to paint
    // it.
    if (!this.current) drawing.show(this.host.objects());
  }

  /** Brings the document up to date with what was typed. */
  sync(): void {
    const target = this.target();
    if (!target || !this.current) return;
    const { root, object, text, cell } = target;
    // Unchanged paragraphs can come back as the very records in `shown`, so the comparison by
    // identity below settles many cases before `sameText` has to compare contents.
    const paragraphs = readText(root, this.current.shown);
    const isSame =
      paragraphs.length === text.paragraphs.length &&
      paragraphs.every((paragraph, i) => paragraph === text.paragraphs[i]);
    if (isSame || sameText(paragraphs, text.paragraphs)) return;
    // The key, such as `typing 2` for object 2, is the same one that `handle` uses, so letters,
    // line breaks and deletions in a row are undone together.
    this.store(object, cell, edited(text, { paragraphs }), N('Typing'), `typing ${object.id}`);
  }

  /** Draws the text again from the document. */
  rerender(selection: TextSelection | null = null): void {
    const target = this.target();
    if (!target || !this.current) return;
    const { root, object, text, cell } = target;
    // Must change together with the painting, since `readText` relates the elements to these
    // records.
    this.current.shown = text.paragraphs;
    paintParagraphs(root, text, this.styles(object, cell), this.host.drawing.surroundings);
    // Without a selection the whole text gets selected, so callers who want to keep the caret have
    // to pass it.
    showSelection(root, selection ?? wholeText(text.paragraphs));
  }

  /** For a document that has changed otherwise, as by undoing. */
  update(): void {
    if (!this.current) return;
    // The selection is read before `rerender` replaces the elements. If the object has gone, `end`
    // finds no target to sync and writes nothing back.
    if (this.target()) this.rerender(this.getSel());
    else this.end();
  }

  /** What grows or shrinks with the text does so in the same step. */
  private apply(changed: Changed, label: string, joins = `change ${++this.changes}`): void {
    const target = this.target();
    if (!target || !this.current) return;
    // Storing comes first because `rerender` paints from the document, and `after` comes last
    // because it measures what was painted. All three steps carry one join key, so one undo takes
    // them back together.
    this.store(target.object, target.cell, edited(target.text, { paragraphs: changed.paragraphs }), label, joins);
    this.rerender(changed.selection);
    this.after(joins);
  }

  private followTyping(): void {
    const target = this.target();
    if (!target) return;
    const { root, object, text, cell } = target;
    followTyping(root, text, this.styles(object, cell), this.host.drawing.surroundings);
  }

  /** The shape grows with its text, or the text shrinks to fit, where the shape asks for it. */
  private after(joins = `typing ${this.current?.id}`): void {
    const target = this.target();
    if (!target) return;
    const { object, root, text } = target;
    this.followTyping();
    if (object.kind === 'shape') {
      const { fit } = bodyLook(object, this.host.drawing.surroundings);
      if (fit?.t === 'text') {
        // Tries the sizes from the largest down each time, so text also grows back after a
        // deletion. The fit found is already set on the elements, and only the record is left to
        // store, as when 1 and 0 become 0.925 and 0.1.
        const now = shrink(root);
        if (now.scale !== fit.scale || now.spacing !== fit.spacing) {
          this.store(object, null, edited(text, { fit: now }), N('Typing'), joins);
        }
      } else if (fit?.t === 'shape') this.grow(object, root, joins);
    } else if (object.kind === 'table') {
      const grown = withShownRows(object, this.host.drawing.elementOf(object.id));
      // The same object back means that no row has changed, and then nothing is stored.
      if (grown !== object) this.replace(grown, joins);
    }
    // Asked for again because the stores above may have replaced the object, and the host should
    // get the current one.
    const latest = this.target();
    if (latest) this.host.typed?.(latest);
  }

  private grow(shape: Shape, root: HTMLElement, joins: string): void {
    const missing = missingHeight(root);
    const isTop = this.host.objects().some(({ id }) => id === shape.id);
    // Shapes within a group keep their size. Differences under half a point are passed over, so
    // that rounding does not add a change with each letter.
    if (!isTop || Math.abs(missing) < 0.5) return;
    const { anchor = 't' } = bodyLook(shape, this.host.drawing.surroundings);
    // Keeps the anchored edge in place. With `y` 100 and 20 points missing, a top anchor leaves
    // 100, a centred one gives 90 and a bottom one 80. A negative value shrinks the shape the
    // other way round.
    const y = shape.y - (anchor === 'ctr' ? missing / 2 : anchor === 'b' ? missing : 0);
    const grown = movedTo(shape, { ...placementOf(shape), y, h: Math.max(1, shape.h + missing) });
    const { drawing } = this.host;
    const element = drawing.elementOf(shape.id);
    if (element) redrawAround(element, grown, drawing.surroundings);
    this.replace(grown, joins);
  }

  /** Stores what has grown with its text, and shows so already. */
  private replace(grown: DrawingObject, joins: string): void {
    const ids = new Set([grown.id]);
    const objects = changeObjects(this.host.objects(), ids, () => grown);
    // The list holds only top-level objects, so one within a group is not handed to the drawing by
    // itself.
    if (objects.includes(grown)) this.host.drawing.adopt(grown);
    this.host.change(N('Typing'), followTies(objects, ids), joins);
  }

  /* ------------------------------------------------------------------------ input */

  private onInput(event: InputEvent): void {
    if (!this.current || this.current.composing) {
      // An input method goes on with the very letters that it has put there.
      this.sync();
      this.followTyping();
      return;
    }
    // Comes before `endWord`, since the correction works on the records and has to find the typed
    // letter there.
    this.settle();
    if (event.inputType === 'insertText' && event.data) this.endWord(event.data);
  }

  private endWord(typed: string): void {
    if (WORD_END.test(typed)) this.host.wordEnded?.(typed);
    // Runs for every typed string, not just at the end of a word. Whether there is something to
    // correct is left to `autocorrect`.
    this.correct(typed);
  }

  /** Puts the word right behind which something was typed, `length` signs of which are in the text already. */
  private correct(typed: string, length = typed.length): void {
    const [target, selection] = [this.target(), this.getSel()];
    const { p0, o0 } = selection ?? { p0: 0, o0: 0 };
    const paragraphs = target?.text.paragraphs ?? [];
    const paragraph = paragraphs[p0];
    if (!paragraph || !selection || !isCaret(selection)) return;
    // Steps back over what was just typed. With `teh ` and the caret at 4, a typed space gives 3,
    // and the text looked at is `teh`. For Enter the length is 0, as the break is not in the text
    // yet.
    const end = o0 - length;
    const text = paragraphText(paragraph).slice(0, end);
    const correction = autocorrect.after(text, typed, propsAt(paragraph, end).lang);
    if (!correction) return;
    const word = { p0, o0: end - correction.length, p1: p0, o1: end };
    const corrected = replaceText(paragraphs, word, correction.text);
    // Moves the caret by the difference in length. If 3 signs before a caret at 4 become 1, it
    // lands at 4 - 3 + 1 = 2, still behind the typed sign.
    const caret = caretAt(p0, o0 - correction.length + correction.text.length);
    // Without a join key the correction is a step of its own, so undoing it leaves the typed
    // letters.
    this.apply({ ...corrected, selection: caret }, N('AutoCorrect'));
  }

  /** Takes in what the browser has done, and puts right what it has left behind. */
  private settle(): void {
    if (!this.current) return;
    const { root } = this.current;
    // The root should hold nothing but paragraphs, and at least one. Browsers can leave other
    // nodes, or none after everything was deleted.
    const isBroken = Array.from(root.childNodes).some((node) => node.nodeName !== 'P') || root.childNodes.length === 0;
    const selection = isBroken ? this.getSel() : null;
    // Has to come before `rerender`, which paints from the records and would otherwise wipe out
    // what the browser has just put in.
    this.sync();
    if (isBroken) this.rerender(selection);
    this.after();
  }

  /** Letters from an input method take on the look that was chosen for them once they are there. */
  private formatComposed({ next, composedFrom }: State): void {
    const [target, end] = [this.target(), this.getSel()];
    if (!next || !composedFrom || !end || !target || !this.current) return;
    // Cleared before `apply`, so that the chosen look is used once and not for later letters too.
    this.current.next = null;
    const { p0, o0 } = composedFrom;
    const paragraphs = formatText(target.text.paragraphs, { p0, o0, p1: end.p1, o1: end.o1 }, next);
    this.apply({ paragraphs, selection: end }, N('Typing'), `typing ${this.current.id}`);
  }

  private onBeforeInput(event: InputEvent): void {
    const selection = this.getSel();
    if (!selection || !this.current || this.current.composing) return;
    const handled = this.handle(event, selection);
    // Cancelling also keeps the `input` event from coming, so each change goes through just one of
    // the two paths.
    if (handled) event.preventDefault();
  }

  /** What changes more than letters within a paragraph is done on the records, as each browser does it otherwise. */
  private handle({ inputType, data }: InputEvent, selection: TextSelection): boolean {
    const joins = `typing ${this.current?.id}`;
    const paragraphs = this.target()?.text.paragraphs ?? [];
    switch (inputType) {
      case 'insertText': {
        const { next } = this.current ?? {};
        // Letters within one paragraph and without a chosen look are the browser's work, and
        // `onInput` reads them back.
        if (data === null || (!next && selection.p0 === selection.p1)) return false;
        this.type(data, selection, joins);
        this.endWord(data);
        return true;
      }
      case 'insertParagraph':
        // Corrects the last word while it still stands right before the caret. That may move the
        // caret, so the selection is read again for the break.
        this.correct('\n', 0);
        this.type('\n', this.getSel() ?? selection, joins);
        return true;
      case 'insertLineBreak':
        this.apply(breakLine(paragraphs, selection), N('Typing'), joins);
        return true;
      case 'deleteContentBackward':
      case 'deleteContentForward':
      case 'deleteWordBackward':
      case 'deleteWordForward':
      case 'deleteSoftLineBackward':
      case 'deleteByCut':
      case 'deleteByDrag': {
        // A real selection is always deleted on the records. A bare caret is handled only at the
        // edge of a paragraph, and null leaves the deletion to the browser.
        const range = isCaret(selection) ? joinAt(paragraphs, selection, inputType.endsWith('Backward')) : selection;
        if (!range) return false;
        this.apply(replaceText(paragraphs, range, ''), N('Typing'), joins);
        return true;
      }
      default:
        // Undoing and formatting are commands of the app, and foreign markup has no place here.
        return /^(?:history|format|insertFrom|insertHorizontal|insertOrdered|insertUnordered)/.test(inputType);
    }
  }

  private type(text: string, selection: TextSelection, joins?: string): void {
    const paragraphs = this.target()?.text.paragraphs ?? [];
    const first = paragraphs[selection.p0];
    const next = this.current?.next;
    // The chosen changes lie over the full look at the caret, so choosing bold keeps the size and
    // font there. Undefined leaves the look to `replaceText`.
    const look = next && first ? { ...propsAt(first, selection.o0), ...next } : undefined;
    // Enter keeps the chosen look for the first letters of the new paragraph, while other text
    // uses it up.
    if (this.current && text !== '\n') this.current.next = null;
    this.apply(replaceText(paragraphs, selection, text, look), N('Typing'), joins);
  }

  private onPaste(event: ClipboardEvent): void {
    const { clipboardData } = event;
    if (!this.current || !clipboardData) return;
    event.preventDefault();
    const pictures = Array.from(clipboardData.files).filter(({ type }) => type.startsWith('image/'));
    if (pictures.length > 0 && this.host.insertPictures) {
      this.end();
      this.host.insertPictures(pictures);
      return;
    }
    // Turns both `\r\n` and a lone `\r` into `\n`, at which `replaceText` starts a new paragraph.
    const text = clipboardData.getData('text/plain').replace(/\r\n?/g, '\n');
    if (text) this.insertText(text, N('Paste'));
  }

  private onKey(event: KeyboardEvent): void {
    if (event.isComposing || event.key !== 'Tab' || event.ctrlKey || event.altKey || event.metaKey) return;
    const target = this.target();
    const selection = this.getSel();
    if (!target || !selection) return;
    event.preventDefault();
    // Keeps listeners further up in the page from acting on the same Tab.
    event.stopPropagation();
    // In a cell Tab moves on. Elsewhere it changes the level at the start of a paragraph, as
    // Shift+Tab does anywhere, and otherwise puts in a tab sign.
    if (target.cell) this.nextCell(event.shiftKey ? -1 : 1);
    else if (event.shiftKey || selection.o0 === 0) this.changeLevel(event.shiftKey ? -1 : 1);
    else this.insertText('\t', N('Typing'));
  }

  /** Goes to the next cell of a table that is not hidden under another. */
  private nextCell(step: 1 | -1): void {
    const target = this.target();
    if (target?.object.kind !== 'table' || !target.cell) return;
    this.host.wordEnded?.('\t');
    const { rows } = target.object.table;
    // Lists the visible cells row by row. In a table of two by two whose cell `[0, 1]` is merged,
    // Tab goes from `[0, 0]` straight to `[1, 0]`.
    const cells = rows.flatMap(({ cells: row }, r) => row.flatMap((cell, c) => (cell.merged ? [] : [[r, c] as const])));
    const [row, column] = target.cell;
    // Before the first cell the index is -1 and gives undefined, so Shift+Tab stays there. Behind
    // the last one Tab adds a row.
    const next = cells[cells.findIndex(([r, c]) => r === row && c === column) + step];
    const text = next && rows[next[0]]?.cells[next[1]]?.text;
    if (next && text) this.begin(target.object.id, { cell: next, sel: wholeText(text.paragraphs) });
    else if (step > 0) this.addRow(target.object.id, rows.length);
  }

  /** For who goes on behind the last cell of a table. */
  private addRow(id: string, at: number): void {
    // Writes the typed text back before the rows change, and leaves no session on elements that
    // are about to be drawn anew.
    this.end();
    const ids = new Set([id]);
    const objects = changeObjects(this.host.objects(), ids, (object) => {
      if (object.kind !== 'table') return object;
      const table = insertRow(object.table, at);
      return edited(object, { table, ...tableSize(table) });
    });
    this.host.change(N('Insert Row'), followTies(objects, ids));
    // The new row needs its elements before `begin` can look for the cell in them. As rows count
    // from 0, the old row count `at` is the new row's index.
    this.host.drawing.show(this.host.objects());
    this.begin(id, { cell: [at, 0] });
  }

  /* --------------------------------------------------------------------- commands */

  getSel(root: Element | null = this.current?.root ?? null): TextSelection | null {
    // Null without a session, and also when the selection reaches out of the text.
    return root && readSelection(root);
  }

  selectedText(): string {
    const [target, selection] = [this.target(), this.getSel()];
    return target && selection ? selectedText(target.text.paragraphs, selection) : '';
  }

  /** Puts text in the place of what is selected. */
  insertText(text: string, label: string = N('Typing')): void {
    const [target, selection] = [this.target(), this.getSel()];
    if (target && selection) this.apply(replaceText(target.text.paragraphs, selection, text), label);
  }

  /** Puts another wording in the place of the selected one. */
  rewordText(text: string): void {
    const [target, selection] = [this.target(), this.getSel()];
    if (target && selection) this.apply(rewordText(target.text.paragraphs, selection, text), N('Typing'));
  }

  /** The complete looks of the selected text, one for each run. */
  looks(): RunProps[] {
    const [target, selection] = [this.target(), this.getSel()];
    if (!target || !selection) return [];
    const styles = this.styles(target.object, target.cell);
    // Later entries win: the style of the paragraph's level, then the run's own properties, then,
    // at a caret, the look chosen for the next letters.
    return selectedRuns(target.text.paragraphs, selection).map(({ props, p }) => ({
      ...styles(target.text.paragraphs[p]?.props.level ?? 0).run,
      ...props,
      ...(isCaret(selection) && this.current?.next),
    }));
  }

  /** Changes the look of the selected text, or of what is typed next. */
  format(change: Partial<RunProps>, label: string): void {
    const [target, selection] = [this.target(), this.getSel()];
    if (!target || !selection || !this.current) return;
    const { paragraphs } = target.text;
    const paragraph = paragraphs[selection.p0];
    // At a caret among letters there is nothing to format yet, so the change waits in `next` and
    // adds to earlier ones. In an empty paragraph it goes into the records at once.
    if (isCaret(selection) && paragraph && paragraphLength(paragraph) > 0) {
      this.current.next = { ...this.current.next, ...change };
      return;
    }
    this.apply({ paragraphs: formatText(paragraphs, selection, change), selection }, label);
  }

  formatParagraphs(change: (props: ParagraphProps) => Partial<ParagraphProps>, label: string): void {
    const [target, selection] = [this.target(), this.getSel()];
    if (target && selection)
      this.apply({ paragraphs: formatParagraphs(target.text.paragraphs, selection, change), selection }, label);
  }

  changeLevel(by: 1 | -1): void {
    // Levels stay within 0 and 8, and a missing one counts as 0: one more than 8 remains 8, and
    // one less than 0 remains 0.
    this.formatParagraphs(({ level = 0 }) => ({ level: Math.min(8, Math.max(0, level + by)) }), N('Change Level'));
  }
}

const isIn = (object: DrawingObject, id: string): boolean =>
  object.kind === 'group' && Array.from(onPage(object.items)).some((inner) => inner.object.id === id);

/** Records that the browser's work has made anew may say just what the old ones said. */
function sameText(a: readonly Paragraph[], b: readonly Paragraph[]): boolean {
  // Compares only runs and paragraph properties, so a record that differs in anything else still
  // counts as the same text.
  const said = (paragraphs: readonly Paragraph[]) => JSON.stringify(paragraphs.map(({ runs, props }) => [runs, props]));
  return a.length === b.length && said(a) === said(b);
}

/** What a deletion at the edge of a paragraph takes away: the edge. Null within one, where the browser deletes letters. */
function joinAt(paragraphs: readonly Paragraph[], { p0, o0 }: TextSelection, backwards: boolean): TextSelection | null {
  const paragraph = paragraphs[p0];
  if (!paragraph) return null;
  if (backwards && o0 === 0) {
    const before = paragraphs[p0 - 1];
    // Backspace at the start of the second paragraph, after `One two`, gives the range from offset
    // 7 in paragraph 0 to offset 0 in paragraph 1. In the first paragraph a bare caret comes back
    // instead of null, so the key is handled without deleting anything.
    return before ? { p0: p0 - 1, o0: paragraphLength(before), p1: p0, o1: 0 } : caretAt(p0, o0);
  }
  const end = paragraphLength(paragraph);
  if (backwards || o0 < end) return null;
  // The same for Delete at the end of a paragraph, with a bare caret behind the last one.
  return paragraphs[p0 + 1] ? { p0, o0: end, p1: p0 + 1, o1: 0 } : caretAt(p0, o0);
}

function cellAt(event: MouseEvent | null | undefined): Cell | null {
  // The event's own target may be what had caught the pointer.
  const under = event ? document.elementFromPoint(event.clientX, event.clientY) : null;
  const cell = under?.closest<HTMLElement>('[data-cell]');
  // `1.2` becomes 1 and 2. Without a cell the empty string yields a single number, the column is
  // undefined and the result is null.
  const [row, column] = (cell?.dataset.cell ?? '').split('.').map(Number);
  return row === undefined || column === undefined ? null : [row, column];
}

function selectionAt(root: HTMLElement, { clientX, clientY }: MouseEvent): TextSelection | null {
  const range = document.caretRangeFromPoint?.(clientX, clientY);
  if (!range || !root.contains(range.startContainer)) return null;
  // `readSelection` works on the document's selection, so the clicked place has to be made the
  // selection first.
  document.getSelection()?.collapse(range.startContainer, range.startOffset);
  return readSelection(root);
}

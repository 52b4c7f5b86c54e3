import { readClipboard, tokenIn, tokenInHtml } from '../../suite/drawing/exchange/shared-objects.ts';
import { msg } from '../../suite/ui/message.ts';
import { copiedFormula, withoutTables } from '../formula/copied-formula.ts';
import type { Grid } from '../grid/grid.ts';
import { Cell, type Formula, type Row } from '../model/cell.ts';
import { withoutFiltered } from '../model/filtered-rows.ts';
import { formatCells } from '../model/format-cells.ts';
import { outsideTables } from '../model/merges.ts';
import { contains, holds, intersection, isOneCell, LAST_COLUMN, LAST_ROW, type SheetRange } from '../model/ranges.ts';
import { Refusal } from '../model/refusal.ts';
import { shownText } from '../model/shown-text.ts';
import type { CopiedFormula, Selection, Sheet } from '../model/workbook.ts';
import { copyRules } from '../structure/copy-rules.ts';
import { moveCells } from '../structure/move-cells.ts';
import { moved, sameOr } from '../structure/references.ts';
import type { Workspace } from '../workspace.ts';
import { entryOf } from './entry.ts';
import { extendTable } from './extend-table.ts';
import { cellsOf, htmlOf, type PastedCell } from './table-html.ts';

export interface PasteOptions {
  what?: 'all' | 'values' | 'formulas' | 'formats';
  transpose?: boolean;
  skipBlanks?: boolean;
}

interface Copied {
  sheet: Sheet;
  /** As far as there is anything in it. */
  range: SheetRange;
  selected: SheetRange;
  cut: boolean;
  /** By which the system's clipboard shows that it still holds this copy. */
  text: string;
  cells: (Cell | undefined)[][];
  merges: SheetRange[];
  rows: readonly (Row | undefined)[];
}

/** A copied drawing object, which the drawing layer keeps and pastes. */
export interface ObjectClipboard {
  readonly clipboard: unknown;
  pasteObject: () => void;
  /** Copies the selected objects. False when there are none. */
  copy: (cut?: boolean, data?: DataTransfer) => boolean;
  /** Pastes what was copied under a token, here or in another window. False when nobody has it any more. */
  pasteShared: (token: string) => Promise<boolean>;
  /** Cells were copied since. */
  forgetCopy: () => void;
  insertPictures: (files: readonly File[]) => Promise<void>;
}

const PASTE_HINT = 'Use Ctrl+V to paste from other programs.';

/** A file with cells there could not be opened again. */
const isBeyondSheet = ({ r2, c2 }: SheetRange) => r2 > LAST_ROW || c2 > LAST_COLUMN;
const NO_ROOM = 'The cells would go beyond the end of the sheet.';

/** Copying cells inside the app, with all that they are, and from and to other programs. */
export class CellClipboard {
  private readonly workspace: Workspace;
  private readonly grid: Grid;
  private copied: Copied | null = null;
  private isPasting = false;
  objects: ObjectClipboard | null = null;

  constructor(workspace: Workspace, grid: Grid) {
    this.workspace = workspace;
    this.grid = grid;
    workspace.on((event, changes) => {
      if (event === 'book') this.forget();
      // Whoever goes on typing is done with copying, and has given up moving.
      else if (changes && !this.isPasting && (changes.cells.length > 0 || (changes.structure && this.isElsewhere)))
        this.unmark();
    });
  }

  forget(): void {
    this.copied = null;
    this.unmark();
  }

  /** Rows or columns came or went, so that others stand where cells were copied or cut. */
  private get isElsewhere(): boolean {
    if (!this.copied) return false;
    const { sheet, range, rows, cells, cut } = this.copied;
    const { r1, c1 } = range;
    if (rows.some((row, i) => row && sheet.rows[r1 + i] !== row)) return true;
    // A formula may have followed what it refers to, and copied cells may have been written over since.
    return (
      cut && cells.some((line, i) => line.some((cell, j) => cell && !cell.f && sheet.get(r1 + i, c1 + j) !== cell))
    );
  }

  /** Takes the frame away from what was copied. What was cut stays where it is. */
  unmark(): void {
    if (this.copied?.cut) this.copied = null;
    if (!this.grid.marks.delete('copied')) return;
    this.grid.paint();
  }

  /** Takes the selection, and gives what other programs get of it. Null when it can't be copied as one. */
  take(cut = false): { text: string; html: string } | null {
    const { sheet, selection } = this.workspace;
    const [range] = selection.ranges;
    if (!range || selection.ranges.length > 1) {
      void msg('That command cannot be used on multiple selections.', { icon: 'warn' });
      return null;
    }
    if (cut && !this.workspace.mayChange([range])) return null;
    const used = sheet.used() ?? { r1: 0, c1: 0, r2: 0, c2: 0 };
    const full = intersection(range, used) ?? { ...range, r2: range.r1, c2: range.c1 };
    // Empty cells at the end are copied too, but not a million of them.
    const bounded = {
      ...range,
      r2: range.r2 === LAST_ROW ? full.r2 : range.r2,
      c2: range.c2 === LAST_COLUMN ? full.c2 : range.c2,
    };
    const pieces = cut ? [bounded] : withoutFiltered(sheet, [bounded]);
    const cells = pieces.flatMap((piece) => rowsOf(sheet, piece));
    const text = plainText(sheet, bounded);
    const merges = sheet.merges.filter((merge) => pieces.length === 1 && holds(bounded, merge));
    this.objects?.forgetCopy();
    sheet.wb.copied = cut ? [] : pieces.flatMap((piece) => formulasIn(sheet, piece));
    const rows = sheet.rows.slice(bounded.r1, bounded.r2 + 1);
    this.copied = { sheet, range: bounded, selected: range, cut, text, cells, merges, rows };
    this.grid.marks.set('copied', [{ sheet, range, color: '#2F6FB0', dashed: true }]);
    this.grid.paint();
    return { text, html: htmlOf(sheet, bounded) };
  }

  /** From the menu, where a page may not be allowed to read the clipboard. */
  async paste(options: PasteOptions = {}): Promise<void> {
    const { text, html } = await readClipboard();
    const token = tokenInHtml(html);
    if (token && (await this.objects?.pasteShared(token))) return;
    // What was copied elsewhere since is what the user means.
    if (text && normalized(text) !== normalized(this.copied?.text ?? '')) this.pasteForeign(text, html, options);
    else if (this.objects?.clipboard) this.objects.pasteObject();
    else if (this.copied) this.pasteCells(options);
    else await msg(PASTE_HINT, { icon: 'info' });
  }

  /** From a paste by key, which brings the clipboard along. */
  pasteData(data: DataTransfer): void {
    const token = tokenIn(data);
    const others = this.taken(data);
    if (!token || !this.objects) others();
    else {
      void this.objects.pasteShared(token).then((isDone) => {
        if (!isDone) others();
      });
    }
  }

  /** Pastes what other programs gave. The data are read at once, as they are gone after the event. */
  private taken(data: DataTransfer): () => void {
    const [text, html] = [data.getData('text/plain'), data.getData('text/html')];
    const pictures = Array.from(data.files).filter(({ type }) => type.startsWith('image/'));
    return () => this.pasteTaken(text, html, pictures);
  }

  private pasteTaken(text: string, html: string, pictures: readonly File[]): void {
    if (this.copied && normalized(text) === normalized(this.copied.text)) {
      this.pasteCells();
      return;
    }
    if (!text && pictures.length > 0) {
      void this.objects?.insertPictures(pictures);
      return;
    }
    if (!text && this.objects?.clipboard) {
      this.objects.pasteObject();
      return;
    }
    this.pasteForeign(text, html);
  }

  private pasteForeign(text: string, html: string, options: PasteOptions = {}): void {
    const cells = html ? cellsOf(html) : null;
    if (cells) this.pasteTable(cells, options);
    else if (text) this.pasteText(text);
  }

  /** The ranges that a paste of that size covers: a selection that is a multiple of it is filled. */
  private targets(rows: number, columns: number): { r: number; c: number }[] {
    const { sheet } = this.workspace;
    const { ranges }: Selection = this.workspace.selection;
    return ranges.flatMap((range) => {
      // Merged cells are one place.
      if (sheet.merges.some((merge) => holds(merge, range))) return [{ r: range.r1, c: range.c1 }];
      const [height, width] = [range.r2 - range.r1 + 1, range.c2 - range.c1 + 1];
      const isMultiple = height % rows === 0 && width % columns === 0 && height < 1_000_000;
      // A single line is repeated where one sees it, and not in the rows between.
      const areas = withoutFiltered(sheet, [range]);
      const isBroken = rows > 1 && areas[0]?.r2 !== range.r2;
      if (!isMultiple || isBroken) return [{ r: range.r1, c: range.c1 }];
      const across = width / columns;
      return areas.flatMap(({ r1, c1, r2 }) =>
        Array.from({ length: ((r2 - r1 + 1) / rows) * across }, (_, i) => ({
          r: r1 + Math.floor(i / across) * rows,
          c: c1 + (i % across) * columns,
        })),
      );
    });
  }

  private apply(
    label: string,
    rows: number,
    columns: number,
    put: (sheet: Sheet, rows: readonly number[], c: number) => void,
    { unmerges = true, finish = (_sheet: Sheet, _places: { r: number; c: number }[]) => {} } = {},
  ): void {
    const { workspace } = this;
    const { sheet } = workspace;
    const places = this.targets(rows, columns).map(({ r, c }) => ({ lines: shownRows(sheet, r, rows), c }));
    const covered = places.map(({ lines, c }) => {
      const [r1 = 0] = lines;
      return { r1, c1: c, r2: lines.at(-1) ?? r1, c2: c + columns - 1 };
    });
    if (places.length === 0 || !workspace.mayChange(covered)) return;
    if (covered.some(isBeyondSheet)) {
      void msg(NO_ROOM, { icon: 'warn' });
      return;
    }
    const isFirst = (range: SheetRange, { r1, c1 }: SheetRange) =>
      isOneCell(range) && range.r1 === r1 && range.c1 === c1;
    const cutsMerge = sheet.merges.some((merge) =>
      covered.some((range) => intersection(merge, range) && !holds(range, merge) && !isFirst(range, merge)),
    );
    if (cutsMerge) {
      void msg('We cannot do that to a merged cell.', { icon: 'warn' });
      return;
    }
    this.isPasting = true;
    try {
      const done = workspace.edit(label, () => {
        // Behind merged cells, nobody would see what was pasted.
        const merges = sheet.merges.filter((merge) => !covered.some((range) => holds(range, merge)));
        if (unmerges) sheet.wb.history.set(sheet, 'merges', sameOr(sheet.merges, merges));
        for (const { lines, c } of places) put(sheet, lines, c);
        const unbroken = places.filter(({ lines }) => isUnbroken(lines));
        finish(
          sheet,
          unbroken.map(({ lines: [r = 0], c }) => ({ r, c })),
        );
      });
      if (!done) return;
    } finally {
      this.isPasting = false;
    }
    const [first, last] = [covered[0], covered.at(-1)];
    if (!first || !last) return;
    const range = { ...first, r2: last.r2, c2: last.c2 };
    extendTable(workspace, range);
    workspace.select([range], { r: first.r1, c: first.c1 });
  }

  /** Pastes what was copied here. */
  pasteCells(options: PasteOptions = {}): void {
    const { copied } = this;
    if (!copied) return;
    const { range, selected, cut, cells, merges } = copied;
    const [height, width] = [cells.length, range.c2 - range.c1 + 1];
    const { transpose = false, what = 'all', skipBlanks = false } = options;
    const [rows, columns] = transpose ? [width, height] : [height, width];
    if (cut) {
      const { r, c } = this.workspace.selection;
      // A whole column goes as one where there is room, so that what refers to it follows.
      const hasRoom = !isBeyondSheet(moved(selected, r - range.r1, c - range.c1));
      this.move(copied.sheet, hasRoom ? selected : range, this.workspace.sheet, { r, c });
      this.forget();
      return;
    }
    const { isElsewhere } = this;
    const tables = copied.sheet.tables.filter((table) => !isElsewhere && holds(range, table.range));
    const formulas = new Map(
      copied.sheet.wb.copied.map(({ cell, at, formula }) => [cell, withoutTables(formula, at, tables)]),
    );
    const put = (sheet: Sheet, lines: readonly number[], c: number) => {
      for (const [i, row] of lines.entries()) {
        for (let j = 0; j < columns; j++) {
          const cell = transpose ? cells[j]?.[i] : cells[i]?.[j];
          const formula = (cell && formulas.get(cell)) ?? cell?.f;
          if (skipBlanks && (!cell || (cell.v === null && !cell.f))) continue;
          const place = { r: row, c: c + j };
          sheet.put(place.r, place.c, pastedCell(sheet, place, cell, copiedFormula(formula, place.r, place.c), what));
        }
      }
      const [r = 0] = lines;
      if (what !== 'all' || merges.length === 0 || transpose || !isUnbroken(lines)) return;
      const shifted = outsideTables(
        sheet,
        merges.map((merge) => moved(merge, r - range.r1, c - range.c1)),
      );
      const covered = { r1: r, c1: c, r2: r + rows - 1, c2: c + columns - 1 };
      const others = sheet.merges.filter((merge) => !intersection(merge, covered));
      sheet.wb.history.set(sheet, 'merges', [...others, ...shifted]);
    };
    const isWhole = what === 'all' && !transpose && !isElsewhere && height === range.r2 - range.r1 + 1;
    this.apply('Paste', rows, columns, put, {
      unmerges: what === 'all',
      finish: (sheet, places) => {
        if (isWhole && places.length > 0) copyRules(copied.sheet, range, sheet, places);
      },
    });
  }

  /** Moves cells with all that they have, and everything that refers to them. */
  move(sheet: Sheet, range: SheetRange, target: Sheet, to: { r: number; c: number }): void {
    const { workspace } = this;
    const destination = moved(range, to.r - range.r1, to.c - range.c1);
    // What is cut from another sheet was looked at there.
    if (!workspace.mayChange(sheet === target ? [range, destination] : [destination])) return;
    const isMoved = workspace.edit('Move', () => {
      if (isBeyondSheet(destination)) throw new Refusal(NO_ROOM);
      target.each(destination.r1, destination.c1, destination.r2, destination.c2, ({ v, f }, r, c) => {
        const isFilled = v !== null || f !== null;
        if (isFilled && target.rows[r]?.filtered && !(sheet === target && contains(range, r, c)))
          throw new Refusal('Cells that a filter hides would be lost there. Show them first.');
      });
      moveCells(sheet, range, target, to);
    });
    if (isMoved) workspace.select([destination]);
  }

  private pasteText(text: string): void {
    const texts = linesOf(text);
    const columns = Math.max(...texts.map((line) => line.length));
    this.apply('Paste', texts.length, columns, (sheet, lines, c) => {
      for (const [i, r] of lines.entries()) {
        for (const [j, value] of (texts[i] ?? []).entries()) {
          const entry = entryOf(value, { sheet, r, c: c + j });
          sheet.put(r, c + j, 'fault' in entry ? new Cell(value, sheet.styleNumber(r, c + j)) : entry.cell);
        }
      }
    });
  }

  private pasteTable(table: ReturnType<typeof cellsOf> & object, { what = 'all', transpose }: PasteOptions): void {
    const width = Math.max(1, ...table.map((line) => line.length));
    const cells = transpose ? Array.from({ length: width }, (_, c) => table.map((line) => line[c])) : table;
    const columns = transpose ? table.length : width;
    const put = (sheet: Sheet, lines: readonly number[], c: number) => {
      const merges: SheetRange[] = [];
      for (const [i, r] of lines.entries()) {
        for (const [j, cell] of (cells[i] ?? []).entries()) {
          if (!cell) continue;
          const place = { r1: r, c1: c + j, r2: r, c2: c + j };
          if (what !== 'formats') sheet.put(place.r1, place.c1, foreignCell(sheet, place.r1, place.c1, cell));
          if (what === 'all' || what === 'formats') formatCells(sheet, [place], cell.format);
          if (what === 'all' && !transpose && (cell.rows > 1 || cell.columns > 1))
            merges.push({ ...place, r2: place.r1 + cell.rows - 1, c2: place.c1 + cell.columns - 1 });
        }
      }
      if (merges.length > 0 && isUnbroken(lines))
        sheet.wb.history.set(sheet, 'merges', [...sheet.merges, ...outsideTables(sheet, merges)]);
    };
    this.apply('Paste', cells.length, columns, put, { unmerges: what === 'all' });
  }
}

function foreignCell(sheet: Sheet, r: number, c: number, { text, value }: PastedCell): Cell {
  const entry = value === undefined ? entryOf(text, { sheet, r, c }) : null;
  // A formula from elsewhere would mean other cells than it did there.
  if (entry && 'cell' in entry && entry.cell.f === null) return entry.cell;
  return new Cell(value ?? text, sheet.styleNumber(r, c));
}

/** So many rows from one on, past those that a filter hides. */
function shownRows(sheet: Sheet, first: number, count: number): number[] {
  const rows: number[] = [];
  for (let r = first; rows.length < count; r++) if (!sheet.rows[r]?.filtered) rows.push(r);
  return rows;
}

const isUnbroken = (rows: readonly number[]): boolean => (rows.at(-1) ?? 0) - (rows[0] ?? 0) === rows.length - 1;

const rowsOf = (sheet: Sheet, { r1, c1, r2, c2 }: SheetRange): (Cell | undefined)[][] =>
  Array.from({ length: r2 - r1 + 1 }, (_, i) => sheet.rows[r1 + i]?.cells.slice(c1, c2 + 1) ?? []);

function formulasIn(sheet: Sheet, { r1, c1, r2, c2 }: SheetRange): CopiedFormula[] {
  const found: CopiedFormula[] = [];
  sheet.each(r1, c1, r2, c2, (cell, r, c) => {
    if (cell.f) found.push({ cell, at: { sheet, r, c }, formula: cell.f });
  });
  return found;
}

/** Systems change the ends of lines on the way. */
const normalized = (text: string): string => text.replaceAll('\r\n', '\n').trimEnd();

function plainText(sheet: Sheet, { r1, c1, r2, c2 }: SheetRange): string {
  const lines: string[] = [];
  for (let r = r1; r <= r2; r++) {
    if (sheet.rows[r]?.hidden || sheet.rows[r]?.filtered) continue;
    const line = Array.from({ length: c2 - c1 + 1 }, (_, i) => shownText(sheet, r, c1 + i));
    lines.push(line.map((text) => (/[\t\n"]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text)).join('\t'));
  }
  return lines.join('\n');
}

/** Text with tabs between cells. A cell in quotes may have further lines. */
function linesOf(text: string): string[][] {
  const lines: string[][] = [[]];
  const source = text.replaceAll('\r\n', '\n').replace(/\n$/, '');
  const pattern = /(?:"((?:[^"]|"")*)"(?=\t|\n|$)|([^\t\n]*))(\t|\n|$)/g;
  for (const match of source.matchAll(pattern)) {
    const [, quoted, plain = '', end] = match;
    if (match.index === source.length && source !== '' && !/[\t\n]$/.test(source)) break;
    lines.at(-1)?.push(quoted === undefined ? plain : quoted.replaceAll('""', '"'));
    if (end === '\n') lines.push([]);
    if (end === '') break;
  }
  return lines;
}

function pastedCell(
  sheet: Sheet,
  { r, c }: { r: number; c: number },
  cell: Cell | undefined,
  formula: Formula | null,
  what: NonNullable<PasteOptions['what']>,
): Cell | undefined {
  const here = sheet.get(r, c);
  const own = sheet.styleNumber(r, c);
  switch (what) {
    case 'values':
      return new Cell(cell?.v ?? null, own);
    case 'formulas':
      return new Cell(cell?.v ?? null, own, formula);
    case 'formats':
      return new Cell(here?.v ?? null, cell?.s ?? 0, here?.f ?? null, here?.rich ?? null);
    case 'all':
      return cell && new Cell(cell.v, cell.s, formula, cell.rich);
  }
}

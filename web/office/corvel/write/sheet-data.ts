/*
 * Turns the model's rows back into the content of a sheet's sheetData element, copying old text
 * wherever it still holds. RowWriter walks the rows in order and extends a copied stretch over
 * untouched ones; a changed row is read again from its old text and compared cell by cell, and
 * what differs is written anew. On the way texts, formats and metadata are registered in the
 * CellPools, so this must run before those are written. formulasMoved has its final value once
 * write is done. withAttributes, which patches an opening tag, serves the writers of other
 * elements too.
 */
import { storedText } from '../formula/stored-text.ts';
import type { Cell, CellValue, Formula, Row } from '../model/cell.ts';
import { cellName, rangeName } from '../model/ranges.ts';
import type { Sheet } from '../model/workbook.ts';
import { type PlacedCell, SheetDataReader } from '../read/sheet-data.ts';
import type { CellMetadata } from './metadata.ts';
import type { StringWriter } from './shared-strings.ts';
import type { StyleWriter } from './styles.ts';
import { escaped, tag, textTag } from './text.ts';

export interface CellPools {
  strings: StringWriter;
  styles: StyleWriter;
  metadata: CellMetadata;
}

/** Where the rows lie in the text of the sheet's part. */
export interface RowsPlace {
  text: string;
  start: number;
  end: number;
  /** Of the element names, with its colon. */
  prefix: string;
}

/**
 * Writes a sheet's rows. Those that nobody touched are copied in one piece with what stands between them, and of a changed
 * row only the cells are written that differ from its old text.
 */
export class RowWriter {
  private readonly sheet: Sheet;
  private readonly place: RowsPlace;
  private readonly pools: CellPools;
  private readonly reader: SheetDataReader;
  private readonly sharedFormulas: ReadonlySet<Formula>;
  /** Shared formulas whose first cell is no longer there to define them for the others. */
  private readonly orphaned: ReadonlySet<Formula>;
  /** Other cells than before have formulas. */
  formulasMoved = false;

  constructor(sheet: Sheet, place: RowsPlace, pools: CellPools) {
    this.sheet = sheet;
    this.place = place;
    this.pools = pools;
    this.reader = new SheetDataReader(place.text, sheet.wb.strings, { prefix: place.prefix, shared: sheet.shared });
    this.sharedFormulas = new Set(sheet.shared.values());
    // A shared formula is lost once its first cell sits in a moved, new or missing row, or no
    // longer holds the same Formula object. Cells that lean on it must then spell out their own.
    const lost = [...this.sharedFormulas].filter((formula) => {
      const row = sheet.rows[formula.r];
      return row?.source?.r !== formula.r || row.cells[formula.c]?.f !== formula;
    });
    this.orphaned = new Set(lost);
  }

  /** All rows; null when they are as the file has them. */
  write(): string | null {
    const { text, start, end } = this.place;
    const pieces: string[] = [];
    // What is copied next. Blanks between rows go over with them.
    let [from, to] = [start, start];
    // Tells whether the text at next can join the copied stretch: it must not lie before the
    // stretch's end, and nothing but blanks may stand between.
    const follows = (next: number) => next >= to && text.slice(to, next).trim() === '';
    const flush = () => {
      if (to > from) pieces.push(text.slice(from, to));
    };
    this.sheet.rows.forEach((row, r) => {
      if (!row) return;
      const { source } = row;
      const written = this.isUntouched(row, r) ? null : this.row(row, r);
      // Rows of the file are gone or have changed places, so the stretch ends and a new one starts
      // at this row. Text in between is dropped, perhaps with formulas in it.
      if (source && !follows(source.start)) {
        this.formulasMoved = true;
        flush();
        [from, to] = [source.start, source.start];
      }
      if (source && (written === null || written === text.slice(source.start, source.end))) {
        to = source.end;
        return;
      }
      // Blanks before a changed row still go over, then its new text, and copying resumes behind
      // the old one. With rows at 100–200, 200–300 and 300–400 and the middle one changed, the
      // pieces are 100–200, the new text and 300–400. A row without a source goes in between and
      // uses up no old text.
      if (source) to = source.start;
      flush();
      pieces.push(written ?? '');
      [from, to] = source ? [source.end, source.end] : [to, to];
    });
    if (follows(end)) to = end;
    else this.formulasMoved = true;
    flush();
    const content = pieces.join('');
    return content === text.slice(start, end) ? null : content;
  }

  private isUntouched(row: Row, r: number): boolean {
    if (row.source?.r !== r || row.stale) return false;
    const { styles } = this.pools;
    // A copied row still uses its format, so it is registered although the number isn't needed
    // here.
    if (row.s !== undefined) styles.use(row.s);
    return this.orphaned.size === 0 || !row.cells.some((cell) => cell?.f && this.orphaned.has(cell.f));
  }

  private row(row: Row, r: number): string {
    const { source } = row;
    const name = `${this.place.prefix}row`;
    const hidden = row.hidden || row.filtered;
    const attributes = {
      r: r + 1,
      s: row.s === undefined ? null : this.pools.styles.use(row.s),
      customFormat: row.s !== undefined,
      ht: row.height,
      hidden,
      customHeight: row.customHeight,
      outlineLevel: row.outline || null,
      collapsed: row.collapsed,
    };
    if (!source) {
      const cells = row.cells.map((cell, c) => (cell ? this.cell(cell, r, c) : '')).join('');
      // The first value, the row number, is set in any case and tells nothing. A new row with
      // neither cells nor other attributes gets no element.
      const says = Object.values(attributes).slice(1).some(Boolean);
      return cells || says ? tag(name, attributes, cells) : '';
    }
    const places: PlacedCell[] = [];
    // The old state is read again from the text for comparison. The reader also fills places,
    // which the steps below need, with where each old cell lies.
    const old = this.reader.row(source.start, 0, places);
    const { text } = this.place;
    const open = text.slice(source.start, text.indexOf('>', source.start) + 1);
    const cells = this.cells(row, r, places);
    const isWider = row.cells.length !== old.cells.length;
    const changes = {
      ...(source.r !== r && { r: attributes.r }),
      ...(row.s !== old.s && { s: attributes.s, customFormat: attributes.customFormat }),
      ...(row.height !== old.height && { ht: attributes.ht }),
      ...(hidden !== old.hidden && { hidden }),
      ...(row.customHeight !== old.customHeight && { customHeight: row.customHeight }),
      ...(row.outline !== old.outline && { outlineLevel: attributes.outlineLevel }),
      ...(row.collapsed !== old.collapsed && { collapsed: row.collapsed }),
      // It only helps to read faster, and is wrong now.
      ...(isWider && { spans: null }),
    };
    const isEmpty = open.endsWith('/>');
    // What follows the last old cell is kept up to and with the closing tag. In a row that had no
    // cells, that is all behind its opening tag.
    const tail = isEmpty ? '' : text.slice(places.at(-1)?.end ?? source.start + open.length, source.end);
    const start = withAttributes(open, changes);
    if (!isEmpty) return start + cells + tail;
    // A self-closing row that gains cells has to lose its slash and get a closing tag.
    return cells ? `${start.replace(/\s*\/>$/, '>')}${cells}</${name}>` : start;
  }

  /** The cells of a row that has an old text. */
  private cells(row: Row, r: number, places: readonly PlacedCell[]): string {
    const { text } = this.place;
    const moved = row.source?.r !== r;
    const known = new Map(places.map((place) => [place.c, place]));
    // The walk over the present cells passes over empty places, so formulas that vanished are
    // looked for from the old side.
    for (const { c, cell } of places) if (cell.f && !row.cells[c]?.f) this.formulasMoved = true;
    return row.cells
      .map((cell, c) => {
        if (!cell) return '';
        const place = known.get(c);
        const old = place && text.slice(place.start, place.end);
        if (Boolean(cell.f) !== Boolean(place?.cell.f) || (moved && cell.f)) this.formulasMoved = true;
        const sameFormula = place !== undefined && this.isSameFormula(place.cell.f, cell.f, r, c, moved);
        if (old === undefined || !place || !sameFormula || !isSameContent(place.cell, cell)) {
          // The old text goes along for its formula element alone, which can be reused if the cell
          // hasn't moved.
          return this.cell(cell, r, c, sameFormula && !moved ? old : undefined);
        }
        if (cell.s < this.sheet.wb.styles.stored) this.pools.styles.use(cell.s);
        return moved ? withAttributes(old, { r: cellName(r, c) }) : old;
      })
      .join('');
  }

  private isSameFormula(old: Formula | null, formula: Formula | null, r: number, c: number, moved: boolean): boolean {
    const now = ownFormula(formula, r, c);
    if (!old || !now) return old === now;
    // An orphaned formula has lost its definition, and a shared one is tied to its old place, so
    // neither old element can serve here.
    if (this.orphaned.has(old) || (moved && this.sharedFormulas.has(old))) return false;
    if (old === now) return true;
    // Different objects may still say the same, which their stored text for this cell decides. A
    // cell that was part of a shared formula can't be kept on that ground, as its element may hold
    // no text.
    if (old.text !== storedText(now, r, c) || this.sharedFormulas.has(old)) return false;
    // An array formula's element also names its range. After a move that range would be the old
    // one, so the element is written anew.
    return (old.array && rangeName(old.array)) === (now.array && rangeName(now.array)) && !(moved && old.array);
  }

  /** A cell anew. `old` is its text where that has the same formula. */
  private cell(cell: Cell, r: number, c: number, old?: string): string {
    const { prefix } = this.place;
    const { strings, styles } = this.pools;
    const { v, s, rich } = cell;
    const formula = ownFormula(cell.f, r, c);
    // Takes the whole f element, self-closing or not, so that its attributes survive when just the
    // cell's value or format has changed.
    const oldFormula = old && /<(?:[\w.-]+:)?f(?:\s[^>]*)?(?:\/>|>[^<]*<\/[^>]*>)/.exec(old)?.[0];
    const definition = formula ? (oldFormula ?? this.formula(formula, r, c)) : '';
    const isText = typeof v === 'string';
    // A plain text is stored as its number among the shared strings, with type s. A formula's text
    // result stands in the cell itself, with type str. Numbers and empty cells have no type.
    const type = isText
      ? formula
        ? 'str'
        : 's'
      : typeof v === 'boolean'
        ? 'b'
        : v !== null && typeof v === 'object'
          ? 'e'
          : null;
    const value = isText && !formula ? String(strings.numberOf(v, rich)) : valueText(v);
    const attributes = {
      r: cellName(r, c),
      s: styles.use(s) || null,
      t: type,
      cm: formula?.spills ? this.pools.metadata.spilling() : null,
    };
    const content =
      value === null ? '' : isText && formula ? textTag(`${prefix}v`, v) : `<${prefix}v>${value}</${prefix}v>`;
    return tag(`${prefix}c`, attributes, definition, content);
  }

  private formula(formula: Formula, r: number, c: number): string {
    // What a data table holds can only be kept.
    if (formula.kept) return '';
    const { array } = formula;
    const name = `${this.place.prefix}f`;
    const text = escaped(storedText(formula, r, c));
    return array ? tag(name, { t: 'array', ref: rangeName(array) }, text) : tag(name, {}, text);
  }
}

/** In a file, only the first cell of an array holds its formula. */
const ownFormula = (formula: Formula | null, r: number, c: number): Formula | null =>
  formula?.array && (formula.r !== r || formula.c !== c) ? null : formula;

function valueText(value: CellValue): string | null {
  if (value === null) return null;
  if (typeof value === 'boolean') return value ? '1' : '0';
  return typeof value === 'object' ? escaped(value.e) : escaped(String(value));
}

function isSameContent(old: Cell, cell: Cell): boolean {
  if (old.s !== cell.s) return false;
  const [a, b] = [old.v, cell.v];
  // Errors are objects, so two of them with the same code are equal without being identical.
  const isSameValue =
    a === b || (a !== null && b !== null && typeof a === 'object' && typeof b === 'object' && a.e === b.e);
  return isSameValue && (old.rich === cell.rich || JSON.stringify(old.rich) === JSON.stringify(cell.rich));
}

/** Markup whose first tag has other attributes; null and false take one away. */
export function withAttributes(
  markup: string,
  values: Readonly<Record<string, string | number | boolean | null | undefined>>,
): string {
  const end = markup.indexOf('>');
  let open = markup.slice(0, end);
  for (const [name, value] of Object.entries(values)) {
    // The blank in front keeps a short name from matching the end of a longer one, as s would in
    // spans.
    const pattern = new RegExp(`\\s${name}\\s*=\\s*(?:"[^"]*"|'[^']*')`);
    // 0 isn't among these: it is written, which is how attributes that default to true get
    // switched off.
    const isGone = value === null || value === undefined || value === false;
    const pair = isGone ? '' : ` ${name}="${value === true ? '1' : escaped(String(value))}"`;
    // The replacement is a function so that a dollar sign in a value isn't read as a pattern. A
    // new attribute goes before the closing slash, if there is one.
    open = pattern.test(open)
      ? open.replace(pattern, () => pair)
      : open.replace(/\s*\/?$/, (closing) => pair + closing.trim());
  }
  return open + markup.slice(end);
}

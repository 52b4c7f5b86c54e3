/*
 * Reads a binary workbook twice and merges the results. The library supplies values, formulas,
 * links, comments, merges and names; the raw record stream supplies formats, fonts, drawings,
 * charts and rules. The records before the sheets are collected first, because the new workbook
 * takes its sheet list and first font from them. Then each sheet gets its cells, and its own
 * records are laid over these, in that order. Where the stream is absent or of another version,
 * just the library's half is used.
 */
import { errorMessage } from '../../../../../src/common/errors.ts';
import type { LossEntry } from '../../../suite/package/losses.ts';
import { readCompoundFile } from '../../../suite/crypto/compound-file.ts';
import { t } from '../../../suite/page/i18n.ts';
import { Cell, type CellValue, type Formula, type RichText } from '../../model/cell.ts';
import { hexOf } from '../../model/colors.ts';
import { parseRange } from '../../model/ranges.ts';
import type { Comment, Link } from '../../model/rules.ts';
import { type DefinedName, Sheet, type Workbook } from '../../model/workbook.ts';
import { forgetRead } from '../../read/as-read.ts';
import { type ReadOptions, readWorkbook } from '../../read/workbook.ts';
import { newPackage } from '../../write/new-workbook.ts';
import { readXlsChart } from './charts.ts';
import { XlsDrawing } from './drawings.ts';
import { XlsFormats } from './formats.ts';
import { formulaText } from './formulas.ts';
import { picturesIn } from './pictures.ts';
import { BEGIN_STREAM, END_STREAM, recordsFrom, textAt, u16, u32, u8, wholeOf, type XlsRecord } from './records.ts';
import { type FontRun, richTexts } from './rich-texts.ts';
import { XlsRules } from './rules.ts';
import { SheetRecords } from './sheet-records.ts';

/**
 * The model's types are read-only, but a sheet is filled here step by step.
 */
type Mutable<T> = { -readonly [K in keyof T]: T[K] };

/**
 * The first five are met before the sheets, by BookRecords; the last three within a sheet, by
 * readRecords.
 */
const RECORDS = {
  sheet: 0x0085,
  texts: 0x00fc,
  ownBook: 0x01ae,
  links: 0x0017,
  pictures: 0x00eb,
  drawing: 0x00ec,
  object: 0x005d,
  text: 0x01b6,
};
/** The only version whose records are read here. Of older ones, the cells come along. */
const VERSION = 0x0600;
const CHART_SHEET = 2;

/**
 * The fields used here of a cell as the library gives it: `w` is the shown text, `z` the number
 * format, `l` the link and `c` the parts of the comment.
 */
interface OldCell {
  t: string;
  v?: unknown;
  w?: string;
  f?: string;
  /** The cells of an array formula. */
  F?: string;
  /**
   * Only a string counts as a format code; a number is treated as General.
   */
  z?: string | number;
  l?: { Target?: string; Tooltip?: string };
  c?: { a?: string; t?: string }[];
}

/**
 * An error is kept as its shown text, since `v` holds just a number for it. A cell without a value
 * gives null.
 */
const valueOf = ({ t: type, v, w }: OldCell): CellValue => {
  if (type === 'e') return { e: w ?? '#VALUE!' };
  return typeof v === 'number' || typeof v === 'string' || typeof v === 'boolean' ? v : null;
};

/** What stands before the sheets, and counts for all of them. */
class BookRecords {
  readonly formats: XlsFormats;
  /**
   * In the order of the file. `start` is the byte of the stream at which the sheet's own records
   * begin.
   */
  readonly sheets: { name: string; start: number; kind: number }[] = [];
  pictures: (Blob | null)[] = [];
  private texts: ReadonlyMap<number, readonly FontRun[]> = new Map();
  /**
   * One flag for each book record, true where it means this workbook itself. Others are pushed as
   * false, since links point to them by position.
   */
  private books: boolean[] = [];
  private links: { book: number; sheet: number }[] = [];

  constructor(stream: Uint8Array, language: string) {
    this.formats = new XlsFormats(language);
    const drawings: XlsRecord[] = [];
    for (const record of recordsFrom(stream)) {
      const { id, data } = record;
      // The sheets' records follow behind this mark, and would otherwise be taken for formats of
      // the whole book.
      if (id === END_STREAM) break;
      if (id === RECORDS.sheet) this.sheets.push({ name: textAt(data, 6, 1), start: u32(data, 0), kind: u8(data, 5) });
      else if (id === RECORDS.ownBook) this.books.push(data.byteLength === 4 && u16(data, 2) === 0x0401);
      else if (id === RECORDS.pictures) drawings.push(record);
      else if (id === RECORDS.texts) this.texts = richTexts(record);
      else if (id === RECORDS.links) {
        // The table may run on into further records, so it is joined before any entry is read.
        // Entries take six bytes behind a count of two: entry 2 has its book at byte 14 and its
        // sheet at byte 16.
        const all = wholeOf(record);
        const at = (i: number) => ({ book: u16(all, 2 + i * 6), sheet: u16(all, 4 + i * 6) });
        this.links = Array.from({ length: u16(all, 0) }, (_, i) => at(i));
      } else this.formats.add(record);
    }
    // The pictures may be spread over several records, each with continuations of its own. They
    // are one block of data, so all pieces are joined in file order before they are read.
    const [first, ...others] = drawings;
    if (first)
      this.pictures = picturesIn(
        wholeOf({ ...first, more: [...first.more, ...others.flatMap(({ data, more }) => [data, ...more])] }),
      );
  }

  /**
   * Null for a text that has no runs. A run without a font number gets no `font` key, which leaves
   * it the font of the cell.
   */
  richText(number: number): RichText | null {
    const runs = this.texts.get(number);
    const fonts = (font: number | undefined) => (font === undefined ? {} : { font: this.formats.font(font) });
    return runs ? { runs: runs.map(({ text, font }) => ({ text, ...fonts(font) })) } : null;
  }

  /** The place of the sheet that a reference of the file means. */
  sheetOf(link: number): number {
    // An unknown link, or one into another workbook, gives -1, and looking that up in the list of
    // sheets gives undefined.
    const found = this.links[link];
    return found && this.books[found.book] ? found.sheet : -1;
  }
}

/** The records of one sheet, and of the charts on it. */
function readRecords(stream: Uint8Array, start: number, sheet: Sheet, book: BookRecords): number {
  const { wb } = sheet;
  const { formats } = book;
  // Style numbers already worked out for this sheet, so that many cells of one format ask for it
  // once.
  const numbers = new Map<number, number>();
  const styleOf = (format: number): number => {
    const known = numbers.get(format);
    // 0 is a valid style number, so the test is for undefined and not for a falsy value.
    if (known !== undefined) return known;
    const style = formats.style(format);
    const made = style ? wb.styles.numberOf(style) : 0;
    numbers.set(format, made);
    return made;
  };
  const color = (number: number) => hexOf(wb, formats.color(number));
  const sheetOf = (link: number) => wb.sheets[book.sheetOf(link)];
  // The length of the formula stands at byte 6 and the formula itself from byte 8.
  const reference = (data: DataView) => formulaText(data, 8, u16(data, 6), { r: 0, c: 0, sheetOf }) ?? undefined;
  const cells = new SheetRecords(sheet, {
    styleOf,
    colorOf: (number) => formats.color(number),
    richText: (number) => book.richText(number),
  });
  const drawing = new XlsDrawing(sheet, { pictures: book.pictures, color, font: (number) => formats.font(number) });

  const rules = new XlsRules(formats, sheetOf);
  // One iterator serves the sheet and the charts in it. A chart takes its records from it, and the
  // loop below goes on behind them.
  const records = recordsFrom(stream, start);
  const chart = () => readXlsChart(untilEnd(records), { reference, color });
  // Steps over the sheet's own begin record, which the loop below would take for the start of a
  // chart.
  records.next();
  // A chart sheet has no cells: its records up to the end mark are one chart, shown as a single
  // drawing. If it can't be read, it counts as one loss.
  if (sheet.kind === 'chart') {
    const found = chart();
    const object = found && {
      kind: 'chart' as const,
      id: '2',
      name: 'Chart 2',
      x: 0,
      y: 0,
      w: 720,
      h: 480,
      part: '',
      chart: found,
    };
    const anchor = { type: 'sheet' as const, x: 0, y: 0, w: 720, h: 480 };
    if (object) Object.assign(sheet, { drawing: [{ anchor, object }] });
    return object ? 0 : 1;
  }
  for (const record of untilEnd(records)) {
    if (record.id === BEGIN_STREAM) drawing.addChart(chart());
    else if (record.id === RECORDS.drawing) drawing.addDrawing(record);
    else if (record.id === RECORDS.object) drawing.addObject(record);
    else if (record.id === RECORDS.text) drawing.addText(record);
    else {
      // Both are given the record, and each passes over the kinds it doesn't know.
      cells.add(record);
      rules.add(record);
    }
  }
  cells.finish();
  rules.finish(sheet);
  Object.assign(sheet, { drawing: drawing.finish() });
  return drawing.lost + rules.lost;
}

/** The rest of a stream. Whoever goes on with the records begins behind it. */
function* untilEnd(records: Iterator<XlsRecord>): Generator<XlsRecord> {
  // Steps by hand, because leaving a `for...of` early would close the shared iterator, and the
  // caller could not read on. The end mark itself is consumed.
  for (let next = records.next(); !next.done && next.value.id !== END_STREAM; next = records.next()) yield next.value;
}

/** Cells with their values, formulas, links and comments, as the library gives them. */
function fillCells(
  sheet: Mutable<Sheet>,
  old: Record<string, unknown>,
  decode: (name: string) => { r: number; c: number },
) {
  const { styles } = sheet.wb;
  const arrays = new Map<string, Formula>();
  const links: Link[] = [];
  const comments: Comment[] = [];
  for (const [address, entry] of Object.entries(old)) {
    // Such keys hold matters of the whole sheet, such as `!merges`, and are no addresses.
    if (address.startsWith('!')) continue;
    const { r, c } = decode(address);
    const cell = entry as OldCell;
    const code = typeof cell.z === 'string' ? cell.z : 'General';
    // A first style from the number format alone. Where the sheet's records can be read,
    // SheetRecords replaces it with the full one.
    const style = code === 'General' ? 0 : styles.changed(0, { code });
    let formula: Formula | null = cell.f ? { text: cell.f, r, c } : null;
    // The cells of an array formula share one Formula object, found by the text of their range and
    // placed at its first cell. The first cell met supplies the text.
    const array = cell.F ? parseRange(cell.F) : null;
    if (array && cell.F) {
      formula = arrays.get(cell.F) ?? { text: cell.f ?? '', r: array.r1, c: array.c1, array };
      arrays.set(cell.F, formula);
    }
    sheet.row(r).cells[c] = new Cell(valueOf(cell), style, formula);
    const range = { r1: r, c1: c, r2: r, c2: c };
    const target = cell.l?.Target;
    if (target) {
      const tip = cell.l?.Tooltip;
      // `#Sheet2!A1` becomes the place `Sheet2!A1`; anything without the sign is kept as a URL.
      const place = target.startsWith('#') ? { place: target.slice(1) } : { url: target };
      links.push({ range, ...place, ...(tip && { tip }) });
    }
    const note = cell.c?.map(({ t: text = '' }) => text).join('\n');
    if (note) comments.push({ r, c, author: cell.c?.[0]?.a ?? '', text: note });
  }
  Object.assign(sheet, { links, comments });
}

/** The library speaks of records and buffers where a file is damaged. */
function readingFaults<T>(read: () => T): T {
  try {
    return read();
  } catch (error) {
    // A fault about a password goes on unchanged, so that the caller can still tell it from
    // damage. Others get one plain message and keep the first error as their cause.
    if (/password|encrypt/i.test(errorMessage(error))) throw error;
    throw new Error(t('This file is damaged and could not be repaired.'), { cause: error });
  }
}

/** A workbook of the old binary kind, and what of it the app can't show. */
export async function readXls(bytes: Uint8Array, options: ReadOptions): Promise<{ wb: Workbook; losses: LossEntry[] }> {
  const { read, utils } = await import('@e965/xlsx');
  // `cellNF` asks for the format codes that fillCells reads from `z`, and `sheetStubs` for cells
  // without a value.
  const old = readingFaults(() => read(bytes, { cellFormula: true, cellNF: true, sheetStubs: true }));
  const stream = readCompoundFile(bytes).stream('Workbook');
  // The version stands behind the four bytes of the first record's header. The offset is needed
  // because the stream may be a view into a larger buffer.
  const isKnown = stream !== null && u16(new DataView(stream.buffer, stream.byteOffset), 4) === VERSION;
  const book = isKnown ? new BookRecords(stream, options.language ?? 'en') : null;
  // Sheets with cells are kept only if the library knows them too, as their values come from
  // there. Chart sheets need nothing from it.
  const listed = book?.sheets.filter(({ name, kind }) => kind === CHART_SHEET || old.SheetNames.includes(name));
  const all = listed ?? old.SheetNames.map((name) => ({ name, start: 0, kind: 0 }));
  const cellSheets = all.filter(({ kind }) => kind !== CHART_SHEET).map(({ name }) => name);
  const wb = readWorkbook(newPackage(cellSheets, book?.formats.font(0)), options) as Mutable<Workbook>;
  wb.date1904 = old.Workbook?.WBProps?.date1904 ?? false;
  // The package is made with the cell sheets alone, and chart sheets are put in from front to
  // back, so that each index is right when used: A and B become A, chart, B with an insert at 1.
  for (const [i, { name, kind }] of all.entries())
    if (kind === CHART_SHEET) wb.sheets.splice(i, 0, new Sheet(wb, name, { kind: 'chart' }));

  let lost = 0;
  for (const [i, { name, start }] of all.entries()) {
    const [cells, sheet] = [old.Sheets[name], wb.sheets[i] as Mutable<Sheet> | undefined];
    if (!sheet) continue;
    // Looked up by name, since the library's list may differ from `all` in its positions.
    const hidden = old.Workbook?.Sheets?.[old.SheetNames.indexOf(name)]?.Hidden;
    if (hidden) sheet.state = hidden === 2 ? 'veryHidden' : 'hidden';
    if (cells && sheet.kind === 'worksheet') {
      fillCells(sheet, cells, utils.decode_cell);
      sheet.merges = (cells['!merges'] ?? []).map(({ s, e }) => ({ r1: s.r, c1: s.c, r2: e.r, c2: e.c }));
      const filter = parseRange(cells['!autofilter']?.ref ?? '');
      if (filter) sheet.filter = { range: filter, columns: new Map() };
    }
    // Must come after fillCells, which makes new cells: styles set earlier would be overwritten.
    // The sheets all exist by now, so formulas can refer to later ones.
    if (book && stream) lost += readRecords(stream, start, sheet, book);
  }
  const taken = new Set<string>();
  wb.names = (old.Workbook?.Names ?? []).flatMap(({ Name, Ref, Sheet: at }): DefinedName[] => {
    // Names are compared without case and within their scope: `Total` for the whole book gives
    // `!total`, for the first sheet `0!total`, and both stay. Of two with the same key the first
    // is kept.
    const key = `${at ?? ''}!${Name.toLowerCase()}`;
    // A reference that begins with `#`, such as `#REF!`, points nowhere.
    if (Ref.startsWith('#') || Name.startsWith('_xlfn') || taken.has(key)) return [];
    taken.add(key);
    const sheet = at === undefined ? undefined : wb.sheetByName(old.SheetNames[at] ?? '');
    return [{ name: Name, text: Ref, ...(sheet && { sheet }) }];
  });
  forgetRead(wb);
  const what = t('Some drawings or rules of the old file cannot be read, and are not saved.');
  return { wb, losses: lost > 0 ? [{ id: 'drawings', what, action: 'drop', notify: true }] : [] };
}

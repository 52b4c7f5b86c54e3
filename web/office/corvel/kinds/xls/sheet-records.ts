/*
 * Applies a sheet's records to the model: cell styles, rows, columns, view, page setup and
 * protection. The cells already have their values, so a cell record here only adds its style and
 * fonts. Most records change the sheet at once when `add` gets them, but what depends on several
 * records is held in fields until `finish`, which has to be called last. The file's own numbers
 * for formats, colours and texts are resolved by functions that the caller passes in.
 */
import { Cell, type RichText, Row } from '../../model/cell.ts';
import type { PageSetup } from '../../model/page-setup.ts';
import {
  type Column,
  PROTECTED_ACTIONS,
  type ProtectedAction,
  type Sheet,
  type SheetProtection,
} from '../../model/workbook.ts';
import { widthFor } from '../../read/sheet.ts';
import { f64, textAt, u16, u32, u8, type XlsRecord } from './records.ts';

type Mutable<T> = { -readonly [K in keyof T]: T[K] };

/** What stands in a single cell begins with its row, its column and its format. */
const CELLS = new Set([0x0006, 0x00d6, 0x00fd, 0x0201, 0x0203, 0x0204, 0x0205, 0x027e]);
const SHARED_TEXT = 0x00fd;
const RECORDS = {
  formulaNumbers: 0x00bd,
  blanks: 0x00be,
  row: 0x0208,
  column: 0x007d,
  defaultWidth: 0x0055,
  standardWidth: 0x0099,
  defaultHeight: 0x0225,
  view: 0x023e,
  panes: 0x0041,
  zoom: 0x00a0,
  options: 0x0081,
  setup: 0x00a1,
  header: 0x0014,
  footer: 0x0015,
  left: 0x0026,
  right: 0x0027,
  top: 0x0028,
  bottom: 0x0029,
  centerAcross: 0x0083,
  centerDown: 0x0084,
  headings: 0x002a,
  gridLines: 0x002b,
  rowBreaks: 0x001b,
  columnBreaks: 0x001a,
  protect: 0x0012,
  password: 0x0013,
  protection: 0x0867,
  tab: 0x0862,
} as const;

/**
 * Heights are in twentieths of a point: 300 is 15 points.
 */
const TWIPS = 20;

/**
 * Lookups in tables of the whole workbook, which a sheet's records refer to by number.
 */
export interface SheetSurroundings {
  styleOf: (format: number) => number;
  colorOf: (number: number) => Sheet['tab'];
  richText: (text: number) => RichText | null;
}

/** Takes what a sheet's records say of its looks, and of how it is shown and printed. */
export class SheetRecords {
  private readonly sheet: Mutable<Sheet>;
  /** The workbook's number of a format by the file's own. */
  private readonly styleOf: (format: number) => number;
  private readonly colorOf: (number: number) => Sheet['tab'];
  /** A text that cells share, where it is in several fonts. */
  private readonly richText: (text: number) => RichText | null;
  private readonly columns: Column[] = [];
  private isProtected = false;
  private hash = 0;
  /**
   * What stays allowed on a protected sheet if no record lists the actions.
   */
  private allowed: ReadonlySet<ProtectedAction> = new Set(['selectLockedCells', 'selectUnlockedCells']);
  /**
   * Set by the view record and needed by the panes record, which must come after it.
   */
  private isFrozen = false;
  /**
   * Whether the page is fitted to a number of pages. It stands in another record than the numbers
   * themselves, so `finish` brings the two together.
   */
  private fits = false;

  constructor(sheet: Sheet, surroundings: SheetSurroundings) {
    this.sheet = sheet;
    this.styleOf = surroundings.styleOf;
    this.colorOf = surroundings.colorOf;
    this.richText = surroundings.richText;
    // Margins for a sheet that doesn't state its own; the records replace them one side at a time.
    this.page({ margins: { left: 0.75, right: 0.75, top: 1, bottom: 1, header: 0.5, footer: 0.5 } });
  }

  /**
   * Replaces the named keys as a whole, so whoever changes one margin must pass the others along.
   */
  private page(change: Partial<PageSetup>): void {
    this.sheet.page = { ...this.sheet.page, ...change };
  }

  private view(change: Partial<Sheet['view']>): void {
    this.sheet.view = { ...this.sheet.view, ...change };
  }

  /**
   * Puts a new cell in place of the old one, with the same value and formula. Where there is no
   * cell, one is made only for a style other than the default, so that plain blanks take no room.
   */
  private format(r: number, c: number, format: number, rich?: RichText | null): void {
    const s = this.styleOf(format);
    const row = this.sheet.row(r);
    const cell = row.cells[c];
    if (cell || s !== 0) row.cells[c] = new Cell(cell?.v ?? null, s, cell?.f, rich);
  }

  add({ id, data }: XlsRecord): void {
    const { sheet } = this;
    if (CELLS.has(id)) {
      // The text's number follows the row, column and format, two bytes each. Plain texts give
      // null here.
      const rich = id === SHARED_TEXT ? this.richText(u32(data, 6)) : null;
      this.format(u16(data, 0), u16(data, 2), u16(data, 4), rich);
      return;
    }
    // Means something only for the records that are a mere switch.
    const isOn = u16(data, 0) !== 0;
    switch (id) {
      case RECORDS.formulaNumbers:
      case RECORDS.blanks: {
        // One record covers a run of cells in a row, with the last column in its final two bytes.
        // Blanks have just a format each, at 4, 6, 8; numbers have four more bytes, so their
        // formats are at 4, 10, 16.
        const size = id === RECORDS.blanks ? 2 : 6;
        const [r, first, last] = [u16(data, 0), u16(data, 2), u16(data, data.byteLength - 2)];
        for (let c = first; c <= last; c++) this.format(r, c, u16(data, 4 + (c - first) * size));
        break;
      }
      case RECORDS.row:
        this.row(data);
        break;
      case RECORDS.column:
        this.column(data);
        break;
      case RECORDS.defaultWidth:
        // This width is a count of characters, the one below is in 256ths of one. Both set the
        // same field, so the later record counts.
        sheet.columnWidth = widthFor(u16(data, 0));
        break;
      case RECORDS.standardWidth:
        sheet.columnWidth = u16(data, 0) / 256;
        break;
      case RECORDS.defaultHeight:
        sheet.rowHeight = u16(data, 2) / TWIPS;
        sheet.hiddenRows = (u16(data, 0) & 2) !== 0;
        break;
      case RECORDS.view: {
        const flags = u16(data, 0);
        this.isFrozen = (flags & 8) !== 0;
        this.view({
          formulas: (flags & 1) !== 0,
          gridLines: (flags & 2) !== 0,
          headings: (flags & 4) !== 0,
          zeros: (flags & 16) !== 0,
          rightToLeft: (flags & 64) !== 0,
          top: { r: u16(data, 2), c: u16(data, 4) },
        });
        break;
      }
      case RECORDS.panes:
        // Only frozen panes are given as counts of columns and rows; otherwise the same bytes hold
        // positions of the split.
        if (this.isFrozen) this.view({ frozen: { columns: u16(data, 0), rows: u16(data, 2) } });
        break;
      case RECORDS.zoom:
        // The zoom is a fraction: 3 and 4 give 75. A divisor of 0 is taken as 1, and a result of 0
        // as 100.
        this.view({ zoom: Math.round((u16(data, 0) * 100) / (u16(data, 2) || 1)) || 100 });
        break;
      case RECORDS.options: {
        const flags = u16(data, 0);
        this.fits = (flags & 0x100) !== 0;
        sheet.outline = { below: (flags & 0x40) !== 0, right: (flags & 0x80) !== 0 };
        break;
      }
      case RECORDS.setup:
        this.setup(data);
        break;
      case RECORDS.header:
      case RECORDS.footer:
        if (data.byteLength > 0) this.page({ [id === RECORDS.header ? 'header' : 'footer']: { odd: textAt(data, 0) } });
        break;
      case RECORDS.left:
      case RECORDS.right:
      case RECORDS.top:
      case RECORDS.bottom: {
        // The four numbers follow one another, so the distance from the first picks the side:
        // 0x0028 less 0x0026 is 2, the top.
        const side = (['left', 'right', 'top', 'bottom'] as const)[id - RECORDS.left] ?? 'left';
        this.page({ margins: { ...sheet.page.margins, [side]: f64(data, 0) } });
        break;
      }
      case RECORDS.centerAcross:
        this.page({ centerAcross: isOn });
        break;
      case RECORDS.centerDown:
        this.page({ centerDown: isOn });
        break;
      case RECORDS.headings:
        this.page({ headings: isOn });
        break;
      case RECORDS.gridLines:
        this.page({ gridLines: isOn });
        break;
      case RECORDS.rowBreaks:
      case RECORDS.columnBreaks: {
        // Each break takes six bytes, of which the first two give its place; the second one is
        // read at byte 8.
        const places = Array.from({ length: u16(data, 0) }, (_, i) => u16(data, 2 + i * 6));
        this.page({ [id === RECORDS.rowBreaks ? 'rowBreaks' : 'columnBreaks']: places });
        break;
      }
      case RECORDS.protect:
        this.isProtected = isOn;
        break;
      case RECORDS.password:
        this.hash = u16(data, 0);
        break;
      case RECORDS.protection:
        // The record serves for other features too.
        if (u16(data, 12) === 2 && data.byteLength >= 23) {
          // The four bytes from 19 on are the reason for the least length of 23. The set replaces
          // the default one entirely.
          const bits = u32(data, 19);
          // Each has a bit, in that order.
          this.allowed = new Set(PROTECTED_ACTIONS.filter((_, i) => (bits >>> i) & 1));
        }
        break;
      case RECORDS.tab:
        sheet.tab = this.colorOf(u8(data, 16) & 127);
        break;
    }
  }

  private row(data: DataView): void {
    const [r, height, flags] = [u16(data, 0), u16(data, 6), u16(data, 12)];
    // A row may have a record of its own and no cells at all.
    this.sheet.rows[r] ??= new Row();
    // The format counts only where its flag is on, and its number has twelve bits. The default
    // style 0 is left out below, just like none.
    const format = flags & 0x80 ? this.styleOf(u16(data, 14) & 0xfff) : undefined;
    Object.assign(this.sheet.rows[r], {
      ...(!(height & 0x8000) && { height: height / TWIPS }),
      customHeight: (flags & 0x40) !== 0,
      hidden: (flags & 0x20) !== 0,
      outline: flags & 7,
      collapsed: (flags & 0x10) !== 0,
      ...(format && { s: format }),
    });
  }

  private column(data: DataView): void {
    // The width is in 256ths of a character: 2560 gives 10.
    const [c1, last, width, flags] = [u16(data, 0), u16(data, 2), u16(data, 4), u16(data, 8)];
    const s = this.styleOf(u16(data, 6));
    // The level of the outline has three bits of its own: flags of 0x0300 give 3.
    const outline = (flags >> 8) & 7;
    this.columns.push({
      c1,
      // The last column of the old format stands for all behind it too.
      c2: last >= 255 ? 16_383 : last,
      width: width / 256,
      customWidth: true,
      ...(flags & 1 && { hidden: true }),
      ...(s && { s }),
      ...(outline && { outline }),
      ...(flags & 0x1000 && { collapsed: true }),
    });
  }

  private setup(data: DataView): void {
    const flags = u16(data, 10);
    // Only the margins of header and footer stand in this record. The other four have their own
    // records, so those read before must be kept.
    const { margins } = this.sheet.page;
    this.page({
      margins: { ...margins, header: f64(data, 16), footer: f64(data, 24) },
      overThenDown: (flags & 1) !== 0,
      blackAndWhite: (flags & 8) !== 0,
      firstPage: flags & 0x80 ? u16(data, 4) : null,
      fit: { width: u16(data, 6), height: u16(data, 8) },
      // Without a printer, these say nothing.
      ...(!(flags & 4) && {
        paper: u16(data, 0) || this.sheet.page.paper,
        scale: u16(data, 2) || 100,
        landscape: (flags & 0x42) === 0,
      }),
    });
  }

  /** Once all records are in. */
  finish(): void {
    const { sheet, hash, allowed } = this;
    // Sorted by their first column, whatever the order of the records.
    sheet.columns = this.columns.sort((a, b) => a.c1 - b.c1);
    // The setup record fills in `fit` in any case. Whether it counts is known for certain only
    // now, as the flag and the numbers come in separate records.
    if (!this.fits) this.page({ fit: null });
    // A hash of 0 means no password. Otherwise it is written as four hexadecimal digits: 0x1AB
    // becomes `01AB`.
    const password = hash ? { algorithm: '', hash: hash.toString(16).toUpperCase().padStart(4, '0') } : null;
    const protection: SheetProtection = { allowed, password };
    // Allowed actions and a hash may have been read without the sheet being protected; then they
    // are dropped.
    sheet.protection = this.isProtected ? protection : null;
  }
}

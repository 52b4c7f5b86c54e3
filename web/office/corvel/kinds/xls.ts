import { Cell, type CellValue, type Formula, Row } from '../model/cell.ts';
import { parseRange } from '../model/ranges.ts';
import type { Comment, Link } from '../model/rules.ts';
import type { Column, DefinedName, Sheet, Workbook } from '../model/workbook.ts';
import { forgetRead } from '../read/as-read.ts';
import { type ReadOptions, readWorkbook } from '../read/workbook.ts';
import { newPackage } from '../write/new-workbook.ts';

type Mutable<T> = { -readonly [K in keyof T]: T[K] };

/**
 * Entries of the library's sheets are cast to this without a check at run time. The value is left
 * unknown for that reason, and valueOf tests its type.
 */
interface OldCell {
  t: string;
  v?: unknown;
  w?: string;
  f?: string;
  /** The cells of an array formula. */
  F?: string;
  z?: string | number;
  l?: { Target?: string; Tooltip?: string };
  c?: { a?: string; t?: string }[];
}

/**
 * An error is kept by its shown text, or as #VALUE! if it has none. Values of other types than
 * number, string and boolean become null, as do cells without a value.
 */
const valueOf = ({ t, v, w }: OldCell): CellValue => {
  if (t === 'e') return { e: w ?? '#VALUE!' };
  return typeof v === 'number' || typeof v === 'string' || typeof v === 'boolean' ? v : null;
};

/** A workbook of the old binary kind. Of its formats, those of numbers come along. */
export async function readXls(bytes: Uint8Array, options: ReadOptions): Promise<Workbook> {
  // Loaded here, so that the library is fetched only once such a file is opened.
  const { read, utils } = await import('@e965/xlsx');
  const book = read(bytes, { cellFormula: true, cellNF: true, cellStyles: true, sheetStubs: true });
  const wb = readWorkbook(newPackage(book.SheetNames), options) as Mutable<Workbook>;
  wb.date1904 = book.Workbook?.WBProps?.date1904 ?? false;
  for (const [i, name] of book.SheetNames.entries()) {
    const [old, sheet] = [book.Sheets[name], wb.sheets[i] as Mutable<Sheet> | undefined];
    if (!old || !sheet) continue;
    if (book.Workbook?.Sheets?.[i]?.Hidden)
      sheet.state = book.Workbook.Sheets[i].Hidden === 2 ? 'veryHidden' : 'hidden';
    // Formulas of arrays by their range. All cells of B2:B4 share one Formula object, placed at
    // the range's first cell (row 1, column 1 from 0); the cell met first gives the text.
    const arrays = new Map<string, Formula>();
    const links: Link[] = [];
    const comments: Comment[] = [];
    for (const [address, entry] of Object.entries(old)) {
      if (address.startsWith('!')) continue;
      const { r, c } = utils.decode_cell(address);
      const cell = entry as OldCell;
      const code = typeof cell.z === 'string' ? cell.z : 'General';
      const style = code === 'General' ? 0 : wb.styles.changed(0, { code });
      let formula: Formula | null = cell.f ? { text: cell.f, r, c } : null;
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
        links.push({
          range,
          ...(target.startsWith('#') ? { place: target.slice(1) } : { url: target }),
          ...(tip && { tip }),
        });
      }
      // A cell can have several notes here but one in the model: their texts are joined by line
      // breaks, under the first one's author.
      const note = cell.c?.map(({ t = '' }) => t).join('\n');
      if (note) comments.push({ r, c, author: cell.c?.[0]?.a ?? '', text: note });
    }
    Object.assign(sheet, { links, comments });
    sheet.merges = (old['!merges'] ?? []).map(({ s, e }) => ({ r1: s.r, c1: s.c, r2: e.r, c2: e.c }));
    sheet.columns = (old['!cols'] ?? []).flatMap((column, c): Column[] => {
      const width = column?.width ?? column?.wch;
      if (width === undefined && !column?.hidden) return [];
      return [
        {
          c1: c,
          c2: c,
          ...(width !== undefined && { width, customWidth: true }),
          ...(column?.hidden && { hidden: true }),
        },
      ];
    });
    // The list can have gaps, hence the checks for undefined. A Row is made only where none exists
    // yet, which keeps the cells read above.
    for (const [r, line] of (old['!rows'] ?? []).entries()) {
      if (!line?.hidden && line?.hpt === undefined) continue;
      sheet.rows[r] ??= new Row();
      Object.assign(sheet.rows[r] ?? {}, {
        hidden: line.hidden ?? false,
        ...(line.hpt !== undefined && { height: line.hpt }),
      });
    }
    const filter = parseRange(old['!autofilter']?.ref ?? '');
    if (filter) sheet.filter = { range: filter, columns: new Map() };
  }
  wb.names = (book.Workbook?.Names ?? []).flatMap(({ Name, Ref, Sheet: at }): DefinedName[] => {
    // Names whose reference starts with an error, such as #REF!, are dropped, and so are those
    // starting with _xlfn.
    if (Ref.startsWith('#') || Name.startsWith('_xlfn')) return [];
    const sheet = at === undefined ? undefined : wb.sheets[at];
    return [{ name: Name, text: Ref, ...(sheet && { sheet }) }];
  });
  forgetRead(wb);
  return wb;
}

/*
 * Writes a workbook as one XML text, built from the model's cells, styles and names. `xml2003` has
 * `sheetXml` go through the worksheets first, and that asks a shared callback for the id of a
 * style whenever it writes one; the callback notes the number in a set. `styleXml` then runs over
 * this set. The sheets therefore have to be built before the styles, although the styles come
 * first in the text.
 */
import { serialToParts } from '../../../../src/common/number-formats/serial-dates.ts';
import { isDate } from '../../../../src/common/number-formats/format-kind.ts';
import { Cell, type CellValue, Row } from '../model/cell.ts';
import { hexOf } from '../model/colors.ts';
import { cellName, contains } from '../model/ranges.ts';
import type { Edge, Style } from '../model/style.ts';
import type { Sheet, Workbook } from '../model/workbook.ts';
import { esc } from '../../suite/package/xml-tree.ts';
import { tag } from '../write/text.ts';
import { digitWidth } from '../grid/metrics.ts';
import { fontFamily } from '../grid/fonts.ts';
import { toNumbered } from './numbered-references.ts';

/** Workbooks as one XML text, in the kind that programs of 2003 brought up. */

export const SPREADSHEET_NS = 'urn:schemas-microsoft-com:office:spreadsheet';
const EXCEL_NS = 'urn:schemas-microsoft-com:office:excel';
const PX_TO_PT = 0.75;

/**
 * A hair line has weight 0, so whether a style was found has to be told from its name, not from
 * its weight. A style that isn't listed gets no border.
 */
export const LINE_STYLES: Readonly<Record<string, readonly [name: string, weight: number]>> = {
  hair: ['Continuous', 0],
  thin: ['Continuous', 1],
  medium: ['Continuous', 2],
  thick: ['Continuous', 3],
  dashed: ['Dash', 1],
  mediumDashed: ['Dash', 2],
  dotted: ['Dot', 1],
  dashDot: ['DashDot', 1],
  mediumDashDot: ['DashDot', 2],
  dashDotDot: ['DashDotDot', 1],
  mediumDashDotDot: ['DashDotDot', 2],
  slantDashDot: ['SlantDashDot', 2],
  double: ['Double', 3],
};

const HORIZONTAL: Readonly<Record<string, string>> = {
  left: 'Left',
  center: 'Center',
  right: 'Right',
  fill: 'Fill',
  justify: 'Justify',
  centerContinuous: 'CenterAcrossSelection',
  distributed: 'Distributed',
};
const VERTICAL: Readonly<Record<string, string>> = {
  top: 'Top',
  center: 'Center',
  bottom: 'Bottom',
  justify: 'Justify',
  distributed: 'Distributed',
};

function styleXml(wb: Workbook, style: Style, id: string): string {
  const { font, fill, border, align, code, locked, hidden } = style;
  const line = (position: string, edge: Edge | undefined) => {
    const [name, weight] = LINE_STYLES[edge?.style ?? ''] ?? [];
    if (!edge || name === undefined) return '';
    return tag('Border', {
      'ss:Position': position,
      'ss:LineStyle': name,
      'ss:Weight': weight,
      'ss:Color': hexOf(wb, edge.color) ?? null,
    });
  };
  // Both diagonals share one edge, and the two flags say which of them are drawn. Without a flag
  // the edge is dropped, even where it has a style.
  const lines = [
    line('Left', border.left),
    line('Right', border.right),
    line('Top', border.top),
    line('Bottom', border.bottom),
    border.diagonalDown ? line('DiagonalLeft', border.diagonal) : '',
    border.diagonalUp ? line('DiagonalRight', border.diagonal) : '',
  ].join('');
  // Any pattern but "none" ends up as a solid area, in the foreground colour or else the
  // background one. A fill without a `pattern` field gets no `Interior`.
  const filled = 'pattern' in fill && fill.pattern !== 'none' ? hexOf(wb, fill.fg ?? fill.bg) : undefined;
  // A rotation of 255 isn't an angle but stands for upright letters one below the other, so it
  // goes to `VerticalText` and is kept out of `Rotate`. Protection is written only where it
  // differs from locked with a visible formula.
  return tag(
    'Style',
    { 'ss:ID': id, ...(id === 'Default' && { 'ss:Name': 'Normal' }) },
    tag('Alignment', {
      'ss:Horizontal': HORIZONTAL[align.h ?? ''] ?? null,
      'ss:Vertical': VERTICAL[align.v ?? 'bottom'],
      'ss:WrapText': align.wrap,
      'ss:ShrinkToFit': align.shrink,
      'ss:Indent': align.indent ?? null,
      'ss:Rotate': align.rotation !== undefined && align.rotation !== 255 ? align.rotation : null,
      'ss:VerticalText': align.rotation === 255,
    }),
    lines && tag('Borders', {}, lines),
    tag('Font', {
      'ss:FontName': fontFamily(wb, font),
      'ss:Size': font.sz ?? 11,
      'ss:Color': hexOf(wb, font.color) ?? null,
      'ss:Bold': font.b,
      'ss:Italic': font.i,
      'ss:StrikeThrough': font.strike,
      'ss:Underline': font.u ? (font.u.startsWith('double') ? 'Double' : 'Single') : null,
      'ss:VerticalAlign': font.va ? { superscript: 'Superscript', subscript: 'Subscript' }[font.va] : null,
    }),
    filled ? tag('Interior', { 'ss:Color': filled, 'ss:Pattern': 'Solid' }) : '',
    tag('NumberFormat', { 'ss:Format': code === 'General' ? null : code }),
    locked && !hidden ? '' : tag('Protection', { 'ss:Protected': locked ? 1 : 0, 'x:HideFormula': hidden }),
  );
}

/** This kind of file has no way to write the characters that XML can't hold. */
const plain = (text: string): string => esc(text.replaceAll(/[^\t\n\r\x20-\ufffd]/g, ''));

function dataXml(sheet: Sheet, value: CellValue, code: string): string {
  // Null has to go first, since its `typeof` is "object" too and it would be taken for an error
  // below.
  if (value === null) return '';
  const data = (type: string, text: string) => tag('Data', { 'ss:Type': type }, plain(text));
  if (typeof value === 'string') return data('String', value);
  if (typeof value === 'boolean') return data('Boolean', value ? '1' : '0');
  if (typeof value === 'object') return data('Error', value.e);
  // In the count from 1900, day 61 is 1 March 1900, the first after a 29 February that never was,
  // and 2958465 is 31 December 9999. Numbers outside these bounds stay plain numbers, even in a
  // date format.
  if (!isDate(code) || value < 61 || value > 2_958_465) return data('Number', String(value));
  const { y, m, d, H, M, S, sub } = serialToParts(value, sheet.wb.date1904, 3);
  const two = (number: number) => String(number).padStart(2, '0');
  // `sub` is a fraction of a second and is written as three digits: `S` 5 with `sub` 0.25 gives
  // "05.250".
  const seconds = `${two(Math.floor(S))}.${String(Math.round(sub * 1000)).padStart(3, '0')}`;
  return data('DateTime', `${y}-${two(m)}-${two(d)}T${two(H)}:${two(M)}:${seconds}`);
}

function sheetXml(sheet: Sheet, styleId: (number: number) => string | null): string {
  const { wb, view, page } = sheet;
  const digit = digitWidth(wb);
  // Indexes count from 0 in the model and from 1 in the file, and `Span` counts the further
  // columns: 2 to 4 becomes index 3 with span 2. A width is in digits, so 10 of them at 7 pixels
  // make 52.5 points.
  const columns = sheet.columns.map(({ c1, c2, width, hidden, s }) =>
    tag('Column', {
      'ss:Index': c1 + 1,
      'ss:Span': c2 > c1 ? c2 - c1 : null,
      'ss:StyleID': s ? styleId(s) : null,
      'ss:Width': width === undefined ? null : Math.round(width * digit * PX_TO_PT * 100) / 100,
      'ss:AutoFitWidth': 0,
      'ss:Hidden': hidden,
    }),
  );
  const rows: string[] = [];
  const comments = new Map(sheet.comments.map((comment) => [cellName(comment.r, comment.c), comment]));
  /** Where something belongs to cells that hold nothing. */
  const held = [...sheet.merges, ...sheet.links.map(({ range }) => range)].map(({ r1, c1 }) => ({ r: r1, c: c1 }));
  // Merges, links and comments can lie where no row or cell is stored. Grouping them by row lets
  // the loop reach those places; for a range, its first cell is enough.
  const others = Map.groupBy([...held, ...sheet.comments], ({ r }) => r);
  // With 3 stored rows and a comment in row 9, counted from 0, the loop has to run to 10.
  const count = Math.max(sheet.rows.length, ...Array.from(others.keys(), (r) => r + 1));
  for (let r = 0; r < count; r++) {
    const reach = (others.get(r) ?? []).map(({ c }) => c + 1);
    if (!sheet.rows[r] && reach.length === 0) continue;
    const row = sheet.rows[r] ?? new Row();
    const cells: string[] = [];
    const last = Math.max(row.cells.length, ...reach);
    for (let c = 0; c < last; c++) {
      const merge = sheet.merges.find((range) => contains(range, r, c));
      // The first cell of a merge speaks for the whole range, so the cells that it covers are left
      // out, along with anything they hold.
      if (merge && (merge.r1 !== r || merge.c1 !== c)) continue;
      const comment = comments.get(cellName(r, c));
      const link = sheet.links.find(({ range }) => contains(range, r, c));
      // An empty cell stands in where a merge, comment or link needs one to carry it. It is not
      // put into the sheet.
      const cell = row.cells[c] ?? (merge || comment || link ? new Cell(null) : undefined);
      if (!cell) continue;
      const { f } = cell;
      // All cells of an array formula hold the same record, but just the first may write it; the
      // others give their results. A `kept` formula is never written, so its cells give values
      // alone.
      const isHome = f && !f.kept && (!f.array || (f.r === r && f.c === c));
      const array = isHome && f.array ? f.array : null;
      // The range is relative to the cell itself: an array of three rows and one column gives
      // "RC:R[2]C[0]".
      const span = array && `RC:R[${array.r2 - array.r1}]C[${array.c2 - array.c1}]`;
      cells.push(
        tag(
          'Cell',
          {
            'ss:Index': c + 1,
            'ss:StyleID': styleId(cell.s),
            'ss:MergeAcross': merge && merge.c2 > merge.c1 ? merge.c2 - merge.c1 : null,
            'ss:MergeDown': merge && merge.r2 > merge.r1 ? merge.r2 - merge.r1 : null,
            'ss:Formula': isHome ? `=${toNumbered(f, r, c)}` : null,
            'ss:ArrayRange': span,
            'ss:HRef': link ? (link.url ?? `#${link.place}`) : null,
          },
          dataXml(sheet, cell.v, sheet.styleOf(r, c, cell).code),
          comment ? tag('Comment', { 'ss:Author': comment.author }, tag('Data', {}, plain(comment.text))) : '',
        ),
      );
    }
    const attributes = {
      'ss:Index': r + 1,
      'ss:Height': row.height ?? null,
      'ss:AutoFitHeight': row.customHeight ? 0 : null,
      'ss:Hidden': row.hidden || row.filtered,
      'ss:StyleID': row.s === undefined ? null : styleId(row.s),
    };
    // Rows that are left out don't shift those after them, because each `Row` carries its own
    // index.
    if (cells.length > 0 || row.height !== undefined || row.hidden || row.filtered)
      rows.push(tag('Row', attributes, ...cells));
  }
  const { rows: top, columns: left } = view.frozen;
  // The active pane is the one that scrolls: 0 is the lower right with both splits, 2 the lower
  // one with frozen rows alone, 1 the right one with frozen columns alone.
  const frozen =
    top || left
      ? [
          '<FreezePanes/><FrozenNoSplit/>',
          top
            ? `<SplitHorizontal>${top}</SplitHorizontal><TopRowBottomPane>${view.top.r + top}</TopRowBottomPane>`
            : '',
          left
            ? `<SplitVertical>${left}</SplitVertical><LeftColumnRightPane>${view.top.c + left}</LeftColumnRightPane>`
            : '',
          `<ActivePane>${top && left ? 0 : top ? 2 : 1}</ActivePane>`,
        ].join('')
      : '';
  const options = tag(
    'WorksheetOptions',
    { xmlns: EXCEL_NS },
    tag('PageSetup', {}, tag('Layout', { 'x:Orientation': page.landscape ? 'Landscape' : 'Portrait' })),
    sheet.state === 'visible'
      ? ''
      : `<Visible>${sheet.state === 'hidden' ? 'SheetHidden' : 'SheetVeryHidden'}</Visible>`,
    sheet === wb.activeSheet ? '<Selected/>' : '',
    view.gridLines ? '' : '<DoNotDisplayGridlines/>',
    frozen,
  );
  const { filter } = sheet;
  // Absolute and counted from 1: rows 0 to 9 and columns 0 to 2 become "R1C1:R10C3".
  const range =
    filter && `R${filter.range.r1 + 1}C${filter.range.c1 + 1}:R${filter.range.r2 + 1}C${filter.range.c2 + 1}`;
  const filtered = range ? tag('AutoFilter', { 'x:Range': range, xmlns: EXCEL_NS }) : '';
  return tag('Worksheet', { 'ss:Name': sheet.name }, tag('Table', {}, ...columns, ...rows), options, filtered);
}

export function xml2003(wb: Workbook): string {
  // Style 0 is in the set from the start, because cells that use it name no style and still need
  // the default to be there.
  const used = new Set<number>([0]);
  const styleId = (number: number) => {
    used.add(number);
    return number === 0 ? null : `s${number}`;
  };
  const sheets = wb.sheets.filter(({ kind }) => kind === 'worksheet').map((sheet) => sheetXml(sheet, styleId));
  // These ids have to be spelled as `styleId` spells them, or cells would point to styles that
  // don't exist.
  const styles = [...used].map((number) =>
    styleXml(wb, wb.styles.get(number), number === 0 ? 'Default' : `s${number}`),
  );
  // Names that belong to one sheet, and built-in ones with the prefix `_xlnm`, are left out.
  // Relative references are read as from the first cell.
  const names = wb.names.flatMap(({ name, text, sheet, hidden }) =>
    sheet || name.startsWith('_xlnm')
      ? []
      : tag('NamedRange', {
          'ss:Name': name,
          'ss:RefersTo': `=${toNumbered({ text, r: 0, c: 0 }, 0, 0)}`,
          'ss:Hidden': hidden,
        }),
  );
  return [
    '<?xml version="1.0" encoding="UTF-8"?>\n<?mso-application progid="Excel.Sheet"?>\n',
    `<Workbook xmlns="${SPREADSHEET_NS}" xmlns:ss="${SPREADSHEET_NS}" xmlns:x="${EXCEL_NS}" xmlns:o="urn:schemas-microsoft-com:office:office">`,
    tag(
      'ExcelWorkbook',
      { xmlns: EXCEL_NS },
      wb.date1904 ? '<Date1904/>' : '<ProtectStructure>False</ProtectStructure>',
    ),
    tag('Styles', {}, ...styles),
    names.length > 0 ? tag('Names', {}, ...names) : '',
    ...sheets,
    '</Workbook>',
  ].join('');
}

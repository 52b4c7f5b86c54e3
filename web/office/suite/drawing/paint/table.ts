/*
 * Builds an HTML table from a table object. For each cell, the parts of the table style that apply
 * to its position are laid over each other, and the cell's own fill, borders and text styles then
 * take precedence. The table style comes from the surroundings if they know the id, otherwise from
 * the common styles. Paragraphs are painted by the same code as other text, with starting styles
 * that include the text look of the table style.
 */
import type { Line, Table, TableCell, TableObject, TablePart, TablePartStyle, TableStyle } from '../model.ts';
import { cssFill } from './fills.ts';
import { isDrawn, lineColor } from './figure.ts';
import type { Surroundings } from './surroundings.ts';
import { commonTableStyle } from './table-styles.ts';
import { paintParagraphs } from './text.ts';
import { textStyles, type TextStyles } from './text-look.ts';

/** The parts of its table that a cell belongs to, from the most general to the most special. */
function partsAt({ bands, rows, columns }: Table, row: number, column: number): TablePart[] {
  const [lastRow, lastColumn] = [rows.length - 1, columns.length - 1];
  const isFirstRow = Boolean(bands.firstRow) && row === 0;
  const isLastRow = Boolean(bands.lastRow) && row === lastRow;
  const isFirstCol = Boolean(bands.firstCol) && column === 0;
  const isLastCol = Boolean(bands.lastCol) && column === lastColumn;
  // Bands are counted from the first row or column after the header. With a header row, row 1
  // becomes 0 and gets band1H, and row 2 becomes 1 and gets band2H.
  const [bandRow, bandColumn] = [row - (bands.firstRow ? 1 : 0), column - (bands.firstCol ? 1 : 0)];
  // The order decides who wins, because cellStyle lets later parts override earlier ones: rows
  // beat columns, and corners beat both.
  const applies: [boolean, TablePart][] = [
    [true, 'wholeTbl'],
    [Boolean(bands.cols) && !isFirstCol && !isLastCol, bandColumn % 2 ? 'band2V' : 'band1V'],
    [Boolean(bands.rows) && !isFirstRow && !isLastRow, bandRow % 2 ? 'band2H' : 'band1H'],
    [isLastCol, 'lastCol'],
    [isFirstCol, 'firstCol'],
    [isLastRow, 'lastRow'],
    [isFirstRow, 'firstRow'],
    [isFirstRow && isFirstCol, 'nwCell'],
    [isFirstRow && isLastCol, 'neCell'],
    [isLastRow && isFirstCol, 'swCell'],
    [isLastRow && isLastCol, 'seCell'],
  ];
  return applies.flatMap(([holds, part]) => (holds ? [part] : []));
}

type Side = 'l' | 't' | 'r' | 'b';

/** Whether a side of a cell lies at the edge of a part of the table, or within it. */
function isEdge(part: TablePart, { rows, columns, bands }: Table, side: Side, row: number, column: number): boolean {
  // A part one row high has its top and bottom edges at every cell, but its left and right edges
  // only at the ends of the table. For firstRow in a table of three columns, the middle cell takes
  // t and b from the part, but insideV for its left and right.
  const isRow = part === 'firstRow' || part === 'lastRow' || part.endsWith('H');
  const isColumn = part === 'firstCol' || part === 'lastCol' || part.endsWith('V');
  const isCell = part.endsWith('Cell');
  const [top, bottom] = [
    row === 0 || (part.endsWith('H') && row === (bands.firstRow ? 1 : 0)),
    row === rows.length - 1,
  ];
  if (side === 't') return top || isRow || isCell;
  if (side === 'b') return bottom || isRow || isCell;
  if (side === 'l') return column === 0 || isColumn || isCell;
  return column === columns.length - 1 || isColumn || isCell;
}

/** What a table's style makes of a cell. */
export function cellStyle(table: Table, style: TableStyle | undefined, row: number, column: number): TablePartStyle {
  // Starts from fresh objects, since the merging below writes into them and the style itself may
  // be shared between tables.
  const look: Required<Pick<TablePartStyle, 'text' | 'borders'>> & TablePartStyle = { text: {}, borders: {} };
  for (const part of partsAt(table, row, column)) {
    const { fill, borders = {}, text } = style?.[part] ?? {};
    // A fill replaces the earlier one whole, while text merges property by property: a part that
    // only sets bold keeps the colour from wholeTbl.
    if (fill) look.fill = fill;
    Object.assign(look.text, text);
    for (const side of ['l', 't', 'r', 'b'] as const) {
      const inside = side === 'l' || side === 'r' ? borders.insideV : borders.insideH;
      const border = isEdge(part, table, side, row, column) ? borders[side] : inside;
      // A part that says nothing of a side leaves the border of a more general part in place.
      if (border) look.borders[side] = border;
    }
  }
  return look;
}

function cssBorder(line: Line | undefined, around: Surroundings): string {
  if (!isDrawn(line)) return 'none';
  // The order of the tests matters: a name holding both words, such as dashDot, comes out as
  // dashed.
  const style =
    line.cmpd === 'dbl' ? 'double' : /dash/i.test(line.dash) ? 'dashed' : /dot/i.test(line.dash) ? 'dotted' : 'solid';
  return `${line.w}pt ${style} ${lineColor(line, around)}`;
}

const ANCHORS = { t: 'top', ctr: 'middle', b: 'bottom' };

function cellElement(
  cell: TableCell,
  look: TablePartStyle,
  styles: TextStyles,
  around: Surroundings,
): HTMLTableCellElement {
  const element = document.createElement('td');
  const { l = 7.2, t = 3.6, r = 7.2, b = 3.6 } = cell.text.insets ?? {};
  // Each side is decided by itself, so a cell that sets only its left border keeps the other three
  // from the table style.
  const border = (side: Side) => cssBorder(cell.borders?.[side] ?? look.borders?.[side], around);
  Object.assign(element.style, {
    padding: `${t}pt ${r}pt ${b}pt ${l}pt`,
    verticalAlign: ANCHORS[cell.text.anchor ?? 't'],
    background: cssFill(cell.fill ?? look.fill, around),
    borderLeft: border('l'),
    borderTop: border('t'),
    borderRight: border('r'),
    borderBottom: border('b'),
  });
  if (cell.cols) element.colSpan = cell.cols;
  if (cell.rows) element.rowSpan = cell.rows;
  const words = document.createElement('div');
  words.className = 'drawn-words';
  words.translate = false;
  // Both vertical directions use the same writing mode; vert270 is then turned half round, so that
  // it reads from bottom to top.
  if (cell.text.vert?.startsWith('vert')) {
    words.style.writingMode = 'vertical-rl';
    if (cell.text.vert === 'vert270') words.style.rotate = '180deg';
  }
  paintParagraphs(words, cell.text, styles, around);
  element.append(words);
  return element;
}

const styleOf = ({ style }: Table, around: Surroundings): TableStyle | undefined =>
  around.tableStyle?.(style) ?? commonTableStyle(style);

/** The styles that a cell's text begins from. */
export function cellTextStyles(
  { table }: TableObject,
  row: number,
  column: number,
  around: Surroundings,
  object?: TableObject,
): TextStyles {
  const { text = {} } = cellStyle(table, styleOf(table, around), row, column);
  // The style gives one text look for the whole cell, so it is repeated for all nine paragraph
  // levels, 0 to 8.
  const list = Array.from({ length: 9 }, () => ({ paragraph: {}, run: text }));
  const own = table.rows[row]?.cells[column]?.text.styles;
  // Later lists win: the surroundings' styles come first, then the table style, then the cell's
  // own. Without an object, the surroundings are not asked.
  return textStyles([...(object ? (around.textStyles?.(object) ?? []) : []), list, own]);
}

/** A table. Its rows grow with their text. */
export function tableElement(object: TableObject, around: Surroundings): HTMLTableElement {
  const { table } = object;
  const element = document.createElement('table');
  element.className = 'drawn-table';
  if (table.rtl) element.dir = 'rtl';
  const widths = table.columns.map((width) => {
    const column = document.createElement('col');
    column.style.width = `${width}pt`;
    return column;
  });
  const columns = document.createElement('colgroup');
  columns.append(...widths);
  // The table is as wide as its columns together: 100 and 50 give 150pt.
  element.style.width = `${table.columns.reduce((sum, width) => sum + width, 0)}pt`;
  element.append(columns);
  const style = styleOf(table, around);
  for (const [row, { h, cells }] of table.rows.entries()) {
    const line = element.insertRow();
    // For a table row, CSS treats the height as a minimum, so longer text can still stretch it.
    line.style.height = `${h}pt`;
    for (const [column, cell] of cells.entries()) {
      // Cells covered by a merge get no element, as the spanning cell takes their room. Their
      // indexes still count, so the column of a later cell stays its place in the model.
      if (cell.merged) continue;
      const td = cellElement(
        cell,
        cellStyle(table, style, row, column),
        cellTextStyles(object, row, column, around, object),
        around,
      );
      // Ties the element to its cell by row and column in the model, which the position in the DOM
      // cannot do once cells are skipped.
      td.dataset.cell = `${row}.${column}`;
      line.append(td);
    }
  }
  return element;
}

/*
 * Works out the settings of table cells by laying layers over one another. The constructor joins
 * the table settings of the style chain with the table's own; after that, a cell is asked for by
 * its row and column. Its place gives the names of the parts it is in, the styles' settings for
 * these are applied in order, and borders of a part are turned into the four edges of the cell.
 * Text settings are cached per cascade and shared between tables.
 */
import type { Cell, Table } from '../model/blocks.ts';
import type { Cascade, CellText } from '../model/cascade.ts';
import type { TablePartStyle } from '../model/document.ts';
import type { Border, CellProps, Sides, TableBorders, TableLook, TableProps } from '../model/props.ts';
import { px } from './units.ts';

/** How the cells of a table look: what its style says of the parts that each belongs to, with its own settings on top. */

export interface CellLook {
  tcPr: CellProps;
  text: CellText;
}

/**
 * Rows and columns count from 0, and column is a grid column: after a cell that spans two, the
 * next is two further on.
 */
interface CellPlace {
  row: number;
  rows: number;
  column: number;
  columns: number;
  span: number;
}

/**
 * Used when neither the table nor its styles give a look.
 */
const DEFAULT_LOOK: TableLook = { firstRow: true, firstCol: true, rowBands: true };

/** The parts of the table that a cell is in, the most general first. */
function partsAt(look: TableLook, { bandRows = 1, bandCols = 1 }: TableProps, place: CellPlace): string[] {
  const { row, rows, column, columns, span } = place;
  const isFirstRow = look.firstRow === true && row === 0;
  const isLastRow = look.lastRow === true && row === rows - 1;
  const isFirstCol = look.firstCol === true && column === 0;
  // A wide cell is in the last column if its span reaches the edge.
  const isLastCol = look.lastCol === true && column + span >= columns;
  const band = (at: number, size: number) => (Math.floor(at / size) % 2 === 0 ? 'band1' : 'band2');
  const parts = ['wholeTable'];
  if (look.colBands && !isFirstCol && !isLastCol) parts.push(`${band(column - (look.firstCol ? 1 : 0), bandCols)}Vert`);
  // Bands are counted from below the header row. With a header and bandRows of 2, rows 1 and 2 are
  // band1 and rows 3 and 4 are band2.
  if (look.rowBands && !isFirstRow && !isLastRow) parts.push(`${band(row - (look.firstRow ? 1 : 0), bandRows)}Horz`);
  // Later names win when the parts are merged, so rows go over columns and corners over both.
  if (isFirstCol) parts.push('firstCol');
  if (isLastCol) parts.push('lastCol');
  if (isFirstRow) parts.push('firstRow');
  if (isLastRow) parts.push('lastRow');
  if (isFirstRow && isFirstCol) parts.push('nwCell');
  if (isFirstRow && isLastCol) parts.push('neCell');
  if (isLastRow && isFirstCol) parts.push('swCell');
  if (isLastRow && isLastCol) parts.push('seCell');
  return parts;
}

/** Within a part of the table, its inner borders lie between its cells. */
function bordersIn(part: string, { row, rows, column, columns, span }: CellPlace, borders: TableBorders): TableBorders {
  // A row part has its outer top and bottom at any row, but its outer left and right only at the
  // table's sides. In firstRow, a middle cell gets insideV on both sides.
  const isRow = /Row|Horz/.test(part);
  const isColumn = /Col|Vert/.test(part);
  const isCell = part.endsWith('Cell') && part !== 'wholeTable';
  const edge = (outer: Border | undefined, inner: Border | undefined, isOuter: boolean) => (isOuter ? outer : inner);
  return {
    top: edge(borders.top, borders.insideH, isCell || isRow || row === 0),
    bottom: edge(borders.bottom, borders.insideH, isCell || isRow || row === rows - 1),
    left: edge(borders.left, borders.insideV, isCell || isColumn || column === 0),
    right: edge(borders.right, borders.insideV, isCell || isColumn || column + span >= columns),
  };
}

/**
 * An undefined value would wipe out the one below it in a spread, so such keys are removed.
 */
const defined = <T extends object>(props: T): Partial<T> =>
  Object.fromEntries(Object.entries(props).filter(([, value]) => value !== undefined)) as Partial<T>;

/** Equal texts have one record, by which measured paragraphs are found again. */
const texts = new WeakMap<Cascade, Map<string, CellText>>();

/**
 * Serves one table. Its settings are merged once, in the constructor, so a changed table needs a
 * new instance.
 */
export class TableLooks {
  readonly tblPr: TableProps;
  private readonly table: Table;
  private readonly cascade: Cascade;
  private readonly styles: ReturnType<Cascade['table']>;
  private readonly columns: number;

  constructor(table: Table, cascade: Cascade) {
    this.table = table;
    this.cascade = cascade;
    const { styles } = cascade.doc;
    // A table that names no style gets the default table style, if there is one.
    const standard = Object.values(styles.byId).find(({ type, isDefault }) => type === 'table' && isDefault)?.id;
    this.styles = cascade.table(table.tblPr.style ?? standard);
    // Rows may reach beyond the grid, so the widest counts.
    this.columns = Math.max(table.grid.length, ...table.rows.map(columnsOf));
    const styled = this.styles.reduce<TableProps>((under, { whole }) => ({ ...under, ...whole.tblPr }), {});
    const borders = { ...styled.borders, ...table.tblPr.borders };
    // Borders and margins are merged side by side; other settings are replaced whole.
    this.tblPr = { ...styled, ...table.tblPr, borders, margins: { ...styled.margins, ...table.tblPr.margins } };
  }

  /** The room around a cell's text. A line above the cell takes room of its own. */
  margins({ margins, borders }: CellProps): Required<Sides> {
    // The cell goes before the table, and the table before the default. An explicit 0 counts as
    // set.
    const side = (name: keyof Sides, dflt: number) => px(margins?.[name] ?? this.tblPr.margins?.[name] ?? dflt);
    return {
      top: side('top', 0) + px(borders?.top?.width ?? 0),
      left: side('left', 5.4),
      bottom: side('bottom', 0),
      right: side('right', 5.4),
    };
  }

  cell(cell: Cell, row: number, column: number): CellLook {
    const place = { row, rows: this.table.rows.length, column, columns: this.columns, span: cell.tcPr.span ?? 1 };
    const names = partsAt(this.tblPr.look ?? DEFAULT_LOOK, this.tblPr, place);
    // Styles are the outer loop, so a part of a later style goes over the parts of earlier ones,
    // even more specific ones.
    const parts = this.styles.flatMap(({ parts: all }) =>
      names.flatMap((name) => (all[name] ? [{ name, part: all[name] }] : [])),
    );
    // The table's borders are the lowest layer, so styles' cell borders, parts and the cell itself
    // can replace them.
    const own = defined(bordersIn('wholeTable', place, this.tblPr.borders ?? {}));
    const styled = parts.reduce<CellProps>(
      (under, { name, part }) => overCell(under, partCell(name, part, place)),
      overCell(
        { borders: own },
        this.styles.reduce<CellProps>((under, { whole }) => ({ ...under, ...whole.tcPr }), {}),
      ),
    );
    return { tcPr: overCell(styled, cell.tcPr), text: this.text(names, parts) };
  }

  private text(names: readonly string[], parts: readonly { part: CellText }[]): CellText {
    const known = texts.get(this.cascade) ?? new Map<string, CellText>();
    texts.set(this.cascade, known);
    // The key needs whatever the result depends on within a cascade: the style and the parts, in
    // order.
    const key = `${this.table.tblPr.style} ${names.join(' ')}`;
    let text = known.get(key);
    if (!text) {
      const all = [...this.styles.map((style) => style.text), ...parts.map(({ part }) => part)];
      text = all.reduce<CellText>(
        (under, { pPr, rPr }) => ({ pPr: { ...under.pPr, ...pPr }, rPr: { ...under.rPr, ...rPr } }),
        {},
      );
      // From here the record is shared by cells and tables, so it must not be changed.
      known.set(key, text);
    }
    return text;
  }
}

/**
 * Counts grid columns, not cells: with 1 skipped before the row and spans of 1 and 2, it gives 4.
 */
export const columnsOf = ({ trPr, cells }: Table['rows'][number]): number =>
  cells.reduce((sum, { tcPr }) => sum + (tcPr.span ?? 1), trPr.before ?? 0);

/**
 * A part's table shade serves as the cell's shade unless its cell settings have their own.
 */
function partCell(name: string, { tblPr, tcPr }: TablePartStyle, place: CellPlace): CellProps {
  const borders = { ...tblPr?.borders, ...tcPr?.borders };
  return { ...(tblPr?.shade && { shade: tblPr.shade }), ...tcPr, borders: defined(bordersIn(name, place, borders)) };
}

/**
 * Neither argument is changed. Borders and margins merge by side, so setting one side keeps the
 * other three.
 */
function overCell(under: CellProps, over: CellProps): CellProps {
  return {
    ...under,
    ...over,
    borders: { ...under.borders, ...over.borders },
    ...((under.margins || over.margins) && { margins: { ...under.margins, ...over.margins } }),
  };
}

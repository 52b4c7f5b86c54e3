/*
 * Inserts tables and edits the one that is selected or typed in. Nearly all edits take one path:
 * chosen finds the table and its cells, change ends the typing, runs a step from the old table to
 * a new one, commits the result and puts the cursor back. Commands for the look of single cells go
 * through changeCells, which wraps such a step. The colour command and the border commands share
 * one current line, which lives as long as the registered commands.
 */
import { h } from '../../suite/core/dom.ts';
import { changeObjects, highestId } from '../../suite/drawing/edit/records.ts';
import {
  type CellRange,
  deleteColumns,
  deleteRows,
  insertColumn,
  insertRow,
  mergeCells,
  newTable,
  ownerOf,
  splitCell,
  tableSize,
} from '../../suite/drawing/edit/tables.ts';
import { deleteObjects } from '../../suite/drawing/edit/arrange.ts';
import type { Fill, Line, Table, TableCell, TableObject } from '../../suite/drawing/model.ts';
import { edited } from '../../suite/source/origins.ts';
import { colorMenu } from '../../suite/ui/color-menu.ts';
import { cmd } from '../../suite/ui/commands.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { field, spin } from '../../suite/ui/fields.ts';
import type { Presentation } from '../model/presentation.ts';
import { ROW_HEIGHT } from '../slide/pasted-table.ts';
import type { SlideEditor } from '../slide/slide-editor.ts';
import { anchorFor, colorFrom } from './colors.ts';
import { roomFor } from './room.ts';

type Borders = NonNullable<TableCell['borders']>;

/** Which borders a command sets, of a cell that stands at an edge of the chosen ones or among them. */
const BORDERS: readonly (readonly [id: string, label: string, icon: string, sides: string])[] = [
  ['bordersAll', '&All Borders', 'bordersAll', 'l t r b inside'],
  ['bordersOut', '&Outside Borders', 'bordersOut', 'l t r b'],
  ['bordersIn', '&Inside Borders', 'bordersIn', 'inside'],
  ['bordersTop', '&Top Border', 'bordersTop', 't'],
  ['bordersBottom', '&Bottom Border', 'bordersBottom', 'b'],
  ['bordersLeft', '&Left Border', 'bordersLeft', 'l'],
  ['bordersRight', '&Right Border', 'bordersRight', 'r'],
  ['bordersNone', '&No Border', 'bordersNone', ''],
];

/**
 * Each first entry is a key of the table's bands and, behind "table-", the id of the command that
 * toggles it.
 */
const BANDS = [
  ['firstRow', '&Header Row'],
  ['lastRow', '&Total Row'],
  ['rows', '&Banded Rows'],
  ['firstCol', '&First Column'],
  ['lastCol', '&Last Column'],
  ['cols', 'Banded &Columns'],
] as const;

export const BORDER_IDS = BORDERS.map(([id]) => id);
export const BAND_IDS = BANDS.map(([name]) => `table-${name}`);

/** The table that is selected or typed in, with the cells that are chosen in it. */
interface Chosen {
  object: TableObject;
  /**
   * Counted from 0 with both ends included, so r1 1 and r2 2 mean two rows.
   */
  cells: CellRange;
}

export function addTableCommands(presentation: Presentation, editor: SlideEditor): void {
  const { objects, text } = editor;
  const mayEdit = () => !presentation.readOnly && presentation.slide !== undefined;

  // Finds what a command works on. Text that is being typed in goes before the selection, and a
  // selection counts only if it is exactly one object. Null means there is no table to change.
  function chosen(): Chosen | null {
    const typed = text.target();
    const object = typed?.object ?? (objects.ids.size === 1 ? objects.selection[0] : undefined);
    if (object?.kind !== 'table') return null;
    const { rows, columns } = object.table;
    if (typed?.cell) {
      const [r, c] = typed.cell;
      // A merged cell stands for all that it spans: typing in row 1, column 2 of a cell two rows
      // high gives r1 1 and r2 2.
      const { rows: height = 1, cols: width = 1 } = rows[r]?.cells[c] ?? {};
      return { object, cells: { r1: r, c1: c, r2: r + height - 1, c2: c + width - 1 } };
    }
    // A table selected as a whole, without chosen cells, counts with all its cells.
    const all = { r1: 0, c1: 0, r2: rows.length - 1, c2: columns.length - 1 };
    return { object, cells: objects.cells ?? all };
  }

  /** Changes the table, and goes on with its text where the user was typing. */
  function change(label: string, step: (table: Table, cells: CellRange) => Table | null): void {
    const now = chosen();
    if (!now) return;
    const { object, cells } = now;
    // Cell and selection are read before endText, since they describe the typing that it ends.
    const typing = text.state.cell;
    const selection = text.getSel();
    editor.endText();
    // Ending the text may have put a newer record of the table in the list. Looking it up by id
    // keeps what was just typed, which the object from before would lose.
    const latest = editor.list.find(({ id }) => id === object.id) ?? object;
    const old = latest.kind === 'table' ? latest.table : object.table;
    const table = step(old, cells);
    const ids = new Set([object.id]);
    // A step gives null when no table is left, and then the whole object is deleted under the same
    // label.
    if (!table) {
      objects.commit(label, deleteObjects(editor.list, ids));
      return;
    }
    // The object's own size is set along with the table, so that its frame fits the new rows and
    // columns.
    objects.commit(
      label,
      changeObjects(editor.list, ids, (one) =>
        one.kind === 'table' ? edited(one, { table, ...tableSize(table) }) : one,
      ),
    );
    if (!typing) return;
    // The old place may be gone: typing in row 2 of three rows, when the last is deleted, goes on
    // in row min(2, 1) = 1.
    const [r, c] = ownerOf(
      table,
      Math.min(typing[0], table.rows.length - 1),
      Math.min(typing[1], table.columns.length - 1),
    );
    // Texts are compared by identity. If another cell has moved to this place, the old selection
    // would point into the wrong text, so it is dropped.
    const isSameCell = table.rows[r]?.cells[c]?.text === old.rows[typing[0]]?.cells[typing[1]]?.text;
    editor.editText(object.id, null, { cell: [r, c], ...(isSameCell && selection && { sel: selection }) });
  }

  cmd('insertTable', { label: '&Table...', icon: 'table', enabled: mayEdit, run: () => askForTable(insert) });
  function insert(rows: number, columns: number): void {
    const id = String(highestId(editor.list) + 1);
    const { place, instead } = roomFor(presentation, editor, ['tbl'], { w: 0.8, h: 0 });
    // The height comes from the number of rows, as roomFor is asked for a height of 0.
    const size = { w: place.w, h: rows * ROW_HEIGHT };
    // Where the table replaces something it takes that place's top; otherwise it is centred
    // vertically. On a slide 540 high, a table 120 high starts at (540 - 120) / 2 = 210.
    const table: TableObject = {
      kind: 'table',
      id,
      name: `Table ${id}`,
      x: place.x,
      y: instead ? place.y : (presentation.deck.size.h - size.h) / 2,
      ...size,
      table: newTable(rows, columns, size),
    };
    editor.endText();
    editor.add('Insert Table', [table], instead);
    // The table has to be in the list before its first cell can be opened for typing.
    editor.editText(id, null, { cell: [0, 0] });
  }

  // One row or column is inserted however many are chosen. With rows 1 to 2 chosen, "above"
  // inserts at 1 and "below" at 3. Deleting takes the whole range.
  const steps: readonly (readonly [string, string, string, (table: Table, cells: CellRange) => Table | null])[] = [
    ['rowAbove', 'Insert Row &Above', 'rowAbove', (table, { r1 }) => insertRow(table, r1)],
    ['rowBelow', 'Insert Row &Below', 'insertRows', (table, { r2 }) => insertRow(table, r2 + 1)],
    ['columnLeft', 'Insert Column to the &Left', 'colLeft', (table, { c1 }) => asWide(table, insertColumn(table, c1))],
    [
      'columnRight',
      'Insert Column to the &Right',
      'insertCols',
      (table, { c2 }) => asWide(table, insertColumn(table, c2 + 1)),
    ],
    ['deleteRows', 'Delete Ro&ws', 'deleteRow', (table, { r1, r2 }) => deleteRows(table, r1, r2)],
    ['deleteColumns', 'Delete Col&umns', 'deleteCol', (table, { c1, c2 }) => deleteColumns(table, c1, c2)],
  ];
  for (const [id, label, icon, step] of steps) {
    // The label without its access key mark names the change: "Delete Ro&ws" becomes "Delete
    // Rows".
    const run = () => change(label.replace('&', ''), step);
    cmd(id, { label, icon, enabled: () => mayEdit() && chosen() !== null, run });
  }
  cmd('mergeCells', {
    label: '&Merge Cells',
    icon: 'mergeCells',
    // Cells must be chosen explicitly, because chosen alone would also offer the whole table or
    // the cell typed in.
    enabled: () => mayEdit() && objects.cells !== null && chosen() !== null,
    run: () => change('Merge Cells', mergeCells),
  });
  // Looks only at the top left cell of the range, the same one that the command splits.
  const isMerged = ({ object: { table }, cells: { r1, c1 } }: Chosen) => {
    const { rows = 1, cols = 1 } = table.rows[r1]?.cells[c1] ?? {};
    return rows * cols > 1;
  };
  cmd('splitCell', {
    label: '&Split Cell',
    icon: 'splitTable',
    enabled: () => {
      const now = mayEdit() ? chosen() : null;
      return now !== null && isMerged(now);
    },
    run: () => change('Split Cell', (table, { r1, c1 }) => splitCell(table, r1, c1)),
  });

  // Runs look on the cells in the range, with their row and column; cells outside keep their
  // records.
  function changeCells(
    label: string,
    look: (cell: TableCell, r: number, c: number, cells: CellRange) => TableCell,
  ): void {
    change(label, (table, cells) => {
      const isIn = (r: number, c: number) => r >= cells.r1 && r <= cells.r2 && c >= cells.c1 && c <= cells.c2;
      const rows = table.rows.map((row, r) =>
        edited(row, { cells: row.cells.map((cell, c) => (isIn(r, c) ? look(cell, r, c, cells) : cell)) }),
      );
      return edited(table, { rows });
    });
  }
  const isTable = () => mayEdit() && chosen() !== null;
  cmd('cellFill', {
    label: '&Cell Fill',
    icon: 'fillColor',
    enabled: isTable,
    run: (_, context) =>
      colorMenu(anchorFor(context, editor.scroller), { mode: 'fill', grid: true }, (pick) => {
        const color = colorFrom(pick);
        // A pick without a colour sets an explicit empty fill, unlike the border colour below,
        // where it changes nothing.
        const fill: Fill = color ? { t: 'solid', ...color } : { t: 'none' };
        changeCells('Cell Fill', (cell) => edited(cell, { fill }));
      }),
  });

  // The line that the border commands draw with. Picking a border colour replaces it but keeps its
  // width.
  let border: Line = { c: '#000000', a: 1, ref: { scheme: 'tx1' }, w: 1, dash: 'solid' };
  cmd('borderColor', {
    label: 'Border &Color',
    icon: 'lineColor',
    enabled: isTable,
    run: (_, context) =>
      colorMenu(anchorFor(context, editor.scroller), { mode: 'plain' }, (pick) => {
        const color = colorFrom(pick);
        if (!color) return;
        border = { w: border.w, dash: 'solid', ...color };
        // Only borders that the cells already have are recoloured. Sides set to none stay so, and
        // the old theme reference is cleared before the new colour is spread in, lest it outlive
        // its colour.
        changeCells('Border Color', (cell) => {
          const sides = Object.entries(cell.borders ?? {}).map(([side, line]) => [
            side,
            line.t === 'none' ? line : { ...line, ref: undefined, ...color },
          ]);
          return sides.length > 0 ? edited(cell, { borders: Object.fromEntries(sides) }) : cell;
        });
      }),
  });
  for (const [id, label, icon, sides] of BORDERS) {
    const set = (cell: TableCell, r: number, c: number, { r1, c1, r2, c2 }: CellRange) => {
      // Spans count for the far edges: in columns 1 to 3, a cell at column 2 that is two wide
      // gives 2 + 2 > 3 and so touches the right edge.
      const edges = { l: c === c1, t: r === r1, r: c + (cell.cols ?? 1) > c2, b: r + (cell.rows ?? 1) > r2 };
      const borders: Borders = { ...cell.borders };
      for (const [side, isEdge] of Object.entries(edges)) {
        // A side at the edge of the range is looked up by its own letter, any other as "inside".
        // So "l t r b" draws the frame and leaves the borders between the cells as they were.
        const wanted = sides.split(' ').includes(isEdge ? side : 'inside');
        if (wanted) borders[side as keyof Borders] = border;
        else if (sides === '') borders[side as keyof Borders] = { t: 'none', w: 0 };
      }
      return edited(cell, { borders });
    };
    cmd(id, { label, icon, enabled: isTable, run: () => changeCells(label.replace('&', ''), set) });
  }

  for (const [name, label] of BANDS) {
    cmd(`table-${name}`, {
      label,
      enabled: isTable,
      checked: () => chosen()?.object.table.bands[name] === true,
      // Bands belong to the table as a whole, so the chosen cells play no part here.
      run: () =>
        change(label.replace('&', ''), (table) =>
          edited(table, { bands: { ...table.bands, [name]: !table.bands[name] } }),
        ),
    });
  }
}

/** A table with another column takes the room that it had, as slides don't scroll. */
function asWide(old: Table, table: Table): Table {
  // If a table 300 wide grew to 400, the share is 0.75 and a column of 100 shrinks to 75, which
  // brings the total back to 300.
  const share = tableSize(old).w / tableSize(table).w;
  return edited(table, { columns: table.columns.map((width) => width * share) });
}

function askForTable(insert: (rows: number, columns: number) => void): void {
  const [columns, rows] = [3, 3].map((value) => spin({ value, min: 1, max: 75, dec: 0 }));
  if (!columns || !rows) return;
  const { done } = dialog({
    title: 'Insert Table',
    width: 300,
    body: h('div', null, field('Number of &columns:', columns), field('Number of &rows:', rows)),
    focus: columns.input,
    buttons: [
      { label: 'OK', primary: true },
      { label: 'Cancel', cancel: true },
    ],
  });
  // By then the keyboard is the slide's again, and can go to the first cell.
  void done.then((pressed) => {
    // 0 is the place of OK among the buttons. The fields are still read here, after the dialog is
    // done.
    if (pressed === 0) insert(rows.get(), columns.get());
  });
}

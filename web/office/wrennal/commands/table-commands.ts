/*
 * Registers the commands that insert, change, select and convert tables, with the dialogs and
 * menus some of them open. A command that changes a table first finds the chosen cells, as the
 * table, its place in the document and inclusive row and column bounds. A helper from the edit
 * modules then makes a new table from the old one, and the editor's edit call receives a document
 * in which that one block is replaced. Row, column and merge commands also name a point for the
 * caret, while shading, borders and the properties dialog leave the selection alone. Dialogs
 * change nothing until OK is pressed.
 */
import type { MenuEntry } from '../../suite/contract.ts';
import { h } from '../../suite/core/dom.ts';
import { colorMenu } from '../../suite/ui/color-menu.ts';
import { cmd } from '../../suite/ui/commands.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { check, field, select, spin } from '../../suite/ui/fields.ts';
import { openMenu } from '../../suite/ui/menus.ts';
import { markRowsDeleted } from '../edit/deletion.ts';
import type { Editor } from '../edit/editor.ts';
import { revisionNow } from '../edit/reviewer.ts';
import { type CellRange, cellsOf, columnsIn, spansOf, tableAround } from '../edit/spans.ts';
import { ensureStyles, findStyle } from '../edit/styles.ts';
import {
  borderCells,
  type BorderPlace,
  deleteColumns,
  deleteRows,
  formatCells,
  inCell,
  inRowThatStays,
  insertColumns,
  insertRows,
  mergeCells,
  newTable,
  type Separator,
  sized,
  splitCell,
  tableFromText,
  textFromTable,
  withGrid,
  withoutTable,
} from '../edit/tables.ts';
import { caretAt, changedProps, insertBlocks, wholeOf } from '../edit/text-changes.ts';
import { newKey, type Paragraph, type Table } from '../model/blocks.ts';
import type { Doc } from '../model/document.ts';
import { paragraphsIn, placeOf, type Point, replaceBlocks } from '../model/places.ts';
import type { CellProps, TableProps } from '../model/props.ts';
import { edited, editedFrom } from '../../suite/source/origins.ts';
import { lengthField } from './lengths.ts';
import { anchorOf } from './text-commands.ts';

/** The chosen cells of the table at the caret: one, if no more are selected. */
export function chosenCells(editor: Editor): CellRange | undefined {
  // A selection that cellsOf takes as cells gives the range at once. Otherwise the range is the
  // one cell around selection.f: around.cell counts cells within the row, while c1 and c2 count
  // grid columns, so columnsIn translates between them. A cell that covers grid columns 2 to 4
  // gives c1 = 2 and c2 = 4. Outside a table the result is undefined, which the commands use as
  // their test for being in one.
  const { selection, doc } = editor;
  if (!selection) return undefined;
  const range = cellsOf(doc, selection);
  if (range) return range;
  const around = tableAround(doc, selection.f.key);
  const row = around?.table.rows[around.row];
  const cell = row && around && columnsIn(row)[around.cell];
  if (!around || !cell) return undefined;
  return { table: around.table, place: around.place, r1: around.row, r2: around.row, c1: cell.from, c2: cell.to };
}

/** The width of the text column at the caret. */
export type ColumnWidth = () => number;

/**
 * The menu lists the entries in this order, and the place in each is handed to borderCells as it
 * stands.
 */
const BORDERS: readonly (readonly [place: BorderPlace, label: string, icon: string])[] = [
  ['all', '&All Borders', 'bordersAll'],
  ['outside', '&Outside Borders', 'bordersOut'],
  ['inside', '&Inside Borders', 'bordersIn'],
  ['none', '&No Border', 'bordersNone'],
  ['top', '&Top Border', 'bordersTop'],
  ['bottom', '&Bottom Border', 'bordersBottom'],
  ['left', '&Left Border', 'bordersLeft'],
  ['right', '&Right Border', 'bordersRight'],
];

/**
 * The column width comes as a function because it depends on where the caret is: it is read when a
 * table is made, not when the commands are registered.
 */
export function addTableCommands(editor: Editor, columnWidth: ColumnWidth): void {
  // These conditions are functions so that each check sees the present selection and not the one
  // at registration.
  const mayEdit = () => !editor.readOnly && editor.selection !== null;
  const inTable = () => mayEdit() && chosenCells(editor) !== undefined;
  cmd('insertTable', {
    label: '&Table...',
    icon: 'table',
    enabled: mayEdit,
    run: (_, context) => chooseSize(editor, columnWidth, anchorOf(context)),
  });

  /** Changes the table around the caret, which stays in its cell or goes to another. */
  const change = (
    label: string,
    make: (range: CellRange) => Table | null,
    at?: (table: Table, range: CellRange) => Point | undefined,
  ) =>
    editor.edit(label, (doc) => {
      // Read when the command runs, so the range fits the selection of that moment. Without a
      // table at the caret the edit gets null and has no new document to take over.
      const range = chosenCells(editor);
      if (!range) return null;
      // A null from make means that nothing is left of the table, so the block itself is taken out
      // instead of being replaced by an empty one.
      const table = make(range);
      if (!table) return withoutTable(doc, range.place);
      const changed = replaceBlocks(doc, range.place, 1, [table]);
      // The point is looked up in the new table, but with the row and column numbers of the old
      // range. If at is missing or finds nothing, the top left chosen cell is tried; if that is
      // gone too, no point is passed on.
      const point = at?.(table, range) ?? inCell(table, range.r1, range.c1);
      return { doc: changed, ...(point && { at: point }) };
    });
  /** As many as are selected. A single cell counts as one, however many columns it takes. */
  const newColumns = (c1: number, c2: number) =>
    editor.selection && cellsOf(editor.doc, editor.selection) ? c2 - c1 + 1 : 1;
  // Registers a command that needs the caret in an editable table, unless another condition is
  // given. The icon and key are left off when they are missing, so that cmd does not see them as
  // undefined entries.
  const table = (
    id: string,
    label: string,
    run: () => unknown,
    { icon, enabled = inTable, key }: { icon?: string; enabled?: () => boolean; key?: string } = {},
  ) => cmd(id, { label, ...(icon && { icon }), ...(key && { key }), enabled, run });

  // With rows 2 to 4 chosen, three rows go in at index 2. No point is given for the caret, because
  // the fallback to r1 already lands in the first of the new rows.
  table(
    'rowAbove',
    'Insert Row &Above',
    () =>
      change('Insert Row', ({ table: own, r1, r2 }) => insertRows(own, r1, r2 - r1 + 1, r1, revisionNow(editor.doc))),
    { icon: 'rowAbove' },
  );
  // With rows 2 to 4 chosen, three rows go in at index 5, next to row 4. The caret needs its own
  // point here, since r1 still means an old row and the first new one is r2 + 1.
  table(
    'rowBelow',
    'Insert Row &Below',
    () =>
      change(
        'Insert Row',
        ({ table: own, r1, r2 }) => insertRows(own, r2 + 1, r2 - r1 + 1, r2, revisionNow(editor.doc)),
        (made, { r2, c1 }) => inCell(made, r2 + 1, c1),
      ),
    { icon: 'rowBelow' },
  );
  // The new columns take the index c1, so the fallback point of the change is in the first of
  // them.
  table(
    'colLeft',
    'Insert Column to the &Left',
    () => change('Insert Column', ({ table: own, c1, c2 }) => insertColumns(own, c1, newColumns(c1, c2), c1)),
    { icon: 'colLeft' },
  );
  // The new columns start behind the last chosen one, and the caret follows to c2 + 1. For a cell
  // over grid columns 1 to 3 that is column 4, not column 2.
  table(
    'colRight',
    'Insert Column to the &Right',
    () =>
      change(
        'Insert Column',
        ({ table: own, c1, c2 }) => insertColumns(own, c2 + 1, newColumns(c1, c2), c2),
        (made, { r1, c2 }) => inCell(made, r1, c2 + 1),
      ),
    { icon: 'colRight' },
  );
  // While revisionNow gives a revision, the rows stay in the table and are marked as deleted.
  // Without one they are taken out at once.
  const withoutRows = (own: Table, from: number, to: number) => {
    const revision = revisionNow(editor.doc);
    return revision ? markRowsDeleted(own, from, to, revision) : deleteRows(own, from, to);
  };
  // Marked rows are still in the table after this, so the caret cannot simply go to r1:
  // inRowThatStays picks the point in what is left.
  table(
    'deleteRow',
    'Delete &Rows',
    () =>
      change(
        'Delete Rows',
        ({ table: own, r1, r2 }) => withoutRows(own, r1, r2),
        (left, { r1, c1 }) => inRowThatStays(left, r1, c1),
      ),
    {
      icon: 'deleteRow',
    },
  );
  table(
    'deleteCol',
    'Delete &Columns',
    () => change('Delete Columns', ({ table: own, c1, c2 }) => deleteColumns(own, c1, c2)),
    { icon: 'deleteCol' },
  );
  // Goes through the rows instead of dropping the block, so that a tracked deletion marks the
  // whole table just as it marks single rows. When deleteRows has nothing left to return, change
  // removes the block.
  table(
    'deleteTable',
    'Delete &Table',
    () => change('Delete Table', ({ table: own }) => withoutRows(own, 0, own.rows.length - 1)),
    { icon: 'deleteTable' },
  );
  // Asks cellsOf and not chosenCells, since the latter also answers for a lone caret, and one cell
  // has nothing to merge with.
  const isMany = () => {
    const range = editor.selection && cellsOf(editor.doc, editor.selection);
    return mayEdit() && Boolean(range);
  };
  table('mergeCells', '&Merge Cells', () => change('Merge Cells', (range) => mergeCells(range.table, range)), {
    icon: 'mergeCells',
    enabled: isMany,
  });
  // The dialog is given change, so that its result is put into the document and the caret placed
  // in the same way as for the commands here.
  table('splitCells', '&Split Cells...', () => openSplit(editor, change), { icon: 'splitCells' });
  table('splitTable', 'S&plit Table', () => splitTable(editor), { icon: 'splitTable' });
  table('distributeCols', 'Distribute Colu&mns Evenly', () =>
    change('Distribute Columns', ({ table: own, c1, c2 }) => {
      // A range within one grid column stands for the whole table. With widths 50, 100 and 150,
      // choosing the last two makes both 125, and a caret in a cell of one column makes all three
      // 100. The sum of the widths stays the same.
      const [from, to] = c2 > c1 ? [c1, c2] : [0, own.grid.length - 1];
      const width = own.grid.slice(from, to + 1).reduce((sum, each) => sum + each, 0) / (to - from + 1);
      return withGrid(
        own,
        own.grid.map((old, i) => (i >= from && i <= to ? width : old)),
      );
    }),
  );
  // The first chosen row decides for the whole range, both for the check mark and for the
  // direction in which the command switches.
  const isHeading = () => {
    const range = chosenCells(editor);
    return range?.table.rows[range.r1]?.trPr.header === true;
  };
  cmd('headingRows', {
    label: '&Heading Rows Repeat',
    icon: 'headingRows',
    enabled: inTable,
    checked: isHeading,
    // The new state is settled before the change, so that all rows get the same value. With row 2
    // as the last one chosen, rows 0, 1 and 2 are switched together, and the rows below keep what
    // they have.
    run: () => {
      const isOn = !isHeading();
      change('Heading Rows', ({ table: own, r2 }) => ({
        ...editedFrom({ ...own }, own),
        // Only rows from the first on can be repeated.
        rows: own.rows.map((row, r) =>
          r > r2 ? row : edited(row, { trPr: changedProps(row.trPr, { header: isOn ? true : undefined }) }),
        ),
      }));
    },
  });
  // Only the vertical alignment is named in the new properties; the old ones are not needed to
  // work it out, so the callback ignores them.
  for (const [id, valign, label] of [
    ['cellTop', 'top', 'Align &Top'],
    ['cellMiddle', 'center', 'Align M&iddle'],
    ['cellBottom', 'bottom', 'Align &Bottom'],
  ] as const) {
    table(id, label, () => change('Alignment', (range) => formatCells(range.table, range, () => ({ valign }))), {
      icon: { cellTop: 'alignT', cellMiddle: 'alignM', cellBottom: 'alignB' }[id],
    });
  }
  cmd('cellShading', {
    label: 'Cell S&hading...',
    icon: 'fillColor',
    enabled: inTable,
    run: (_, context) =>
      colorMenu(anchorOf(context), { mode: 'fill', scheme: false }, (pick) => {
        // A picked colour loses its number sign, as shades are stored without it. A pick that is
        // no string is stored as 'auto'.
        const shade = typeof pick === 'string' ? pick.replace('#', '') : 'auto';
        // The selection is kept, so that the same cells can be given borders or another shade
        // right afterwards.
        keepSelection(editor, 'Shading', (range) => formatCells(range.table, range, () => ({ shade })));
      }),
  });
  cmd('cellBorders', {
    label: 'Cell Bor&ders',
    icon: 'bordersAll',
    enabled: inTable,
    run: (_, context) => openMenu(borderEntries(editor), anchorOf(context)),
  });
  table('tableProps', 'Table P&roperties...', () => openProps(editor), { icon: 'tableProps' });
  table('tableToText', 'Convert Table to Te&xt', () => toText(editor), { icon: 'tableToText' });
  cmd('textToTable', {
    label: 'Convert Text to Ta&ble...',
    // Needs selected text outside any table, because the selected paragraphs are what the new
    // table is made from.
    enabled: () => mayEdit() && !editor.collapsed() && chosenCells(editor) === undefined,
    run: () => openFromText(editor, columnWidth),
  });
  for (const [id, label, pick] of [
    ['selectTable', 'Select &Table', 'all'],
    ['selectRow', 'Select &Row', 'row'],
    ['selectColumn', 'Select &Column', 'column'],
  ] as const) {
    cmd(id, {
      label,
      icon: 'selectTable',
      // Selecting changes nothing in the document, so these commands are open in a read-only one
      // too.
      enabled: () => chosenCells(editor) !== undefined,
      run: () => selectCells(editor, pick),
    });
  }
  cmd('nextCell', {
    label: 'Next Cell',
    enabled: () => chosenCells(editor) !== undefined,
    run: () => toCell(editor, 1),
  });
  cmd('previousCell', {
    label: 'Previous Cell',
    enabled: () => chosenCells(editor) !== undefined,
    run: () => toCell(editor, -1),
  });
}

/** Changes the chosen cells, which stay chosen. */
function keepSelection(editor: Editor, label: string, make: (range: CellRange) => Table): void {
  // Neither a point nor a selection is returned, so the edit names no new place for the caret. The
  // table from make therefore has to keep the paragraphs the selection points to.
  editor.edit(label, (doc) => {
    const range = chosenCells(editor);
    return range ? { doc: replaceBlocks(doc, range.place, 1, [make(range)]) } : null;
  });
}

/**
 * Each entry looks up the chosen cells when it is run, not when the menu is built.
 */
export const borderEntries = (editor: Editor): MenuEntry[] =>
  BORDERS.map(([place, label, icon]) => ({
    label,
    icon,
    run: () => keepSelection(editor, 'Borders', (range) => borderCells(range.table, range, place)),
  }));

/* ------------------------------------------------------------------ new ones */

/** The style with lines, wherever the document has it. */
function withGridStyle(doc: Doc): { doc: Doc; style?: string } {
  // The document returned here may hold styles the old one lacked, so callers must go on with it;
  // a table put into the old document could name a style that is not there. The id is looked up by
  // the style's name, and left off if there is none.
  const styled = ensureStyles(doc, ['TableNormal', 'TableGrid']);
  const style = findStyle(styled, 'Table Grid')?.id;
  return { doc: styled, ...(style && { style }) };
}

/**
 * The steps build on one another: styles first, then the selected content is cleared, then the
 * table goes in at the point which the clearing returns. Each step takes the document of the one
 * before, or that one's work would be lost. The caret ends up in the first cell.
 */
export function insertTable(editor: Editor, rows: number, columns: number, width: number): void {
  editor.edit('Insert Table', (doc, selection) => {
    const { doc: styled, style } = withGridStyle(doc);
    const cleared = editor.cleared(styled, selection);
    const table = newTable(rows, columns, { width, ...(style && { style }) });
    const { doc: made } = insertBlocks(cleared.doc, cleared.at, [table]);
    const at = inCell(table, 0, 0);
    return { doc: made, ...(at && { at }) };
  });
}

/**
 * The squares offer ten columns and eight rows; larger tables are made through the dialog below
 * them.
 */
const COLUMNS = 10;
const ROWS = 8;

/** What an arrow key adds to the size. */
const STEPS: Record<string, { rows: number; columns: number }> = {
  ArrowRight: { rows: 0, columns: 1 },
  ArrowLeft: { rows: 0, columns: -1 },
  ArrowDown: { rows: 1, columns: 0 },
  ArrowUp: { rows: -1, columns: 0 },
};

/** A field of squares, of which the user takes as many as the table is to have. */
function chooseSize(editor: Editor, columnWidth: ColumnWidth, anchor: { left: number; bottom: number }): void {
  const label = h('div', { class: 'ts-label', translate: 'no' }, '1 × 1');
  // The squares are numbered row by row, so one number holds both sizes. Square 23 is in row 23 /
  // 10 = 2 and column 23 % 10 = 3, counted from 0, and stands for a table of 3 rows and 4 columns.
  const cells = Array.from({ length: ROWS * COLUMNS }, (_, i) => h('span', { class: 'ts-cell', 'data-i': i }));
  const grid = h('div', { class: 'ts-grid', tabindex: -1 }, cells);
  let size = { rows: 1, columns: 1 };
  const show = () => {
    label.textContent = `${size.columns} × ${size.rows}`;
    // Lights the rectangle from the top left corner. For 4 columns and 3 rows these are squares 0
    // to 3, 10 to 13 and 20 to 23.
    for (const [i, cell] of cells.entries())
      cell.classList.toggle('on', i % COLUMNS < size.columns && Math.floor(i / COLUMNS) < size.rows);
  };
  // Lights the first square before the menu opens, to match the label and the size that Enter
  // would take.
  show();
  openMenu(
    [
      {
        custom: (close) => {
          // One listener serves all squares, because pointerover bubbles. Over the grid itself
          // there is no data-i; the number is then NaN and the last size stays.
          grid.addEventListener('pointerover', ({ target }) => {
            const i = Number((target as HTMLElement).dataset.i ?? Number.NaN);
            if (Number.isNaN(i)) return;
            size = { rows: Math.floor(i / COLUMNS) + 1, columns: (i % COLUMNS) + 1 };
            show();
          });
          // The menu is closed before the document is changed, and the column width is read only
          // at this point.
          const insert = () => {
            close();
            insertTable(editor, size.rows, size.columns, columnWidth());
          };
          grid.addEventListener('click', insert);
          grid.addEventListener('keydown', (event) => {
            // Keys belong to the menu once one of its entries is active, and so does the down
            // arrow from the last row of squares. Returning without preventDefault leaves the
            // event to it.
            const isRowChosen = grid.closest('.menu')?.querySelector('.act');
            const isBelow = event.key === 'ArrowDown' && size.rows === ROWS;
            // The entry below the squares is the menu's own.
            if (isRowChosen || isBelow) return;
            const step = STEPS[event.key];
            if (step) {
              // Rows need no upper limit here, because a step down from the last row has already
              // returned above. Columns stop at 1 and 10.
              size = {
                rows: Math.max(1, size.rows + step.rows),
                columns: Math.min(COLUMNS, Math.max(1, size.columns + step.columns)),
              };
              show();
            } else if (event.key === 'Enter') insert();
            else return;
            // Reached only by keys that were used here; any other key has returned and keeps its
            // usual effect.
            event.preventDefault();
          });
          return h('div', { class: 'table-size' }, grid, label);
        },
      },
      '-',
      { label: '&Insert Table...', run: () => openSize(editor, columnWidth) },
    ],
    anchor,
  );
  // The focus can only be set after openMenu has put the grid on the page. The tabindex of -1 lets
  // a script focus it, which the arrow keys depend on.
  grid.focus({ preventScroll: true });
}

function openSize(editor: Editor, columnWidth: ColumnWidth): void {
  // Goes beyond what the squares offer: up to 63 columns and 1000 rows, in whole numbers.
  const columns = spin({ value: 3, min: 1, max: 63, dec: 0 });
  const rows = spin({ value: 3, min: 1, max: 1000, dec: 0 });
  dialog({
    title: 'Insert Table',
    body: h('div', null, field('Number of &columns:', columns), field('Number of &rows:', rows)),
    buttons: [
      { label: 'OK', primary: true, onClick: () => insertTable(editor, rows.get(), columns.get(), columnWidth()) },
      { label: 'Cancel', cancel: true },
    ],
  });
}

function openFromText(editor: Editor, columnWidth: ColumnWidth): void {
  const separator = select(
    [
      ['\t', 'Tabs'],
      [',', 'Commas'],
      [';', 'Semicolons'],
      ['\n', 'Paragraphs'],
    ],
    '\t',
  );
  const apply = () =>
    editor.edit('Convert Text to Table', (doc, selection) => {
      const { doc: styled, style } = withGridStyle(doc);
      const paragraphs = spansOf(styled, selection).map(({ p }) => p);
      const [first, last] = [paragraphs[0], paragraphs.at(-1)];
      const [start, end] = first && last ? [placeOf(styled, first.key), placeOf(styled, last.key)] : [];
      // Both ends must lie in the same list of blocks, as replaceBlocks swaps a run of neighbours.
      // A selection that starts in the body and ends inside a table cell is turned down. The paths
      // are compared as strings, since equal contents in two arrays would not be equal by ===.
      if (!start || !end || String(start.path) !== String(end.path)) return null;
      const table = tableFromText(paragraphs, separator.value as Separator, {
        width: columnWidth(),
        ...(style && { style }),
      });
      // The last paragraph may carry the properties of its section. They move to the empty
      // paragraph behind the table, or the section would lose them with the text that is replaced.
      const section = last?.pPr.section;
      const after: Paragraph = { t: 'p', key: newKey(), pPr: section ? { section } : {}, runs: [] };
      // Both ends count: paragraphs at index 4 to 6 are 6 - 4 + 1 = 3 blocks, and the table and
      // the paragraph behind it take their place.
      const made = replaceBlocks(styled, start, end.i - start.i + 1, [table, after]);
      const at = inCell(table, 0, 0);
      return { doc: made, ...(at && { at }) };
    });
  dialog({
    title: 'Convert Text to Table',
    body: field('&Separate text at:', separator),
    buttons: [
      { label: 'OK', primary: true, onClick: apply },
      { label: 'Cancel', cancel: true },
    ],
  });
}

function toText(editor: Editor): void {
  editor.edit('Convert Table to Text', (doc) => {
    const range = chosenCells(editor);
    if (!range) return null;
    // The whole table is converted, whichever cells are chosen. The new paragraphs are then
    // selected as a whole.
    const paragraphs = textFromTable(range.table);
    const whole = wholeOf(paragraphs);
    return { doc: replaceBlocks(doc, range.place, 1, paragraphs), ...(whole && { selection: whole }) };
  });
}

/* -------------------------------------------------------------------- cells */

type ChangeTable = (label: string, make: (range: CellRange) => Table | null) => unknown;

function openSplit(editor: Editor, change: ChangeTable): void {
  const columns = spin({ value: 2, min: 1, max: 20, dec: 0 });
  const rows = spin({ value: 1, min: 1, max: 20, dec: 0 });
  const apply = () => {
    // The cell is looked up when OK is pressed. Just the one around selection.f is split, even if
    // several are chosen, while the table comes from the range that change finds.
    const around = editor.selection && tableAround(editor.doc, editor.selection.f.key);
    if (around) change('Split Cells', ({ table }) => splitCell(table, around, columns.get(), rows.get()));
  };
  dialog({
    title: 'Split Cells',
    body: h('div', null, field('Number of &columns:', columns), field('Number of &rows:', rows)),
    buttons: [
      { label: 'OK', primary: true, onClick: apply },
      { label: 'Cancel', cancel: true },
    ],
  });
}

function splitTable(editor: Editor): void {
  editor.edit('Split Table', (doc) => {
    const range = chosenCells(editor);
    // Above the first row there is nothing to split off, and the upper table would have no rows.
    if (!range || range.r1 === 0) return null;
    const { table, place, r1 } = range;
    const upper = edited(table, { rows: table.rows.slice(0, r1) });
    const p = { t: 'p' as const, key: newKey(), pPr: {}, runs: [] };
    // With five rows and the caret in row 2, the upper table keeps rows 0 and 1 and the lower gets
    // 2 to 4. The upper one keeps the old key, so the lower needs a new one to be told apart. The
    // empty paragraph separates the two tables and takes the caret.
    const lower: Table = { ...table, key: newKey(), rows: table.rows.slice(r1) };
    return { doc: replaceBlocks(doc, place, 1, [upper, p, editedFrom(lower, table)]), at: { key: p.key, o: 0 } };
  });
}

function selectCells(editor: Editor, what: 'all' | 'row' | 'column'): void {
  const range = chosenCells(editor);
  if (!range) return;
  const { table, r1, r2, c1, c2 } = range;
  const [rows, columns] = [table.rows.length - 1, table.grid.length - 1];
  // The two corners span the choice. For a row they run from column 0 to the last one in rows r1
  // to r2; for a column, from row 0 to the last one in columns c1 to c2. If either corner has no
  // point, the selection stays as it was.
  const a = inCell(table, what === 'row' ? r1 : 0, what === 'column' ? c1 : 0);
  const f = inCell(table, what === 'row' ? r2 : rows, what === 'column' ? c2 : columns, true);
  if (a && f) editor.select({ a, f });
}

/** Tab goes to the next cell, and from the last one into a new row. */
function toCell(editor: Editor, direction: 1 | -1): void {
  const { selection, doc } = editor;
  const around = selection && tableAround(doc, selection.f.key);
  if (!around) return;
  const { table, place, row } = around;
  // Puts the cells in reading order. Here c is the index within the row and not a grid column,
  // which is also how around.cell counts.
  const cells = table.rows.flatMap((own, r) => own.cells.map((cell, c) => ({ cell, r, c })));
  const at = cells.findIndex(({ r, c }) => r === row && c === around.cell);
  // The cells before the present one are reversed so that the nearest comes first. From cell 3 of
  // 0 to 5, forward gives 4 and 5, backward 2, 1 and 0.
  const rest = direction > 0 ? cells.slice(at + 1) : cells.slice(0, at).toReversed();
  // A cell marked 'continue' is the lower part of a vertical merge and has no place of its own to
  // go to.
  const next = rest.find(({ cell }) => cell.tcPr.merge !== 'continue');
  if (next) {
    const whole = wholeOf(Array.from(paragraphsIn(next.cell.blocks)));
    if (whole) editor.select(whole, { reveals: true });
  } else if (direction > 0) {
    editor.edit('Insert Row', (now) => {
      // Here table is still the old one, so its row count is also the index of the new row: a
      // table of 3 rows gets row 3. Going back from the first cell adds nothing.
      const made = insertRows(table, table.rows.length, 1, table.rows.length - 1, revisionNow(editor.doc));
      const first = inCell(made, table.rows.length, 0);
      return { doc: replaceBlocks(now, place, 1, [made]), ...(first && { selection: caretAt(first) }) };
    });
  }
}

/* -------------------------------------------------------------------- props */

function openProps(editor: Editor): void {
  const range = chosenCells(editor);
  if (!range) return;
  const { table, r1, r2, c1, c2 } = range;
  const { tblPr, rows, grid } = table;
  // The dialog shows the values of the first chosen row and of the cell that starts at column c1.
  // If no cell starts there, the defaults below are shown.
  const [row, cell] = [rows[r1], rows[r1] && columnsIn(rows[r1]).find(({ from }) => from === c1)?.cell];
  const align = select(
    [
      ['left', 'Left'],
      ['center', 'Center'],
      ['right', 'Right'],
    ],
    tblPr.align ?? 'left',
  );
  // A negative indent is allowed, which moves the table out past the left edge of the text.
  const indent = lengthField(tblPr.indent ?? 0, { min: -1584 });
  const hasHeight = check('Specify &height', row?.trPr.height !== undefined);
  const height = lengthField(row?.trPr.height ?? 14);
  const exact = select(
    [
      ['atLeast', 'At least'],
      ['exact', 'Exactly'],
    ],
    row?.trPr.heightRule ?? 'atLeast',
  );
  const whole = check("Rows don't &break across pages", row?.trPr.whole);
  // Shows the mean of the chosen columns: widths of 60 and 90 give 75. OK gives each of them the
  // value in this field.
  const width = lengthField(grid.slice(c1, c2 + 1).reduce((sum, each) => sum + each, 0) / (c2 - c1 + 1));
  const valign = select(
    [
      ['top', 'Top'],
      ['center', 'Center'],
      ['bottom', 'Bottom'],
    ],
    cell?.tcPr.valign ?? 'top',
  );
  const apply = () => {
    // Left and an indent of 0 are what the fields show when nothing is set, so they are passed as
    // undefined instead of as values of their own.
    const set: Partial<TableProps> = {
      align: align.value === 'left' ? undefined : (align.value as TableProps['align']),
      indent: indent.points() || undefined,
    };
    keepSelection(editor, 'Table Properties', () => {
      // Each step takes the table of the one before: column widths, then cell alignment, then row
      // properties. Going back to the first table on the way would drop the earlier steps, and
      // sized comes last so that it sees them all.
      const columns = withGrid(
        table,
        grid.map((old, i) => (i >= c1 && i <= c2 ? width.points() : old)),
      );
      const aligned = formatCells(columns, range, () => ({ valign: valign.value as CellProps['valign'] }));
      const sizedRows = aligned.rows.map((own, r) => {
        if (r < r1 || r > r2) return own;
        // The height and its rule go together: without the check mark both are cleared, so that no
        // rule is left without a height.
        const trPr = changedProps(own.trPr, {
          height: hasHeight.input.checked ? height.points() : undefined,
          heightRule: hasHeight.input.checked ? (exact.value as 'exact') : undefined,
          whole: whole.input.checked ? true : undefined,
        });
        return edited(own, { trPr });
      });
      return sized(edited(aligned, { tblPr: changedProps(tblPr, set), rows: sizedRows }));
    });
  };
  dialog({
    title: 'Table Properties',
    width: 420,
    body: h(
      'div',
      null,
      field('&Alignment:', align),
      field('&Indent from left:', indent),
      hasHeight,
      field('Row h&eight:', height),
      field('Row height &is:', exact),
      whole,
      field('Column &width:', width),
      field('&Vertical alignment:', valign),
    ),
    buttons: [
      { label: 'OK', primary: true, onClick: apply },
      { label: 'Cancel', cancel: true },
    ],
  });
}

/*
 * Registers the commands that sort, filter and make tables, and puts the filter buttons on the
 * grid. Each command works out its target from the selection when it runs: a table around the
 * active cell comes first, then the list around it or the selected cells. The quick sorts, the
 * sort dialog and the filter panel all end in one inner `sort`, which checks permission and keeps
 * the filter's record of the order. Changes are made inside `workspace.edit`, so that each is one
 * named step.
 */
import { h } from '../../suite/core/dom.ts';
import { t } from '../../suite/page/i18n.ts';
import { cmd } from '../../suite/ui/commands.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { check, field, select, type SelectOption } from '../../suite/ui/fields.ts';
import { openMenu } from '../../suite/ui/menus.ts';
import { msg } from '../../suite/ui/message.ts';
import { prompt } from '../../suite/ui/prompts.ts';
import { below } from '../../suite/ui/toolbar.ts';
import {
  addFilter,
  applyFilters,
  changeFilter,
  filterAt,
  type FilterPlace,
  filtersOf,
  listAt,
  withNewRows,
} from '../data/filter.ts';
import { filterEntries } from '../data/filter-panel.ts';
import { hasHeads, sortCells, type SortOptions } from '../data/sort.ts';
import { addTable, dissolveTable, renameTable, toggleTotals } from '../data/tables.ts';
import { BUTTON_ICONS, type CellButton, type CellButtons } from '../grid/cell-buttons.ts';
import { type Place, regionAround } from '../grid/moves.ts';
import {
  columnName,
  contains,
  intersection,
  isOneCell,
  type SheetRange,
  wholeColumns,
  wholeRows,
} from '../model/ranges.ts';
import { shownText } from '../model/shown-text.ts';
import type { SortKey } from '../model/tables.ts';
import type { Workspace } from '../workspace.ts';
import { faultInName } from './name-commands.ts';

interface SortArea {
  /** Without its head row. */
  range: SheetRange;
  /**
   * When true, the heads stand in the row just above `range`; `askSort` relies on that to find
   * them.
   */
  heads: boolean;
}

/**
 * The functions inside read `workspace.sheet` and the selection at each call and don't keep them,
 * because both change while the commands stay registered.
 */
export function addDataCommands(workspace: Workspace, buttons: CellButtons): void {
  // Called without its object from here on, so it must not depend on `this`.
  const { mayEditCells } = workspace;
  // Without an argument it looks at the active cell.
  const tableHere = ({ r, c }: Place = workspace.selection) =>
    workspace.sheet.tables.find(({ range }) => contains(range, r, c));

  /** By a single cell or the heading of a column, one means the list around it: alone, a column would leave its rows. */
  function placeInList(range: SheetRange): Place | null {
    const { sheet, selection } = workspace;
    if (isOneCell(range)) return selection;
    const { c1: c, c2 } = range;
    // For a single whole column, its last cell with a value stands for the list. With column C
    // selected and its last value in row 10, the result is r 9, c 2, counted from zero. An empty
    // column or any other range gives -1 and so null.
    const r = wholeColumns(range) && c === c2 ? sheet.rows.findLastIndex((row) => row?.cells[c]?.v != null) : -1;
    return r < 0 ? null : { r, c };
  }

  /** What is to be sorted: the selected cells, or the whole list that they stand for. */
  function sortArea(): SortArea | null {
    const { sheet, selection } = workspace;
    const [only] = selection.ranges;
    // Several ranges have no common row order, so the command stops with a message. Callers treat
    // null as nothing to do.
    if (!only || selection.ranges.length > 1) {
      void msg('That command cannot be used on multiple selections.', { icon: 'warn' });
      return null;
    }
    const place = placeInList(only);
    // Even when several cells are selected, a table around the active cell is sorted whole.
    const table = tableHere(place ?? selection);
    if (table) {
      const { range, headerRow, totalsRow } = table;
      return {
        heads: headerRow,
        range: { ...range, r1: range.r1 + Number(headerRow), r2: range.r2 - Number(totalsRow) },
      };
    }
    const used = sheet.used();
    // A place means the list around it; without one, the selected cells are taken exactly as they
    // are.
    const range = place ? (listAt(sheet, place.r, place.c) ?? regionAround(sheet, place)) : only;
    // Cut to the cells in use, so whole columns don't run to the end of the sheet. An empty sheet
    // gives null.
    const area = used && intersection(range, used);
    if (!area) return null;
    // A filter that starts on the same row settles that this row holds heads; otherwise `hasHeads`
    // judges by the cells.
    const heads = (place && sheet.filter?.range.r1 === area.r1) || hasHeads(sheet, area);
    return { heads, range: heads ? { ...area, r1: area.r1 + 1 } : area };
  }

  function sort({ range }: SortArea, keys: readonly SortKey[], options: SortOptions = {}): void {
    const { sheet } = workspace;
    // Checked before the step opens, so a refused sort leaves no step behind.
    if (workspace.isForbidden('sort') || !workspace.mayChange([range])) return;
    workspace.edit('Sort', () => {
      sortCells(sheet, range, keys, options);
      const place = filtersOf(sheet).find(({ filter }) => intersection(filter.range, range));
      // A sort across, or one that touches no filter, leaves no record in a filter.
      if (!place || options.across) return;
      const sorted = { range, keys, matchCase: options.matchCase ?? false };
      // The filter remembers the sort; the grid's buttons read its first key to show which column
      // is sorted.
      changeFilter(sheet, place, { ...withNewRows(sheet, place).filter, sorted });
    });
  }
  // A key covers the sorted rows in one column: for A2:D10 and c 2 it is C2:C10.
  const keyFor = (range: SheetRange, c: number, descending: boolean): SortKey => ({
    range: { ...range, c1: c, c2: c },
    descending,
  });
  // The id also names the icon. The sort key is the column of the active cell.
  const quick = (id: string, label: string, descending: boolean) =>
    cmd(id, {
      label,
      icon: id,
      enabled: mayEditCells,
      run: () => {
        const area = sortArea();
        if (area) sort(area, [keyFor(area.range, workspace.selection.c, descending)]);
      },
    });
  quick('sortAsc', 'Sort &Ascending', false);
  quick('sortDesc', 'Sort &Descending', true);
  cmd('sort', {
    label: '&Sort...',
    icon: 'sortAsc',
    enabled: mayEditCells,
    run: async () => {
      const area = sortArea();
      if (!area) return;
      const wanted = await askSort(workspace, area);
      // The dialog's range replaces the guessed one, because the user may have changed whether
      // there is a head row.
      if (wanted) sort({ ...area, range: wanted.range }, wanted.keys, wanted.options);
    },
  });

  /* ------------------------------------------------------------------- filters */

  const filterHere = (): FilterPlace | undefined => {
    const table = tableHere();
    const places = filtersOf(workspace.sheet);
    // Inside a table only that table's filter counts, even if it has none. Outside, it is the
    // sheet's own filter, wherever on the sheet it stands.
    return table ? places.find((place) => place.table === table) : places.find((place) => !place.table);
  };
  cmd('autoFilter', {
    label: 'Auto&Filter',
    icon: 'filter',
    key: 'Ctrl+Shift+L',
    enabled: mayEditCells,
    checked: () => filterHere() !== undefined,
    run: () => {
      const { sheet, selection, wb } = workspace;
      if (workspace.isForbidden('autoFilter')) return;
      const place = filterHere();
      const table = tableHere();
      // The command is a switch: an existing filter is removed, and only without one does the code
      // below add a new one.
      if (place) {
        workspace.edit('AutoFilter', () => changeFilter(sheet, place, null));
        return;
      }
      const [only] = selection.ranges;
      // In order: the whole table, the selected cells if more than one, or the region around the
      // active cell.
      const range = table?.range ?? (only && !isOneCell(only) ? only : regionAround(sheet, selection));
      const used = sheet.used();
      const area = used && intersection(range, used);
      if (!area) {
        void msg('There is nothing to filter here. Select a cell within your data first.', { icon: 'info' });
        return;
      }
      // Two filters over the same cells are a damaged file for other programs.
      if (!table && sheet.tables.some((other) => intersection(other.range, area))) {
        void msg('A table cannot overlap another table.', { icon: 'warn' });
        return;
      }
      workspace.edit('AutoFilter', () => {
        if (!table) {
          addFilter(sheet, area);
          return;
        }
        const filter = { range: area, columns: new Map() };
        // The total row stays outside the filter, or it could be hidden with the data. A1:C10 with
        // totals is filtered as A1:C9.
        const last = { ...area, r2: area.r2 - Number(table.totalsRow) };
        const tables = sheet.tables.map((one) =>
          one === table ? { ...one, filter: { ...filter, range: last } } : one,
        );
        // A new array goes through the history and the old records stay untouched, so the step can
        // be undone.
        wb.history.set(sheet, 'tables', tables);
      });
    },
  });
  // A filter without conditions only shows its buttons and doesn't count as filtering.
  const isFiltered = () => filtersOf(workspace.sheet).some(({ filter }) => filter.columns.size > 0);
  cmd('clearFilter', {
    label: '&Clear Filters',
    enabled: () => mayEditCells() && isFiltered(),
    run: () => {
      const { sheet } = workspace;
      if (workspace.isForbidden('autoFilter')) return;
      workspace.edit('Clear Filters', () => {
        // Each change makes new records, so the next filter is looked for anew.
        for (let place = filtersOf(sheet).find(({ filter }) => filter.columns.size > 0); place;) {
          // Empties the conditions but keeps the filter and its buttons. Each pass leaves one
          // fewer filter with conditions, so the loop ends.
          changeFilter(sheet, place, { ...place.filter, columns: new Map() });
          place = filtersOf(sheet).find(({ filter }) => filter.columns.size > 0);
        }
      });
    },
  });
  cmd('reapplyFilter', {
    label: '&Reapply Filters',
    enabled: () => mayEditCells() && isFiltered(),
    run: () => {
      const { sheet } = workspace;
      workspace.edit('Reapply Filters', () => {
        // Only the sheet's own filter passes through `withNewRows` here; a sheet that has just
        // table filters goes to `applyFilters`.
        const place = sheet.filter && withNewRows(sheet, { filter: sheet.filter, table: null });
        if (place) changeFilter(sheet, place, place.filter);
        else applyFilters(sheet);
      });
    },
  });

  buttons.add((viewport) => {
    const { sheet } = viewport;
    return filtersOf(sheet).flatMap(({ filter }): CellButton[] => {
      const { range } = filter;
      // One button for each column on the filter's first row: B1:D10 gives three, at columns 1, 2
      // and 3.
      return Array.from({ length: range.c2 - range.c1 + 1 }, (_, i): CellButton => {
        const [r, c] = [range.r1, range.c1 + i];
        // Conditions are keyed by the offset from the filter's first column, not by the sheet's
        // column number; `openFilter` converts in the same way.
        const isOn = filter.columns.has(i);
        const key = filter.sorted?.keys[0];
        return {
          r,
          c,
          on: 'cell',
          label: t('Filter {0}', shownText(sheet, r, c) || columnName(c)),
          icon: isOn ? BUTTON_ICONS.filtered : BUTTON_ICONS.open,
          pressed: isOn || (key?.range.c1 === c && key.range.c2 === c),
          run: (button) => openFilter(button, r, c),
        };
      });
    });
  });
  function openFilter(button: HTMLElement, r: number, c: number): void {
    const { sheet } = workspace;
    const found = filterAt(sheet, r, c);
    if (!found || workspace.isForbidden('autoFilter')) return;
    // Taken before the panel is built, so its entries and the sort below work on the same extended
    // range.
    const place = withNewRows(sheet, found);
    const { range } = place.filter;
    // The first row holds the heads and the buttons and must not be sorted along with the data.
    const data = { ...range, r1: range.r1 + 1 };
    const entries = filterEntries({
      sheet,
      place,
      column: c - range.c1,
      sort: (descending) => sort({ range: data, heads: true }, [keyFor(data, c, descending)]),
      edit: (label, change) => void workspace.edit(label, change),
    });
    openMenu(entries, below(button), { cls: 'filter-menu' });
  }

  /* -------------------------------------------------------------------- tables */

  cmd('insertTable', {
    label: 'Insert &Table...',
    icon: 'table',
    key: 'Ctrl+T',
    enabled: () => mayEditCells() && !tableHere(),
    run: async () => {
      const { sheet, selection } = workspace;
      const [only] = selection.ranges;
      const chosen = only && !isOneCell(only) ? only : regionAround(sheet, selection);
      const used = wholeColumns(chosen) || wholeRows(chosen) ? sheet.used() : chosen;
      // Of whole columns, the cells that are in use: a table needs room for its totals.
      const range = (used && intersection(chosen, used)) ?? regionAround(sheet, selection);
      const heads = check('My table has &headers', hasHeads(sheet, range));
      // Shows behind the dialog which cells will become the table, and keeps the active cell.
      workspace.select([range], selection);
      const pressed = await dialog({
        title: 'Insert Table',
        width: 320,
        body: h('div', null, h('p', null, 'The selected cells become a table.'), heads),
        buttons: [{ label: 'OK', primary: true }, { label: 'Cancel' }],
      }).done;
      // The result is the index of the pressed button, so 0 is OK. The tick box has the last word
      // on heads; `hasHeads` only sets how it starts.
      if (pressed === 0) workspace.edit('Insert Table', () => addTable(sheet, range, heads.input.checked));
    },
  });
  cmd('renameTable', {
    label: '&Rename Table...',
    enabled: () => mayEditCells() && tableHere() !== undefined,
    run: async () => {
      const table = tableHere();
      if (!table) return;
      const { sheet, wb } = workspace;
      const name = await prompt('Table name:', table.name, 'Rename Table');
      // Null means the prompt was cancelled. An unchanged name ends here too, so it makes no empty
      // step.
      if (name === null || name === table.name) return;
      const fault = faultInName(wb, name, table.name);
      if (fault) await msg(fault, { icon: 'warn' });
      else workspace.edit('Rename Table', () => renameTable(sheet, table, name));
    },
  });
  cmd('tableTotals', {
    label: '&Total Row',
    enabled: () => mayEditCells() && tableHere() !== undefined,
    // Outside a table this gives undefined, so nothing is ticked.
    checked: () => tableHere()?.totalsRow,
    run: () => {
      const table = tableHere();
      if (table) workspace.edit('Total Row', () => toggleTotals(workspace.sheet, table));
    },
  });
  cmd('dissolveTable', {
    label: 'Convert to &Range',
    // The ribbon's Table Tools tab shows by this same condition.
    enabled: () => mayEditCells() && tableHere() !== undefined,
    run: () => {
      const table = tableHere();
      if (table) workspace.edit('Convert to Range', () => dissolveTable(workspace.sheet, table));
    },
  });
}

/* ----------------------------------------------------------------- the sort dialog */

async function askSort(
  { sheet, selection }: Workspace,
  { range, heads }: SortArea,
): Promise<{ range: SheetRange; keys: SortKey[]; options: SortOptions } | null> {
  const hasHeadRow = check('My data has &headers', heads);
  const matchCase = check('&Match case', false);
  // The first row of the data with its heads, if any. `sortArea` has already cut the head row off,
  // so one row is added back.
  const first = heads ? range.r1 - 1 : range.r1;
  const names = (): SelectOption[] =>
    Array.from({ length: range.c2 - range.c1 + 1 }, (_, i) => {
      const c = range.c1 + i;
      // A head cell without text falls back to the column's letter, as do all columns when the box
      // isn't ticked.
      const own = hasHeadRow.input.checked ? shownText(sheet, first, c) : '';
      return [c, own || t('Column {0}', columnName(c))];
    });
  // Three levels of sorting. The first starts on the active cell's column, the other two on none.
  const rows = [0, 1, 2].map((i) => ({
    // The heads of columns are the sheet's own words.
    column: select([['', i === 0 ? '' : t('(none)')], ...names()], i === 0 ? selection.c : '', undefined, {
      translate: 'no',
    }),
    way: select(
      [
        ['asc', 'Ascending'],
        ['desc', 'Descending'],
      ],
      'asc',
    ),
  }));
  hasHeadRow.input.addEventListener('change', () => {
    for (const { column } of rows) {
      for (const [i, [, label]] of (names() as [number, string][]).entries()) {
        // Offset by one for the blank option at the top. Changing the labels in place keeps what
        // the user has already chosen.
        const option = column.options[i + 1];
        if (option) option.textContent = label;
      }
    }
  });
  const pressed = await dialog({
    title: 'Sort',
    width: 420,
    body: h(
      'div',
      null,
      rows.map(({ column, way }, i) =>
        h('div', { class: 'dlg-row' }, field(i === 0 ? 'Sort &by' : 'Then by', column), way),
      ),
      hasHeadRow,
      matchCase,
    ),
    buttons: [{ label: 'OK', primary: true }, { label: 'Cancel' }],
  }).done;
  if (pressed !== 0) return null;
  // With heads in row 0 and data in rows 1 to 9, `first` is 0: ticked sorts rows 1 to 9, unticked
  // rows 0 to 9.
  const sorted = { ...range, r1: hasHeadRow.input.checked ? first + 1 : first };
  const keys = rows.flatMap(({ column, way }): SortKey[] => {
    const c = Number(column.value);
    // The empty value is tested before the number is used, because Number('') is 0 and would mean
    // column A. Keys keep the order of the levels.
    return column.value === '' ? [] : [{ range: { ...sorted, c1: c, c2: c }, descending: way.value === 'desc' }];
  });
  // With no column chosen the result is the same as for Cancel.
  return keys.length > 0 ? { range: sorted, keys, options: { matchCase: matchCase.input.checked } } : null;
}

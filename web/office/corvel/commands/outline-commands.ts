/*
 * Groups rows and columns into outline levels and hides or shows the detail of a group, both by
 * command and by buttons at the headings. Commands and buttons meet in toggle, which checks the
 * protection of the axis concerned before it edits. The groups are not kept here but read from the
 * sheet with groupsOf when needed; only the answer whether a sheet has any is cached.
 */
import { cmd } from '../../suite/ui/commands.ts';
import { changeLevel, type Group, groupsOf, hasGroups, toggleGroup } from '../data/outline.ts';
import { BUTTON_ICONS, type CellButtons } from '../grid/cell-buttons.ts';
import type { SheetMetrics } from '../grid/metrics.ts';
import { contains, wholeColumns } from '../model/ranges.ts';
import type { Workspace } from '../workspace.ts';

export function addOutlineCommands(workspace: Workspace, buttons: CellButtons): void {
  const { mayEditCells } = workspace;
  const change = (id: string, label: string, key: string, by: 1 | -1) =>
    cmd(id, {
      label,
      key,
      enabled: mayEditCells,
      run: () => {
        const { sheet, selection } = workspace;
        // Of whole columns, those are meant; of everything else, the rows.
        const columns = selection.ranges.some(wholeColumns);
        if (workspace.isForbidden(columns ? 'formatColumns' : 'formatRows')) return;
        workspace.edit(label, () => {
          for (const { r1, r2, c1, c2 } of selection.ranges) {
            if (columns) changeLevel(sheet, 'c', c1, c2, by);
            else changeLevel(sheet, 'r', r1, r2, by);
          }
        });
      },
    });
  change('groupLines', '&Group', 'Alt+Shift+Right', 1);
  change('ungroupLines', '&Ungroup', 'Alt+Shift+Left', -1);

  const toggle = (group: Group) => {
    const { sheet } = workspace;
    if (workspace.isForbidden(group.axis === 'r' ? 'formatRows' : 'formatColumns')) return;
    // The label is chosen before toggleGroup runs, while isOpen still tells the old state.
    workspace.edit(group.isOpen ? 'Hide Detail' : 'Show Detail', () => toggleGroup(sheet, group));
  };
  // Finds the first group in the wanted state whose lines or summary hold the active cell. Row
  // groups are listed first, so they win over column groups.
  const here = (isOpen: boolean): Group | undefined => {
    const { sheet, selection } = workspace;
    const { r, c } = selection;
    // Bounds the search: from one line before the cell to just past the last row, and 100 columns
    // to the right.
    const around = { r1: Math.max(0, r - 1), c1: Math.max(0, c - 1), r2: sheet.rows.length + 1, c2: c + 100 };
    return [...groupsOf(sheet, 'r', around), ...groupsOf(sheet, 'c', around)].find((group) => {
      const [first, last] = [Math.min(group.first, group.summary), Math.max(group.last, group.summary)];
      // Across the other axis the range reaches from 0 to the cell itself, so contains depends on
      // the group's own axis alone.
      const range = group.axis === 'r' ? { r1: first, r2: last, c1: 0, c2: c } : { r1: 0, r2: r, c1: first, c2: last };
      return group.isOpen === isOpen && contains(range, r, c);
    });
  };
  const detail = (id: string, label: string, isOpen: boolean) =>
    cmd(id, {
      label,
      enabled: () => mayEditCells() && here(isOpen) !== undefined,
      run: () => {
        const group = here(isOpen);
        if (group) toggle(group);
      },
    });
  detail('hideDetail', '&Hide Detail', true);
  detail('showDetail', '&Show Detail', false);

  // Every frame asks, and few sheets have groups: the rows are looked through once for each state of them.
  const grouped = new WeakMap<SheetMetrics, boolean>();
  buttons.add(({ sheet, panes, metrics }) => {
    // The ?? lets a cached false stand as an answer, where || would search the sheet again in each
    // frame. The key is the metrics object, so a new one leads to a new search.
    const isGrouped = grouped.get(metrics) ?? hasGroups(sheet);
    grouped.set(metrics, isGrouped);
    if (!sheet.view.headings || !isGrouped) return [];
    const groups = panes.flatMap(({ range }) => [...groupsOf(sheet, 'r', range), ...groupsOf(sheet, 'c', range)]);
    // A button sits in the heading of the summary line, with 0 for the axis that does not matter.
    return groups.map((group) => ({
      r: group.axis === 'r' ? group.summary : 0,
      c: group.axis === 'c' ? group.summary : 0,
      on: group.axis === 'r' ? 'row' : 'column',
      label: group.isOpen ? 'Hide detail' : 'Show detail',
      icon: group.isOpen ? BUTTON_ICONS.minus : BUTTON_ICONS.plus,
      run: () => toggle(group),
    }));
  });
}

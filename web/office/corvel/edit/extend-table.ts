import { growthBy, growTable } from '../data/table-growth.ts';
import type { SheetRange } from '../model/ranges.ts';
import type { Workspace } from '../workspace.ts';

/** A step of its own, so that undoing it leaves the entry under the table. */
export function extendTable(workspace: Workspace, entered: SheetRange): void {
  const { sheet } = workspace;
  const growth = growthBy(sheet, entered);
  if (growth) workspace.edit('Extend Table', () => growTable(sheet, growth));
}

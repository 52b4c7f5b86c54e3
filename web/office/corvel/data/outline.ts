/*
 * Handles the outline of rows and columns: it changes their levels, finds the groups that follow
 * from them, and opens or closes a group. Groups aren't stored; groupsOf derives them from the
 * levels each time, and toggleGroup takes one of its results and calls it again for the groups
 * inside.
 */
import { changeColumns } from '../model/columns.ts';
import { LAST_COLUMN, type SheetRange } from '../model/ranges.ts';
import type { Sheet } from '../model/workbook.ts';

const MOST_LEVELS = 7;

type Axis = 'r' | 'c';

const levelAt = (sheet: Sheet, axis: Axis, at: number): number =>
  (axis === 'r' ? sheet.rows[at]?.outline : sheet.column(at)?.outline) ?? 0;

const isHidden = (sheet: Sheet, axis: Axis, at: number): boolean =>
  (axis === 'r' ? sheet.rows[at]?.hidden : sheet.column(at)?.hidden) ?? false;

/** Puts rows or columns one level deeper, or back, as part of a step. */
export function changeLevel(sheet: Sheet, axis: Axis, first: number, last: number, by: 1 | -1): void {
  // Kept between 0, which is no outline, and the deepest level, so repeated steps stop at the
  // ends.
  const next = (level: number) => Math.min(MOST_LEVELS, Math.max(0, level + by));
  for (let at = first; at <= last; at++) {
    if (axis === 'r') sheet.setRow(at, 'outline', next(levelAt(sheet, 'r', at)));
    else changeColumns(sheet, at, at, (old) => ({ outline: next(old?.outline ?? 0) || undefined }));
  }
}

/** Rows or columns that belong together, and the one beside them that stands for them all. */
export interface Group {
  axis: Axis;
  first: number;
  last: number;
  /**
   * Lies outside first to last, directly beside them.
   */
  summary: number;
  /**
   * One more than the summary's own level.
   */
  level: number;
  isOpen: boolean;
}

export const hasGroups = (sheet: Sheet): boolean =>
  sheet.rows.some((row) => row && row.outline > 0) || sheet.columns.some(({ outline }) => outline);

export function groupsOf(sheet: Sheet, axis: Axis, view: SheetRange): Group[] {
  // Says whether the summary comes after its group, below or to the right, or before it.
  const isAfter = axis === 'r' ? sheet.outline.below : sheet.outline.right;
  const [from, to] = axis === 'r' ? [view.r1, view.r2] : [view.c1, view.c2];
  const groups: Group[] = [];
  for (let summary = from; summary <= Math.min(to, LAST_COLUMN * 64); summary++) {
    const edge = isAfter ? summary - 1 : summary + 1;
    const [own, level] = [levelAt(sheet, axis, summary), levelAt(sheet, axis, edge)];
    // A line sums up a group only if its neighbour lies deeper. The first line has no neighbour
    // before it.
    if (level <= own || edge < 0) continue;
    let far = edge;
    while (levelAt(sheet, axis, far + (isAfter ? -1 : 1)) > own) far += isAfter ? -1 : 1;
    const [first, last] = isAfter ? [far, edge] : [edge, far];
    // The line next to the summary tells whether the group is open.
    groups.push({ axis, first, last, summary, level: own + 1, isOpen: !isHidden(sheet, axis, edge) });
  }
  return groups;
}

/** Shows or hides what belongs to a group, as part of a step. Groups within it show again as they were. */
export function toggleGroup(sheet: Sheet, { axis, first, last, summary, isOpen, level }: Group): void {
  const within = axis === 'r' ? { r1: first, r2: last, c1: 0, c2: 0 } : { r1: 0, r2: 0, c1: first, c2: last };
  // Inner groups whose summary is marked as collapsed.
  const closed = groupsOf(sheet, axis, within).filter(
    (group) =>
      group.level > level && (axis === 'r' ? sheet.rows[group.summary] : sheet.column(group.summary))?.collapsed,
  );
  // Closing hides all lines; opening leaves those of collapsed inner groups hidden.
  const isShown = (at: number) => !isOpen && !closed.some((group) => group.first <= at && at <= group.last);
  if (axis === 'r') {
    for (let r = first; r <= last; r++) sheet.setRow(r, 'hidden', !isShown(r));
    // This mark lets an inner group stay closed when an outer one is opened later.
    sheet.setRow(summary, 'collapsed', isOpen);
    return;
  }
  // False is stored as undefined, so that the column carries no needless setting.
  for (let c = first; c <= last; c++) changeColumns(sheet, c, c, () => ({ hidden: !isShown(c) || undefined }));
  changeColumns(sheet, summary, summary, () => ({ collapsed: isOpen || undefined }));
}

/** How many levels the rows and the columns have. */
export const outlineLevels = ({
  rows,
  columns,
}: Pick<Sheet, 'rows' | 'columns'>): { rows: number; columns: number } => ({
  rows: rows.reduce((most, row) => Math.max(most, row?.outline ?? 0), 0),
  columns: columns.reduce((most, { outline = 0 }) => Math.max(most, outline), 0),
});

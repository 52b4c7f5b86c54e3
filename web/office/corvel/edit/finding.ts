/*
 * Adapts the sheet's search to the `Finding` that a find dialog works with. Every call builds its
 * query from the current selection and sheet, finds hits with `findAll`, and either moves the
 * selection or replaces inside `workspace.edit`.
 */
import type { SheetQuery } from '../../suite/contract/corvel.ts';
import type { Finding, Search } from '../../suite/ui/find-dialog.ts';
import type { Grid } from '../grid/grid.ts';
import { isOneCell } from '../model/ranges.ts';
import type { Workspace } from '../workspace.ts';
import { findAll, replaceIn } from './find.ts';

/** Searches the sheet that shows, or the selected cells when there are several. */
export function findingIn(workspace: Workspace, grid: Grid): Finding {
  const part = () => {
    const { ranges } = workspace.selection;
    const [range] = ranges;
    return ranges.length === 1 && range && !isOneCell(range) ? range : undefined;
  };
  const queryOf = (search: Search): SheetQuery => {
    const range = part();
    const where = { within: 'sheet', by: 'rows', lookIn: 'formulas', sheet: workspace.sheet } as const;
    // `where` is spread last over the search, so its settings win. Without a range the key is left
    // out, and `findAll` covers the whole sheet.
    return { ...search, ...where, ...(range && { range }) };
  };

  function next(search: Search): boolean {
    const { r, c } = workspace.selection;
    const hits = findAll(workspace.wb, queryOf(search));
    // Takes the first hit after the active cell in row order, or the first of all when none
    // follows.
    const hit = hits.find((one) => one.r > r || (one.r === r && one.c > c)) ?? hits[0];
    if (!hit) return false;
    if (part()) workspace.select(workspace.selection.ranges, hit);
    else workspace.selectCell(hit.r, hit.c);
    grid.scrollTo(hit.r, hit.c);
    return true;
  }

  return {
    next,
    // The result tells whether there is a hit to go to afterwards, not whether something was
    // replaced.
    replace: (search) => {
      const { r, c } = workspace.selection;
      const query = queryOf(search);
      const here = findAll(workspace.wb, { ...query, range: { r1: r, c1: c, r2: r, c2: c } });
      if (here.length > 0) workspace.edit('Replace', () => replaceIn(here, query));
      return next(search);
    },
    replaceAll: (search) => {
      const query = queryOf(search);
      let count = 0;
      workspace.edit('Replace All', () => {
        count = replaceIn(findAll(workspace.wb, query), query);
      });
      return count;
    },
    wholeLabel: 'Match &entire cell contents',
  };
}

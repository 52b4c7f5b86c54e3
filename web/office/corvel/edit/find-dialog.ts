/*
 * Builds a modeless dialog whose buttons search the sheet and replace in it through `findAll` and
 * `replaceIn`. Each press reads the fields and the selection afresh through `query`, so both may
 * change while the dialog is open. Hits lead to a new selection and a scroll of the grid, and
 * other outcomes go to the status line. Replacements run inside `workspace.edit`.
 */
import type { SheetHit, SheetQuery } from '../../suite/contract.ts';
import { h } from '../../suite/core/dom.ts';
import { t } from '../../suite/page/i18n.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { check, field } from '../../suite/ui/fields.ts';
import type { Grid } from '../grid/grid.ts';
import type { Workspace } from '../workspace.ts';
import { findAll, replaceIn } from './find.ts';

/**
 * Kept outside the function so that the next opening starts with the texts and choices of the last
 * search.
 */
let last = { what: '', with: '', matchCase: false, whole: false };

/** The page's own find and replace, which stays open beside the sheet. */
export function openFind(workspace: Workspace, grid: Grid, replaces: boolean): void {
  const what = h('input', { type: 'text', class: 'wide' });
  const replacement = h('input', { type: 'text', class: 'wide' });
  const matchCase = check('Match &case', last.matchCase);
  const whole = check('Match &entire cell contents', last.whole);
  const result = h('div', { class: 'tp-note', role: 'status' });
  what.value = last.what;
  replacement.value = last.with;

  // Besides building the query, this stores the fields in `last`. Only a single range of more than
  // one cell limits the search; one cell or several ranges mean the whole sheet.
  function query(): SheetQuery {
    last = {
      what: what.value,
      with: replacement.value,
      matchCase: matchCase.input.checked,
      whole: whole.input.checked,
    };
    const { ranges } = workspace.selection;
    const [range] = ranges;
    const isPart = ranges.length === 1 && range && (range.r2 - range.r1 + 1) * (range.c2 - range.c1 + 1) > 1;
    return {
      ...last,
      within: 'sheet',
      by: 'rows',
      lookIn: 'formulas',
      sheet: workspace.sheet,
      ...(isPart && { range }),
    };
  }
  // The false is handed on as the result of every button that has an `onClick`.
  const tell = (text: string) => {
    result.textContent = text;
    return false;
  };
  function show(hits: readonly SheetHit[]): boolean {
    const { r, c } = workspace.selection;
    // Hits come row by row, so the first one past the active cell is the next, and after the last
    // it starts over. From B2, hits in A2 and D2 lead to D2.
    const next = hits.find((hit) => hit.r > r || (hit.r === r && hit.c > c)) ?? hits[0];
    if (!next) return tell(t('Nothing was found.'));
    const { ranges } = workspace.selection;
    const isPart = ranges.length === 1 && ranges[0] && ranges[0].r2 + ranges[0].c2 > ranges[0].r1 + ranges[0].c1;
    // Keeping the ranges and moving only the active cell leaves the next search limited to the
    // same part.
    if (isPart) workspace.select(ranges, next);
    else workspace.selectCell(next.r, next.c);
    grid.scrollTo(next.r, next.c);
    return tell('');
  }
  const next = () => show(findAll(workspace.wb, query()));
  const replaceOne = () => {
    const { r, c } = workspace.selection;
    const wanted = query();
    // Only the active cell is replaced, and only if it matches. Otherwise the press just moves to
    // the next hit, without an edit step.
    const here = findAll(workspace.wb, { ...wanted, range: { r1: r, c1: c, r2: r, c2: c } });
    if (here.length > 0) workspace.edit('Replace', () => replaceIn(here, wanted));
    return next();
  };
  const replaceEach = () => {
    const wanted = query();
    let count = 0;
    workspace.edit('Replace All', () => {
      count = replaceIn(findAll(workspace.wb, wanted), wanted);
    });
    return tell(t('{0} replaced.', count));
  };
  const body = h(
    'div',
    null,
    field('Fi&nd what:', what),
    replaces && field('R&eplace with:', replacement),
    matchCase,
    whole,
    result,
  );
  const replaceButtons = [
    { label: '&Replace', onClick: replaceOne },
    { label: 'Replace &All', onClick: replaceEach },
  ];
  dialog({
    title: replaces ? 'Replace' : 'Find',
    modeless: true,
    focus: what,
    body,
    buttons: [
      { label: '&Find Next', primary: true, onClick: next },
      ...(replaces ? replaceButtons : []),
      { label: 'Close' },
    ],
  });
  // The remembered text is selected, so typing replaces it.
  what.select();
}

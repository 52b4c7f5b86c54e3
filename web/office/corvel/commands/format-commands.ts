/*
 * Registers the formatting commands and supplies the pointer's fitting callbacks. Toggles,
 * alignments and number codes derive a change from the active cell's style and send it through
 * app.format. Borders, merging and the Format Cells dialog open their own edits on the workspace.
 * In a style change, a field set to undefined clears that attribute, while an absent field leaves
 * it alone. Merging replaces the sheet's whole list of merges through the history instead of
 * altering it in place.
 */
import { withDecimals } from '../../../../src/common/number-formats/format-kind.ts';
import { cmd } from '../../suite/ui/commands.ts';
import { colorMenu } from '../../suite/ui/color-menu.ts';
import { msg } from '../../suite/ui/message.ts';
import { below } from '../../suite/ui/toolbar.ts';
import { localFormat } from '../edit/local-formats.ts';
import type { Grid } from '../grid/grid.ts';
import { fitColumns, fitRows } from '../grid/fitting.ts';
import type { GridPointer } from '../grid/pointer.ts';
import { hexOf } from '../model/colors.ts';
import { formatCells } from '../model/format-cells.ts';
import { outsideTables } from '../model/merges.ts';
import { intersection, isOneCell, type SheetRange } from '../model/ranges.ts';
import type { Alignment, Edge, Font, StyleChange } from '../model/style.ts';
import { Cell } from '../model/cell.ts';
import type { SheetApp } from '../sheet-app.ts';
import type { Workspace } from '../workspace.ts';
import { setBorders } from './borders.ts';
import { askFormat } from './format-dialog.ts';

/**
 * The one line that the border commands draw; other styles and colors come from the Format Cells
 * dialog.
 */
const LINE: Edge = { style: 'thin', color: { auto: true } };

export function addFormatCommands(workspace: Workspace, app: SheetApp, grid: Grid, pointer: GridPointer): void {
  const { mayEditCells } = workspace;
  // Reads the style anew on each call, so checks and toggles follow the active cell. In a mixed
  // selection that cell alone decides which way a toggle goes.
  const styleHere = () => workspace.sheet.styleOf(workspace.selection.r, workspace.selection.c);
  const format = (change: StyleChange, label: string) => app.format(change, label);

  const toggle = (id: string, label: string, key: string | undefined, field: 'b' | 'i' | 'strike') =>
    cmd(id, {
      label,
      icon: id,
      ...(key && { key }),
      enabled: mayEditCells,
      checked: () => styleHere().font[field],
      // Off is written as undefined, not false: a bold cell gives !true, which is false and so
      // becomes undefined, while a cell without bold gives true.
      run: () =>
        format(
          { font: { [field]: !styleHere().font[field] || undefined } satisfies Partial<Record<keyof Font, unknown>> },
          label,
        ),
    });
  toggle('bold', '&Bold', 'Ctrl+B', 'b');
  toggle('italic', '&Italic', 'Ctrl+I', 'i');
  toggle('strike', 'Stri&kethrough', 'Ctrl+5', 'strike');
  cmd('underline', {
    label: '&Underline',
    icon: 'underline',
    key: 'Ctrl+U',
    enabled: mayEditCells,
    checked: () => styleHere().font.u,
    // Whatever underline the cell has counts as on, so a press removes it; the command itself sets
    // only the single one.
    run: () => format({ font: { u: styleHere().font.u ? undefined : 'single' } }, 'Underline'),
  });

  const align = (id: string, label: string, icon: string, h: NonNullable<Alignment['h']>) =>
    cmd(id, {
      label,
      icon,
      enabled: mayEditCells,
      checked: () => styleHere().align.h === h,
      // Choosing the alignment that is already set clears it, so the cell goes back to having none
      // of its own.
      run: () => format({ align: { h: styleHere().align.h === h ? undefined : h } }, label),
    });
  align('alignLeft', 'Align &Left', 'alignL', 'left');
  align('alignCenter', '&Center', 'alignC', 'center');
  align('alignRight', 'Align &Right', 'alignR', 'right');

  const stand = (id: string, label: string, icon: string, v: Alignment['v']) =>
    cmd(id, {
      label,
      icon,
      enabled: mayEditCells,
      // A missing vertical alignment counts as bottom, so Align Bottom is checked on an untouched
      // cell. Here a second press sets the same value again and does not clear it.
      checked: () => (styleHere().align.v ?? 'bottom') === (v ?? 'bottom'),
      run: () => format({ align: { v } }, label),
    });
  stand('alignTop', 'Align &Top', 'alignT', 'top');
  stand('alignMiddle', 'Align &Middle', 'alignM', 'center');
  stand('alignBottom', 'Align &Bottom', 'alignB', undefined);
  cmd('wrapText', {
    label: '&Wrap Text',
    icon: 'wrapText',
    enabled: mayEditCells,
    checked: () => styleHere().align.wrap,
    run: () => format({ align: { wrap: !styleHere().align.wrap || undefined } }, 'Wrap Text'),
  });

  const code = (id: string, label: string, value: string, key?: string) =>
    cmd(id, {
      label,
      icon: id,
      ...(key && { key }),
      enabled: mayEditCells,
      // localFormat is asked at each run, not once at registration.
      run: () => format({ code: localFormat(value) }, label),
    });
  code('formatGeneral', '&General', 'General', 'Ctrl+Shift+`');
  code('formatNumber', '&Number', '#,##0.00', 'Ctrl+Shift+1');
  code('formatCurrency', '&Currency', '"$"#,##0.00_);[Red]\\("$"#,##0.00\\)', 'Ctrl+Shift+4');
  code('formatPercent', '&Percent', '0%', 'Ctrl+Shift+5');
  code('formatDate', '&Date', 'm/d/yyyy', 'Ctrl+Shift+3');
  code('formatText', '&Text', '@');
  const decimals = (id: string, label: string, by: number) =>
    cmd(id, {
      label,
      icon: id,
      enabled: mayEditCells,
      run: () => {
        const { sheet, selection } = workspace;
        // One new code is worked out from the active cell's code and value and then applied as a
        // whole, so differing codes in the selection become the same. An empty cell passes null as
        // its value.
        format({ code: withDecimals(styleHere().code, by, sheet.get(selection.r, selection.c)?.v ?? null) }, label);
      },
    });
  decimals('incDecimal', '&Increase Decimal', 1);
  decimals('decDecimal', '&Decrease Decimal', -1);

  // `apply` gets the color that was picked, and `now` supplies the button's swatch from the active
  // cell.
  const pickColor = (
    id: string,
    label: string,
    mode: 'font' | 'fill',
    apply: (color: string) => void,
    now: () => string | undefined,
  ) =>
    cmd(id, {
      label,
      icon: id,
      enabled: mayEditCells,
      swatch: now,
      // When the context is an event on an element, the menu opens below that element. A run from
      // elsewhere, such as one without an event, uses the fixed position.
      run: (_arg, context) => {
        const button = (context as Event | undefined)?.currentTarget;
        const anchor = button instanceof HTMLElement ? below(button) : { left: 40, bottom: 80 };
        colorMenu(anchor as { left: number; bottom: number }, { mode, automatic: mode === 'font' }, (pick) =>
          apply(typeof pick === 'string' ? pick : ''),
        );
      },
    });
  pickColor(
    'fontColor',
    'Font C&olor',
    'font',
    (color) => app.applyFontColor(color),
    () => hexOf(workspace.wb, styleHere().font.color),
  );
  pickColor(
    'fillColor',
    '&Fill Color',
    'fill',
    (color) => app.applyFill(color),
    () => {
      const { fill } = styleHere();
      // A fill without a pattern has no foreground color to show, so the swatch gets undefined.
      return 'pattern' in fill ? hexOf(workspace.wb, fill.fg) : undefined;
    },
  );

  // BORDERS is a const declared further down, so this function can only be called once the module
  // has finished loading.
  for (const [id, side, label] of BORDERS) {
    const run = () => {
      if (workspace.isForbidden('formatCells')) return;
      const { sheet, selection } = workspace;
      // "None" is no side that setBorders is given: it becomes all sides with an undefined line,
      // while "bottom" stays "bottom" with LINE.
      const line = side === 'none' ? undefined : LINE;
      workspace.edit('Borders', () => {
        for (const range of selection.ranges) setBorders(sheet, range, [side === 'none' ? 'all' : side], line);
      });
    };
    cmd(id, { label, icon: id, enabled: mayEditCells, run });
  }
  cmd('formatCells', {
    label: '&Format Cells...',
    icon: 'formatCells',
    key: 'Ctrl+1',
    enabled: mayEditCells,
    run: async () => {
      if (workspace.isForbidden('formatCells')) return;
      const { sheet, selection } = workspace;
      // Sheet and ranges are held from before the dialog, so the answer goes to the cells for
      // which it was asked, even if the selection has changed since.
      const { ranges } = selection;
      const chosen = await askFormat(workspace);
      if (!chosen) return;
      const { change, borders } = chosen;
      // Style and borders share one edit and so one undo. Either part is skipped when the user
      // left it untouched.
      workspace.edit('Format Cells', () => {
        if (Object.keys(change).length > 0) formatCells(sheet, ranges, change);
        if (borders.sides.length > 0) for (const range of ranges) setBorders(sheet, range, borders.sides, borders.line);
      });
    },
  });

  cmd('mergeCells', {
    label: '&Merge Cells',
    icon: 'mergeCells',
    // At least one range must have more than a cell, since a single cell can't be merged.
    enabled: () => mayEditCells() && workspace.selection.ranges.some((range) => !isOneCell(range)),
    // Checked under the same condition by which toggleMerge decides to part the ranges.
    checked: () => workspace.selection.ranges.every((range) => isMerged(workspace, range)),
    run: () => toggleMerge(workspace),
  });

  cmd('autoFitColumns', {
    label: 'AutoFit Column &Width',
    enabled: mayEditCells,
    run: () => {
      // Each range is fitted by its own call, so columns between separate ranges keep their
      // widths.
      for (const { c1, c2 } of workspace.selection.ranges) fitColumns(workspace, grid, c1, c2);
    },
  });
  cmd('autoFitRows', {
    label: 'AutoFit Row &Height',
    enabled: mayEditCells,
    run: () => {
      for (const { r1, r2 } of workspace.selection.ranges) fitRows(workspace, r1, r2);
    },
  });
  // The pointer gets the same fitting as the commands, but for the columns or rows that it names
  // itself, not for the selection.
  pointer.fitColumns = (c1, c2) => fitColumns(workspace, grid, c1, c2);
  pointer.fitRows = (r1, r2) => fitRows(workspace, r1, r2);
}

/**
 * Each id also names the icon. `as const` keeps the sides as literal types, which lets the loop
 * pass them to setBorders.
 */
const BORDERS = [
  ['bordersAll', 'all', 'A&ll Borders'],
  ['bordersOut', 'outside', '&Outside Borders'],
  ['bordersBottom', 'bottom', '&Bottom Border'],
  ['bordersTop', 'top', 'To&p Border'],
  ['bordersNone', 'none', '&No Border'],
] as const;

/**
 * All four corners must agree. With A1:B2 merged, a selection of A1:B1 does not count as merged.
 */
const isMerged = ({ sheet }: Workspace, range: SheetRange): boolean =>
  sheet.merges.some(({ r1, c1, r2, c2 }) => r1 === range.r1 && c1 === range.c1 && r2 === range.r2 && c2 === range.c2);

/** Merges each selected range, or parts those that are merged. The first cell's contents stay. */
async function toggleMerge(workspace: Workspace): Promise<void> {
  const { sheet, selection } = workspace;
  if (workspace.isForbidden('formatCells') || !workspace.mayChange()) return;
  const { ranges } = selection;
  // Parting needs every range to be merged. If one of two is, both end up merged: the old entry is
  // dropped below and added again with the new one.
  const parts = ranges.every((range) => isMerged(workspace, range));
  // Empty when parting, which makes the table check, the question and the clearing below do
  // nothing.
  const added = parts ? [] : ranges.filter((range) => !isOneCell(range));
  // Visits the filled cells that a merge would hide, so the loss check and the clearing go by the
  // same rule.
  const eachOther = (visit: (cell: Cell, r: number, c: number) => void) => {
    for (const { r1, c1, r2, c2 } of added)
      sheet.each(r1, c1, r2, c2, (cell, r, c) => {
        // The upper left cell of each range is passed over. A formula counts as contents even
        // while its value is null.
        if ((r !== r1 || c !== c1) && (cell.v !== null || cell.f)) visit(cell, r, c);
      });
  };
  // One range that touches a table turns the whole command down, before anything has changed.
  if (outsideTables(sheet, added).length < added.length) {
    void msg('A table cannot have merged cells.', { icon: 'warn' });
    return;
  }
  let isLoss = false;
  eachOther(() => {
    isLoss = true;
  });
  const question = 'Only the contents of the upper left cell stay when cells are merged. Merge them?';
  // Asked only when contents would be lost. Any result but the first button leaves the sheet as it
  // was.
  if (isLoss && (await msg(question, { icon: 'warn', buttons: ['OK', 'Cancel'] })) !== 0) return;
  workspace.edit(parts ? 'Unmerge Cells' : 'Merge Cells', () => {
    // Merges that merely overlap a selected range go too, so no old merge can cross a new one.
    const others = sheet.merges.filter((merge) => !ranges.some((range) => intersection(merge, range)));
    // The cell is replaced by an empty one with the same style, so formatting under the merge
    // survives.
    eachOther((cell, r, c) => sheet.put(r, c, new Cell(null, cell.s)));
    sheet.wb.history.set(sheet, 'merges', [...others, ...added]);
  });
}

/*
 * Registers the commands for page setup, print area and page breaks, and holds the Page Setup
 * dialog. Page settings live in sheet.page, which is replaced through the history, while print
 * area and repeated titles are defined names of the sheet, written with setSheetName. The dialog
 * fills its fields from both, checks the typed ranges after OK and only then writes, in one edit.
 * Each part is written only if it differs from what was there.
 */
import { h } from '../../suite/core/dom.ts';
import { edited, editedFrom } from '../../suite/source/origins.ts';
import { cmd } from '../../suite/ui/commands.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { check, field, radio, select, spin, tabs } from '../../suite/ui/fields.ts';
import { msg } from '../../suite/ui/message.ts';
import { absoluteName } from '../formula/absolute-name.ts';
import { columnName, LAST_COLUMN, LAST_ROW, parseRange, rangeName, type SheetRange } from '../model/ranges.ts';
import type { PageSetup } from '../model/page-setup.ts';
import type { Sheet } from '../model/workbook.ts';
import { marksOf, partsOf } from '../print/header-text.ts';
import type { Workspace } from '../workspace.ts';
import { setSheetName } from '../data/sheet-names.ts';

/**
 * The names that workbook files reserve for the print area and for the rows and columns repeated
 * on each page. They must stay exactly like this for other programs to find them.
 */
const AREA = '_xlnm.Print_Area';
const TITLES = '_xlnm.Print_Titles';

/**
 * The number is what page.paper stores; the text is only shown.
 */
const PAPERS = [
  [9, 'A4'],
  [8, 'A3'],
  [11, 'A5'],
  [1, 'Letter'],
  [5, 'Legal'],
  [3, 'Tabloid'],
] as const;

export function addPageCommands(workspace: Workspace): void {
  const { mayEditCells } = workspace;
  cmd('pageSetup', {
    label: 'Page Set&up...',
    icon: 'fileText',
    enabled: mayEditCells,
    run: () => askPage(workspace),
  });
  cmd('setPrintArea', {
    label: '&Set Print Area',
    enabled: mayEditCells,
    run: () => {
      const { sheet, selection } = workspace;
      // Several selected ranges become one name, joined by commas, each with its sheet.
      const text = selection.ranges.map((range) => absoluteName(sheet, range)).join(',');
      workspace.edit('Set Print Area', () => setSheetName(sheet, AREA, text));
    },
  });
  cmd('clearPrintArea', {
    label: '&Clear Print Area',
    // There is something to clear only if the name leads to at least one range.
    enabled: () => mayEditCells() && rangesNamed(workspace.sheet, AREA).length > 0,
    run: () => workspace.edit('Clear Print Area', () => setSheetName(workspace.sheet, AREA, null)),
  });
  // The callback gets the current page and returns just the fields to change; the result replaces
  // the page through the history instead of altering it in place.
  const changePage = (label: string, change: (page: PageSetup) => Partial<PageSetup>) => {
    const { sheet, wb } = workspace;
    workspace.edit(label, () => wb.history.set(sheet, 'page', edited(sheet.page, change(sheet.page))));
  };
  cmd('pageBreak', {
    label: 'Page &Break',
    enabled: mayEditCells,
    checked: () => {
      const { page } = workspace.sheet;
      const { r, c } = workspace.selection;
      return page.rowBreaks.includes(r) || page.columnBreaks.includes(c);
    },
    run: () => {
      const { r, c } = workspace.selection;
      // Returns a new list and keeps it in ascending order: adding 10 to 5, 20 gives 5, 10, 20,
      // and toggling 5 there leaves 10, 20.
      const toggled = (places: readonly number[], place: number) =>
        places.includes(place) ? places.filter((one) => one !== place) : [...places, place].sort((a, b) => a - b);
      // Below the first row only the row break is toggled, whatever the column. A column break
      // needs a cell in the first row, and the first cell of the sheet changes nothing, as no
      // break can come before it.
      changePage('Page Break', ({ rowBreaks, columnBreaks }) => ({
        ...(r > 0 && { rowBreaks: toggled(rowBreaks, r) }),
        ...(c > 0 && r === 0 && { columnBreaks: toggled(columnBreaks, c) }),
      }));
    },
  });
}

/**
 * Finds a name that belongs to this sheet, ignoring case, and lets the calculator turn its text
 * into ranges. Without the name or without a calculator the list is empty.
 */
function rangesNamed(sheet: Sheet, name: string): SheetRange[] {
  const { names, calculator } = sheet.wb;
  const found = names.find((entry) => entry.sheet === sheet && entry.name.toLowerCase() === name.toLowerCase());
  return found ? (calculator?.ranges(found.text, { sheet, r: 0, c: 0 }) ?? []).map(({ range }) => range) : [];
}

/**
 * Centimeters in an inch: margins are stored in inches and shown in centimeters.
 */
const INCH = 2.54;

/**
 * The fields are filled from the page as it is on opening, and nothing is written before OK.
 * Cancel and an invalid range both leave the sheet as it was.
 */
async function askPage(workspace: Workspace): Promise<void> {
  const { sheet, wb } = workspace;
  const { page } = sheet;
  // A paper missing from the list is added under its bare number; otherwise the select could not
  // show it, and OK would change the paper unasked.
  const known = PAPERS.some(([paper]) => paper === page.paper);
  const paper = select([...PAPERS, ...(known ? [] : [[page.paper, String(page.paper)] as const])], page.paper);
  // The radio buttons report through callbacks, so their state is kept in these two variables and
  // read after OK.
  let landscape = page.landscape;
  let fits = page.fit !== null;
  const scale = spin({ value: page.scale, min: 10, max: 400, step: 5, dec: 0, unit: '%' });
  // A page without fit starts at 1 wide and 0 tall, that is, one page across and as many down as
  // needed.
  const [wide, tall] = [
    spin({ value: page.fit?.width ?? 1, min: 0, max: 99, dec: 0 }),
    spin({ value: page.fit?.height ?? 0, min: 0, max: 99, dec: 0 }),
  ];
  const lengths = (['top', 'bottom', 'left', 'right', 'header', 'footer'] as const).map((side) => ({
    side,
    input: spin({ value: page.margins[side] * INCH, min: 0, max: 30, step: 0.1, dec: 2, unit: ' cm' }),
  }));
  const across = check('Center &horizontally', page.centerAcross);
  const down = check('Center &vertically', page.centerDown);
  const text = (value: string, label: string) => {
    const input = h('input', { type: 'text', class: 'wide', 'aria-label': label });
    input.value = value;
    return input;
  };
  const heads = (['header', 'footer'] as const).map((where) => {
    // Only the odd text can be edited here; the other fields of header and footer are carried over
    // on writing.
    const parts = partsOf(page[where].odd);
    return {
      where,
      inputs: (['L', 'C', 'R'] as const).map((part) => ({
        part,
        input: text(parts[part], { L: 'Left|part', C: 'Center', R: 'Right|part' }[part]),
      })),
    };
  });
  const area = text(rangesNamed(sheet, AREA).map(rangeName).join(', '), 'Print area');
  const titles = rangesNamed(sheet, TITLES);
  // Both kinds of title share one name and are told apart by extent: a range across all columns
  // holds rows to repeat, one down all rows holds columns. Rows 0 to 1 are shown as 1:2, columns 0
  // to 1 as A:B.
  const rowTitle = titles.find(({ c1, c2 }) => c1 === 0 && c2 === LAST_COLUMN);
  const columnTitle = titles.find(({ r1, r2 }) => r1 === 0 && r2 === LAST_ROW);
  const rows = text(rowTitle ? `${rowTitle.r1 + 1}:${rowTitle.r2 + 1}` : '', 'Rows');
  const columns = text(columnTitle ? `${columnName(columnTitle.c1)}:${columnName(columnTitle.c2)}` : '', 'Columns');
  const gridLines = check('&Gridlines', page.gridLines);
  const headings = check('Row and column &headings', page.headings);
  const blackAndWhite = check('&Black and white', page.blackAndWhite);
  const order = check('&Over, then down', page.overThenDown);

  const pressed = await dialog({
    title: 'Page Setup',
    width: 480,
    body: tabs([
      {
        label: 'Page',
        body: h(
          'div',
          null,
          field('&Paper size:', paper),
          h(
            'div',
            { class: 'dlg-row' },
            radio('page-way', 'P&ortrait', !landscape, () => void (landscape = false)),
            radio('page-way', '&Landscape', landscape, () => void (landscape = true)),
          ),
          h(
            'div',
            { class: 'dlg-row' },
            radio('page-scale', '&Scale to', !fits, () => void (fits = false)),
            scale,
          ),
          h(
            'div',
            { class: 'dlg-row' },
            radio('page-scale', '&Fit to', fits, () => void (fits = true)),
            wide,
            h('span', null, 'pages wide by'),
            tall,
            h('span', null, 'tall'),
          ),
          h('p', { class: 'tp-note' }, '0 stands for as many pages as it takes.'),
        ),
      },
      {
        label: 'Margins',
        body: h(
          'div',
          null,
          lengths.map(({ side, input }) =>
            field(
              {
                top: '&Top:',
                bottom: '&Bottom:',
                left: '&Left:',
                right: '&Right:',
                header: '&Header:',
                footer: '&Footer:',
              }[side],
              input,
            ),
          ),
          across,
          down,
        ),
      },
      {
        label: 'Header/Footer',
        body: h(
          'div',
          null,
          heads.map(({ where, inputs }) =>
            h(
              'div',
              null,
              h('b', null, where === 'header' ? 'Header' : 'Footer'),
              h(
                'div',
                { class: 'dlg-row' },
                inputs.map(({ input }) => input),
              ),
            ),
          ),
          h(
            'p',
            { class: 'tp-note' },
            '&P is the page, &N the number of pages, &D the date, &F the file, &A the sheet.',
          ),
        ),
      },
      {
        label: 'Sheet',
        body: h(
          'div',
          null,
          field('Print &area:', area),
          field('&Rows to repeat at top:', rows),
          field('&Columns to repeat at left:', columns),
          gridLines,
          headings,
          blackAndWhite,
          order,
        ),
      },
    ]),
    buttons: [{ label: 'OK', primary: true }, { label: 'Cancel' }],
  }).done;
  // OK is the first button and so gives 0; any other result leaves without a change.
  if (pressed !== 0) return;

  // Blank pieces are dropped, so a trailing comma does no harm and an empty field means no print
  // area.
  const areas = area.value.split(',').filter((one) => one.trim());
  const ranges = areas.map((one) => parseRange(one));
  // Two kinds of nothing: undefined for an empty field, which removes the title, and null for text
  // that is no range, which ends in the message below.
  const [rowRange, columnRange] = [rows.value, columns.value].map((one) => (one.trim() ? parseRange(one) : undefined));
  if (ranges.includes(null) || rowRange === null || columnRange === null) {
    await msg('The text you entered is not a valid reference or defined name.', { icon: 'warn' });
    return;
  }
  workspace.edit('Page Setup', () => {
    // Back to inches, rounded to three decimals: 2.5 cm / 2.54 is 0.98425..., stored as 0.984.
    const margins = Object.fromEntries(
      lengths.map(({ side, input }) => [side, Math.round((input.get() / INCH) * 1000) / 1000]),
    );
    const [header, footer] = heads.map(({ where, inputs }) => {
      const marks = marksOf(
        Object.fromEntries(inputs.map(({ part, input }) => [part, input.value])) as Record<'L' | 'C' | 'R', string>,
      );
      // The old text goes through the same taking apart and joining before it is compared. A
      // header that is merely written differently from what marksOf produces thus keeps its
      // original text if nobody edited it.
      return marks === marksOf(partsOf(page[where].odd)) ? page[where] : { ...page[where], odd: marks };
    });
    // Starts from the old page so that settings the dialog does not show, such as the page breaks,
    // survive.
    const next: PageSetup = {
      ...page,
      paper: Number(paper.value),
      landscape,
      scale: scale.get(),
      fit: fits ? { width: wide.get(), height: tall.get() } : null,
      margins: { ...page.margins, ...margins },
      centerAcross: across.input.checked,
      centerDown: down.input.checked,
      gridLines: gridLines.input.checked,
      headings: headings.input.checked,
      blackAndWhite: blackAndWhite.input.checked,
      overThenDown: order.input.checked,
      header: header ?? page.header,
      footer: footer ?? page.footer,
    };
    // Comparing as JSON depends on the order of the keys, which the spread of page above keeps. An
    // untouched page is not written.
    if (JSON.stringify(next) !== JSON.stringify(page)) wb.history.set(sheet, 'page', editedFrom(next, page));
    const names = ranges.flatMap((range) => (range ? [absoluteName(sheet, range)] : []));
    // Columns come before rows, both here and in the comparison below; the two orders must stay
    // the same.
    const titled = [columnRange, rowRange].flatMap((range) => (range ? [titleName(sheet, range)] : []));
    for (const [name, list] of [
      [AREA, names],
      [TITLES, titled],
    ] as const) {
      const before = rangesNamed(sheet, name).map(rangeName).join();
      const now = list.length > 0 ? list.join(',') : null;
      const after = name === AREA ? ranges : [columnRange, rowRange];
      // Compares the ranges and not the texts of the names, so an unchanged range keeps its name
      // as it was written. An emptied field passes null, as Clear Print Area does.
      if (before !== after.flatMap((range) => (range ? [rangeName(range)] : [])).join()) setSheetName(sheet, name, now);
    }
  });
}

/** Whole rows or columns, as names have them. */
function titleName(sheet: Sheet, { r1, c1, r2, c2 }: NonNullable<ReturnType<typeof parseRange>>): string {
  // Takes the name of the first cell and cuts off what follows the last exclamation mark, which
  // leaves the sheet part just as absoluteName writes it.
  const prefix = absoluteName(sheet, { r1: 0, c1: 0, r2: 0, c2: 0 }).replace(/[^!]*$/, '');
  // A range across all columns is written as rows, so rows 0 to 1 become $1:$2; any other is
  // written by its columns, as in $A:$B.
  return c1 === 0 && c2 === LAST_COLUMN
    ? `${prefix}$${r1 + 1}:$${r2 + 1}`
    : `${prefix}$${columnName(c1)}:$${columnName(c2)}`;
}

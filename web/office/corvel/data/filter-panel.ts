/*
 * Builds the drop-down menu of one filter column and turns what is picked there into a new column
 * filter. The kind of the column, number, date or text, decides the sort labels and the conditions
 * on offer. Apart from sorting, a choice ends in one apply function, which puts the new column
 * filter into a copy of the filter and hands it to changeFilter inside a labelled edit. The
 * dialogs resolve to a column filter, or to null when cancelled, while apply reads null as
 * clearing the column, so the two meanings of null have to be kept apart.
 */
import type { MenuEntry } from '../../suite/contract.ts';
import { h } from '../../suite/core/dom.ts';
import { serialToParts } from '../../../../src/common/number-formats/serial-dates.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { radio, select, type SelectOption } from '../../suite/ui/fields.ts';
import { prompt } from '../../suite/ui/prompts.ts';
import { parseInput } from '../../../../src/common/number-formats/typed-input.ts';
import { hexOf } from '../model/colors.ts';
import type { Color } from '../model/style.ts';
import type { AutoFilter, ColumnFilter, FilterCondition } from '../model/tables.ts';
import type { Sheet } from '../model/workbook.ts';
import {
  changeFilter,
  type FilterPlace,
  kindOf,
  listedValues,
  type ListedValue,
  operandText,
  withColumn,
} from './filter.ts';

/**
 * Limits the checkboxes that are drawn, not the values that are worked on: Select All and OK also
 * reach values past this count.
 */
const MOST_SHOWN = 1000;

interface FilterMenu {
  sheet: Sheet;
  place: FilterPlace;
  /** The column's place in the filter. */
  column: number;
  /**
   * Called with false for ascending and true for descending; sorting goes around apply and leaves
   * the column's filter alone.
   */
  sort: (descending: boolean) => void;
  /**
   * The change runs inside this callback, so that it belongs to a step with that label.
   */
  edit: (label: string, change: () => void) => void;
}

/** What the button in a column's head opens: sorting, conditions, and the values to choose from. */
export function filterEntries({ sheet, place, column, sort, edit }: FilterMenu): MenuEntry[] {
  const { filter } = place;
  // Undefined while nothing filters this column. It disables Clear Filter, sets the ticks and
  // fills the dialogs with the present settings.
  const own = filter.columns.get(column);
  // Filter columns are counted from the left edge of the range. With c1 at 2, filter column 3 is
  // sheet column 5.
  const c = filter.range.c1 + column;
  const kind = kindOf(sheet, filter.range, c);
  // Null takes the column out of the filter; the other columns go along unchanged, since
  // withColumn copies them.
  const apply = (next: ColumnFilter | null) =>
    edit(next ? 'Filter' : 'Clear Filter', () => changeFilter(sheet, place, withColumn(filter, column, next)));
  // The pattern makes text conditions out of the two equality operators. For "ab", '{0}*' gives
  // equal to "ab*", which is "begins with", and '*{0}*' under notEqual gives "does not contain".
  const condition = (operator: FilterCondition['operator'], label: string, pattern = '{0}') => ({
    label,
    // A cancelled prompt gives null, which must stop here: passed on to apply, it would clear the
    // filter that the column has.
    run: () => void askCondition(sheet, operator, pattern, own).then((next) => next && apply(next)),
  });
  // Only the name is stored. Which rows it means is worked out when the filter is applied, so
  // "today" or an average isn't frozen into the file.
  const dynamic = (name: string, label: string) => ({
    label,
    checked: () => own?.type === 'dynamic' && own.name === name,
    run: () => apply({ type: 'dynamic', name }),
  });
  const comparisons = [
    condition('equal', '&Equals...'),
    condition('notEqual', 'Does &Not Equal...'),
    '-',
    condition('greaterThan', kind === 'date' ? '&After...' : '&Greater Than...'),
    condition('lessThan', kind === 'date' ? '&Before...' : '&Less Than...'),
  ];
  const numbers = [
    ...comparisons,
    '-',
    {
      label: '&Top 10...',
      run: () => void askTop(own).then((next) => next && apply(next)),
    },
    dynamic('aboveAverage', 'A&bove Average'),
    dynamic('belowAverage', 'Bel&ow Average'),
  ];
  const dates = [
    ...comparisons,
    '-',
    ...[
      'today',
      'yesterday',
      'thisWeek',
      'lastWeek',
      'thisMonth',
      'lastMonth',
      'thisQuarter',
      'thisYear',
      'lastYear',
    ].map((name) => dynamic(name, PERIODS[name] ?? name)),
  ];
  const texts = [
    condition('equal', '&Equals...'),
    condition('notEqual', 'Does &Not Equal...'),
    '-',
    condition('equal', 'Begins &With...', '{0}*'),
    condition('equal', 'Ends Wi&th...', '*{0}'),
    condition('equal', '&Contains...', '*{0}*'),
    condition('notEqual', '&Does Not Contain...', '*{0}*'),
  ];
  const conditions = { number: numbers, date: dates, text: texts }[kind];
  return [
    { label: kind === 'text' ? 'Sort A to Z' : 'Sort Smallest to Largest', icon: 'sortAsc', run: () => sort(false) },
    { label: kind === 'text' ? 'Sort Z to A' : 'Sort Largest to Smallest', run: () => sort(true) },
    '-',
    { label: '&Clear Filter', disabled: !own, run: () => apply(null) },
    {
      label: { number: 'Number &Filters', date: 'Date &Filters', text: 'Text &Filters' }[kind],
      checked: () => own !== undefined && own.type !== 'values',
      sub: [
        ...conditions,
        '-',
        { label: 'Custom &Filter...', run: () => void askCustom(own).then((next) => next && apply(next)) },
      ],
    },
    ...colorEntries(sheet, filter, c, own, apply),
    '-',
    { custom: (close) => valuesPanel(sheet, listedValues(sheet, filter, column), kind === 'date', close, apply) },
  ];
}

/**
 * Counts for cell colours and font colours separately, so the submenu can hold twice as many.
 */
const MOST_COLORS = 12;

/** The colours that stand in a column, if there is more than one to choose from. */
function colorEntries(
  { wb, rows }: Sheet,
  { range }: AutoFilter,
  c: number,
  own: ColumnFilter | undefined,
  apply: (filter: ColumnFilter) => void,
): MenuEntry[] {
  // Keyed by the resolved hex, so colours that are stored differently but look alike make one
  // entry.
  const [fills, inks] = [new Map<string, Color>(), new Map<string, Color>()];
  // Starts below the head row and includes r2, as the end of a slice is exclusive. Rows may be
  // missing from the array, hence the optional access below.
  for (const row of rows.slice(range.r1 + 1, range.r2 + 1)) {
    const cell = row?.cells[c];
    // Style 0 adds no colours, so such cells are passed over before any lookup.
    if (!cell || cell.s === 0) continue;
    const { fill, font } = wb.styles.get(cell.s);
    const [ground, ink] = [hexOf(wb, 'pattern' in fill ? fill.fg : undefined), hexOf(wb, font.color)];
    if (ground && 'pattern' in fill && fill.fg) fills.set(ground, fill.fg);
    // Black ink is not offered as a choice.
    if (ink && ink !== '#000000' && font.color) inks.set(ink, font.color);
  }
  // Called first with the kind of colour, false for the fill and true for the font, and then once
  // for each pair of hex and colour.
  const entry =
    (text: boolean) =>
    ([hex, color]: [string, Color]): MenuEntry => ({
      label: hex,
      raw: true,
      html: `<span class="filter-color" style="background:${hex}"></span>`,
      // Compared by hex, since the filter may hold another colour object than the one found in the
      // cells.
      checked: () => own?.type === 'color' && own.text === text && hexOf(wb, own.color) === hex,
      run: () => apply({ type: 'color', color, text }),
    });
  const entries = [
    ...(fills.size > 0
      ? [{ heading: 'Cell color' }, ...Array.from(fills).slice(0, MOST_COLORS).map(entry(false))]
      : []),
    ...(inks.size > 0 ? [{ heading: 'Font color' }, ...Array.from(inks).slice(0, MOST_COLORS).map(entry(true))] : []),
  ];
  // With neither a fill nor a font colour found, the empty array makes the spread in the menu add
  // nothing.
  return entries.length > 0 ? [{ label: 'Filter by C&olor', sub: entries }] : [];
}

const PERIODS: Readonly<Record<string, string>> = {
  today: 'Today',
  yesterday: 'Yesterday',
  thisWeek: 'This Week',
  lastWeek: 'Last Week',
  thisMonth: 'This Month',
  lastMonth: 'Last Month',
  thisQuarter: 'This Quarter',
  thisYear: 'This Year',
  lastYear: 'Last Year',
};

/**
 * Builds the searchable list of checkboxes. The state lives in a set outside the drawn boxes, so
 * the list can be redrawn at each search without losing what was ticked.
 */
function valuesPanel(
  sheet: Sheet,
  values: readonly ListedValue[],
  isDate: boolean,
  close: () => void,
  apply: (filter: ColumnFilter | null) => void,
): HTMLElement {
  // Holds the listed objects themselves, so membership goes by identity and the array of values
  // must stay the same while the panel is open. It starts with what the column's filter lets
  // through now.
  const chosen = new Set(values.filter(({ isShown }) => isShown));
  const search = h('input', { type: 'search', class: 'field', placeholder: 'Search', 'aria-label': 'Search' });
  const list = h('div', { class: 'filter-values', role: 'group', 'aria-label': 'Values' });
  const box = (label: string, checked: boolean, change: (on: boolean) => void, isOwn = false) => {
    const input = h('input', { type: 'checkbox' });
    input.checked = checked;
    input.addEventListener('change', () => change(input.checked));
    return h('label', { class: 'ck' }, input, h('span', isOwn ? { translate: 'no' } : null, label));
  };
  const shown = () => {
    // Blanks have an empty text, so they are listed without a search but found by none.
    const wanted = search.value.trim().toLowerCase();
    return wanted ? values.filter(({ text }) => text.toLowerCase().includes(wanted)) : values;
  };
  function render(): void {
    const rows = shown();
    // The length is tested too, because every() is true for an empty list and would tick the box
    // when nothing was found.
    const all = box('(Select All)', rows.length > 0 && rows.every((value) => chosen.has(value)), (on) => {
      // Acts on all values found, drawn or not. Values outside the search keep their state.
      for (const value of rows)
        if (on) chosen.add(value);
        else chosen.delete(value);
      render();
    });
    const entries = rows.slice(0, MOST_SHOWN).map((value) =>
      box(
        value.isBlank ? '(Blanks)' : value.text,
        chosen.has(value),
        (on) => {
          if (on) chosen.add(value);
          else chosen.delete(value);
          // Updates the one box in place instead of rendering again, which would replace the
          // checkbox just used and lose its focus. The input is the first child of its label.
          (all.firstElementChild as HTMLInputElement).checked = shown().every((one) => chosen.has(one));
        },
        !value.isBlank,
      ),
    );
    const more = rows.length > MOST_SHOWN && h('p', { class: 'tp-note' }, 'Search to see the others.');
    list.replaceChildren(all, ...entries, ...(more ? [more] : []));
  }
  // Closes the panel in any case. An empty choice then changes nothing, as it would otherwise hide
  // every row.
  function accept(): void {
    // A search narrows the choice to what it found.
    const wanted = shown().filter((value) => chosen.has(value));
    close();
    if (wanted.length === 0) return;
    // Choosing everything clears the column's filter. If a search finds 2 of 5 values and both are
    // ticked, 2 differs from 5 and a filter for those two is made.
    apply(wanted.length === values.length ? null : valuesFilter(sheet, wanted, isDate));
  }
  search.addEventListener('input', render);
  render();
  const panel = h(
    'div',
    { class: 'filter-panel' },
    search,
    list,
    h(
      'div',
      { class: 'filter-buttons' },
      h('button', { type: 'button', class: 'btn primary', onclick: accept }, 'OK'),
      h('button', { type: 'button', class: 'btn', onclick: close }, 'Cancel'),
    ),
  );
  // The menu would take every key.
  panel.addEventListener('keydown', (event) => {
    event.stopPropagation();
    // Enter counts in the search field and on the checkboxes. On a button it is left to the
    // browser, which presses the button, so Cancel doesn't turn into OK.
    if (event.key === 'Escape') close();
    else if (event.key === 'Enter' && (event.target as Element).tagName === 'INPUT') accept();
  });
  // The panel isn't in the document until the caller has inserted it, and a detached element can't
  // take the focus.
  setTimeout(() => search.focus({ preventScroll: true }));
  return panel;
}

/** Days are stored as such, since what they look like differs from program to program. */
function valuesFilter(sheet: Sheet, wanted: readonly ListedValue[], isDate: boolean): ColumnFilter {
  // Only numbers in a date column become days; text that stands among the dates is kept as text.
  const days = isDate ? wanted.filter(({ v }) => typeof v === 'number') : [];
  // The key drops the time of day, so 45000.25 and 45000.75 give a single entry.
  const dates = new Map(
    days.map(({ v }) => {
      const { y, m, d } = serialToParts(Number(v), sheet.wb.date1904);
      return [`${y}-${m}-${d}`, { grouping: 'day' as const, parts: [y, m, d] }];
    }),
  );
  // Each wanted value goes to one place: blanks to the flag, days to the dates, the rest to the
  // texts.
  return {
    type: 'values',
    values: wanted.filter((value) => !value.isBlank && !days.includes(value)).map(({ text }) => text),
    dates: [...dates.values()],
    blanks: wanted.some(({ isBlank }) => isBlank),
  };
}

/** An operand as it is compared: numbers and dates as numbers. */
const operandOf = (text: string): string => {
  // Only a number replaces what was typed. Other input stays as it is, wildcards included.
  const { v } = parseInput(text);
  return typeof v === 'number' ? operandText(v) : text;
};

async function askCondition(
  sheet: Sheet,
  operator: FilterCondition['operator'],
  pattern: string,
  own: ColumnFilter | undefined,
): Promise<ColumnFilter | null> {
  // The old operand is offered again only if the same operator was chosen.
  const before = own?.type === 'custom' && own.conditions[0]?.operator === operator ? own.conditions[0].value : '';
  // Takes one asterisk off each end, so "*ab*" comes up as "ab".
  const text = await prompt('Show rows where the value is:', before.replace(/^\*|\*$/g, ''), 'Filter');
  // The sheet may have gone while the prompt was open; a workbook without sheets gets no filter.
  if (text === null || sheet.wb.sheets.length === 0) return null;
  // A pattern gives text to match, so its operand isn't turned into a number first.
  const value = pattern === '{0}' ? operandOf(text) : pattern.replace('{0}', text);
  return { type: 'custom', all: false, conditions: [{ operator, value }] };
}

async function askTop(own: ColumnFilter | undefined): Promise<ColumnFilter | null> {
  const top = own?.type === 'top' ? own : { rank: 10, percent: false, bottom: false };
  const side = select(
    [
      ['top', 'Top|values'],
      ['bottom', 'Bottom|values'],
    ],
    top.bottom ? 'bottom' : 'top',
  );
  const unit = select(
    [
      ['items', 'Items'],
      ['percent', 'Percent'],
    ],
    top.percent ? 'percent' : 'items',
  );
  const rank = h('input', { type: 'number', min: 1, max: 500, class: 'field', 'aria-label': 'Number' });
  rank.value = String(top.rank);
  const pressed = await dialog({
    title: 'Top 10 Filter',
    width: 320,
    body: h('div', { class: 'dlg-row' }, side, rank, unit),
    buttons: [{ label: 'OK', primary: true }, { label: 'Cancel' }],
  }).done;
  // The dialog gives the index of the button pressed, and 0 is OK. Anything else leaves the filter
  // as it was.
  if (pressed !== 0) return null;
  // The limits of the input don't bind typed text, so they are enforced here: 700 becomes 500, -5
  // becomes 1, 2.6 becomes 3, and 0 or an empty field becomes 10.
  const number = Math.min(500, Math.max(1, Math.round(Number(rank.value)) || 10));
  return { type: 'top', rank: number, percent: unit.value === 'percent', bottom: side.value === 'bottom' };
}

const CONDITIONS: readonly SelectOption[] = [
  ['equal', 'equals'],
  ['notEqual', 'does not equal'],
  ['greaterThan', 'is greater than'],
  ['greaterThanOrEqual', 'is greater than or equal to'],
  ['lessThan', 'is less than'],
  ['lessThanOrEqual', 'is less than or equal to'],
];

async function askCustom(own: ColumnFilter | undefined): Promise<ColumnFilter | null> {
  // A filter of another type has nothing to show here, so the dialog starts blank and joined by
  // And.
  const old = own?.type === 'custom' ? own : { conditions: [], all: true };
  const rows = [0, 1].map((i) => {
    const condition = old.conditions[i];
    const value = h('input', { type: 'text', class: 'wide', 'aria-label': 'Value' });
    value.value = condition?.value ?? '';
    return { operator: select(CONDITIONS, condition?.operator ?? 'equal'), value };
  });
  // The radio buttons write to this variable, which is read once the dialog has closed.
  let all = old.all;
  const pressed = await dialog({
    title: 'Custom Filter',
    width: 420,
    body: h(
      'div',
      null,
      h('p', null, 'Show rows where the value:'),
      h('div', { class: 'dlg-row' }, rows[0]?.operator, rows[0]?.value),
      h(
        'div',
        { class: 'dlg-row' },
        radio('filter-join', '&And', all, () => void (all = true)),
        radio('filter-join', '&Or', !all, () => void (all = false)),
      ),
      h('div', { class: 'dlg-row' }, rows[1]?.operator, rows[1]?.value),
      h('p', { class: 'tp-note' }, '? stands for one character, * for any number of them.'),
    ),
    focus: rows[0]?.value ?? '',
    buttons: [{ label: 'OK', primary: true }, { label: 'Cancel' }],
  }).done;
  if (pressed !== 0) return null;
  // An empty second row means there is no second condition. An empty first row is kept, since an
  // empty operand asks for blank or filled cells.
  const conditions = rows.flatMap(({ operator, value }, i) =>
    i > 0 && value.value === ''
      ? []
      : [{ operator: operator.value as FilterCondition['operator'], value: operandOf(value.value) }],
  );
  return { type: 'custom', conditions, all };
}

/*
 * Registers the commands that add, clear and manage conditional formatting rules, and runs the
 * dialogs behind them. A dialog turns the user's choices into a plain rule draft, and the sheet
 * stays as it is until that draft reaches addRule inside workspace.edit. The kind values tie the
 * parts together: they pick the fields to show, the shape of the draft, and the name under which
 * an existing rule is listed. Looks, scales, bars and icons are chosen by their index, so the
 * order of those lists matters.
 */
import { h } from '../../suite/core/dom.ts';
import { general } from '../../../../src/common/number-formats/general.ts';
import { parseInput } from '../../../../src/common/number-formats/typed-input.ts';
import { t } from '../../suite/page/i18n.ts';
import { cmd } from '../../suite/ui/commands.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { field, select, type SelectOption } from '../../suite/ui/fields.ts';
import { addRule, clearRules, deleteRule, type RuleDraft } from '../data/conditional-rules.ts';
import { cellName, type SheetRange } from '../model/ranges.ts';
import type { Comparison, ConditionalRule, Threshold } from '../model/rules.ts';
import type { Overlay } from '../model/style.ts';
import { rangeList } from '../read/rules.ts';
import type { Workspace } from '../workspace.ts';
import { COMPARISONS } from './validation-commands.ts';

/** How cells look that a rule finds. */
const LOOKS: readonly (readonly [label: string, overlay: Overlay])[] = [
  ['Light red with dark red text', look('#FFC7CE', '#9C0006')],
  ['Yellow with dark yellow text', look('#FFEB9C', '#9C5700')],
  ['Green with dark green text', look('#C6EFCE', '#006100')],
  ['Light red', look('#FFC7CE')],
  ['Red text', { font: { color: { rgb: '#FF0000' } } }],
  ['Bold text', { font: { b: true } }],
];

/**
 * Background and foreground get the same colour. Without a font colour the spread adds nothing, so
 * the overlay leaves the text colour out. As a function declaration it is hoisted, which lets
 * LOOKS call it further up while the module loads.
 */
function look(fill: string, font?: string): Overlay {
  return {
    fill: { pattern: 'solid', bg: { rgb: fill }, fg: { rgb: fill } },
    ...(font && { font: { color: { rgb: font } } }),
  };
}

/**
 * Colours run from the lowest value to the highest, so the first scale paints the lowest red and
 * the highest green. Two colours make a scale without a midpoint, three make one with it.
 */
const SCALES: readonly (readonly [label: string, colors: readonly string[]])[] = [
  ['Green - yellow - red', ['#F8696B', '#FFEB84', '#63BE7B']],
  ['Red - yellow - green', ['#63BE7B', '#FFEB84', '#F8696B']],
  ['White - green', ['#FFFFFF', '#63BE7B']],
  ['White - red', ['#FFFFFF', '#F8696B']],
  ['Blue - white - red', ['#F8696B', '#FFFFFF', '#5A8AC6']],
];
/**
 * The order must match the numbered options of the bar select in askRule: 0 is blue, 3 is orange.
 */
const BARS = ['#638EC6', '#63C384', '#FF555A', '#FFB628'] as const;
/**
 * The count decides how many thresholds askRule makes for the set, so it has to fit the icons that
 * the name stands for.
 */
const ICONS: readonly (readonly [label: string, name: string, count: number])[] = [
  ['3 arrows', '3Arrows', 3],
  ['3 traffic lights', '3TrafficLights1', 3],
  ['3 signs', '3Symbols', 3],
  ['4 arrows', '4Arrows', 4],
  ['5 ratings', '5Rating', 5],
];

/**
 * The first item of a pair is both the key in the rows of askRule and the rule type that describe
 * looks up. A new kind needs a row and a case there too, or it falls into the icon set branch.
 */
const KINDS: readonly SelectOption[] = [
  ['cellIs', 'Cell value'],
  ['containsText', 'Text that contains'],
  ['duplicateValues', 'Duplicate values'],
  ['top10', 'Top or bottom values'],
  ['aboveAverage', 'Above or below average'],
  ['timePeriod', 'Dates'],
  ['expression', 'Formula'],
  ['colorScale', 'Color scale'],
  ['dataBar', 'Data bars'],
  ['iconSet', 'Icons'],
];

export function addRuleCommands(workspace: Workspace): void {
  const { mayEditCells } = workspace;
  cmd('conditionalFormat', {
    label: '&New Rule...',
    icon: 'highlighter',
    enabled: mayEditCells,
    run: async () => {
      // Taken before the dialog waits, so that the rule goes to the sheet the command was started
      // on.
      const { sheet, selection } = workspace;
      if (workspace.isForbidden('formatCells')) return;
      const draft = await askRule(selection.ranges);
      if (draft) workspace.edit('Conditional Formatting', () => addRule(sheet, selection.ranges, draft));
    },
  });
  cmd('clearRules', {
    label: '&Clear Rules from Selection',
    // This looks at the whole sheet, not the selection, so the command can be enabled where the
    // selected cells have no rule.
    enabled: () => mayEditCells() && workspace.sheet.conditional.length > 0,
    run: () => {
      const { sheet, selection } = workspace;
      if (!workspace.isForbidden('formatCells'))
        workspace.edit('Clear Rules', () => clearRules(sheet, selection.ranges));
    },
  });
  cmd('manageRules', {
    label: '&Manage Rules...',
    enabled: mayEditCells,
    run: () => manageRules(workspace),
  });
}

/**
 * Builds the fields for all kinds at once, shows those of the chosen kind, and reads them when the
 * dialog closes with OK. Other ways out give null. Of the ranges just the first cell matters:
 * relative formulas are written as seen from it.
 */
async function askRule(ranges: readonly SheetRange[]): Promise<RuleDraft | null> {
  const [first] = ranges;
  const kind = select(KINDS, 'cellIs');
  const text = (label: string, value = '') => {
    const input = h('input', { type: 'text', class: 'wide', 'aria-label': label });
    input.value = value;
    return input;
  };
  const operator = select(COMPARISONS, 'greaterThan');
  const [low, high] = [text('Value'), text('Maximum')];
  const words = text('Text');
  const formula = text('Formula', '=');
  // The label comes from the name by putting a space before capitals and the 7: last7Days becomes
  // "last 7 days".
  const period = select(
    [
      'yesterday',
      'today',
      'tomorrow',
      'last7Days',
      'lastWeek',
      'thisWeek',
      'nextWeek',
      'lastMonth',
      'thisMonth',
      'nextMonth',
    ].map((name): SelectOption => [name, name.replace(/(?=[A-Z7])/g, ' ').toLowerCase()]),
    'thisWeek',
  );
  const side = select(
    [
      ['top', 'Top|values'],
      ['bottom', 'Bottom|values'],
    ],
    'top',
  );
  const rank = h('input', { type: 'number', min: 1, max: 1000, value: 10, 'aria-label': 'Number' });
  const unit = select(
    [
      ['items', 'items'],
      ['percent', 'percent'],
    ],
    'items',
  );
  const average = select(
    [
      ['above', 'above average'],
      ['below', 'below average'],
    ],
    'above',
  );
  // The values are rule types themselves, because this one kind stands for two of them.
  const duplicates = select(
    [
      ['duplicateValues', 'Duplicate values'],
      ['uniqueValues', 'Unique values'],
    ],
    'duplicateValues',
  );
  // Option values are indexes here; they come back from the control as strings, hence the Number()
  // calls below.
  const scale = select(
    SCALES.map(([label], i): SelectOption => [i, label]),
    0,
  );
  const bar = select(
    [
      [0, 'Blue'],
      [1, 'Green'],
      [2, 'Red'],
      [3, 'Orange'],
    ],
    0,
  );
  const icons = select(
    ICONS.map(([label], i): SelectOption => [i, label]),
    0,
  );
  const looks = select(
    LOOKS.map(([label], i): SelectOption => [i, label]),
    0,
  );
  const rows: Partial<Record<string, HTMLElement[]>> = {
    cellIs: [field('&Condition:', operator), low, high],
    containsText: [field('&Text:', words)],
    duplicateValues: [field('&Which:', duplicates)],
    top10: [h('div', { class: 'dlg-row' }, side, rank, unit)],
    aboveAverage: [field('&Which:', average)],
    timePeriod: [field('&When:', period)],
    expression: [
      field('&Formula:', formula),
      h('p', { class: 'tp-note' }, t('As for cell {0}.', first ? cellName(first.r1, first.c1) : 'A1')),
    ],
    colorScale: [field('&Colors:', scale)],
    dataBar: [field('&Color:', bar)],
    iconSet: [field('&Icons:', icons)],
  };
  const lookRow = field('&Look:', looks);
  // Shows the rows of the chosen kind and hides the others.
  const update = () => {
    for (const [name, elements] of Object.entries(rows))
      for (const row of elements ?? []) row.hidden = name !== kind.value;
    // Must follow the loop, which has just shown the second field along with the rest of its row.
    // It stays for operators that end in "between", in either case of the b. The hidden flag is
    // read again below to decide between one formula and two.
    high.hidden = kind.value !== 'cellIs' || !operator.value.toLowerCase().endsWith('between');
    // These three kinds bring their own colours or icons, and their drafts carry no format.
    lookRow.hidden = ['colorScale', 'dataBar', 'iconSet'].includes(kind.value);
  };
  kind.addEventListener('change', update);
  operator.addEventListener('change', update);
  // Sets the rows up once before the dialog opens, as no change event has come yet.
  update();
  const pressed = await dialog({
    title: 'Conditional Formatting',
    width: 420,
    body: h(
      'div',
      null,
      field('&Rule:', kind),
      Object.values(rows).flatMap((row) => row ?? []),
      lookRow,
    ),
    buttons: [{ label: 'OK', primary: true }, { label: 'Cancel' }],
  }).done;
  // The result is the index of the pressed button, and 0 is OK.
  if (pressed !== 0) return null;

  // Turns typed text into a formula operand: "=A1*2" gives A1*2, "5" gives 5, and text such as abc
  // gives "abc" in quotes. Quotes within the text are doubled, as formulas require.
  const operand = (typed: string): string => {
    if (typed.startsWith('=')) return typed.slice(1);
    const { v } = parseInput(typed);
    return typeof v === 'number' ? general(v, 17, true) : `"${typed.replaceAll('"', '""')}"`;
  };
  const [, format] = LOOKS[Number(looks.value)] ?? LOOKS[0] ?? ['', {}];
  const at = first ? cellName(first.r1, first.c1) : 'A1';
  switch (kind.value) {
    case 'cellIs': {
      // An empty field counts as 0, so "between" with 5 and nothing gives the operands 5 and 0.
      const formulas = [low, ...(high.hidden ? [] : [high])].map(({ value }) => operand(value.trim() || '0'));
      return { type: 'cellIs', operator: operator.value as Comparison, formulas, format };
    }
    case 'containsText': {
      // SEARCH fails where the text is missing, so NOT(ISERROR(...)) is true where it is found.
      // For hot and B2 the formula is NOT(ISERROR(SEARCH("hot",B2))).
      const quoted = `"${words.value.replaceAll('"', '""')}"`;
      return { type: 'containsText', text: words.value, formulas: [`NOT(ISERROR(SEARCH(${quoted},${at})))`], format };
    }
    case 'duplicateValues':
      return { type: duplicates.value as 'duplicateValues', format };
    case 'top10':
      // An empty or unreadable rank becomes 10, a negative one becomes 1, and 2.6 is rounded to 3.
      return {
        type: 'top10',
        rank: Math.max(1, Math.round(Number(rank.value)) || 10),
        percent: unit.value === 'percent',
        bottom: side.value === 'bottom',
        format,
      };
    case 'aboveAverage':
      return { type: 'aboveAverage', above: average.value === 'above', equal: false, deviations: 0, format };
    case 'timePeriod':
      return { type: 'timePeriod', period: period.value, formulas: [periodFormula(period.value, at)], format };
    // Formulas are kept without their equals sign. An empty one becomes FALSE, which finds no
    // cell.
    case 'expression':
      return { type: 'expression', formulas: [formula.value.replace(/^=/, '') || 'FALSE'], format };
    case 'colorScale': {
      const [, colors] = SCALES[Number(scale.value)] ?? ['', []];
      // Thresholds pair with colours by index: two colours take the ends, three get the 50th
      // percentile in the middle.
      const ends: readonly Threshold[] =
        colors.length === 2
          ? [{ type: 'min' }, { type: 'max' }]
          : [{ type: 'min' }, { type: 'percentile', value: '50' }, { type: 'max' }];
      return {
        type: 'colorScale',
        stops: colors.map((rgb, i) => ({ at: ends[i] ?? { type: 'max' }, color: { rgb } })),
      };
    }
    case 'dataBar': {
      const color = { rgb: BARS[Number(bar.value)] ?? BARS[0] };
      const ends = { from: { type: 'min' }, to: { type: 'max' } } as const;
      return {
        type: 'dataBar',
        bar: { ...ends, color, gradient: true, showValue: true, minLength: 0.1, maxLength: 0.9 },
      };
    }
    // Serves iconSet, the one kind without a case of its own. Thresholds split 100 percent evenly:
    // three icons start at 0, 33 and 67, five at 0, 20, 40, 60 and 80.
    default: {
      const [, name = '3Arrows', count = 3] = ICONS[Number(icons.value)] ?? [];
      const thresholds = Array.from({ length: count }, (_, i): Threshold => ({
        type: 'percent',
        value: String(Math.round((100 / count) * i)),
      }));
      return { type: 'iconSet', icons: { name, thresholds, reverse: false, showValue: true } };
    }
  }
}

/** Programs that don't know a rule's period by its name go by this. */
function periodFormula(period: string, at: string): string {
  // FLOOR drops the time of day, so a cell with 45000.75 counts as day 45000.
  const day = `FLOOR(${at},1)`;
  // EDATE carries over the turn of the year: in January, -1 leads to December of the year before.
  // That is why the year is compared as well as the month.
  const month = (by: number) => `AND(MONTH(${at})=MONTH(EDATE(TODAY(),${by})),YEAR(${at})=YEAR(EDATE(TODAY(),${by})))`;
  // Weeks run from Sunday to Saturday, since WEEKDAY gives 1 for Sunday. On a Wednesday it gives
  // 4, so this week starts at TODAY()-4+1, three days back. An offset of -7 or 7 moves both ends
  // by a week.
  const week = (from: number) =>
    `AND(${day}>=TODAY()-WEEKDAY(TODAY())+${1 + from},${day}<=TODAY()-WEEKDAY(TODAY())+${7 + from})`;
  const formulas: Readonly<Record<string, string>> = {
    today: `${day}=TODAY()`,
    yesterday: `${day}=TODAY()-1`,
    tomorrow: `${day}=TODAY()+1`,
    last7Days: `AND(TODAY()-${day}<=6,${day}<=TODAY())`,
    lastWeek: week(-7),
    thisWeek: week(0),
    nextWeek: week(7),
    lastMonth: month(-1),
    thisMonth: month(0),
    nextMonth: month(1),
  };
  return formulas[period] ?? 'FALSE';
}

/* ------------------------------------------------------------------- all rules */

function describe(rule: ConditionalRule): string {
  // A type that KINDS lacks, such as uniqueValues, is shown by its raw name.
  const name = (KINDS as readonly [string, string][]).find(([type]) => type === rule.type)?.[1] ?? rule.type;
  const operator =
    'operator' in rule ? (COMPARISONS as readonly [string, string][]).find(([id]) => id === rule.operator)?.[1] : '';
  // The text comes first, because a rule for contained text also has a formula, which would tell
  // the user less.
  const detail = 'text' in rule ? rule.text : 'formulas' in rule ? rule.formulas.join(', ') : '';
  return [t(name), operator && t(operator), detail].filter(Boolean).join(' ');
}

/**
 * Opens the dialog again after an addition or a deletion, with the rules read afresh, until the
 * user closes it.
 */
async function manageRules(workspace: Workspace): Promise<void> {
  for (;;) {
    const { sheet } = workspace;
    // Keeps the owning format beside its rule, since deleteRule needs both. The sorted order is
    // also the order of the options, so the selected index leads back to the rule.
    const rules = sheet.conditional
      .flatMap((format) => format.rules.map((rule) => ({ format, rule })))
      .sort((a, b) => a.rule.priority - b.rule.priority);
    const list = h('select', { size: 10, class: 'wide', 'aria-label': 'Rules' });
    for (const [i, { format, rule }] of rules.entries()) {
      list.append(h('option', { value: i, translate: 'no' }, `${describe(rule)}  —  ${rangeList(format.ranges)}`));
    }
    if (rules.length > 0) list.selectedIndex = 0;
    const pressed = await dialog({
      title: 'Manage Rules',
      width: 520,
      body: rules.length > 0 ? list : h('p', null, 'This sheet has no rules.'),
      buttons: [{ label: '&New...' }, { label: '&Delete' }, { label: 'Close', primary: true }],
    }).done;
    // Without rules the list has no options and its index is -1, so nothing is chosen and Delete
    // does nothing.
    const chosen = rules[list.selectedIndex];
    if (pressed === 0) {
      // Held before the second dialog waits, so that the draft and the new rule use the same
      // ranges.
      const { ranges } = workspace.selection;
      const draft = await askRule(ranges);
      if (draft) workspace.edit('Conditional Formatting', () => addRule(sheet, ranges, draft));
    } else if (pressed === 1) {
      if (chosen) workspace.edit('Delete Rule', () => deleteRule(sheet, chosen.format, chosen.rule));
    } else return;
  }
}

/*
 * Lets a user set the validation rules of cells, and holds entries to them. The validation command
 * asks for a rule in a dialog that starts from the rule of the active cell, and stores the answer
 * for the whole selection in one step. After that the rule is looked up with validationAt when it
 * is needed: by the editor before it takes an entry, by the tip that is placed on painting, and by
 * the button that offers the entries of a list. Rules hold their bounds as formula text, which
 * boundText turns into what the dialog shows and boundFrom turns back.
 */
import { h } from '../../suite/core/dom.ts';
import { format } from '../../../../src/common/number-formats/format-value.ts';
import { parseInput } from '../../../../src/common/number-formats/typed-input.ts';
import { general } from '../../../../src/common/number-formats/general.ts';
import { t } from '../../suite/page/i18n.ts';
import { cmd } from '../../suite/ui/commands.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { check, field, select, type SelectOption, tabs } from '../../suite/ui/fields.ts';
import { openMenu } from '../../suite/ui/menus.ts';
import { msg } from '../../suite/ui/message.ts';
import { below } from '../../suite/ui/toolbar.ts';
import { filterAt } from '../data/filter.ts';
import { entriesOf, isValid, setValidation, validationAt } from '../data/validate.ts';
import type { CellEditor } from '../edit/cell-editor.ts';
import { entryOf } from '../edit/entry.ts';
import { BUTTON_ICONS, type CellButtons } from '../grid/cell-buttons.ts';
import type { Grid } from '../grid/grid.ts';
import type { Viewport } from '../grid/viewport.ts';
import { contains, type SheetRange } from '../model/ranges.ts';
import type { Comparison, Validation } from '../model/rules.ts';
import type { CellPlace } from '../model/workbook.ts';
import { References } from '../structure/references.ts';
import type { Workspace } from '../workspace.ts';

interface ValidationParts {
  grid: Grid;
  editor: CellEditor;
  buttons: CellButtons;
}

export function addValidationCommands(workspace: Workspace, { grid, editor, buttons }: ValidationParts): void {
  const { mayEditCells } = workspace;
  // Read anew on each call, because the sheet and the selection change while the handlers below
  // stay registered.
  const here = () => {
    const { sheet, selection } = workspace;
    return { sheet, r: selection.r, c: selection.c };
  };
  cmd('validation', {
    label: 'Data &Validation...',
    icon: 'checkSquare',
    enabled: mayEditCells,
    run: async () => {
      if (!workspace.mayChange()) return;
      const { sheet, selection } = workspace;
      const old = validationAt(here());
      // Its formulas are shown, and taken back, as the first selected cell has them.
      const own = old && new References(sheet.wb, {}).rule(old, sheet, selection.ranges);
      let next = await askValidation(own, selection.ranges);
      // The pair of quotes that boundFrom puts around a list does not count, but quotes doubled
      // within it do. A list of 255 plain characters passes, one of 256 opens the dialog again
      // with what was entered. Both null and undefined end the loop.
      while (next?.formulas.some((formula) => formula.replace(/^"|"$/g, '').length > LONGEST)) {
        await msg('A list has at most 255 characters here. Put a longer one into cells.', { icon: 'warn' });
        next = await askValidation(next, selection.ranges);
      }
      // Giving up leaves the cells as they are, whereas null goes on to setValidation and takes
      // the rule away.
      if (next === undefined) return;
      workspace.edit('Validation', () => setValidation(sheet, selection.ranges, next));
    },
  });

  // Answers whether the editor may take the entry. A rule without an error part lets everything
  // through, even what does not match it. The style decides about the rest: "information" tells
  // and accepts, "warning" asks, and "stop" refuses.
  editor.accepts = (place, cell) => {
    const rule = validationAt(place);
    if (!rule?.error || isValid(rule, place, cell)) return true;
    const { style, title, text } = rule.error;
    const message = text || t('This value does not match the rule that has been set for this cell.');
    if (style === 'information') {
      void msg(message, { icon: 'info', ...(title && { title }) });
      return true;
    }
    // The answer to the question comes later than this function has to return, so the entry is
    // refused for now. If the user then presses the first button, the handler writes the cell
    // itself.
    if (style === 'warning') {
      void msg(`${message}\n${t('Continue?')}`, {
        icon: 'warn',
        buttons: ['&Yes', '&No'],
        def: 1,
        ...(title && { title }),
      }).then((pressed) => {
        if (pressed !== 0) return;
        // The editor is closed without its entry, and the cell is written directly. That way the
        // entry does not pass through accepts again, which would repeat the question.
        editor.cancel();
        workspace.edit('Typing', () => place.sheet.put(place.r, place.c, cell));
      });
      return false;
    }
    void msg(message, { icon: 'error', ...(title && { title }) });
    return false;
  };

  /* The active cell says what belongs into it, and offers the entries of its list. */
  const tip = h('div', { class: 'grid-comment', role: 'tooltip', translate: 'no', hidden: true });
  grid.element.append(tip);
  // Runs on painting, so the tip follows the selection and scrolling. It is hidden when the active
  // cell lies in none of the panes or its rule has no prompt; the empty object lets both cases be
  // destructured alike.
  const showPrompt = ({ panes }: Viewport) => {
    const { selection } = workspace;
    const isInView = panes.some(({ range }) => contains(range, selection.r, selection.c));
    const { prompt } = (isInView && validationAt(here())) || {};
    tip.hidden = !prompt;
    if (!prompt) return;
    const title = prompt.title && h('b', { translate: 'no' }, prompt.title);
    tip.replaceChildren(...(title ? [title, h('br')] : []), prompt.text);
    const { r, c } = workspace.selection;
    // The tip starts 12 pixels right of the cell's left edge and 6 below its bottom. A cell at x
    // 100, y 40 with height 20 puts it at 112 and 66. An x below -12 is held at 0.
    const { x, y, h: height } = grid.viewport.cellBox({ r1: r, c1: c, r2: r, c2: c });
    Object.assign(tip.style, { left: `${Math.max(0, x + 12)}px`, top: `${y + height + 6}px` });
  };
  grid.onPaint(showPrompt);

  // Offers a button for the active cell if it has a list rule with a dropdown and the workspace
  // can be written to; an empty array means no button.
  buttons.add(() => {
    const place = here();
    const rule = validationAt(place);
    if (rule?.type !== 'list' || !rule.dropDown || workspace.readOnly) return [];
    const run = (button: HTMLElement) => {
      // The entries are gathered when the button is pressed, not when it is made, so a list that
      // refers to cells shows what they hold by then.
      const entries = entriesOf(rule, place) ?? [];
      const items = entries.map((text) => ({
        label: text,
        raw: true,
        run: () => {
          if (!workspace.mayChange()) return;
          // The chosen text goes through entryOf, so it becomes a cell in the way entryOf decides,
          // and a result without a cell writes nothing.
          const entry = entryOf(text, place);
          if ('cell' in entry) workspace.edit('Typing', () => place.sheet.put(place.r, place.c, entry.cell));
        },
      }));
      openMenu(items, below(button), { cls: 'list-menu', selectFirst: true });
    };
    return [{ r: place.r, c: place.c, on: 'cell', label: 'Choose from list', icon: BUTTON_ICONS.open, run }];
  });
  cmd('chooseFromList', {
    label: 'C&hoose from List',
    key: 'Alt+Down',
    enabled: () => mayEditCells() && (validationAt(here())?.type === 'list' || isFilterHead(here())),
    // There is no menu of its own here: the command presses the button of the active cell, which
    // serves lists and filter heads alike.
    run: () => buttons.press(here()),
  });
}

const isFilterHead = ({ sheet, r, c }: CellPlace): boolean => filterAt(sheet, r, c) !== undefined;

/** Other programs take a file with longer lists and formulas for damaged. */
const LONGEST = 255;

/**
 * The first of each pair is the value stored in the rule, the second is what the user reads.
 */
const TYPES: readonly SelectOption[] = [
  ['none', 'Any value'],
  ['whole', 'Whole number'],
  ['decimal', 'Decimal'],
  ['list', 'List'],
  ['date', 'Date'],
  ['time', 'Time'],
  ['textLength', 'Text length'],
  ['custom', 'Formula'],
];

/**
 * The dialog tells from the ending "between" that a comparison needs two bounds, so a new one with
 * two bounds has to end that way too.
 */
export const COMPARISONS: readonly SelectOption[] = [
  ['between', 'between'],
  ['notBetween', 'not between'],
  ['equal', 'equal to'],
  ['notEqual', 'not equal to'],
  ['greaterThan', 'greater than'],
  ['lessThan', 'less than'],
  ['greaterThanOrEqual', 'greater than or equal to'],
  ['lessThanOrEqual', 'less than or equal to'],
];

/** A bound as the user edits it: dates and times as such, formulas with "=". */
function boundText(text: string, type: Validation['type']): string {
  // Number('') is 0, so without this line an empty bound would show up as a zero.
  if (text === '') return '';
  const number = Number(text);
  // What is not a number is a quoted text or a formula: "Yes,No" in quotes is shown without them,
  // and A1*2 is shown as =A1*2.
  if (Number.isNaN(number)) return text.startsWith('"') ? text.slice(1, -1).replaceAll('""', '"') : `=${text}`;
  if (type === 'date') return format('m/d/yyyy', number).text;
  return type === 'time' ? format('h:mm:ss', number).text : text;
}

/**
 * The way back from boundText. A leading "=" marks a formula for every type and is dropped, so
 * =A1:A9 is stored as A1:A9. This has to come before the list case, which would otherwise quote
 * the range as a text.
 */
function boundFrom(text: string, type: Validation['type']): string {
  const typed = text.trim();
  if (typed.startsWith('=')) return typed.slice(1);
  if (type === 'list') return `"${typed.replaceAll('"', '""')}"`;
  if (type === 'custom') return typed;
  // Other bounds are read as typed input, so that a date or a time is stored as its number. What
  // does not come out as a number is kept as typed.
  const { v } = parseInput(typed);
  return typeof v === 'number' ? general(v, 17, true) : typed;
}

/** Undefined when the user gives up, null for no rule. */
async function askValidation(
  old: Validation | undefined,
  ranges: readonly SheetRange[],
): Promise<Validation | null | undefined> {
  const type = select(TYPES, old?.type ?? 'none');
  const operator = select(COMPARISONS, old?.operator ?? 'between');
  // Both inputs exist whatever the comparison is, and are filled by the old type. Choosing another
  // type later does not convert the text in them.
  const [first, second] = [0, 1].map((i) => {
    const input = h('input', { type: 'text', class: 'wide' });
    input.value = boundText(old?.formulas[i] ?? '', old?.type ?? 'none');
    return input;
  }) as [HTMLInputElement, HTMLInputElement];
  const allowBlank = check('Ignore &blank', old?.allowBlank ?? true);
  const dropDown = check('In-cell &dropdown', old?.dropDown ?? true);
  const [operatorRow, firstRow, secondRow] = [
    field('D&ata:', operator),
    field('&Value:', first),
    field('Ma&ximum:', second),
  ];
  // Fits the rows to the chosen type and comparison. A whole number "between" shows two bounds
  // labelled Minimum and Maximum, "greater than" shows one labelled Value, and a list shows its
  // entries and the dropdown check. The result further down relies on which rows are hidden here.
  const update = () => {
    const kind = type.value as Validation['type'];
    const compares = !['none', 'list', 'custom'].includes(kind);
    const isRange = compares && operator.value.toLowerCase().endsWith('between');
    operatorRow.hidden = !compares;
    firstRow.hidden = kind === 'none';
    secondRow.hidden = !isRange;
    dropDown.hidden = kind !== 'list';
    const label =
      { list: 'Entries, or a range as =A1:A9:', custom: 'Formula:' }[kind as 'list'] ??
      (isRange ? 'Minimum:' : 'Value:');
    firstRow.querySelector('label')?.replaceChildren(t(label));
  };
  type.addEventListener('change', update);
  operator.addEventListener('change', update);
  // Setting the initial values fires no change event, so the first state has to be made by hand.
  update();

  // Other programs take a file with longer texts for damaged.
  const text = (value: string | undefined, maxlength: number) => {
    const input = h('input', { type: 'text', class: 'wide', maxlength });
    input.value = value ?? '';
    return input;
  };
  const [promptTitle, promptText] = [text(old?.prompt?.title, 32), text(old?.prompt?.text, 255)];
  const [errorTitle, errorText] = [text(old?.error?.title, 32), text(old?.error?.text, 225)];
  // A new rule starts with the message switched on; an existing one keeps what it had.
  const refuses = check('Show a message after a &wrong entry', old ? old.error !== undefined : true);
  const style = select(
    [
      ['stop', 'Stop'],
      ['warning', 'Warning'],
      ['information', 'Information'],
    ],
    old?.error?.style ?? 'stop',
  );
  const pressed = await dialog({
    title: 'Data Validation',
    width: 440,
    body: tabs([
      {
        label: 'Settings',
        body: h('div', null, field('&Allow:', type), operatorRow, firstRow, secondRow, allowBlank, dropDown),
      },
      {
        label: 'Input Message',
        body: h('div', null, field('&Title:', promptTitle), field('&Message:', promptText)),
      },
      {
        label: 'Error Alert',
        body: h(
          'div',
          null,
          refuses,
          field('&Style:', style),
          field('T&itle:', errorTitle),
          field('M&essage:', errorText),
        ),
      },
    ]),
    buttons: [{ label: 'OK', primary: true }, { label: '&Clear All' }, { label: 'Cancel' }],
  }).done;
  // The number is the place of the button in the list above: 1 is Clear All, 0 is OK, and whatever
  // else comes back counts as giving up.
  if (pressed === 1) return null;
  if (pressed !== 0) return undefined;
  const kind = type.value as Validation['type'];
  // The second bound is left out when its row is hidden, even if text remains in it. So "between"
  // gives two formulas, "less than" or a list gives one, and "none" gives an empty array.
  const formulas =
    kind === 'none' ? [] : [first, ...(secondRow.hidden ? [] : [second])].map(({ value }) => boundFrom(value, kind));
  // A rule that allows any value is still worth keeping if it has an input message. Without one
  // nothing is left of it, whatever the error fields say.
  if (kind === 'none' && !promptText.value && !promptTitle.value) return null;
  return {
    ranges,
    type: kind,
    operator: operator.value as Comparison,
    formulas,
    allowBlank: allowBlank.input.checked,
    dropDown: dropDown.input.checked,
    ...(refuses.input.checked && {
      error: { style: style.value as 'stop', title: errorTitle.value, text: errorText.value },
    }),
    ...((promptTitle.value || promptText.value) && { prompt: { title: promptTitle.value, text: promptText.value } }),
  };
}

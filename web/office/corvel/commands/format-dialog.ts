/*
 * Builds the Format Cells dialog from the active cell and turns the answers into a FormatChoice.
 * The controls are filled before the dialog opens, and after OK each is compared with its starting
 * value, so that a selection of mixed styles keeps whatever the user did not touch. On the number
 * tab, the category fills the list, the list fills the code box, and the code box alone decides
 * the sample and the result. Nothing is written to the sheet here; that is left to the caller.
 */
import { format } from '../../../../src/common/number-formats/format-value.ts';
import { isDate } from '../../../../src/common/number-formats/format-kind.ts';
import { h } from '../../suite/core/dom.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { check, field, group, select, type SelectOption, spin, tabs } from '../../suite/ui/fields.ts';
import { hexOf } from '../model/colors.ts';
import type { Alignment, Edge, StyleChange } from '../model/style.ts';
import type { Workspace } from '../workspace.ts';
import type { BorderSide } from './borders.ts';
import { choices } from './choices.ts';

/**
 * The four sections are for positive, negative, zero and text. "* " fills the width with spaces,
 * so the sign stands at the left and the digits at the right: with "$" in quotes the first section
 * is _("$"* #,##0.00_).
 */
const accounting = (sign: string) => `_(${sign}* #,##0.00_);_(${sign}* \\(#,##0.00\\);_(${sign}* "-"??_);_(@_)`;

/** What a user may choose from. Any other code can be typed. */
const CODES: readonly (readonly [label: string, codes: readonly string[]])[] = [
  ['General', ['General']],
  ['Number', ['0', '0.00', '#,##0', '#,##0.00', '#,##0.00;[Red]-#,##0.00', '#,##0.00_);(#,##0.00)']],
  ['Currency', ['"¥"#,##0.00', '[$€-2] #,##0.00', '#,##0.00 [$€-1]', '"$"#,##0.00', '"£"#,##0.00']],
  ['Accounting', [accounting(''), accounting('"¥"'), accounting('[$€-2]'), accounting('"$"'), accounting('"£"')]],
  [
    'Date',
    [
      'yyyy-mm-dd',
      'yyyy/m/d',
      'm/d/yyyy',
      'dd/mm/yyyy',
      'dd.mm.yyyy',
      'd mmm yyyy',
      'd mmmm yyyy',
      'yyyy"年"m"月"d"日"',
      'mmm yyyy',
      'dddd',
    ],
  ],
  ['Time', ['h:mm', 'h:mm:ss', 'h:mm AM/PM', '[h]:mm:ss', 'yyyy-mm-dd h:mm']],
  ['Percent', ['0%', '0.00%']],
  ['Fraction', ['# ?/?', '# ??/??']],
  ['Scientific', ['0.00E+00']],
  ['Text', ['@']],
];

/**
 * The empty value stands for no alignment set; it is turned into undefined when the changes are
 * gathered.
 */
const ACROSS: readonly SelectOption[] = [
  ['', 'General'],
  ['left', 'Left'],
  ['center', 'Center'],
  ['right', 'Right'],
  ['justify', 'Justify'],
  ['centerContinuous', 'Center across selection'],
  ['distributed', 'Distributed'],
];
/**
 * Here the empty value is Bottom, the place of a cell with no vertical alignment.
 */
const DOWN: readonly SelectOption[] = [
  ['top', 'Top'],
  ['center', 'Middle'],
  ['', 'Bottom'],
  ['justify', 'Justify'],
  ['distributed', 'Distributed'],
];
/**
 * "none" is no line style: it leaves as an undefined line, which takes borders away on the chosen
 * sides.
 */
const LINES: readonly SelectOption[] = [
  ['thin', 'Thin'],
  ['medium', 'Medium'],
  ['thick', 'Thick'],
  ['double', 'Double'],
  ['dashed', 'Dashed'],
  ['dotted', 'Dotted'],
  ['hair', 'Hairline'],
  ['none', 'None'],
];
const SIDES: readonly (readonly [side: BorderSide, label: string])[] = [
  ['outside', 'Outside'],
  ['inside', 'Inside'],
  ['top', 'Top'],
  ['bottom', 'Bottom'],
  ['left', 'Left|side'],
  ['right', 'Right|side'],
];

/**
 * An empty `change` and an empty `sides` each mean that nothing was asked of that part. `line`
 * counts only when there are sides.
 */
export interface FormatChoice {
  change: StyleChange;
  borders: { sides: readonly BorderSide[]; line: Edge | undefined };
}

/** Asks how the selected cells are to look. Only what the user has changed counts. Null when the user gives up. */
export async function askFormat({ sheet, selection }: Workspace): Promise<FormatChoice | null> {
  const { r, c } = selection;
  const { code: old, align } = sheet.styleOf(r, c);
  const { date1904 } = sheet.wb;
  const value = sheet.get(r, c)?.v ?? null;

  /* ------------------------------------------------------------------- number */
  const code = h('input', { type: 'text', class: 'wide', translate: 'no', value: old, spellcheck: 'false' });
  const sample = h('output', { class: 'format-sample', translate: 'no' });
  // Shows a code on the cell's own number where it has one. Otherwise a date code is tried on
  // 45,356.5 and any other on 1234.5, so 0.00 reads 1234.50. Text from the cell appears only under
  // "@".
  const shown = (one: string) => {
    const number = typeof value === 'number' ? value : isDate(one) ? 45_356.5 : 1234.5;
    return format(one, one === '@' && typeof value === 'string' ? value : number, { date1904 }).text;
  };
  const codes = h('select', { size: 7, class: 'wide', translate: 'no', 'aria-label': 'Formats' });
  const showSample = () => {
    sample.textContent = shown(code.value || 'General');
  };
  // Refills the list for a category, with each option showing its result instead of its code. A
  // result that is blank would leave an unreadable option, so the code itself is shown.
  const showCodes = (label: string) => {
    const list = CODES.find(([name]) => name === label)?.[1] ?? [];
    codes.replaceChildren(...list.map((one) => h('option', { value: one, title: one }, shown(one).trim() || one)));
    // A code that is not in this list leaves no option selected.
    codes.value = code.value;
  };
  // A code outside the lists still needs a category: 0.000 is in none of them and is no date, so
  // it opens under Number.
  const known = CODES.find(([, list]) => list.includes(old))?.[0];
  const kind = select(
    CODES.map(([label]) => [label, label] as const),
    known ?? (isDate(old) ? 'Date' : 'Number'),
    showCodes,
  );
  // Setting the box from script fires no input event, so the sample has to be refreshed by hand.
  codes.addEventListener('change', () => {
    code.value = codes.value;
    showSample();
  });
  code.addEventListener('input', showSample);
  showCodes(kind.value);
  showSample();

  /* ---------------------------------------------------------------- alignment */
  const [across, down] = [select(ACROSS, align.h ?? ''), select(DOWN, align.v ?? '')];
  const indent = spin({ value: align.indent ?? 0, min: 0, max: 15, dec: 0 });
  // The field runs from -90 to 90 and can't hold a rotation of 255, so that one is shown as 0.
  const turn = spin({
    value: align.rotation === 255 ? 0 : (align.rotation ?? 0),
    min: -90,
    max: 90,
    step: 15,
    unit: '°',
  });
  const [wrap, shrink] = [check('&Wrap text', align.wrap), check('S&hrink to fit', align.shrink)];
  // Taken from the controls, not from the style. A rotation of 255 starts as 0 here, so leaving
  // the field alone counts as no change and the rotation stays.
  const before = { turn: turn.get(), indent: indent.get() };

  /* ------------------------------------------------------------------ borders */
  const [line, ink] = [select(LINES, 'thin'), h('input', { type: 'color', value: '#000000' })];
  // The boxes start unchecked whatever borders the cells have; a line or color chosen without a
  // box has no effect.
  const sides = SIDES.map(([side, label]) => ({ side, box: check(label, false) }));

  const pressed = await dialog({
    title: 'Format Cells',
    width: 420,
    body: tabs([
      {
        label: '&Number',
        body: h('div', null, field('&Category:', kind), codes, field('Format c&ode:', code), field('Sample:', sample)),
      },
      {
        label: '&Alignment',
        body: h(
          'div',
          null,
          field('&Horizontal:', across),
          field('&Vertical:', down),
          field('&Indent:', indent),
          field('&Rotation:', turn),
          wrap,
          shrink,
        ),
      },
      {
        label: '&Border',
        body: h(
          'div',
          null,
          field('&Line:', line),
          field('&Color:', ink),
          group('Put it', choices(sides.map(({ box }) => box))),
        ),
      },
    ]),
    buttons: [{ label: 'OK', primary: true }, { label: 'Cancel' }],
  }).done;
  // Anything but the first button gives up, so the caller changes nothing.
  if (pressed !== 0) return null;

  // A key is present only if its control was changed, and undefined then clears the attribute.
  // Going from Center to General gives { h: undefined }; leaving Center alone gives no `h` at all.
  const changes: { -readonly [K in keyof Alignment]?: Alignment[K] | undefined } = {
    ...(across.value !== (align.h ?? '') && { h: (across.value || undefined) as Alignment['h'] }),
    ...(down.value !== (align.v ?? '') && { v: (down.value || undefined) as Alignment['v'] }),
    ...(indent.get() !== before.indent && { indent: indent.get() || undefined }),
    ...(turn.get() !== before.turn && { rotation: turn.get() || undefined }),
    ...(wrap.input.checked !== Boolean(align.wrap) && { wrap: wrap.input.checked || undefined }),
    ...(shrink.input.checked !== Boolean(align.shrink) && { shrink: shrink.input.checked || undefined }),
  };
  // Black, the starting color, is stored as the automatic color; others keep their digits in upper
  // case, so #ff0000 becomes #FF0000.
  const isBlack = hexOf(sheet.wb, { rgb: ink.value.toUpperCase() }) === '#000000';
  return {
    change: {
      ...(code.value !== old && { code: code.value || 'General' }),
      ...(Object.keys(changes).length > 0 && { align: changes }),
    },
    borders: {
      sides: sides.flatMap(({ side, box }) => (box.input.checked ? side : [])),
      line:
        line.value === 'none'
          ? undefined
          : { style: line.value, color: isBlack ? { auto: true } : { rgb: ink.value.toUpperCase() } },
    },
  };
}

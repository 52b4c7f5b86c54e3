/*
 * Registers an editor's commands for alignment, lists, indents, line spacing, tab stops, borders
 * and shading. A command either changes the selected paragraphs at once, through editor.formatPara
 * or editor.edit, or opens a menu or a dialog. The three dialogs follow one course: they read
 * editor.paragraphLook() when they open, keep the choices in fields and local variables, and write
 * to the editor only when OK runs their apply function. The menus built here also reach commands
 * by id, so addParagraphCommands has to run before their entries are used.
 */
import type { MenuEntry } from '../../suite/contract.ts';
import { h } from '../../suite/core/dom.ts';
import { t } from '../../suite/page/i18n.ts';
import { cmd, exec } from '../../suite/ui/commands.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { check, field, group, select, spin } from '../../suite/ui/fields.ts';
import { moreColors } from '../../suite/ui/color-menu.ts';
import { openMenu } from '../../suite/ui/menus.ts';
import { prompt } from '../../suite/ui/prompts.ts';
import type { Editor } from '../edit/editor.ts';
import {
  bulletsOf,
  chaptersOf,
  continueList,
  indent,
  kindOf,
  type ListKind,
  numbersOf,
  restartList,
  setList,
  toggleList,
} from '../edit/lists.ts';
import type { ListTemplate } from '../model/document.ts';
import type { Align, Border, Indents, ParaProps, Spacing, TabStop } from '../model/props.ts';
import { lengthField, lengths } from './lengths.ts';
import { anchorOf } from './text-commands.ts';

const ALIGNS: readonly (readonly [id: string, align: Align, label: string, key: string])[] = [
  ['alignLeft', 'left', 'Align &Left', 'Ctrl+L'],
  ['alignCenter', 'center', '&Center', 'Ctrl+E'],
  ['alignRight', 'right', 'Align &Right', 'Ctrl+R'],
  ['justify', 'justify', '&Justify', 'Ctrl+J'],
];
const ICONS: Record<string, string> = {
  alignLeft: 'alignL',
  alignCenter: 'alignC',
  alignRight: 'alignR',
  justify: 'justify',
};

export function addParagraphCommands(editor: Editor): void {
  // Shared by the commands below as their condition: the document may be edited and there is a
  // selection to act on. It is a function, so the answer follows the editor's present state and
  // not the state at registration.
  const enabled = () => !editor.readOnly && editor.selection !== null;
  for (const [id, align, label, key] of ALIGNS) {
    cmd(id, {
      label,
      icon: ICONS[id] ?? id,
      key,
      radio: true,
      enabled,
      // A paragraph without an alignment of its own counts as left, so Align Left is the one
      // ticked in plain text.
      checked: () => (editor.uniformParagraph('align') ?? 'left') === align,
      run: () => editor.formatPara(() => ({ align }), 'Alignment'),
    });
  }
  addListCommands(editor, enabled);
  for (const [id, direction, label] of [
    ['decIndent', -1, '&Decrease Indent'],
    ['incIndent', 1, '&Increase Indent'],
  ] as const) {
    cmd(id, {
      label,
      icon: id,
      enabled,
      // The direction is -1 or 1 and goes to indent as it is; going through editor.edit gives the
      // new document together with the label of the step.
      run: () => editor.edit('Indent', (doc, selection) => ({ doc: indent(doc, selection, direction) })),
    });
  }
  cmd('lineSpacing', {
    label: 'Line &Spacing',
    icon: 'lineSpacing',
    enabled,
    run: (_, context) => openMenu(spacingEntries(editor), anchorOf(context)),
  });
  cmd('paragraph', { label: '&Paragraph...', icon: 'paragraph', enabled, run: () => openParagraph(editor) });
  cmd('tabs', { label: '&Tabs...', icon: 'tabStops', enabled, run: () => openTabs(editor) });
  cmd('bordersShading', {
    label: '&Borders and Shading...',
    icon: 'bordersOut',
    enabled,
    run: () => openBorders(editor),
  });
}

/* ------------------------------------------------------------------- lists */

function addListCommands(editor: Editor, enabled: () => boolean): void {
  // True only if the selection holds paragraphs and all of them are of this kind. The length test
  // is needed because every() is true for an empty array, which would tick both list buttons when
  // nothing is selected.
  const isAll = (kind: ListKind) => {
    const paragraphs = editor.spans().map(({ p }) => p);
    return paragraphs.length > 0 && paragraphs.every((p) => kindOf(editor.doc, p) === kind);
  };
  for (const [id, kind, label] of [
    ['bullets', 'bullet', '&Bullets'],
    ['numbering', 'number', '&Numbering'],
  ] as const) {
    cmd(id, {
      label,
      icon: id,
      enabled,
      checked: () => isAll(kind),
      // The label loses its access-key sign before it names the edit, so '&Bullets' becomes
      // 'Bullets'.
      run: () => editor.edit(label.replace('&', ''), (doc, selection) => ({ doc: toggleList(doc, selection, kind) })),
    });
  }
  cmd('listStyles', {
    label: 'List St&yles',
    enabled,
    run: (_, context) => openMenu(listEntries(editor), anchorOf(context)),
  });
  // Numbering can be restarted, continued or given a value only at a numbered paragraph. Bullets
  // and plain text leave these three commands disabled.
  const isItem = () => {
    const p = editor.curPara();
    return enabled() && p !== undefined && kindOf(editor.doc, p) === 'number';
  };
  // Used with 1 by Restart Numbering and with the typed number by Set Numbering Value. The current
  // paragraph is looked up when the edit runs, and null is returned if there is none, so no
  // document is offered.
  const restart = (start: number) =>
    editor.edit('Restart Numbering', (doc) => {
      const p = editor.curPara();
      return p ? { doc: restartList(doc, p, start) } : null;
    });
  cmd('restartNumbering', { label: '&Restart Numbering', enabled: isItem, run: () => restart(1) });
  cmd('continueNumbering', {
    label: '&Continue Numbering',
    enabled: isItem,
    run: () =>
      editor.edit('Continue Numbering', (doc) => {
        const p = editor.curPara();
        return p ? { doc: continueList(doc, p) } : null;
      }),
  });
  cmd('numberingValue', {
    label: 'Set Numbering &Value...',
    enabled: isItem,
    run: async () => {
      // A cancelled prompt gives null, which turns into '' and then NaN. NaN >= 0 is false, so the
      // next line drops it along with negative numbers, while '0' is let through as a starting
      // value.
      const start = Number.parseInt((await prompt('Start at:', '1', 'Set Numbering Value')) ?? '', 10);
      if (start >= 0) restart(start);
    },
  });
}

/**
 * In the text pattern %1 marks the place of the number and the rest is literal: decimal with '%1)'
 * gives 1) 2) 3), as the label shows.
 */
const NUMBER_STYLES: readonly (readonly [label: string, format: string, text: string])[] = [
  ['1. 2. 3.', 'decimal', '%1.'],
  ['1) 2) 3)', 'decimal', '%1)'],
  ['a) b) c)', 'lowerLetter', '%1)'],
  ['A. B. C.', 'upperLetter', '%1.'],
  ['i. ii. iii.', 'lowerRoman', '%1.'],
  ['I. II. III.', 'upperRoman', '%1.'],
  ['一、二、三、', 'chineseCounting', '%1、'],
  ['（一）（二）（三）', 'chineseCounting', '（%1）'],
];

export function listEntries(editor: Editor): MenuEntry[] {
  // Takes a function that makes the template and not the template itself, so building the menu
  // creates none. A template is made only when an entry is run, inside the edit, and then goes to
  // setList for the whole selection.
  const choose = (make: () => ListTemplate) => () =>
    editor.edit('Numbering', (doc, selection) => ({ doc: setList(doc, selection, make()) }));
  return [
    { heading: 'Bullets' },
    ...['•', '◦', '▪', '–', '➢', '✓'].map((sign) => ({ label: sign, raw: true, run: choose(() => bulletsOf(sign)) })),
    { heading: 'Numbering' },
    ...NUMBER_STYLES.map(([label, format, text]) => ({ label, raw: true, run: choose(() => numbersOf(format, text)) })),
    { label: '1  1.1  1.1.1', raw: true, run: choose(chaptersOf) },
    '-',
    'restartNumbering',
    'continueNumbering',
    'numberingValue',
  ];
}

/* ----------------------------------------------------------------- spacing */

const LINES = [1, 1.5, 2, 2.5, 3];

export function spacingEntries(editor: Editor): MenuEntry[] {
  // Read once, when the menu is built, and used by the ticks below. Paragraphs without spacing
  // count as one line under the 'auto' rule.
  const { line = 1, rule = 'auto' } = editor.paragraphLook().sp ?? {};
  return [
    ...LINES.map((value) => ({
      label: value.toFixed(1),
      // Under 'auto' the line value is a multiple, under the other rules it is a length in points.
      // Without the test of the rule, an exact height of 2 pt would tick the entry 2.0.
      checked: () => rule === 'auto' && line === value,
      radio: true,
      // Spreading the old spacing first keeps the space before and after; only the line value and
      // its rule are replaced.
      run: () => editor.formatPara(({ sp }) => ({ sp: { ...sp, line: value, rule: 'auto' } }), 'Line Spacing'),
    })),
    '-',
    { label: '&More...', run: () => exec('paragraph') },
  ];
}

const RULES = [
  ['single', 'Single'],
  ['oneHalf', '1.5 lines'],
  ['double', 'Double'],
  ['multiple', 'Multiple'],
  ['atLeast', 'At least'],
  ['exact', 'Exactly'],
] as const;

/**
 * Turns the stored line and rule into one choice of the RULES list. 'atLeast' and 'exact' pass
 * straight through; under 'auto' a line of 1.5 gives 'oneHalf', and a value without a name, such
 * as 1.15, gives 'multiple'.
 */
function ruleOf({ line = 1, rule = 'auto' }: Spacing): string {
  if (rule !== 'auto') return rule;
  return { 1: 'single', 1.5: 'oneHalf', 2: 'double' }[line] ?? 'multiple';
}

export function openParagraph(editor: Editor): void {
  const look = editor.paragraphLook();
  // These defaults stand for properties that are not set. They serve twice, to fill the fields and
  // as the baseline that apply compares with, so both uses must agree.
  const { ind = {}, sp = {}, align = 'left', outline = 9 } = look;
  const alignment = select(
    [
      ['left', 'Left'],
      ['center', 'Centered'],
      ['right', 'Right'],
      ['justify', 'Justified'],
      ['distribute', 'Distributed'],
    ],
    align,
  );
  // Outline levels are stored from 0: 'Level 1' is 0, 'Level 9' is 8, and 9 means body text.
  const level = select(
    [[9, 'Body text'], ...Array.from({ length: 9 }, (_, i) => [i, t('Level {0}', i + 1)] as const)],
    outline,
  );
  const left = lengthField(ind.left ?? 0, { min: -1584 });
  const right = lengthField(ind.right ?? 0, { min: -1584 });
  // One signed number holds both kinds of special indent: above zero it is a first line indent,
  // below zero a hanging one. A stored -18 is shown as 'Hanging' by 18, and apply puts the sign
  // back.
  const special = select(
    [
      ['none', '(none)'],
      ['first', 'First line'],
      ['hanging', 'Hanging'],
    ],
    !ind.first ? 'none' : ind.first > 0 ? 'first' : 'hanging',
  );
  const by = lengthField(Math.abs(ind.first ?? 0));
  const above = spin({ value: sp.before ?? 0, min: 0, max: 1584, step: 6, dec: 1, unit: ' pt' });
  const below = spin({ value: sp.after ?? 0, min: 0, max: 1584, step: 6, dec: 1, unit: ' pt' });
  const rule = select(RULES, ruleOf(sp));
  const at = spin({ value: sp.line ?? 1, min: 0.06, max: 1584, step: 0.1, dec: 2 });
  const flags = [
    ['widow', '&Widow/Orphan control'],
    ['keepNext', 'Keep with ne&xt'],
    ['keepLines', '&Keep lines together'],
    ['pageBreakBefore', 'Page &break before'],
    ['contextual', "Don't add spa&ce between paragraphs of the same style"],
  ] as const;
  // Since ?? binds more loosely than ===, this reads as look[key] ?? (key === 'widow'): when a
  // flag is not set, widow control counts as on and the others as off. The comparison in apply
  // repeats the same rule.
  const boxes = flags.map(([key, label]) => ({ key, box: check(label, look[key] ?? key === 'widow') }));

  // Builds the spacing from the fields. The named rules bring their own line value and ignore the
  // 'At' field: 'oneHalf' gives 1.5 with the rule 'auto'. 'multiple' also stores 'auto' but takes
  // its number from 'At', and 'atLeast' and 'exact' read that number as points.
  const spacing = (): Spacing => {
    const fixed = { single: 1, oneHalf: 1.5, double: 2 }[rule.value];
    const isPoints = rule.value === 'atLeast' || rule.value === 'exact';
    return {
      before: above.get(),
      after: below.get(),
      line: fixed ?? at.get(),
      rule: isPoints ? (rule.value as Spacing['rule']) : 'auto',
    };
  };
  const apply = () => {
    const first = special.value === 'none' ? 0 : special.value === 'first' ? by.points() : -by.points();
    const indents: Indents = { left: left.points(), right: right.points(), first };
    // Collects only what differs from the values the dialog opened with. The result goes to every
    // selected paragraph, so a property left untouched here keeps its own value in each of them.
    const set: Partial<ParaProps> = {};
    if (alignment.value !== align) set.align = alignment.value as Align;
    if (Number(level.value) !== outline) set.outline = Number(level.value);
    // Differences of up to 0.1 pt do not count as a change, so 36 against 36.05 leaves the indents
    // alone. Once one of the three has moved, all three are written together.
    const isMoved = (Object.keys(indents) as (keyof Indents)[]).some(
      (key) => Math.abs((indents[key] ?? 0) - (ind[key] ?? 0)) > 0.1,
    );
    if (isMoved) set.ind = indents;
    const spaced = spacing();
    const isSpaced =
      spaced.before !== (sp.before ?? 0) ||
      spaced.after !== (sp.after ?? 0) ||
      spaced.line !== (sp.line ?? 1) ||
      spaced.rule !== (sp.rule ?? 'auto');
    if (isSpaced) set.sp = spaced;
    for (const { key, box } of boxes)
      if (box.input.checked !== (look[key] ?? key === 'widow')) set[key] = box.input.checked;
    // Pressing OK with nothing changed must not make an edit.
    if (Object.keys(set).length > 0) editor.formatPara(() => set, 'Paragraph');
  };
  dialog({
    title: 'Paragraph',
    width: 440,
    body: h(
      'div',
      null,
      field('Ali&gnment:', alignment),
      field('&Outline level:', level),
      group(
        'Indentation',
        field('&Left:', left),
        field('&Right:', right),
        field('&Special:', special),
        field('B&y:', by),
      ),
      group(
        'Spacing',
        field('&Before:', above),
        field('A&fter:', below),
        field('Li&ne spacing:', rule),
        field('&At:', at),
      ),
      group('Pagination', ...boxes.map(({ box }) => box)),
    ),
    buttons: [
      { label: 'OK', primary: true, onClick: apply },
      { label: 'Cancel', cancel: true },
    ],
  });
}

/* -------------------------------------------------------------------- tabs */

function openTabs(editor: Editor): void {
  let stops = [...(editor.paragraphLook().tabs ?? [])].filter(({ type }) => type !== 'clear');
  // A copy of the stops as the dialog found them. It has to stay unchanged while stops is sorted,
  // added to and filtered, because apply compares the two to find what was removed.
  const inherited = [...stops];
  const list = h('select', { size: 6, class: 'wide', 'aria-label': 'Tab stops' });
  const at = lengthField(36);
  const type = select(
    [
      ['left', 'Left'],
      ['center', 'Center'],
      ['right', 'Right'],
      ['decimal', 'Decimal'],
      ['bar', 'Vertical bar'],
    ],
    'left',
  );
  const leader = select(
    [
      ['none', '(none)'],
      ['dot', '.......'],
      ['hyphen', '-------'],
      ['underscore', '_______'],
    ],
    'none',
  );
  const { factor, unit } = lengths();
  // Sorts stops in place before drawing, so the position of an option in the list is also its
  // index in stops. The function remove depends on this, which is why each change to stops is
  // followed by show().
  const show = () => {
    stops.sort((a, b) => a.at - b.at);
    list.replaceChildren(
      ...stops.map((stop, i) =>
        h('option', { value: i, translate: 'no' }, `${(stop.at / factor).toFixed(2)}${unit}  ${t(stop.type)}`),
      ),
    );
  };
  const add = () => {
    const stop: TabStop = {
      at: at.points(),
      type: type.value,
      ...(leader.value !== 'none' && { leader: leader.value }),
    };
    // A new stop replaces those within half a point of it: setting 36.3 when there is one at 36
    // leaves only 36.3.
    stops = [...stops.filter((other) => Math.abs(other.at - stop.at) > 0.5), stop];
    show();
    return false;
  };
  const remove = () => {
    // With no option selected selectedIndex is -1, which matches no index, so nothing is removed.
    stops = stops.filter((_, i) => i !== list.selectedIndex);
    show();
    return false;
  };
  const apply = () => {
    // A stop that a style has is taken away by name.
    const cleared = inherited.filter((old) => !stops.some((stop) => Math.abs(stop.at - old.at) < 0.5));
    // Opened with stops at 36 and 72 and closed without the second, the dialog writes the stop at
    // 36 and a 'clear' entry at 72. If there is nothing to keep or clear, the property is set to
    // undefined.
    const tabs = [...stops, ...cleared.map((stop) => ({ at: stop.at, type: 'clear' }))];
    editor.formatPara(() => ({ tabs: tabs.length > 0 ? tabs : undefined }), 'Tabs');
  };
  show();
  dialog({
    title: 'Tabs',
    body: h(
      'div',
      null,
      field('Tab stops:', list),
      field('&Position:', at),
      field('&Alignment:', type),
      field('&Leader:', leader),
    ),
    buttons: [
      { label: '&Set', onClick: add },
      { label: 'Cl&ear', onClick: remove },
      { label: 'OK', primary: true, onClick: apply },
      { label: 'Cancel', cancel: true },
    ],
  });
}

/* ----------------------------------------------------------------- borders */

function openBorders(editor: Editor): void {
  const { borders = {}, shade } = editor.paragraphLook();
  const sides = ['top', 'bottom', 'left', 'right'] as const;
  const names = { top: '&Top', bottom: '&Bottom', left: '&Left', right: '&Right' };
  // A side can be present with the type 'none', which counts as no border, just like a missing
  // side.
  const isDrawn = (side: (typeof sides)[number]) => borders[side] !== undefined && borders[side].type !== 'none';
  const boxes = sides.map((side) => ({ side, box: check(names[side], isDrawn(side)) }));
  const type = select(
    [
      ['single', 'Single'],
      ['double', 'Double'],
      ['dotted', 'Dotted'],
      ['dashed', 'Dashed'],
      ['thick', 'Thick'],
    ],
    sides.map((side) => borders[side]?.type).find((own) => own && own !== 'none') ?? 'single',
  );
  const width = spin({ value: 0.5, min: 0.25, max: 6, step: 0.25, dec: 2, unit: ' pt' });
  // The color and the ground below are changed by the two color buttons and read by apply when OK
  // is pressed.
  let color = 'auto';
  let ground = shade;
  // Makes a button that opens the color picker and hands the chosen value to done without its '#',
  // the form in which colors are stored here. An empty result is ignored, so the earlier color
  // stays.
  const pick = (label: string, done: (hex: string) => void) => {
    const button = h('button', { type: 'button', class: 'btn' }, label);
    button.addEventListener('click', () => moreColors(null, (hex) => hex && done(hex.replace('#', ''))));
    return button;
  };
  const isShaded = check('&Shading', Boolean(shade && shade !== 'auto'));
  const apply = () => {
    // One line serves all the ticked sides, so the sides cannot differ in style, width or color
    // after OK.
    const line: Border = { type: type.value, width: width.get(), color, space: 1 };
    const drawn = boxes.flatMap(({ side, box }) => (box.input.checked ? [[side, line]] : []));
    // With only 'Top' ticked, borders becomes an object with the single key top; with no side
    // ticked it is undefined. A picked fill counts only while Shading is ticked, and D9D9D9 is
    // used if there was no fill and none was picked.
    const set = {
      borders: drawn.length > 0 ? (Object.fromEntries(drawn) as ParaProps['borders']) : undefined,
      shade: isShaded.input.checked ? (ground ?? 'D9D9D9') : undefined,
    };
    editor.formatPara(() => set, 'Borders and Shading');
  };
  dialog({
    title: 'Borders and Shading',
    body: h(
      'div',
      null,
      group(
        'Borders',
        ...boxes.map(({ box }) => box),
        field('St&yle:', type),
        field('&Width:', width),
        field(
          '&Color:',
          pick('Color...', (hex) => {
            color = hex;
          }),
        ),
      ),
      group(
        'Shading',
        isShaded,
        field(
          '&Fill:',
          pick('Color...', (hex) => {
            ground = hex;
          }),
        ),
      ),
    ),
    buttons: [
      { label: 'OK', primary: true, onClick: apply },
      { label: 'Cancel', cancel: true },
    ],
  });
}

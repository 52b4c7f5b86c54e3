/*
 * Registers the commands that change the look and the letters of text, and provides the menus, the
 * font dialog and the format painter that go with them. Commands read the state of the selection
 * through uniformRun and write through the editor's format calls, or through edit when paragraphs
 * or letters change as well. In property changes, undefined takes a value away so that the style
 * shows through, while an explicit value overrides the style. The colour and highlight commands
 * share the last choice kept on the app with their menus. The menu position worked out here also
 * serves the table commands.
 */
import type { MenuEntry } from '../../suite/contract.ts';
import { FONT_LIST, SIZE_LIST } from '../../suite/core/fonts.ts';
import { h } from '../../suite/core/dom.ts';
import { sentenceCase, titleCase, toggleCase } from '../../suite/core/text.ts';
import { brush } from '../../suite/ui/brush.ts';
import { colorMenu, moreColors } from '../../suite/ui/color-menu.ts';
import { cmd } from '../../suite/ui/commands.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { check, field, group, select, spin } from '../../suite/ui/fields.ts';
import { openMenu } from '../../suite/ui/menus.ts';
import { below } from '../../suite/ui/toolbar.ts';
import type { Editor } from '../edit/editor.ts';
import { signsOf } from '../edit/moves.ts';
import { revisionNow } from '../edit/reviewer.ts';
import { spansOf } from '../edit/spans.ts';
import { formatParagraphs, formatSpans } from '../edit/text-changes.ts';
import { HIGHLIGHTS } from '../html/to-html.ts';
import type { Item } from '../model/blocks.ts';
import { cascadeOf } from '../model/cascade.ts';
import { changeParagraph } from '../model/places.ts';
import type { ParaProps, RunProps } from '../model/props.ts';
import { ilen, plen, splitRuns } from '../model/text.ts';
import { edited } from '../../suite/source/origins.ts';
import type { WordApp } from '../word-app.ts';

/**
 * Double strikethrough has no command of its own in the list below and is offered only in the font
 * dialog.
 */
type Toggle = 'b' | 'i' | 'strike' | 'dstrike' | 'smallCaps' | 'caps' | 'hidden';

/**
 * The id names both the command and its icon.
 */
const TOGGLES: readonly (readonly [id: string, key: Toggle, label: string, accelerator?: string])[] = [
  ['bold', 'b', '&Bold', 'Ctrl+B'],
  ['italic', 'i', '&Italic', 'Ctrl+I'],
  ['strike', 'strike', 'Stri&kethrough'],
  ['smallCaps', 'smallCaps', 'S&mall Caps', 'Ctrl+Shift+K'],
  ['allCaps', 'caps', '&All Caps', 'Ctrl+Shift+A'],
  ['hiddenText', 'hidden', 'Hi&dden Text', 'Ctrl+Shift+H'],
];

/** A toggle that a style sets has to be refused by name; else it is enough to say nothing. */
const toggled =
  (editor: Editor, key: Toggle, isOn: boolean) =>
  (rPr: RunProps, _: unknown, p: Parameters<Parameters<typeof formatSpans>[2]>[2]): Partial<RunProps> => {
    if (isOn) return { [key]: true };
    // To switch off, the text's own value is taken out and the cascade is asked what remains. In a
    // paragraph whose style is bold the answer is still true, so false has to be written; in a
    // plain one undefined is enough.
    const { [key]: _own, ...others } = rPr;
    return { [key]: cascadeOf(editor.doc).run(p, { rPr: others })[key] ? false : undefined };
  };

export function addTextCommands(app: WordApp, editor: Editor): void {
  const enabled = () => !editor.readOnly && editor.selection !== null;
  for (const [id, key, label, accelerator] of TOGGLES) {
    cmd(id, {
      label,
      icon: id,
      ...(accelerator && { key: accelerator }),
      enabled,
      // Anything but a uniform true counts as off, so a selection that is only partly bold becomes
      // bold throughout at the first click.
      checked: () => editor.uniformRun(key) === true,
      run: () => editor.formatText(label.replace('&', ''), toggled(editor, key, editor.uniformRun(key) !== true)),
    });
  }
  const isUnderlined = () => !['none', undefined].includes(editor.uniformRun('u'));
  cmd('underline', {
    label: '&Underline',
    icon: 'underline',
    key: 'Ctrl+U',
    enabled,
    checked: isUnderlined,
    // Switching off writes 'none' and not undefined, so that an underline that comes from the
    // style goes too.
    run: () => editor.formatRun({ u: isUnderlined() ? 'none' : 'single' }, 'Underline'),
  });
  for (const [id, va, label, key] of [
    ['superscript', 'super', 'Su&perscript', 'Ctrl+Shift++'],
    ['subscript', 'sub', 'Su&bscript', 'Ctrl+='],
  ] as const) {
    const isOn = () => editor.uniformRun('va') === va;
    cmd(id, {
      label,
      icon: id,
      key,
      enabled,
      checked: isOn,
      // Choosing the one that is on clears the value; choosing the other replaces it, as both
      // share one property.
      run: () => editor.formatRun({ va: isOn() ? undefined : va }, 'Font'),
    });
  }
  for (const [id, step, label, key] of [
    ['growFont', 1, '&Grow Font', 'Ctrl+]'],
    ['shrinkFont', -1, '&Shrink Font', 'Ctrl+['],
  ] as const) {
    cmd(id, { label, icon: id, key, enabled, run: () => resize(editor, step) });
  }
  cmd('fontColor', {
    label: 'Font &Color',
    icon: 'fontColor',
    enabled,
    // A function, so that the button follows the last colour chosen from the menu.
    swatch: () => `#${app.lastFontColor}`,
    run: () => app.applyFontColor(app.lastFontColor),
  });
  cmd('highlight', {
    label: '&Highlight',
    icon: 'highlight',
    enabled,
    swatch: () => `#${HIGHLIGHTS[app.lastHighlight] ?? 'ffff00'}`,
    checked: () => Boolean(editor.uniformRun('hl')),
    // Highlighted text loses its highlight, and other text gets the last one used. The command
    // thus switches like a toggle, though the property holds a colour name.
    run: () => app.applyHighlight(editor.uniformRun('hl') ? 'none' : app.lastHighlight),
  });
  cmd('clearFormat', {
    label: 'C&lear Formatting',
    icon: 'eraser',
    key: 'Ctrl+Space',
    enabled,
    run: () => clearFormat(editor),
  });
  cmd('changeCase', {
    label: 'Change Cas&e...',
    icon: 'changeCase',
    // Without selected text there are no letters to change.
    enabled: () => enabled() && !editor.collapsed(),
    run: (_, context) => openMenu(caseEntries(editor), anchorOf(context)),
  });
  cmd('font', { label: '&Font...', icon: 'font', key: 'Ctrl+D', enabled, run: () => openFont(editor) });
  addPainter(app, editor);
}

/** Where a menu opens that a command has: below its button, or else below the caret. */
export function anchorOf(context: unknown): { left: number; bottom: number } {
  // The context may be anything a command is run with. Only an event handled by an element gives a
  // button, and isConnected leaves out one that has since been taken off the page and so has no
  // position.
  const button =
    context instanceof Event && context.currentTarget instanceof HTMLElement ? context.currentTarget : null;
  if (button?.isConnected) return below(button) as { left: number; bottom: number };
  const selection = getSelection();
  // Without a range the empty DOMRect has a bottom of 0, which the test below treats like a caret
  // out of view. The menu then opens near the middle: in a window of 1200 by 900 at left 500 and
  // bottom 300.
  const { left, bottom } = selection?.rangeCount ? selection.getRangeAt(0).getBoundingClientRect() : new DOMRect();
  return bottom > 0 && bottom < innerHeight
    ? { left, bottom }
    : { left: innerWidth / 2 - 100, bottom: innerHeight / 3 };
}

function resize(editor: Editor, step: 1 | -1): void {
  editor.formatText('Font Size', (_, item, p) => {
    // The size is worked out for each item from its style and its own properties, so text of mixed
    // sizes grows or shrinks from where each part stands.
    const { sz = 10 } = cascadeOf(editor.doc).run(p, item);
    // Takes the nearest listed size in the direction of the step, which needs the list in
    // ascending order. Past its ends the step is 10 from 72 on and 1 below that: 80 grows to 90 if
    // the list has nothing larger, and 1 stays 1.
    const next = step > 0 ? SIZE_LIST.find((size) => size > sz) : SIZE_LIST.findLast((size) => size < sz);
    return { sz: next ?? Math.max(1, sz + step * (sz >= 72 ? 10 : 1)) };
  });
}

/** Text as its style has it. Paragraphs that are selected as a whole go back to the plain style. */
function clearFormat(editor: Editor): void {
  editor.edit('Clear Formatting', (doc, selection) => {
    // Each key is set to undefined by name, because the result is a set of changes: an empty
    // object would leave everything as it is.
    const none = (rPr: RunProps) => Object.fromEntries(Object.keys(rPr).map((key) => [key, undefined]));
    const plain = formatSpans(doc, spansOf(doc, selection), none);
    // A caret in an empty paragraph counts as whole too, as start, end and length are all 0.
    const isWhole = spansOf(doc, selection).every(({ p, start, end }) => start === 0 && end === plen(p));
    if (!isWhole) return { doc: plain };
    // The section stays, since it belongs to the layout of the pages and not to the look of this
    // paragraph.
    const cleared = formatParagraphs(plain, selection, (pPr) =>
      Object.fromEntries(Object.keys(pPr).flatMap((key) => (key === 'section' ? [] : [[key, undefined]]))),
    );
    return { doc: cleared };
  });
}

const CASES: readonly (readonly [label: string, change: (text: string) => string])[] = [
  ['&Sentence case.', sentenceCase],
  ['&lowercase', (text) => text.toLowerCase()],
  ['&UPPERCASE', (text) => text.toUpperCase()],
  ['&Title Case', titleCase],
  ['t&OGGLE cASE', toggleCase],
];

/** Letters are changed where they stand. A change that makes more letters of one would move everything behind it. */
function changeCase(editor: Editor, change: (text: string) => string): void {
  const revision = revisionNow(editor.doc);
  editor.edit('Change Case', (doc, selection) => ({
    doc: spansOf(doc, selection).reduce((now, { p, start, end }) => {
      // The text of a paragraph is changed in one piece, so that sentence and title case see
      // across the borders of runs.
      const selected = signsOf(p).slice(start, end);
      const made = change(selected);
      // In upper case "straße" turns into "STRASSE", 7 letters for 6, so the selected part of this
      // paragraph is left alone while the others are still changed.
      if (made.length !== selected.length) return now;
      return changeParagraph(now, p.key, (old) => {
        const [head, rest] = splitRuns(old.runs, start, { marks: 'after' });
        const [inside, tail] = splitRuns(rest, end - start);
        // Counts through all items, not only text, to keep the slices in step with the signs.
        // Items of length 2, 1 and 3 take 0 to 2, 2 to 3 and 3 to 6.
        let at = 0;
        const changed = inside.flatMap((item): Item[] => {
          const from = at;
          at += ilen(item);
          const text = made.slice(from, at);
          // Items that are no text, text marked as deleted and text the change does not touch stay
          // the same objects.
          if (item.t !== 'text' || item.del || text === item.text) return [item];
          // Text that is itself a tracked insertion is changed in place, as it is already marked
          // as new. Other text under tracking stays as a deletion, followed by the new letters as
          // an insertion.
          if (!revision || item.ins) return [edited(item, { text })];
          return [edited(item, { del: revision }), { ...item, text, ins: revision }];
        });
        return { ...old, runs: [...head, ...changed, ...tail] };
      });
    }, doc),
  }));
}

export const caseEntries = (editor: Editor): MenuEntry[] =>
  CASES.map(([label, change]) => ({ label, run: () => changeCase(editor, change) }));

export function highlightMenu(app: WordApp, anchor: HTMLElement): void {
  const names = Object.entries(HIGHLIGHTS).map(([name, color]): MenuEntry => {
    // Makes a label from the name: darkBlue turns into "dark Blue" and then "Dark Blue".
    const label = name.replaceAll(/([A-Z])/g, ' $1').replace(/^./, (letter) => letter.toUpperCase());
    const html = `<span class="hl-swatch" style="background:#${color}"></span>`;
    return { label, html, run: () => app.chooseHighlight(name) };
  });
  openMenu([{ label: '&No Color', run: () => app.chooseHighlight('none') }, '-', ...names], below(anchor));
}

export function fontColorMenu(app: WordApp, anchor: HTMLElement): void {
  colorMenu(anchor, { mode: 'font', scheme: false }, (pick) => {
    app.chooseFontColor(typeof pick === 'string' ? pick.replace('#', '') : 'auto');
  });
}

/**
 * Matched by index with the names below, so both lists must keep the same order and length.
 */
const UNDERLINES = ['none', 'single', 'words', 'double', 'thick', 'dotted', 'dash', 'dotDash', 'dotDotDash', 'wave'];
const UNDERLINE_NAMES = [
  '(none)',
  'Single',
  'Words only',
  'Double',
  'Thick',
  'Dotted',
  'Dashed',
  'Dash-dot',
  'Dash-dot-dot',
  'Wavy',
];

function openFont(editor: Editor): void {
  const now = <Key extends keyof RunProps>(key: Key) => editor.uniformRun(key);
  const font = h('input', { type: 'text', list: 'font-names', class: 'wide' });
  const fontEA = h('input', { type: 'text', list: 'font-names', class: 'wide' });
  font.value = now('font') ?? '';
  fontEA.value = now('fontEA') ?? '';
  const names = h(
    'datalist',
    { id: 'font-names' },
    FONT_LIST.map((name) => h('option', { value: name })),
  );
  const size = spin({ value: now('sz') ?? 11, min: 1, max: 1638, step: 1, dec: 1, unit: ' pt' });
  const underline = select(
    UNDERLINES.map((value, i) => [value, UNDERLINE_NAMES[i] ?? value] as const),
    now('u') ?? 'none',
  );
  const color = h('button', { type: 'button', class: 'btn' }, 'Color...');
  let chosenColor = now('color');
  color.addEventListener('click', () => {
    // The picker gets no start colour for 'auto' or for mixed text. If it returns nothing, the
    // colour chosen before stays.
    moreColors(chosenColor && chosenColor !== 'auto' ? `#${chosenColor}` : null, (hex) => {
      if (hex) chosenColor = hex.replace('#', '');
    });
  });
  const effects = [
    ['b', '&Bold'],
    ['i', '&Italic'],
    ['strike', 'Stri&kethrough'],
    ['dstrike', 'Doub&le strikethrough'],
    ['smallCaps', 'S&mall caps'],
    ['caps', '&All caps'],
    ['hidden', 'Hi&dden'],
  ] as const;
  const boxes = effects.map(([key, label]) => ({ key, box: check(label, now(key) === true) }));
  const raised = select(
    [
      ['base', 'Regular'],
      ['super', 'Superscript'],
      ['sub', 'Subscript'],
    ],
    now('va') ?? 'base',
  );
  // The scale is stored as a factor and shown in percent: 1.5 appears as 150, and apply divides by
  // 100 again.
  const scale = spin({ value: Math.round((now('scale') ?? 1) * 100), min: 1, max: 600, step: 1, dec: 0, unit: '%' });
  const spacing = spin({ value: now('spacing') ?? 0, min: -100, max: 100, step: 0.1, dec: 1, unit: ' pt' });
  const position = spin({ value: now('raise') ?? 0, min: -100, max: 100, step: 1, dec: 1, unit: ' pt' });

  const apply = () => {
    // A mixed effect starts as an empty box. Only boxes that differ from this record are written,
    // so an untouched one leaves the mixture as it is.
    const before: Partial<RunProps> = {};
    for (const [key] of effects) Object.assign(before, { [key]: now(key) === true });
    const set: Partial<RunProps> = {};
    const change = <Key extends keyof RunProps>(key: Key, value: RunProps[Key]) => {
      if (value !== now(key)) set[key] = value;
    };
    // An empty field is passed over, as it also stands for text in several fonts.
    if (font.value) change('font', font.value);
    if (fontEA.value) change('fontEA', fontEA.value);
    change('sz', size.get());
    // Compared with the same fallback that filled the field, so that a mixed selection is not
    // stripped of its underlines when the field was left at none.
    if (underline.value !== (now('u') ?? 'none')) set.u = underline.value;
    if (chosenColor !== now('color')) set.color = chosenColor;
    for (const { key, box } of boxes) if (box.input.checked !== before[key]) set[key] = box.input.checked;
    if (raised.value !== (now('va') ?? 'base')) set.va = raised.value as RunProps['va'];
    // The old value is rounded as it was for display; otherwise a factor of 1.004, shown as 100,
    // would be rewritten as 1 without the user touching it.
    if (scale.get() !== Math.round((now('scale') ?? 1) * 100)) set.scale = scale.get() / 100;
    if (spacing.get() !== (now('spacing') ?? 0)) set.spacing = spacing.get();
    if (position.get() !== (now('raise') ?? 0)) set.raise = position.get();
    if (Object.keys(set).length > 0) editor.formatRun(set, 'Font');
  };
  dialog({
    title: 'Font',
    width: 460,
    body: h(
      'div',
      null,
      names,
      field('&Font:', font),
      field('&Asian text font:', fontEA),
      field('&Size:', size),
      field('&Underline style:', underline),
      field('Font color:', color),
      group('Effects', ...boxes.map(({ box }) => box), field('&Script:', raised)),
      group('Character spacing', field('S&cale:', scale), field('Spaci&ng:', spacing), field('&Position:', position)),
    ),
    buttons: [
      { label: 'OK', primary: true, onClick: apply },
      { label: 'Cancel', cancel: true },
    ],
  });
}

/** What is picked up by the format painter. */
interface Format {
  rPr: RunProps;
  /**
   * Null if only part of a paragraph was picked up, in which case just the look of the text is
   * passed on.
   */
  pPr: ParaProps | null;
}

function addPainter(app: WordApp, editor: Editor): void {
  const painter = brush<Format>({
    pick: () => {
      const p = editor.curPara();
      const [span] = editor.spans();
      if (!p || !span) return null;
      // The first text item from the start of the span on gives the look; other kinds of items are
      // skipped. In a paragraph without text after that point the look is empty.
      const [item] = splitRuns(p.runs, span.start, { marks: 'after' })[1].filter(({ t }) => t === 'text');
      const isWhole = editor.collapsed() || (span.start === 0 && span.end === plen(span.p));
      // The section, the properties of the paragraph mark and the revision marks belong to this
      // one paragraph and must not be copied to others.
      const { section: _, rPr: _mark, ins: _ins, del: _del, change: _change, ...pPr } = p.pPr;
      return { rPr: item?.rPr ?? {}, pPr: isWhole ? pPr : null };
    },
    el: () => editor.view.root,
    status: (text) => app.status(text),
    hint: 'Select the text that is to look like this.',
    apply: ({ rPr, pPr }) => {
      // With just a caret there is no text to paint, so there has to be a paragraph format; false
      // reports that nothing was done.
      if (editor.collapsed() && !pPr) return false;
      return editor.edit('Format Painter', (doc, selection) => {
        // The old keys are cleared first and the picked ones laid over them, so the look is
        // replaced and not mixed. Bold text painted with an italic look ends up italic only.
        const clear = (old: RunProps) => ({
          ...Object.fromEntries(Object.keys(old).map((key) => [key, undefined])),
          ...rPr,
        });
        const painted = editor.collapsed() ? doc : formatSpans(doc, spansOf(doc, selection), clear);
        if (!pPr) return { doc: painted };
        const own = (old: ParaProps) => {
          // What is taken out here is not cleared, so the painted paragraph keeps its own section,
          // mark and revisions.
          const { section: _, rPr: _mark, ins: _ins, del: _del, ...rest } = old;
          return { ...Object.fromEntries(Object.keys(rest).map((key) => [key, undefined])), ...pPr };
        };
        return { doc: formatParagraphs(painted, selection, own) };
      });
    },
  });
  // Waits for the next turn, because the browser may still change the selection after mouseup. The
  // painter would otherwise work with the old one.
  editor.view.root.addEventListener('mouseup', () => setTimeout(() => painter.on() && painter.release()));
  cmd('painter', {
    label: '&Format Painter',
    icon: 'painter',
    enabled: () => !editor.readOnly && editor.selection !== null,
    checked: () => painter.on(),
    // A mouse click is handed to the painter as an event. From the keyboard or any other source
    // the command simply switches it on or off.
    run: (_, event) => {
      if (event instanceof MouseEvent) painter.click(event);
      else if (painter.on()) painter.stop();
      else painter.start();
    },
  });
}

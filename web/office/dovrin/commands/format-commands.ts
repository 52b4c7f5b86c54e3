/*
 * Turns buttons and keys for text into changes of runs and paragraphs. Commands read the state
 * they show from what the chosen text shares, and write through format or formatParagraphs, so
 * this code keeps no state of its own. All of them are enabled by the same test, which add puts on
 * each. Most differ only in the values they write, so toggle, bullets, level and resize build them
 * from a few parameters.
 */
import type { CommandSpec } from '../../suite/contract.ts';
import type { ParagraphProps, RunProps } from '../../suite/drawing/model.ts';
import { cmd } from '../../suite/ui/commands.ts';
import type { SlideApp } from '../slide-app.ts';
import type { TextFormat, TextLook } from '../slide/text-format.ts';

/**
 * Must stay in ascending order: going up takes the first larger size and going down the last
 * smaller one. From 18 that is 20 or 16, and from 11.5 it is 12 or 11. Past the ends it goes on by
 * 8 up and 1 down, so 96 becomes 104 and 8 becomes 7, but never less than 1.
 */
const SIZES = [8, 9, 10, 10.5, 11, 12, 14, 16, 18, 20, 24, 28, 32, 36, 40, 44, 48, 54, 60, 66, 72, 80, 88, 96];

/** The next size up or down among those that people choose from. */
const stepped = (sz: number, up: boolean): number =>
  (up ? SIZES.find((size) => size > sz) : SIZES.findLast((size) => size < sz)) ?? Math.max(1, sz + (up ? 8 : -1));

export const BULLET: ParagraphProps = { bullet: { t: 'char', char: '•' }, bulletFont: 'Arial' };
const NUMBERS: ParagraphProps = { bullet: { t: 'number', form: 'arabicPeriod' }, bulletFont: 'text' };
/** Where text stands that has a bullet hanging before it. */
const HANGING = 20;

export function addFormatCommands(app: SlideApp, format: TextFormat): void {
  const add = (id: string, spec: Omit<CommandSpec, 'enabled'>) => cmd(id, { ...spec, enabled: () => format.isUsable });

  /** A command that gives the chosen text a look, or takes it away when all of the text has it. */
  function toggle(
    id: string,
    spec: Omit<CommandSpec, 'run'>,
    isOn: (run: RunProps) => boolean,
    on: RunProps,
    off: RunProps,
  ) {
    // Only a shared true counts as on. Text that is partly bold is therefore not checked: the
    // first press makes all of it bold, and the second takes bold away.
    const checked = () => format.shared(({ run }) => isOn(run)) === true;
    add(id, { ...spec, checked, run: () => format.format(spec.label, checked() ? off : on) });
  }
  // Off is written as an explicit false, not as a missing value, so that it also holds against a
  // shape style that is bold.
  toggle('bold', { label: '&Bold', icon: 'bold', key: 'Ctrl+B' }, ({ b }) => b === true, { b: true }, { b: false });
  toggle(
    'italic',
    { label: '&Italic', icon: 'italic', key: 'Ctrl+I' },
    ({ i }) => i === true,
    { i: true },
    { i: false },
  );
  // Any kind of underline counts as on, so a double one is taken away too, though the command
  // itself sets only a single one.
  const underlined = ({ u = 'none' }: RunProps) => u !== 'none';
  toggle(
    'underline',
    { label: '&Underline', icon: 'underline', key: 'Ctrl+U' },
    underlined,
    { u: 'sng' },
    { u: 'none' },
  );
  const struck = ({ strike = 'noStrike' }: RunProps) => strike !== 'noStrike';
  toggle(
    'strike',
    { label: 'Stri&kethrough', icon: 'strike' },
    struck,
    { strike: 'sngStrike' },
    { strike: 'noStrike' },
  );
  // Superscript and subscript share one value, by its sign. Choosing one while the other is on
  // replaces it, here 0.3 by -0.25, and the two are never on together.
  const raised = ({ baseline = 0 }: RunProps) => baseline > 0;
  toggle('superscript', { label: 'Su&perscript', icon: 'superscript' }, raised, { baseline: 0.3 }, { baseline: 0 });
  const lowered = ({ baseline = 0 }: RunProps) => baseline < 0;
  toggle('subscript', { label: 'Su&bscript', icon: 'subscript' }, lowered, { baseline: -0.25 }, { baseline: 0 });

  const aligns = [
    ['alignLeft', 'Align &Left', 'l', 'Ctrl+L'],
    ['alignCenter', '&Center', 'ctr', 'Ctrl+E'],
    ['alignRight', 'Align &Right', 'r', 'Ctrl+R'],
    ['justify', '&Justify', 'just', 'Ctrl+J'],
  ] as const;
  for (const [id, label, align, key] of aligns) {
    add(id, {
      label,
      icon: id,
      key,
      radio: true,
      // A paragraph that doesn't say how it is aligned counts as left.
      checked: () => format.shared(({ paragraph }) => paragraph.align ?? 'l') === align,
      run: () => format.formatParagraphs(label, () => ({ align })),
    });
  }

  const kindOf = ({ paragraph }: TextLook) => paragraph.bullet?.t ?? 'none';
  function bullets(id: string, label: string, kind: string, on: ParagraphProps): void {
    const checked = () => format.shared(kindOf) === kind;
    const run = () => {
      // Both questions are asked before anything is changed, and all paragraphs get the same
      // answer. Turning bullets off also resets margin and indent, so the text goes back to the
      // edge.
      const off: ParagraphProps | null = checked() ? { bullet: { t: 'none' }, marginLeft: 0, indent: 0 } : null;
      // A placeholder's text hangs already; any other needs room for its bullets.
      const hangs = format.shared(({ paragraph }) => (paragraph.indent ?? 0) < 0);
      // Equal and opposite values make the hanging: the margin puts wrapped lines at 20, and the
      // indent of -20 brings the first line, with its bullet, back to 0.
      const room = hangs ? {} : { marginLeft: HANGING, indent: -HANGING };
      format.formatParagraphs(label, () => off ?? { ...on, ...room });
    };
    add(id, { label, icon: id, checked, run });
  }
  bullets('bullets', 'B&ullets', 'char', BULLET);
  bullets('numbering', '&Numbering', 'number', NUMBERS);

  // Levels run from 0 to 8 and stop at either end; a paragraph without one counts as 0, so
  // demoting it gives 1.
  const level = (by: number) => () =>
    format.formatParagraphs('Change Level', ({ level: old = 0 }) => ({ level: Math.min(8, Math.max(0, old + by)) }));
  add('incIndent', { label: '&Demote', icon: 'incIndent', key: 'Alt+Shift+Right', run: level(1) });
  add('decIndent', { label: 'Pro&mote', icon: 'decIndent', key: 'Alt+Shift+Left', run: level(-1) });

  const resize = (label: string, up: boolean) => () => {
    // The first piece of text decides for all. If it has 12 and another has 40, growing gives both
    // 14. Without a known size it starts from 18.
    const [look] = format.looks();
    format.format(label, { sz: stepped(look?.run.sz ?? 18, up) });
  };
  add('growFont', { label: '&Grow Font', icon: 'growFont', key: 'Ctrl+Shift+>', run: resize('Font Size', true) });
  add('shrinkFont', {
    label: '&Shrink Font',
    icon: 'shrinkFont',
    key: 'Ctrl+Shift+<',
    run: resize('Font Size', false),
  });
  add('clearFormat', {
    label: 'Clear &Formatting',
    icon: 'eraser',
    run: () => format.format('Clear Formatting', PLAIN),
  });

  add('fontColor', {
    label: 'Font &Color',
    icon: 'fontColor',
    // The swatch and the command read the same colour at the time of use, so a click applies the
    // one that shows on the button.
    swatch: () => app.lastFontColor,
    run: () => app.applyFontColor(app.lastFontColor),
  });

  for (const [share, label] of [
    [0.9, '0.9'],
    [1, '1.0'],
    [1.5, '1.5'],
    [2, '2.0'],
  ] as const) {
    // Times ten keeps the point out of the ids: lineSpacing9, lineSpacing10, lineSpacing15 and
    // lineSpacing20.
    add(`lineSpacing${share * 10}`, {
      label,
      radio: true,
      checked: () => format.shared(({ paragraph }) => shareOf(paragraph.lineSpacing)) === share,
      run: () => format.formatParagraphs('Line Spacing', () => ({ lineSpacing: { share } })),
    });
  }
}

/**
 * Spacing that isn't given as a share gives undefined, which matches none of the choices, so none
 * is checked.
 */
const shareOf = (spacing: ParagraphProps['lineSpacing']) => (spacing && 'share' in spacing ? spacing.share : undefined);

/** Takes every look of the text's own away, so that its shape's styles show. */
const PLAIN: Partial<Record<keyof RunProps, undefined>> = {
  font: undefined,
  fontEA: undefined,
  fontSym: undefined,
  sz: undefined,
  b: undefined,
  i: undefined,
  u: undefined,
  strike: undefined,
  baseline: undefined,
  spacing: undefined,
  caps: undefined,
  fill: undefined,
  highlight: undefined,
};

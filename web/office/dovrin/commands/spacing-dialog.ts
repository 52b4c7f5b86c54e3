/*
 * Lets the user set line spacing and the distances around paragraphs in a dialog. The fields start
 * from the first look that the text format reports, and OK writes them back through
 * formatParagraphs, while Cancel has no action of its own.
 */
import { h } from '../../suite/core/dom.ts';
import type { ParagraphProps } from '../../suite/drawing/model.ts';
import { cmd } from '../../suite/ui/commands.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { field, spin } from '../../suite/ui/fields.ts';
import type { TextFormat } from '../slide/text-format.ts';

type Spacing = ParagraphProps['before'];

/** A distance that a style gives as a share of the line shows in points, as people know it. */
const pointsOf = (spacing: Spacing, sz: number): number =>
  spacing === undefined ? 0 : 'points' in spacing ? spacing.points : Math.round(spacing.share * sz * 1.2);

export function addSpacingCommand(format: TextFormat): void {
  cmd('lineSpacing', {
    label: 'Line &Spacing...',
    icon: 'lineSpacing',
    enabled: () => format.isUsable,
    run: () => openSpacing(format),
  });
}

function openSpacing(format: TextFormat): void {
  const [look] = format.looks();
  const { lineSpacing, before, after } = look?.paragraph ?? {};
  // The size is needed only to turn shares into points: a share of 0.2 at size 20 gives 0.2 * 20 *
  // 1.2 = 4.8, shown as 5.
  const sz = look?.run.sz ?? 18;
  const lines = lineSpacing && 'share' in lineSpacing ? lineSpacing.share : 1;
  const line = spin({ value: lines, min: 0.5, max: 10, step: 0.1, dec: 2 });
  const above = spin({ value: pointsOf(before, sz), min: 0, max: 1584, step: 3, dec: 1, unit: ' pt' });
  const below = spin({ value: pointsOf(after, sz), min: 0, max: 1584, step: 3, dec: 1, unit: ' pt' });
  // The fields are read when OK is pressed. All three values are written, so a distance that was a
  // share becomes one in points.
  const apply = () =>
    format.formatParagraphs('Line Spacing', () => ({
      lineSpacing: { share: line.get() },
      before: { points: above.get() },
      after: { points: below.get() },
    }));
  dialog({
    title: 'Line Spacing',
    body: h('div', null, field('&Lines:', line), field('&Before paragraph:', above), field('&After paragraph:', below)),
    buttons: [
      { label: 'OK', primary: true, onClick: apply },
      { label: 'Cancel', cancel: true },
    ],
  });
}

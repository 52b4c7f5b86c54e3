/*
 * Turns a format change meant for cells into the matching change for text in a shape. One helper
 * yields run properties, the other a paragraph alignment; formatting a whole text combines both,
 * runs first and then paragraphs.
 */
import type { Paragraph, ParagraphProps, RunProps } from '../../suite/drawing/model.ts';
import { formatParagraphs, formatText, selectedRuns, wholeText } from '../../suite/drawing/text/changes.ts';
import { hexOf } from '../model/colors.ts';
import type { StyleChange } from '../model/style.ts';
import type { Workbook } from '../model/workbook.ts';

type TextAlignment = NonNullable<ParagraphProps['align']>;

/**
 * A horizontal alignment missing from this table ends up as 'l' in alignmentOf.
 */
const ALIGNMENTS: Readonly<Record<string, TextAlignment>> = { left: 'l', center: 'ctr', right: 'r', justify: 'just' };

/**
 * What a format of cells means for the text of a shape. The switches, as bold, turn around what that text has: `now` is the
 * look of its first letters.
 */
export function runChange(wb: Workbook, { font }: StyleChange, now: RunProps): Partial<RunProps> {
  if (!font) return {};
  // When hexOf yields no color, the fill is left out below and the text keeps the one it has.
  const color = 'color' in font ? hexOf(wb, font.color) : undefined;
  // For the switches only the key's presence counts, not its value: { b: false } on text that
  // isn't bold still gives b: true.
  return {
    ...('b' in font && { b: !now.b }),
    ...('i' in font && { i: !now.i }),
    ...('u' in font && { u: now.u && now.u !== 'none' ? 'none' : 'sng' }),
    ...('strike' in font && { strike: now.strike && now.strike !== 'noStrike' ? 'noStrike' : 'sngStrike' }),
    ...(font.sz && { sz: font.sz }),
    ...(font.name && { font: font.name }),
    ...(color && { fill: { t: 'solid', c: color, a: 1 } }),
  };
}

/**
 * Undefined means that the change says nothing about horizontal alignment; an h that is present
 * but null gives 'l'.
 */
export const alignmentOf = ({ align }: StyleChange): TextAlignment | undefined =>
  align && 'h' in align ? (ALIGNMENTS[align.h ?? 'left'] ?? 'l') : undefined;

/** A whole text in another format. */
export function formatted(wb: Workbook, paragraphs: readonly Paragraph[], change: StyleChange): Paragraph[] {
  const all = wholeText(paragraphs);
  const [first] = selectedRuns(paragraphs, all);
  // A text without runs is judged by the end properties of its first paragraph.
  const props = runChange(wb, change, first?.props ?? paragraphs[0]?.endProps ?? {});
  const align = alignmentOf(change);
  const text = Object.keys(props).length > 0 ? formatText(paragraphs, all, props) : [...paragraphs];
  return align === undefined ? text : formatParagraphs(text, all, () => ({ align }));
}

/*
 * Carries text both ways between the text bodies of drawn shapes and the blocks of a document.
 * Towards a document, a run's settings are written straight onto its items; the other way, they
 * are first resolved through the cascade, so what styles give is written out on the runs. Both
 * ways share one table of alignments, read backwards on the way out. Alignment is the one
 * paragraph setting that is carried over.
 */
import type {
  Paragraph as DrawnParagraph,
  RunProps as DrawnProps,
  TextBody,
  Theme,
} from '../../suite/drawing/model.ts';
import { fontName } from '../../suite/drawing/paint/text.ts';
import { shownColor } from '../../suite/drawing/read/colors.ts';
import { type Block, type Item, newKey, type TextBox } from '../model/blocks.ts';
import { cascadeOf } from '../model/cascade.ts';
import type { Doc } from '../model/document.ts';
import type { Align, RunProps } from '../model/props.ts';

/** Text between text boxes of documents and the shapes of slides and sheets. */

const ALIGNS: Record<NonNullable<DrawnParagraph['props']['align']>, Align> = {
  l: 'left',
  ctr: 'center',
  r: 'right',
  just: 'justify',
  dist: 'distribute',
};

/**
 * Settings that are off or missing leave no key, while a size of 0 is kept. Of the baseline only
 * the sign counts: 0.1 becomes "super", which goes back out as 0.3.
 */
function propsFrom(props: DrawnProps, theme: Theme | undefined): RunProps {
  const { sz, b, i, u, strike, fill, baseline = 0 } = props;
  const [font, fontEA] = [fontName(props.font, theme), fontName(props.fontEA, theme)];
  return {
    ...(font && { font }),
    ...(fontEA && { fontEA }),
    ...(sz !== undefined && { sz }),
    ...(b && { b }),
    ...(i && { i }),
    ...(u && u !== 'none' && { u: u === 'dbl' ? 'double' : 'single' }),
    ...(strike && strike !== 'noStrike' && { strike: true }),
    ...(fill?.t === 'solid' && { color: shownColor(fill, theme && { theme }).slice(1) }),
    ...(baseline !== 0 && { va: baseline > 0 ? ('super' as const) : ('sub' as const) }),
  };
}

/** The text of a shape as a document has it. */
export function boxOf({ paragraphs }: TextBody, theme: Theme | undefined): TextBox {
  const blocks = paragraphs.map(({ props, runs }): Block => {
    // A run marked as a break becomes a line break and its text is dropped, so the "\n" written on
    // the way out does not come back as a letter.
    const items = runs.map(({ text, br, props: own }): Item => {
      const rPr = propsFrom(own, theme);
      return br ? { t: 'br', type: 'line', rPr } : { t: 'text', text, rPr };
    });
    return { t: 'p', key: newKey(), pPr: { ...(props.align && { align: ALIGNS[props.align] }) }, runs: items };
  });
  return { t: 'box', blocks };
}

function drawnProps({ font, fontEA, sz, b, i, u, strike, color, va }: RunProps): DrawnProps {
  return {
    ...(font && { font }),
    ...(fontEA && { fontEA }),
    ...(sz !== undefined && { sz }),
    ...(b && { b }),
    ...(i && { i }),
    ...(u && u !== 'none' && { u: u === 'double' ? 'dbl' : 'sng' }),
    ...(strike && { strike: 'sngStrike' }),
    ...(color && color !== 'auto' && { fill: { t: 'solid', c: `#${color}`, a: 1 } }),
    ...(va && va !== 'base' && { baseline: va === 'super' ? 0.3 : -0.25 }),
  };
}

/** The text of a text box as other shapes have it. Of a table, each cell is a paragraph. */
export function paragraphsOf(doc: Doc, blocks: readonly Block[]): DrawnParagraph[] {
  const cascade = cascadeOf(doc);
  return blocks.flatMap((block): DrawnParagraph[] => {
    // Each cell's blocks pass through here again, row by row, so a cell with two paragraphs gives
    // two, and tables inside cells are flattened too.
    if (block.t === 'tbl')
      return block.rows.flatMap(({ cells }) => cells.flatMap((cell) => paragraphsOf(doc, cell.blocks)));
    if (block.t !== 'p') return [];
    const { align } = cascade.paragraph(block);
    const own = Object.entries(ALIGNS).find(([, name]) => name === align)?.[0] as DrawnParagraph['props']['align'];
    const runs = block.runs.flatMap((item) => {
      // Text marked as deleted stays behind; tracked insertions go along as plain text.
      if (item.del) return [];
      const props = drawnProps(cascade.run(block, item));
      if (item.t === 'text') return [{ text: item.text, props }];
      if (item.t === 'tab') return [{ text: '\t', props }];
      return item.t === 'br' && item.type === 'line' ? [{ text: '\n', br: true as const, props }] : [];
    });
    // A paragraph left without runs is still returned, with its mark's look in endProps.
    return [{ props: { ...(own && { align: own }) }, runs, endProps: drawnProps(cascade.mark(block)) }];
  });
}

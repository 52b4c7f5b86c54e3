import type { DrawingObject, LevelStyle, ListStyle, Paragraph, ParagraphProps, RunProps, TextBody } from '../model.ts';
import type { Surroundings } from './surroundings.ts';

/** How text looks that no style says anything of. */
const PLAIN: LevelStyle = {
  paragraph: { align: 'l', marginLeft: 0, indent: 0, lineSpacing: { share: 1 }, bullet: { t: 'none' } },
  run: { sz: 18, font: '+mn-lt', fontEA: '+mn-ea', fill: { t: 'solid', c: '#000000', a: 1, ref: { scheme: 'tx1' } } },
};

/** The looks that a text's paragraphs begin from, by their level. */
export type TextStyles = (level: number) => LevelStyle;

/** Lays styles over each other, the most general first. */
export function textStyles(lists: readonly (ListStyle | undefined)[], base: Partial<LevelStyle> = {}): TextStyles {
  const levels = new Map<number, LevelStyle>();
  return (level) => {
    const known = levels.get(level);
    if (known) return known;
    const styles = lists.flatMap((list) => list?.[level] ?? []);
    const look = {
      paragraph: Object.assign({}, PLAIN.paragraph, base.paragraph, ...styles.map(({ paragraph }) => paragraph)),
      run: Object.assign({}, PLAIN.run, base.run, ...styles.map(({ run }) => run)),
    };
    levels.set(level, look);
    return look;
  };
}

/** What an object's text looks like where it says nothing itself. */
export function objectTextStyles(object: DrawingObject, around: Surroundings): TextStyles {
  const models = around.models?.(object) ?? [];
  const bodies = models.toReversed().map((model) => (model.kind === 'shape' ? model.text?.styles : undefined));
  const text = object.kind === 'shape' ? object.text : undefined;
  const style = 'style' in object ? object.style : undefined;
  const { fontColor, fontRef, font } = style ?? {};
  const fromStyle: ListStyle[0] = {
    paragraph: {},
    run: {
      ...(fontColor && { fill: { t: 'solid', c: fontColor, a: 1, ...(fontRef && { ref: fontRef }) } }),
      ...(font && { font: font === 'major' ? '+mj-lt' : '+mn-lt' }),
    },
  };
  const styled = Array.from({ length: 9 }, () => fromStyle);
  return textStyles([...(around.textStyles?.(object) ?? []), styled, ...bodies, text?.styles]);
}

/** How a text lies in its shape, with what the shape's models say of it. */
export function bodyLook(object: DrawingObject, around: Surroundings): Omit<TextBody, 'paragraphs'> {
  const own = object.kind === 'shape' ? object.text : undefined;
  const models = (around.models?.(object) ?? []).flatMap((model) => (model.kind === 'shape' ? (model.text ?? []) : []));
  const bodies = [...models.reverse(), ...(own ? [own] : [])];
  const insets = Object.assign({}, ...bodies.map((body) => body.insets));
  return { ...Object.assign({}, ...bodies), insets };
}

export interface ParagraphLook {
  paragraph: ParagraphProps;
  run: RunProps;
}

export function paragraphLook({ props }: Pick<Paragraph, 'props'>, styles: TextStyles): ParagraphLook {
  const { paragraph, run } = styles(props.level ?? 0);
  return { paragraph: { ...paragraph, ...props }, run };
}

import type { DrawingObject, ListStyle, Picture, Placeholder, Shape, Theme } from '../../suite/drawing/model.ts';
import { type Deck, type Layout, layoutOf, type MasterSheet, masterOf, type Sheet, type Slide } from './deck.ts';

/** What a slide's objects take from its layout and its master. */

export type Model = Shape | Picture;

/** Each of these stands once on a sheet, so its type alone tells it. */
const UNIQUE: Readonly<Record<string, string>> = {
  title: 'title',
  ctrTitle: 'title',
  dt: 'dt',
  ftr: 'ftr',
  sldNum: 'sldNum',
  hdr: 'hdr',
  sldImg: 'sldImg',
};

export const isTitle = ({ placeholder }: DrawingObject): boolean => UNIQUE[placeholder?.type ?? ''] === 'title';

/** Date, footer and number, which a slide has beside its content. */
export const isFooter = ({ placeholder }: DrawingObject): boolean =>
  ['dt', 'ftr', 'sldNum', 'hdr'].includes(placeholder?.type ?? '');

const isModel = (object: DrawingObject): object is Model =>
  (object.kind === 'shape' || object.kind === 'picture') && object.placeholder !== undefined;

/** The placeholder of a layout that one of its slides goes by. */
export function layoutModel(layout: Sheet | undefined, { type, idx = 0 }: Placeholder): Model | undefined {
  const models = layout?.objects.filter(isModel) ?? [];
  const role = UNIQUE[type];
  if (role) return models.find(({ placeholder }) => UNIQUE[placeholder?.type ?? ''] === role);
  const others = models.filter(({ placeholder }) => !UNIQUE[placeholder?.type ?? '']);
  return (
    others.find(({ placeholder }) => (placeholder?.idx ?? 0) === idx) ??
    others.find(({ placeholder }) => placeholder?.type === type)
  );
}

/** The placeholder of a master that one of its layouts goes by: all content goes by the one for text. */
export function masterModel(master: Sheet | undefined, { type }: Placeholder): Model | undefined {
  const role = UNIQUE[type] ?? 'body';
  return master?.objects.filter(isModel).find(({ placeholder }) => {
    const other = placeholder?.type ?? '';
    return (UNIQUE[other] ?? 'body') === role;
  });
}

/** The sheets that a slide is made of. */
export interface Stack {
  readonly slide: Slide;
  readonly layout: Layout | undefined;
  readonly master: MasterSheet | undefined;
}

export function stackOf(deck: Deck, slide: Slide): Stack {
  const layout = layoutOf(deck, slide);
  return { slide, layout, master: masterOf(deck, layout)?.content() };
}

/** The models of an object on a slide, the nearest first. */
export function modelsOf({ layout, master }: Stack, object: DrawingObject): Model[] {
  const { placeholder } = object;
  if (!placeholder) return [];
  const near = layoutModel(layout?.content(), placeholder);
  const far = masterModel(master, near?.placeholder ?? placeholder);
  return [near, far].filter((model) => model !== undefined);
}

/** The styles that an object's text begins from. */
export function textStylesOf(deck: Deck, { master }: Stack, object: DrawingObject): ListStyle[] {
  if (!object.placeholder || !master) return [deck.textStyles];
  const styles = isTitle(object) ? master.titles : isFooter(object) ? master.others : master.bodies;
  return [deck.textStyles, styles];
}

/** The theme with the names for colours that a sheet gives them. */
export function themeOn(theme: Theme, colorMap: Sheet['colorMap']): Theme {
  if (!colorMap) return theme;
  const mapped = Object.entries(colorMap).map(([name, from]) => [name, theme.colors[from] ?? '#000000']);
  return { ...theme, colors: { ...theme.colors, ...Object.fromEntries(mapped) } };
}

export function themeOf({ slide, layout, master }: Stack): Theme | undefined {
  const colorMap = slide.content().colorMap ?? layout?.content().colorMap;
  return master && themeOn(master.theme, colorMap);
}

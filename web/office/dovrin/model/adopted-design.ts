import { uid } from '../../suite/core/data.ts';
import type { DrawingObject } from '../../suite/drawing/model.ts';
import { edited, editedFrom } from '../../suite/source/origins.ts';
import { type Deck, type Layout, type Master, once, type Sheet, type Slide } from './deck.ts';
import { isTitle } from './inheritance.ts';
import { setLayout } from './layouts.ts';
import { placesFor } from './slides.ts';

/** Stretches a master or a layout that was made for slides of another size. */
function stretched<S extends Sheet>(sheet: S, across: number, down: number): S {
  if (across === 1 && down === 1) return sheet;
  const objects = sheet.objects.map(({ x, y, w, h, ...object }) =>
    edited<DrawingObject>({ x, y, w, h, ...object } as DrawingObject, {
      x: x * across,
      y: y * down,
      w: w * across,
      h: h * down,
    }),
  );
  return editedFrom({ ...sheet, objects }, sheet);
}

/** What a layout has places for, as "title obj obj". */
const placesOf = (layout: Layout | undefined): string =>
  placesFor(layout?.content() ?? { objects: [] })
    .map((place) => (isTitle(place) ? 'title' : 'obj'))
    .sort()
    .join(' ');

/** The layout that is most like one of another design. */
function alike(layouts: readonly Layout[], old: Layout | undefined): Layout | undefined {
  return (
    layouts.find(({ name }) => name === old?.name) ??
    layouts.find(({ type }) => type !== undefined && type === old?.type) ??
    layouts.find((layout) => placesOf(layout) === placesOf(old)) ??
    layouts.find(({ type }) => type === 'obj') ??
    layouts[0]
  );
}

const isOpening = (layout: Layout | undefined): boolean => layout?.type === 'title' || layout?.type === 'secHead';

/** Gives all slides the design of another presentation: its masters with their layouts, in the place of those that were here. */
export function adoptDesign(deck: Deck, from: Deck): Deck {
  const masterOfSlide = (slide: Slide | undefined) => from.layouts.find(({ key }) => key === slide?.layout)?.master;
  const used = new Set(from.slides.map(masterOfSlide));
  const [only] = from.masters;
  if (!only) return deck;
  const sources = from.masters.filter(({ key }) => used.has(key));
  const [across, down] = [deck.size.w / from.size.w, deck.size.h / from.size.h];
  const keys = new Map((sources.length > 0 ? sources : [only]).map(({ key }) => [key, uid('m')]));
  const masters = from.masters.flatMap((master): Master[] => {
    const key = keys.get(master.key);
    return key ? [{ ...master, key, content: once(() => stretched(master.content(), across, down)) }] : [];
  });
  const layouts = from.layouts.flatMap((layout): Layout[] => {
    const master = keys.get(layout.master);
    const content = once(() => stretched(layout.content(), across, down));
    return master ? [{ ...layout, key: uid('l'), master, content }] : [];
  });

  // Where a design has a master of its own for the opening, the slides after it show which one is for the rest.
  const [first, second] = [from.slides[0], from.slides[1] ?? from.slides[0]].map((slide) =>
    keys.get(masterOfSlide(slide) ?? ''),
  );
  const layoutFor = ({ layout }: Slide) => {
    const old = deck.layouts.find(({ key }) => key === layout);
    const wanted = isOpening(old) ? first : second;
    const own = layouts.filter(({ master }) => master === wanted);
    return alike(own.length > 0 ? own : layouts, old);
  };
  const slides = Map.groupBy(deck.slides, layoutFor);
  return Array.from(slides).reduce<Deck>(
    (changed, [layout, members]) =>
      layout ? setLayout(changed, new Set(members.map(({ key }) => key)), layout) : changed,
    { ...deck, masters, layouts },
  );
}

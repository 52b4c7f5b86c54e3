import { uid } from '../../suite/core/data.ts';
import type { DrawingObject, Shape } from '../../suite/drawing/model.ts';
import { placementOf } from '../../suite/drawing/placement.ts';
import { edited, editedFrom } from '../../suite/source/origins.ts';
import type { Deck, Layout, Sheet, Slide } from './deck.ts';
import { isFooter, layoutModel } from './inheritance.ts';

/** Slides as a whole: new ones, copies, and their order. */

/** An empty object for each place that a layout has for content. Date, footer and number come by a command of their own. */
export function placesFor(layout: Sheet): DrawingObject[] {
  const models = layout.objects.filter(
    (object): object is Shape => object.kind === 'shape' && object.placeholder !== undefined && !isFooter(object),
  );
  return models.map((model, i) => {
    const { x, y, w, h, rot, flipH, flipV, geom, adj, path, placeholder } = model;
    const kept = Object.fromEntries(
      Object.entries({ rot, flipH, flipV, adj, path, placeholder }).filter(([, value]) => value !== undefined),
    );
    const name = model.name.replace(/ Placeholder( \d+)?$/, '');
    return {
      kind: 'shape',
      id: String(i + 2),
      name: `${name} ${i + 1}`,
      x,
      y,
      w,
      h,
      geom,
      ...kept,
      placed: 'by-layout',
      text: { paragraphs: [{ props: {}, runs: [] }] },
    };
  });
}

export function newSlide(layout: Layout): Slide {
  const sheet = { objects: placesFor(layout.content()) };
  return { key: uid('s'), layout: layout.key, content: () => sheet, notes: () => null };
}

/** A slide that shows the same and goes its own ways from here on. */
export function copyOfSlide(slide: Slide): Slide {
  const copy: Slide = { ...slide, key: uid('s') };
  return slide.source ? { ...copy, isCopy: true } : copy;
}

/** A copied slide as one of this presentation, whose layouts may be others. */
export function adopted(deck: Deck, slide: Slide, from: Deck): Slide {
  const copy = copyOfSlide(slide);
  if (deck.layouts.some(({ key }) => key === slide.layout) && from.masters === deck.masters) return copy;
  const wanted = from.layouts.find(({ key }) => key === slide.layout);
  const sheet = slide.content();
  const hasPlaces = (layout: Layout) =>
    sheet.objects.every((object) => isFooter(object) || !isLost(object, layout.content()));
  const alike = [
    ...deck.layouts.filter(({ name }) => name === wanted?.name),
    ...deck.layouts.filter(({ type }) => type !== undefined && type === wanted?.type),
    // An opening's places suit no other slide.
    ...deck.layouts.filter(({ type }) => type !== 'title'),
    ...deck.layouts,
  ];
  const layout = alike.find(hasPlaces) ?? alike[0];
  const places = layout?.content();
  const objects = sheet.objects.map((object) => inPlaceOf(object, places));
  const own = { ...copy, layout: layout?.key ?? '' };
  if (objects.every((object, i) => object === sheet.objects[i])) return own;
  const changed = edited(sheet, { objects });
  return { ...own, content: () => changed };
}

/** An object that went by one layout as it goes by another, if that has a place for it. */
function inPlaceOf(object: DrawingObject, layout: Sheet | undefined): DrawingObject {
  const model = object.placed && object.placeholder && layoutModel(layout, object.placeholder);
  if (model) return edited(object, placementOf(model));
  return isLost(object, layout) ? standingFree(object) : object;
}

/** Whether an object stands by a layout that has no place for it. */
const isLost = ({ placed, placeholder }: DrawingObject, layout: Sheet | undefined): boolean =>
  placed !== undefined && placeholder !== undefined && !layoutModel(layout, placeholder);

/** An object that stays where it stands, whatever its layout says. */
export function standingFree(object: DrawingObject): DrawingObject {
  const { placed: _, ...free } = object;
  return editedFrom(free as DrawingObject, object);
}

/** Puts slides behind the first `at` ones. */
export function insertSlides(deck: Deck, slides: readonly Slide[], at: number): Deck {
  return slides.length > 0 ? { ...deck, slides: deck.slides.toSpliced(at, 0, ...slides) } : deck;
}

export function removeSlides(deck: Deck, keys: ReadonlySet<string>): Deck {
  const slides = deck.slides.filter(({ key }) => !keys.has(key));
  return slides.length === deck.slides.length ? deck : { ...deck, slides };
}

/** Moves slides together to a gap, counted in the present order. */
export function moveSlides(deck: Deck, keys: ReadonlySet<string>, gap: number): Deck {
  const moves = ({ key }: Slide) => keys.has(key);
  const before = deck.slides.slice(0, Math.max(0, gap)).filter((slide) => !moves(slide));
  const after = deck.slides.slice(Math.max(0, gap)).filter((slide) => !moves(slide));
  const slides = [...before, ...deck.slides.filter(moves), ...after];
  return slides.every((slide, i) => slide === deck.slides[i]) ? deck : { ...deck, slides };
}

/** Which slide shows when some have been deleted: the one after them, or else the last. */
export function neighbourOf(deck: Deck, keys: ReadonlySet<string>): string {
  const first = deck.slides.findIndex(({ key }) => keys.has(key));
  const isLeft = ({ key }: Slide) => !keys.has(key);
  return (deck.slides.slice(first).find(isLeft) ?? deck.slides.filter(isLeft).at(-1))?.key ?? '';
}

/*
 * Moves slides to another layout. setLayout points each chosen slide at the layout and has
 * arranged rebuild its objects: filled placeholders are paired with the new places, empty ones are
 * dropped, and places left over are added as fresh objects.
 */
import { highestId } from '../../suite/drawing/edit/records.ts';
import type { DrawingObject } from '../../suite/drawing/model.ts';
import { placementOf } from '../../suite/drawing/placement.ts';
import { edited } from '../../suite/source/origins.ts';
import { changeSheet, changeSlide } from './changes.ts';
import type { Deck, Layout, Sheet } from './deck.ts';
import { isFooter, isTitle, layoutModel } from './inheritance.ts';
import { placesFor, standingFree } from './slides.ts';

/**
 * Pictures and other kinds are never empty. A field counts as content even if its text is ''.
 */
const isEmpty = (object: DrawingObject): boolean =>
  object.kind === 'shape' &&
  !object.text?.paragraphs.some(({ runs }) => runs.some(({ text, field }) => text !== '' || field !== undefined));

/** Puts an object where a layout has a place for it, unless the user has put it elsewhere. */
function inPlace(object: DrawingObject, { placeholder, x, y, w, h }: DrawingObject): DrawingObject {
  return edited<DrawingObject>(object, { placeholder, ...(object.placed && { x, y, w, h }) });
}

/** The objects of a slide in another layout: each finds the place that suits it, and empty places come and go. */
function arranged(objects: readonly DrawingObject[], layout: Sheet): DrawingObject[] {
  const places = placesFor(layout);
  const filled = objects.filter((object) => object.placeholder && !isFooter(object) && !isEmpty(object));
  const taken = new Map<DrawingObject, DrawingObject>();
  // The exact type goes first for all places, so that a looser match can't take an object that
  // fits another place precisely. The second round only keeps titles apart from the rest: a
  // "title" may then go to a "ctrTitle", and a "body" to a "subTitle".
  for (const isSuited of [
    (object: DrawingObject, place: DrawingObject) => object.placeholder?.type === place.placeholder?.type,
    (object: DrawingObject, place: DrawingObject) => isTitle(object) === isTitle(place),
  ]) {
    for (const place of places) {
      if ([...taken.values()].includes(place)) continue;
      const found = filled.find((object) => !taken.has(object) && isSuited(object, place));
      if (found) taken.set(found, place);
    }
  }
  // Ids go on from the highest of the old objects, dropped ones included, so a new place never
  // shares an id with a kept object.
  let highest = highestId(objects);
  const rest = places.filter((place) => ![...taken.values()].includes(place));
  const kept = objects.flatMap((object): DrawingObject[] => {
    const place = taken.get(object);
    if (place) return [inPlace(object, place)];
    const { placeholder } = object;
    if (!placeholder) return [object];
    // Footers are dealt with before the test for emptiness, which would otherwise remove those
    // without text.
    if (isFooter(object)) {
      const model = layoutModel(layout, placeholder);
      return [model && object.placed ? edited<DrawingObject>(object, placementOf(model)) : object];
    }
    if (isEmpty(object)) return [];
    // The layout has no place for it, so it stays where it stood.
    return [standingFree(object)];
  });
  return [...kept, ...rest.map((place) => ({ ...place, id: String(++highest) }))];
}

export function setLayout(deck: Deck, keys: ReadonlySet<string>, layout: Layout): Deck {
  return deck.slides
    .filter(({ key }) => keys.has(key))
    .reduce((changed, { key }) => {
      const moved = changeSlide(changed, key, (slide) => ({ ...slide, layout: layout.key }));
      return changeSheet(moved, key, (sheet) => ({ ...sheet, objects: arranged(sheet.objects, layout.content()) }));
    }, deck);
}

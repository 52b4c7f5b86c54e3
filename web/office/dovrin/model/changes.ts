import type { DrawingObject } from '../../suite/drawing/model.ts';
import { editedFrom } from '../../suite/source/origins.ts';
import type { Deck, Slide, SlideSheet } from './deck.ts';
import { idsIn, withoutSteps } from './timing.ts';

/** Steps from one state of a presentation to the next. */

/** A new record in place of an old one, whose text in the file stays its ground. */
export function edit<T extends object>(record: T, changes: Partial<T>): T {
  return editedFrom({ ...record, ...changes }, record);
}

export function changeSlide(deck: Deck, key: string, change: (slide: Slide) => Slide): Deck {
  const slides = deck.slides.map((slide) => (slide.key === key ? change(slide) : slide));
  return slides.every((slide, i) => slide === deck.slides[i]) ? deck : { ...deck, slides };
}

/** Changes what stands on a slide. The animations of what was deleted there go with it. */
export function changeSheet(deck: Deck, key: string, change: (sheet: SlideSheet) => SlideSheet): Deck {
  return changeSlide(deck, key, (slide) => {
    const before = slide.content();
    const changed = change(before);
    if (changed === before) return slide;
    const after = editedFrom(withTiming(changed, before), before);
    return { ...slide, content: () => after };
  });
}

function withTiming(after: SlideSheet, before: SlideSheet): SlideSheet {
  const { timing, ...others } = after;
  if (!timing || after.objects === before.objects) return { ...after };
  const gone = new Set(idsIn(before.objects)).difference(new Set(idsIn(after.objects)));
  const left = gone.size > 0 ? withoutSteps(timing, gone) : timing;
  return { ...others, ...(left && { timing: left }) };
}

/** Changes objects wherever they stand, in groups too. The same list comes back when none of them changed. */
export function changeObjects(
  objects: readonly DrawingObject[],
  ids: ReadonlySet<string>,
  change: (object: DrawingObject) => DrawingObject | null,
): readonly DrawingObject[] {
  const changed = objects.flatMap((object): DrawingObject[] => {
    if (ids.has(object.id)) {
      const next = change(object);
      return next ? [next] : [];
    }
    if (object.kind !== 'group') return [object];
    const items = changeObjects(object.items, ids, change);
    if (items === object.items) return [object];
    return items.length > 0 ? [edit(object, { items: [...items] })] : [];
  });
  const isSame = changed.length === objects.length && changed.every((object, i) => object === objects[i]);
  return isSame ? objects : changed;
}

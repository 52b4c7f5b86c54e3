import { editedFrom } from '../../suite/source/origins.ts';
import type { Deck, Slide, SlideSheet } from './deck.ts';
import { idsIn, withoutSteps } from './timing.ts';

/** Steps from one state of a presentation to the next. */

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

import type { PaperPage } from '../../suite/picture/page-jpegs.ts';
import type { Deck, Slide } from '../model/deck.ts';
import { SlideView } from './slide-view.ts';

/** Out of sight, but in the page: only there the browser works out how things look. */
export function offstage(): HTMLElement {
  const host = document.createElement('div');
  host.className = 'offstage';
  host.inert = true;
  document.body.append(host);
  return host;
}

/** The slides as pages of paper. Each is drawn when it is asked for, and gone when the next one is. */
export function* paperPages({ size, ...others }: Deck, slides: readonly Slide[] = others.slides): Generator<PaperPage> {
  const deck = { size, ...others };
  const host = offstage();
  const view = new SlideView();
  host.append(view.element);
  try {
    // Paper has one page at least.
    if (slides.length === 0) yield { el: view.element, pw: size.w, ph: size.h };
    for (const slide of slides) {
      view.show(deck, slide);
      yield { el: view.element, pw: size.w, ph: size.h };
    }
  } finally {
    view.close();
    host.remove();
  }
}

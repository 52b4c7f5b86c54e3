/*
 * Fills the bar with the slide's place, the design's name and the zoom, with zoom buttons between.
 * Changes of deck or focus run show(), while the zoom has its own event on the bus and its own
 * writer. Both also run once at the start, as neither waits for an event.
 */
import { bus } from '../../suite/core/bus.ts';
import { h } from '../../suite/core/dom.ts';
import { i18n, t } from '../../suite/page/i18n.ts';
import { tbButton } from '../../suite/ui/toolbar.ts';
import { masterOf, layoutOf } from '../model/deck.ts';
import { designLabel } from '../model/designs.ts';
import type { Presentation } from '../model/presentation.ts';
import type { SlideEditor } from './slide-editor.ts';

/** Where the user is, and how large it shows. */
export function statusBar(element: HTMLElement, presentation: Presentation, editor: SlideEditor): void {
  const [place, design, text, zoom] = ['sb-slide', 'sb-design', 'sb-text', 'sb-zoom'].map((name) =>
    h('span', { class: name, translate: 'no' }),
  );
  element.append(
    ...[place, design, text].flatMap((part) => part ?? []),
    tbButton('zoomOut'),
    zoom ?? '',
    tbButton('zoomIn'),
    tbButton('zoomFit'),
  );
  // This hears of every letter that is typed, of which the bar tells nothing.
  const write = (part: HTMLElement | undefined, words: string) => {
    if (part && part.textContent !== words) part.textContent = words;
  };
  const show = () => {
    const { deck, index, slide } = presentation;
    // Counts from one by position, without deck.firstNumber: index 0 of 12 slides reads as 1 of
    // 12.
    write(place, t('Slide {0} of {1}', index + 1, deck.slides.length));
    const { themeName = '' } = (slide && masterOf(deck, layoutOf(deck, slide))?.content()) ?? {};
    const label = designLabel(themeName);
    // A label equal to the theme's name is shown as it stands; only a differing one is translated.
    write(design, label === themeName ? themeName : t(label));
  };
  const showZoom = () => write(zoom, `${editor.zoomPct()}%`);
  presentation.onChange(show);
  presentation.onFocus(show);
  bus.on('zoom', showZoom);
  show();
  showZoom();
  // The bar stands before the dictionary is there.
  void i18n.whenReady(show);
}

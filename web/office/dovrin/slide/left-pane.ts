/*
 * Builds two tabs over two pages, the slides' pictures and their outline, of which one is visible
 * at a time. Both panes are made once and stay; switching tabs only changes which page is hidden,
 * and then has the outline drawn.
 */
import { h } from '../../suite/core/dom.ts';
import type { Presentation } from '../model/presentation.ts';
import { Outline } from './outline.ts';
import { type OpenSlide, SlidesPane } from './slides-pane.ts';
import type { Thumbnails } from './thumbnails.ts';

/** The pane at the left: all slides, as pictures or as their text. */
export class LeftPane {
  readonly slides: SlidesPane;
  readonly outline: Outline;

  constructor(element: HTMLElement, presentation: Presentation, thumbnails: Thumbnails, onOpen: OpenSlide) {
    const [pictures, texts] = [h('div', { class: 'slide-column' }), h('div', { class: 'outline', hidden: true })];
    const tabs = [pictures, texts].map((page, i) => {
      const tab = h('button', { type: 'button', class: 'tab', role: 'tab' }, i === 0 ? 'Slides' : 'Outline');
      tab.addEventListener('click', () => show(page));
      return { tab, page };
    });
    const show = (shown: HTMLElement) => {
      for (const { tab, page } of tabs) {
        page.hidden = page !== shown;
        tab.classList.toggle('on', page === shown);
        tab.ariaSelected = String(page === shown);
      }
      // `render` does nothing while its page is hidden, so it has to follow the loop. This catches
      // up on what the outline skipped while out of sight.
      this.outline.render();
    };
    element.append(
      h(
        'div',
        { class: 'tab-head', role: 'tablist' },
        tabs.map(({ tab }) => tab),
      ),
      pictures,
      texts,
    );
    this.slides = new SlidesPane(pictures, presentation, thumbnails, onOpen);
    this.outline = new Outline(texts, presentation);
    // Comes last, as `show` needs `this.outline`.
    show(pictures);
  }
}

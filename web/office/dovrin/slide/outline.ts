/*
 * Lists each slide as a button with its title and body text, which selects the slide when clicked.
 * A change of the deck redraws the list after a short wait, while a change of focus only moves the
 * mark. Buttons are kept and used again for slides that are still the same.
 */
import { h } from '../../suite/core/dom.ts';
import { t } from '../../suite/page/i18n.ts';
import { paragraphText } from '../../suite/drawing/text/changes.ts';
import { isFooter, isTitle } from '../model/inheritance.ts';
import type { Slide } from '../model/deck.ts';
import type { Presentation } from '../model/presentation.ts';
import { textsOf } from '../model/text-places.ts';
import { titleOf } from './prompts.ts';

const WAIT_MS = 250;

/** The titles and texts of all slides, to read through and to jump by. */
export class Outline {
  private readonly element: HTMLElement;
  private readonly presentation: Presentation;
  /**
   * Keyed weakly by the content function, so a button can go once its content is no longer used.
   */
  private readonly entries = new WeakMap<Slide['content'], HTMLElement>();
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(element: HTMLElement, presentation: Presentation) {
    this.element = element;
    this.presentation = presentation;
    presentation.onChange(() => this.stale());
    presentation.onFocus(() => this.mark());
  }

  /** Draws the outline again once the hands rest, if anyone sees it. */
  stale(): void {
    // Each change starts the wait anew, so a run of quick changes is drawn once, 250 ms after the
    // last.
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.render(), WAIT_MS);
  }

  render(): void {
    // Whoever unhides the element has to call this, as changes made meanwhile were not drawn.
    if (this.element.hidden) return;
    const { slides, firstNumber } = this.presentation.deck;
    this.element.replaceChildren(...slides.map((slide, i) => this.entryOf(slide, i + firstNumber)));
    // Buttons used again may still carry the mark of an earlier focus.
    this.mark();
  }

  private entryOf(slide: Slide, number: number): HTMLElement {
    const known = this.entries.get(slide.content);
    // The number may appear in the title, so a moved slide needs a new button. The key is compared
    // because a button selects its own slide, even if another has the same content.
    if (known?.dataset.key === slide.key && known.dataset.number === String(number)) return known;
    const { objects } = slide.content();
    const bodies = objects.filter((object) => object.placeholder && !isTitle(object) && !isFooter(object));
    // Paragraphs without runs would only give empty lines.
    const lines = [...textsOf(bodies)].flatMap(({ text }) => text.paragraphs).filter(({ runs }) => runs.length > 0);
    const title = titleOf(objects) || t('Slide {0}', number);
    // Each level indents by 12 pixels, so level 2 stands at 24.
    const entry = h(
      'button',
      { type: 'button', class: 'outline-slide', translate: 'no', 'data-key': slide.key, 'data-number': String(number) },
      h('strong', null, title),
      lines.map((line) =>
        h('span', { style: { paddingInlineStart: `${(line.props.level ?? 0) * 12}px` } }, paragraphText(line)),
      ),
    );
    entry.addEventListener('click', () => this.presentation.select({ slide: slide.key, objects: [] }));
    this.entries.set(slide.content, entry);
    return entry;
  }

  private mark(): void {
    for (const entry of this.element.querySelectorAll<HTMLElement>('.outline-slide')) {
      if (entry.dataset.key === this.presentation.focus.slide) entry.setAttribute('aria-current', 'true');
      else entry.removeAttribute('aria-current');
    }
  }
}

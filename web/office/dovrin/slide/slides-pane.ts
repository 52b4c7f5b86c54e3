/*
 * Keeps one row element for each slide of the deck, found by slide key, and turns presses, drags
 * and keys on those rows into focus changes, moves and commands. After a change of the deck,
 * render() brings the rows in line with it; after a change of focus, follow() does so for the
 * marks and the scroll position. Pictures are made lazily: an IntersectionObserver keeps `visible`
 * up to date, and showPicture() acts only on rows in that set. What counts as selected is joined
 * from two places, the pane's own set of keys and the focused slide held by the presentation.
 */
import { h } from '../../suite/core/dom.ts';
import { t } from '../../suite/page/i18n.ts';
import { isLetter } from '../../suite/drawing/edit/editor.ts';
import { exec } from '../../suite/ui/commands.ts';
import { drag } from '../../suite/ui/drag.ts';
import type { Slide } from '../model/deck.ts';
import type { Presentation } from '../model/presentation.ts';
import { moveSlides } from '../model/slides.ts';
import { titleOf } from './prompts.ts';
import { clockText, readTransition } from '../show/transition.ts';
import type { Thumbnails } from './thumbnails.ts';

/**
 * The slide is replaced on render while the elements stay, which is why the handlers on a row hold
 * the slide's key and not the slide.
 */
interface Row {
  slide: Slide;
  element: HTMLElement;
  picture: HTMLElement;
}

/** Gives the keyboard to the slide that is chosen, as by a double click, or to its first empty text. */
export type OpenSlide = (options?: { writing?: boolean }) => void;

/** The slides as a column of small pictures, or as a grid that fills the window. */
export class SlidesPane {
  /** The keys of the chosen slides, which commands for slides act on. */
  private chosen = new Set<string>();
  /**
   * In deck order, since render() builds the map anew; gapAt(), placeMark() and columns() count on
   * that order.
   */
  private rows = new Map<string, Row>();
  readonly list = h('div', { class: 'slide-list', role: 'listbox', tabindex: 0, 'aria-label': 'Slides' });
  private readonly presentation: Presentation;
  private readonly thumbnails: Thumbnails;
  private readonly onOpen: OpenSlide;
  private readonly seen: IntersectionObserver;
  private readonly visible = new WeakSet<Element>();

  constructor(element: HTMLElement, presentation: Presentation, thumbnails: Thumbnails, onOpen: OpenSlide) {
    this.presentation = presentation;
    this.thumbnails = thumbnails;
    this.onOpen = onOpen;
    this.list.setAttribute('aria-multiselectable', 'true');
    element.append(this.list);
    // Must exist before the first render(), because makeRow() hands each new element to it. The
    // margin lets pictures start 200 pixels before their rows scroll into sight.
    this.seen = new IntersectionObserver((entries) => this.onSeen(entries), { root: element, rootMargin: '200px' });
    presentation.onChange(() => this.render());
    presentation.onFocus(() => this.follow());
    this.list.addEventListener('keydown', (event) => this.onKey(event));
    this.render();
  }

  /** The chosen slides in their order; the one that shows when no others are. */
  get selected(): Slide[] {
    const { deck, focus } = this.presentation;
    return deck.slides.filter(({ key }) => this.chosen.has(key) || key === focus.slide);
  }

  get hasFocus(): boolean {
    return this.list.contains(document.activeElement);
  }

  choose(keys: readonly string[]): void {
    this.chosen = new Set(keys);
    this.showState();
  }

  chooseAll(): void {
    this.choose(this.presentation.deck.slides.map(({ key }) => key));
  }

  render(): void {
    const { deck } = this.presentation;
    const rows = new Map<string, Row>();
    // Walks the list beside the deck: a row already in place only moves the cursor on, any other
    // is inserted before it. With rows A, B, C and a deck of B, C, the cursor stays at A, B and C
    // go in front of it, and A is removed below.
    let after = this.list.firstElementChild;
    this.list.style.setProperty('--ratio', String(deck.size.w / deck.size.h));
    for (const [i, slide] of deck.slides.entries()) {
      const row = this.rows.get(slide.key) ?? this.makeRow(slide);
      // Has to be read before row.slide is overwritten. A row fresh from makeRow() already holds
      // this slide, so the map is asked as well.
      const isNew = row.slide !== slide || !this.rows.has(slide.key);
      row.slide = slide;
      rows.set(slide.key, row);
      const number = String(i + deck.firstNumber);
      if (row.element.dataset.number !== number) row.element.dataset.number = number;
      if (row.element === after) after = after.nextElementSibling;
      else this.list.insertBefore(row.element, after);
      if (isNew || !this.thumbnails.get(slide)) this.showPicture(row);
    }
    for (const [key, { element }] of this.rows) {
      if (rows.has(key)) continue;
      this.seen.unobserve(element);
      this.thumbnails.forget(key);
      element.remove();
    }
    this.rows = rows;
    // Keys of slides that are gone must leave the choice, or they would count in chosen.size.
    this.chosen = new Set([...this.chosen].filter((key) => rows.has(key)));
    this.showState();
  }

  private makeRow(slide: Slide): Row {
    const picture = h('div', { class: 'slide-picture' });
    const element = h('div', { class: 'slide-row', role: 'option' }, picture);
    element.id = `row-${slide.key}`;
    element.addEventListener('pointerdown', (event) => this.onPress(event, slide.key));
    element.addEventListener('dblclick', () => this.onOpen());
    this.seen.observe(element);
    return { slide, element, picture };
  }

  private onSeen(entries: readonly IntersectionObserverEntry[]): void {
    for (const { target, isIntersecting } of entries) {
      const row = this.rows.get(target.id.slice('row-'.length));
      // Noted before the row is looked up and before showPicture(), which does nothing for an
      // element that is not in the set.
      if (isIntersecting) this.visible.add(target);
      else this.visible.delete(target);
      if (!row) continue;
      if (isIntersecting) this.showPicture(row);
      else this.thumbnails.forget(row.slide.key);
    }
  }

  /** An old picture stays until the new one is there. */
  private showPicture(row: Row): void {
    if (!this.visible.has(row.element)) return;
    const { slide, picture, element } = row;
    const { hidden, objects, transition } = slide.content();
    element.classList.toggle('hidden-slide', hidden ?? false);
    const after = readTransition(transition)?.after;
    if (after === undefined) delete element.dataset.time;
    else element.dataset.time = clockText(after);
    const title = titleOf(objects);
    const name = title ? `${element.dataset.number}. ${title}` : t('Slide {0}', element.dataset.number);
    element.ariaLabel = hidden ? t('{0} (hidden)', name) : name;
    const drawn = this.thumbnails.get(slide);
    // While there is no picture yet, the callback runs this method again, which reads the row's
    // slide afresh and stops if the row has meanwhile scrolled away.
    if (drawn) picture.replaceChildren(copyOf(drawn));
    else this.thumbnails.want(slide, () => this.showPicture(row));
  }

  private follow(): void {
    const { slide } = this.presentation.focus;
    // A focus inside the choice leaves the choice alone; a focus outside it replaces the choice
    // with that one slide.
    if (!this.chosen.has(slide)) this.chosen = new Set([slide]);
    this.showState();
    this.rows.get(slide)?.element.scrollIntoView({ block: 'nearest' });
  }

  private showState(): void {
    const { slide: current } = this.presentation.focus;
    for (const [key, { element }] of this.rows) {
      element.classList.toggle('current', key === current);
      element.setAttribute('aria-selected', String(key === current || this.chosen.has(key)));
    }
    this.list.setAttribute('aria-activedescendant', `row-${current}`);
  }

  /**
   * Sets the choice before moving the focus, because follow() drops a choice that lacks the
   * focused slide. Extending leaves the focus where it is, so it stays the anchor for the next
   * extension.
   */
  private go(key: string, { extend = false, add = false } = {}): void {
    const { slides } = this.presentation.deck;
    const at = (wanted: string) => slides.findIndex((slide) => slide.key === wanted);
    if (extend) {
      // With the focus at index 4 and a press on index 1, this gives 1 and 4, and slice(1, 5)
      // takes four slides.
      const [from, to] = [at(this.presentation.focus.slide), at(key)].sort((a, b) => a - b);
      this.chosen = new Set(slides.slice(from, (to ?? 0) + 1).map((slide) => slide.key));
      this.showState();
      return;
    }
    // The last chosen slide cannot be taken out. When the focused one is, the focus passes to the
    // first key left in the set.
    if (add && this.chosen.has(key) && this.chosen.size > 1) this.chosen.delete(key);
    else this.chosen = new Set([...(add ? this.chosen : []), key]);
    const shown = this.chosen.has(key) ? key : ([...this.chosen][0] ?? key);
    this.presentation.select({ slide: shown, objects: [] });
    this.showState();
  }

  private onPress(event: PointerEvent, key: string): void {
    this.list.focus({ preventScroll: true });
    event.preventDefault();
    const [extend, add] = [event.shiftKey, event.ctrlKey || event.metaKey];
    // A plain press on a chosen slide changes nothing until release, so that several chosen slides
    // can be dragged together. Released without a drag, it narrows the choice to that slide.
    const wasChosen = this.chosen.has(key) && !extend && !add;
    if (!wasChosen) this.go(key, { extend, add });
    const mark = h('div', { class: 'slide-mark' });
    drag(event, {
      move: ({ clientX, clientY }) => this.placeMark(mark, clientX, clientY),
      up: ({ clientX, clientY }, { moved }) => {
        // The mark goes first, so that the gap is measured on a list without it.
        mark.remove();
        if (moved) this.move(this.gapAt(clientX, clientY));
        else if (wasChosen) this.go(key);
      },
      cancel: () => mark.remove(),
    });
  }

  /** How many slides lie before a point. */
  private gapAt(x: number, y: number): number {
    const boxes = [...this.rows.values()].map(({ element }) => element.getBoundingClientRect());
    // It is a grid when the second row starts above the bottom of the first. With fewer than two
    // rows the comparison fails and the column rule applies.
    const isGrid = (boxes[1]?.top ?? Infinity) < (boxes[0]?.bottom ?? 0);
    // In a column, rows at 0–100, 100–200 and 200–300 with y at 160 give 2, as the middles 50 and
    // 150 lie above. In a grid, a picture counts if it ends above the point, or if it starts above
    // it and its middle lies to the left.
    return boxes.filter(({ top, bottom, left, right }) =>
      isGrid ? bottom < y || (top < y && (left + right) / 2 < x) : (top + bottom) / 2 < y,
    ).length;
  }

  private placeMark(mark: HTMLElement, x: number, y: number): void {
    const rows = [...this.rows.values()];
    const gap = this.gapAt(x, y);
    rows[gap]?.element.before(mark);
    if (gap >= rows.length) this.list.append(mark);
  }

  private move(gap: number): void {
    const keys = new Set(this.selected.map(({ key }) => key));
    this.presentation.change('Move Slides', (deck) => moveSlides(deck, keys, gap));
  }

  private onKey(event: KeyboardEvent): void {
    const { deck, index, focus } = this.presentation;
    const columns = this.columns();
    const steps: Record<string, number> = {
      ArrowUp: -columns,
      ArrowDown: columns,
      ArrowLeft: -1,
      ArrowRight: 1,
      PageUp: -5 * columns,
      PageDown: 5 * columns,
      Home: -deck.slides.length,
      End: deck.slides.length,
    };
    const step = steps[event.key];
    if (step !== undefined && event.altKey) return;
    // Moves the focused slide alone, whatever else is chosen. Gaps count the slide itself too:
    // from index 2 in a single column, down gives gap 4 and up gives gap 1.
    if (step !== undefined && (event.ctrlKey || event.metaKey) && Math.abs(step) <= columns) {
      // The gap after the next slide is one further on.
      const gap = index + (step > 0 ? step + 1 : step);
      this.presentation.change('Move Slides', (now) => moveSlides(now, new Set([focus.slide]), gap));
    } else if (step !== undefined) {
      const to = deck.slides[Math.min(deck.slides.length - 1, Math.max(0, index + step))];
      if (to) this.go(to.key);
    } else if (event.key === 'Delete' || event.key === 'Backspace') exec('deleteSlide');
    else if (event.key === 'Enter') exec('newSlide');
    else if (event.key === 'F2' || event.key === ' ') this.onOpen();
    else {
      // The letter itself arrives in the text.
      if (isLetter(event)) this.onOpen({ writing: true });
      return;
    }
    event.preventDefault();
    event.stopPropagation();
  }

  /**
   * The index of the first row with another top is the number of columns: tops 0, 0, 0, 90 give 3.
   * If all tops are equal, every slide stands in one line.
   */
  private columns(): number {
    const tops = [...this.rows.values()].map(({ element }) => element.offsetTop);
    const second = tops.findIndex((top) => top !== tops[0]);
    return second > 0 ? second : tops.length > 1 && second < 0 ? tops.length : 1;
  }
}

/** The same picture may stand in two places. */
function copyOf(drawn: HTMLCanvasElement): HTMLCanvasElement {
  const copy = document.createElement('canvas');
  // Setting the width or height of a canvas empties it, so both come before the drawing.
  copy.width = drawn.width;
  copy.height = drawn.height;
  copy.getContext('2d')?.drawImage(drawn, 0, 0);
  return copy;
}

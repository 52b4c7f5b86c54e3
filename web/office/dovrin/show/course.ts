import type { Deck, Slide } from '../model/deck.ts';

const seen = (slides: readonly Slide[]): Slide[] => slides.filter((slide) => !slide.content().hidden);

/** The way of a show through the slides: all that aren't hidden, or those that the file chooses for it. */
export class Course {
  private readonly deck: Deck;
  private path: readonly Slide[];
  /** The place on the path. A slide beside it, as a hidden one that a link leads to, lies halfway between two others. */
  private at = 0;
  /** Where custom shows began that lead back when they are over. */
  private readonly left: { path: readonly Slide[]; at: number; slide: Slide }[] = [];

  /** Begins with a slide of the user's choice, or with the first. */
  constructor(deck: Deck, from?: Slide) {
    this.deck = deck;
    const { range, custom } = deck.show();
    const [first, last] = range ?? [1, Infinity];
    const chosen = custom === undefined ? seen(deck.slides.slice(first - 1, last)) : this.customShow(custom);
    const all = seen(deck.slides);
    // A choice that leaves nothing, or not what the user wants to see, counts for nothing.
    this.path = chosen.length > 0 && (!from || chosen.includes(from)) ? chosen : all.length > 0 ? all : deck.slides;
    if (from) this.enter(from);
  }

  get start(): Slide | undefined {
    return this.path[this.at] ?? this.path[0];
  }

  enter(slide: Slide): void {
    const orderOf = (other: Slide) => this.deck.slides.indexOf(other);
    const known = this.path.indexOf(slide);
    this.at = known >= 0 ? known : this.path.findLastIndex((other) => orderOf(other) < orderOf(slide)) + 0.5;
  }

  next(): Slide | undefined {
    return this.step(Math.floor(this.at) + 1);
  }

  previous(): Slide | undefined {
    return this.step(Math.ceil(this.at) - 1);
  }

  first(): Slide | undefined {
    return this.step(0);
  }

  last(): Slide | undefined {
    return this.step(this.path.length - 1);
  }

  /** Turns to a custom show of the file, from a slide to come back to or for good. */
  turnTo(id: string, from: Slide | undefined): Slide | undefined {
    const path = this.customShow(id);
    if (path.length === 0) return undefined;
    if (from) this.left.push({ path: this.path, at: this.at, slide: from });
    this.path = path;
    return this.first();
  }

  /** The slide where a custom show began that is over. */
  back(): Slide | undefined {
    const left = this.left.pop();
    if (left) Object.assign(this, { path: left.path, at: left.at });
    return left?.slide;
  }

  private step(at: number): Slide | undefined {
    const slide = this.path[at];
    if (slide) this.at = at;
    return slide;
  }

  private customShow(id: string): Slide[] {
    const parts = this.deck.show().customShows.get(id) ?? [];
    const own = new Map(this.deck.slides.map((slide) => [slide.isCopy ? undefined : slide.source?.part, slide]));
    return seen(parts.flatMap((part) => own.get(part) ?? []));
  }
}

import { PX_PER_PT } from '../../suite/core/units.ts';
import { pagePicture } from '../../suite/picture/page-picture.ts';
import type { Deck, Slide } from '../model/deck.ts';
import { stackOf } from '../model/inheritance.ts';
import { offstage } from './paper.ts';
import { SlideView } from './slide-view.ts';

const WIDTH = 360;
/** A slide that is being worked on is drawn anew when the hands rest. */
const REST_MS = 150;

interface Picture {
  canvas: HTMLCanvasElement;
  ground: readonly unknown[];
}

/** Small pictures of slides, drawn one by one while the browser has nothing else to do. */
export class Thumbnails {
  private readonly pictures = new WeakMap<Slide['content'], Picture>();
  private readonly wanted = new Map<string, () => void>();
  private readonly deck: () => Deck;
  private view: SlideView | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private isDrawing = false;

  constructor(deck: () => Deck) {
    this.deck = deck;
  }

  /** The slide's picture, if it is as the slide is now. */
  get(slide: Slide): HTMLCanvasElement | undefined {
    const picture = this.pictures.get(slide.content);
    const ground = this.groundOf(slide);
    return picture?.ground.every((part, i) => part === ground[i]) ? picture.canvas : undefined;
  }

  /** Has a slide drawn soon, and tells when its picture is there. */
  want(slide: Slide, onDrawn: () => void): void {
    this.wanted.set(slide.key, onDrawn);
    this.schedule(REST_MS);
  }

  forget(key: string): void {
    this.wanted.delete(key);
  }

  async draw(slide: Slide): Promise<HTMLCanvasElement> {
    const known = this.get(slide);
    if (known) return known;
    const deck = this.deck();
    const ground = this.groundOf(slide);
    if (!this.view) {
      this.view = new SlideView();
      offstage().append(this.view.element);
    }
    this.view.show(deck, slide);
    const [width, height] = [deck.size.w * PX_PER_PT, deck.size.h * PX_PER_PT];
    const canvas = await pagePicture(this.view.element, { width, height, scale: WIDTH / width });
    this.pictures.set(slide.content, { canvas, ground });
    return canvas;
  }

  private groundOf(slide: Slide): unknown[] {
    const deck = this.deck();
    const { layout, master } = stackOf(deck, slide);
    return [layout?.content, master, deck.size, deck.slides.indexOf(slide) + deck.firstNumber];
  }

  private schedule(delay: number): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => whenIdle(() => void this.drawNext()), delay);
  }

  private async drawNext(): Promise<void> {
    if (this.isDrawing) return;
    this.isDrawing = true;
    try {
      for (const [key, onDrawn] of this.wanted) {
        this.wanted.delete(key);
        const slide = this.deck().slides.find((other) => other.key === key);
        if (!slide) continue;
        await this.draw(slide);
        onDrawn();
        // The window comes first: the others wait for its next quiet moment.
        break;
      }
    } catch (error) {
      console.error('thumbnail:', error);
    } finally {
      this.isDrawing = false;
    }
    if (this.wanted.size > 0) this.schedule(0);
  }
}

/** Not every browser tells when it has nothing to do. */
function whenIdle(work: () => void): void {
  if ('requestIdleCallback' in globalThis) requestIdleCallback(work, { timeout: 2000 });
  else work();
}

import { h } from '../../suite/core/dom.ts';

/** Beyond this length Chromium cuts an element off. */
const LONGEST = 30_000_000;

/**
 * The browser's own scroll bars for an area that may be longer than any element can be. Positions and lengths are CSS
 * pixels of that area.
 */
export class ScrollBars {
  readonly element: HTMLElement;
  private readonly extent: HTMLElement;
  private area = { width: 0, height: 0 };
  private position = { x: 0, y: 0 };
  /** What the bars were last set to. Their own answer to that is no news. */
  private expected = { x: 0, y: 0 };

  constructor(onScroll: () => void) {
    this.extent = h('div', { class: 'grid-extent' });
    this.element = h('div', { class: 'grid-scroller' }, this.extent);
    this.element.addEventListener('scroll', () => {
      const { scrollLeft: x, scrollTop: y } = this.element;
      if (x === this.expected.x && y === this.expected.y) return;
      this.expected = { x, y };
      this.position = { x: x * this.ratio('width'), y: y * this.ratio('height') };
      onScroll();
    });
    // A turn of the wheel moves as far in a very long sheet as in a short one.
    this.element.addEventListener(
      'wheel',
      (event) => {
        if (event.ctrlKey || (this.ratio('height') === 1 && this.ratio('width') === 1)) return;
        event.preventDefault();
        const unit = event.deltaMode === WheelEvent.DOM_DELTA_LINE ? 20 : 1;
        this.move({ x: this.position.x + event.deltaX * unit, y: this.position.y + event.deltaY * unit });
        onScroll();
      },
      { passive: false },
    );
  }

  get scroll(): { x: number; y: number } {
    return this.position;
  }

  private ratio(side: 'width' | 'height'): number {
    const view = side === 'width' ? this.element.clientWidth : this.element.clientHeight;
    const length = this.area[side];
    return length <= LONGEST ? 1 : (length - view) / (LONGEST - view);
  }

  resize(width: number, height: number): void {
    if (width === this.area.width && height === this.area.height) return;
    this.area = { width, height };
    this.extent.style.width = `${Math.min(width, LONGEST)}px`;
    this.extent.style.height = `${Math.min(height, LONGEST)}px`;
  }

  move({ x, y }: { x: number; y: number }): void {
    const { clientWidth, clientHeight } = this.element;
    this.position = {
      x: Math.max(0, Math.min(x, this.area.width - clientWidth)),
      y: Math.max(0, Math.min(y, this.area.height - clientHeight)),
    };
    this.element.scrollLeft = this.position.x / this.ratio('width');
    this.element.scrollTop = this.position.y / this.ratio('height');
    this.expected = { x: this.element.scrollLeft, y: this.element.scrollTop };
  }
}

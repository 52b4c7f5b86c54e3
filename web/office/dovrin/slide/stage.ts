import { clamp } from '../../../../src/common/clamp.ts';
import { bus } from '../../suite/core/bus.ts';
import { h } from '../../suite/core/dom.ts';
import { PX_PER_PT } from '../../suite/core/units.ts';
import type { Size } from '../model/deck.ts';
import type { SlideView } from './slide-view.ts';

const [SMALLEST, LARGEST] = [0.25, 4];
const MARGIN = 24;

/** The place where a slide lies to be worked on: it scrolls, and shows the slide at any size. */
export class Stage {
  readonly scroller = h('div', { class: 'scroller stage', tabindex: 0, role: 'group', 'aria-label': 'Slide' });
  /** Takes the room of the slide on the screen. Whatever lies over the slide goes in here, in CSS pixels. */
  readonly frame = h('div', { class: 'slide-frame' });
  private wanted: 'fit' | number = 'fit';
  private fitting = 1;
  private shown = 0;
  private size: Size = { w: 960, h: 540 };
  private readonly view: SlideView;

  constructor(container: HTMLElement, view: SlideView) {
    this.view = view;
    this.frame.append(view.element);
    this.scroller.append(this.frame);
    container.append(this.scroller);
    new ResizeObserver(() => this.layOut()).observe(this.scroller);
    this.scroller.addEventListener('wheel', (event) => this.onWheel(event), { passive: false });
  }

  get zoom(): 'fit' | number {
    return this.wanted;
  }

  /** Pixels of the screen for each point of the slide. */
  get scale(): number {
    return this.ratio * PX_PER_PT;
  }

  get ratio(): number {
    if (this.wanted !== 'fit') return this.wanted;
    const { clientWidth, clientHeight } = this.scroller;
    // While another view has its place, the slide keeps its size.
    if (clientWidth === 0) return this.fitting;
    const [w, h] = [this.size.w * PX_PER_PT, this.size.h * PX_PER_PT];
    const fitting = Math.min((clientWidth - 2 * MARGIN) / w, (clientHeight - 2 * MARGIN) / h);
    this.fitting = clamp(fitting, 0.05, LARGEST);
    return this.fitting;
  }

  setZoom(zoom: 'fit' | number): void {
    this.wanted = zoom === 'fit' ? zoom : clamp(zoom, SMALLEST, LARGEST);
    this.layOut();
  }

  resize(size: Size): void {
    if (size.w === this.size.w && size.h === this.size.h) return;
    this.size = size;
    this.layOut();
  }

  layOut(): void {
    const { ratio, size } = this;
    const scale = ratio * PX_PER_PT;
    this.scroller.classList.toggle('fit', this.wanted === 'fit');
    Object.assign(this.frame.style, { width: `${size.w * scale}px`, height: `${size.h * scale}px` });
    this.frame.style.setProperty('--zoom', String(ratio));
    this.view.element.style.transform = `scale(${ratio})`;
    if (ratio === this.shown) return;
    this.shown = ratio;
    bus.emit('zoom');
  }

  private onWheel(event: WheelEvent): void {
    if (!event.ctrlKey && !event.metaKey) return;
    event.preventDefault();
    this.setZoom(Math.round((this.ratio - Math.sign(event.deltaY) * 0.1) * 100) / 100);
  }
}

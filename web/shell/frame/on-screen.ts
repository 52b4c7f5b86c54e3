import type { Directive } from 'vue';
import { clamp } from '../../../src/common/clamp.ts';
import { dockTopEdge, menubarH } from '../../core/windows/desktop-area.ts';

const MARGIN = 8;

const placed = new WeakMap<HTMLElement, { place(): void; observer: ResizeObserver }>();

/**
 * Keeps a drop-down on the desktop, wherever its window lies. With no room below its button it opens above it,
 * or with `.slide` only moves up as far as it must. The button is in the drop-down's parent.
 */
export const vOnScreen: Directive<HTMLElement, undefined, 'slide'> = {
  mounted(element, { modifiers }) {
    let above = false;
    function place(): void {
      element.style.translate = '';
      // One that unfolds inside another menu moves with that.
      if (getComputedStyle(element).position === 'static') return;
      const box = element.getBoundingClientRect();
      const button = element.parentElement?.getBoundingClientRect() ?? box;
      const lowest = dockTopEdge() - MARGIN - box.height;
      // It stays on its side, also when a search makes it short enough for the other.
      above ||= !modifiers.slide && box.top > lowest;
      const wanted = above ? button.top - (box.top - button.bottom) - box.height : box.top;
      const top = clamp(wanted, menubarH() + MARGIN, lowest);
      const left = clamp(box.left, MARGIN, innerWidth - MARGIN - box.width);
      element.style.translate = `${Math.round(left - box.left)}px ${Math.round(top - box.top)}px`;
    }
    const observer = new ResizeObserver(place);
    observer.observe(element);
    placed.set(element, { place, observer });
    place();
  },
  updated: (element) => placed.get(element)?.place(),
  unmounted: (element) => placed.get(element)?.observer.disconnect(),
};

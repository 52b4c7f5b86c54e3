/*
 * Keeps a layer of HTML buttons in step with the grid as it is painted. In each paint the sources
 * say which buttons they want, each of those is given a spot or passed over, and elements are
 * reused by a key of kind, row and column. Elements whose key went unused in that pass are removed
 * at its end. A click finds its action through the element, so the record behind it can change
 * from frame to frame while the element stays.
 */
import { h } from '../../suite/core/dom.ts';
import type { Grid } from './grid.ts';
import type { Viewport } from './viewport.ts';

/** A button that stands in a cell, or in the heading of a row or column. */
export interface CellButton {
  r: number;
  c: number;
  on: 'cell' | 'row' | 'column';
  label: string;
  /** Markup. */
  icon: string;
  pressed?: boolean;
  run: (button: HTMLElement) => void;
}

const SIZE = 17;

/** Shows buttons over the cells that are in view. */
export class CellButtons {
  private readonly grid: Grid;
  private readonly layer = h('div', { class: 'cell-buttons' });
  private readonly buttons = new Map<string, HTMLButtonElement>();
  /**
   * The latest record for each element. The click listener is added only once, so it looks here
   * instead of holding on to the record that the element was made for.
   */
  private readonly runs = new WeakMap<HTMLElement, CellButton>();
  private readonly sources: ((viewport: Viewport) => readonly CellButton[])[] = [];

  constructor(grid: Grid) {
    this.grid = grid;
    grid.element.append(this.layer);
    grid.onPaint((viewport) => this.place(viewport));
  }

  /** `source` gives those of the shown sheet, and is asked in every frame. */
  add(source: (viewport: Viewport) => readonly CellButton[]): void {
    this.sources.push(source);
  }

  /** Presses the button in a cell that is in view. */
  press({ r, c }: Pick<CellButton, 'r' | 'c'>): void {
    // Nothing happens when no button stands there, as buttons out of view have no element.
    this.buttons.get(`cell:${r}:${c}`)?.click();
  }

  private place(viewport: Viewport): void {
    const used = new Set<string>();
    for (const button of this.sources.flatMap((source) => source(viewport))) {
      const spot = this.spotOf(button, viewport);
      if (!spot) continue;
      // Two records of the same kind, row and column share one element, and the later one wins.
      const key = `${button.on}:${button.r}:${button.c}`;
      used.add(key);
      const element = this.buttons.get(key) ?? this.make();
      this.buttons.set(key, element);
      this.runs.set(element, button);
      if (element.ariaLabel !== button.label) element.ariaLabel = button.label;
      // The markup is compared as it was given, since innerHTML may read back in another form. An
      // unchanged icon is not parsed again in every frame.
      if (element.dataset.icon !== button.icon) {
        element.dataset.icon = button.icon;
        element.innerHTML = button.icon;
      }
      element.classList.toggle('on', button.pressed === true);
      Object.assign(element.style, {
        left: `${spot.x}px`,
        top: `${spot.y}px`,
        width: `${spot.size}px`,
        height: `${spot.size}px`,
      });
    }
    for (const [key, element] of this.buttons) {
      if (used.has(key)) continue;
      element.remove();
      this.buttons.delete(key);
    }
  }

  private make(): HTMLButtonElement {
    const element = h('button', { type: 'button', class: 'cell-button', tabindex: -1 });
    // The selection and the keyboard stay with the cells.
    element.addEventListener('pointerdown', (event) => event.preventDefault());
    element.addEventListener('click', () => this.runs.get(element)?.run(element));
    this.layer.append(element);
    return element;
  }

  /** At the cell's lower right corner; null while that is out of view. */
  private spotOf({ r, c, on }: CellButton, viewport: Viewport): { x: number; y: number; size: number } | null {
    const range = { r1: r, c1: c, r2: r, c2: c };
    const box = viewport.cellBox(range);
    if (on === 'row') {
      const isIn = box.h > 0 && box.y >= viewport.headingHeight && box.y + 8 < viewport.height;
      return isIn ? { x: 0, y: box.y + (box.h - 10) / 2, size: 10 } : null;
    }
    if (on === 'column') {
      const isIn = box.w > 0 && box.x >= viewport.headingWidth && box.x + 8 < viewport.width;
      return isIn ? { x: box.x + 1, y: (viewport.headingHeight - 12) / 2, size: 12 } : null;
    }
    // At zoom 0.5 the factor stops at 0.7, so 17 * 0.7 = 11.9 gives 12; at zoom 2 the size stays
    // 17. A row 12 high leaves only 10.
    const size = Math.round(Math.min(SIZE, SIZE * Math.max(0.7, this.grid.zoom), box.h - 2));
    const [x, y] = [box.x + box.w - size - 2, box.y + box.h - size - 2];
    // The cell must be in a pane's range and the button's corner in that pane's clip, so a cell
    // that is partly scrolled away doesn't put its button outside the pane.
    const isIn = viewport.panes.some(
      ({ clip, range: shown }) =>
        r >= shown.r1 &&
        r <= shown.r2 &&
        c >= shown.c1 &&
        c <= shown.c2 &&
        x >= clip.x - 1 &&
        y >= clip.y - 1 &&
        x < clip.x + clip.w &&
        y < clip.y + clip.h,
    );
    return isIn && size > 4 && box.w > 4 ? { x, y, size } : null;
  }
}

const shape = (path: string) => `<svg viewBox="0 0 12 12" aria-hidden="true"><path d="${path}"/></svg>`;

export const BUTTON_ICONS = {
  open: shape('M2.5 4.5h7L6 8.5z'),
  filtered: shape('M1.5 2h9L7 6.4V10L5 9V6.4z'),
  plus: shape('M5.4 2.5h1.2v2.9h2.9v1.2H6.6v2.9H5.4V6.6H2.5V5.4h2.9z'),
  minus: shape('M2.5 5.4h7v1.2h-7z'),
};

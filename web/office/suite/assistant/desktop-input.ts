/*
 * Turns pointer and key events on the character's element into moves, clicks and menu requests. A
 * press is remembered from pointerdown until release, and the distance covered in between decides
 * whether it ends as a click or a drag. The character does the moving through placeAt, and the
 * callbacks in `o` hear the outcome.
 */
import { menuOpen } from '../ui/menus.ts';

const DRAG_FROM = 4;

/** What is dragged, clicked and asked. */
export interface DesktopCharacter {
  el: HTMLElement;
  svg: SVGSVGElement;
  balloon: HTMLElement | undefined;
  hidden: boolean;
  position: readonly [number, number] | null;
  placeAt: (x: number, y: number) => unknown;
  stop: () => unknown;
  o: {
    onclick?: () => void;
    onmenu?: (x: number, y: number) => void;
    onmoved?: (x: number, y: number) => void;
  };
}

interface Press {
  x: number;
  y: number;
  at: readonly [number, number];
  isDrag: boolean;
}

/** Lets the user drag, click and ask him, by pointer and by keyboard. Gives the function that ends it. */
export function bindDesktop(scout: DesktopCharacter, onDragging: (isDragged: boolean) => void): () => void {
  const { el, o } = scout;
  const isInBalloon = ({ target }: Event) => scout.balloon?.contains(target as Node) === true;
  let press: Press | null = null;

  el.addEventListener('pointerdown', (event) => {
    if (event.button !== 0 || scout.hidden || isInBalloon(event)) return;
    press = { x: event.clientX, y: event.clientY, at: scout.position ?? [0, 0], isDrag: false };
    el.setPointerCapture(event.pointerId);
  });
  // The document keeps the focus and its selection.
  el.addEventListener('mousedown', (event) => event.preventDefault());
  el.addEventListener('pointermove', ({ clientX, clientY }) => {
    if (!press) return;
    const [dx, dy] = [clientX - press.x, clientY - press.y];
    // Once a drag has begun the distance no longer counts, so bringing him back to the start
    // doesn't end as a click. A move of (3, 2) is about 3.6 pixels and still a click.
    if (!press.isDrag && Math.hypot(dx, dy) < DRAG_FROM) return;
    if (!press.isDrag) {
      press.isDrag = true;
      onDragging(true);
      el.classList.add('is-dragging');
    }
    // Adds the whole distance to the starting position, so that steps can't pile up errors: from
    // (200, 100), a pointer 20 right and 10 up gives (220, 90).
    scout.placeAt(press.at[0] + dx, press.at[1] + dy);
  });
  const release = (event: PointerEvent) => {
    const ended = press;
    if (!ended) return;
    press = null;
    onDragging(false);
    el.classList.remove('is-dragging');
    // A cancelled press reports neither a click nor a move, though he stays where he was last
    // placed.
    if (event.type !== 'pointerup') return;
    const [x, y] = scout.position ?? [0, 0];
    if (ended.isDrag) o.onmoved?.(x, y);
    else o.onclick?.();
  };
  el.addEventListener('pointerup', release);
  el.addEventListener('pointercancel', release);

  el.addEventListener('keydown', (event) => {
    if (isInBalloon(event) || menuOpen()) return;
    const asksMenu = event.key === 'ContextMenu' || (event.shiftKey && event.key === 'F10');
    if ((event.key === 'Enter' || event.key === ' ') && o.onclick) {
      event.preventDefault();
      o.onclick();
    } else if (asksMenu && o.onmenu) {
      event.preventDefault();
      const { left, top, width, height } = scout.svg.getBoundingClientRect();
      o.onmenu(left + width / 2, top + height / 2);
    } else if (event.key === 'Escape') scout.stop();
  });
  el.addEventListener('contextmenu', (event) => {
    event.preventDefault();
    if (!isInBalloon(event)) o.onmenu?.(event.clientX, event.clientY);
  });

  const keepInside = () => {
    const [x, y] = scout.position ?? [0, 0];
    scout.placeAt(x, y);
  };
  window.addEventListener('resize', keepInside);
  // The window outlives the element, so this listener has to be removed separately.
  return () => window.removeEventListener('resize', keepInside);
}

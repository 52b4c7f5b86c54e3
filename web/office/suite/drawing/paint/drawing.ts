import type { DrawingObject } from '../model.ts';
import { findObject } from '../placement.ts';
import { forgetLines } from './line-height.ts';
import { paintObject, place } from './object.ts';
import type { Surroundings } from './surroundings.ts';

interface Shown {
  object: DrawingObject;
  element: HTMLElement;
  /** Pushed to its place without a new layout of the page, as long as it is dragged. */
  pushed?: true;
}

const PLACE = new Set(['x', 'y', 'rot']);

/** Whether two records of one object differ only in where it lies. */
function isMoved(before: DrawingObject, after: DrawingObject): boolean {
  const [old, now] = [before as unknown as Record<string, unknown>, after as unknown as Record<string, unknown>];
  return [...new Set([...Object.keys(old), ...Object.keys(now)])].every(
    (key) => PLACE.has(key) || old[key] === now[key],
  );
}

/**
 * A browser looks at all neighbours of an element that moves. So a page with more objects than this has them in parts, each
 * as large as the page.
 */
const PART = 64;

/** Makes these the children of an element, and moves only those that stand elsewhere. */
function putInOrder(parent: HTMLElement, children: readonly HTMLElement[]): void {
  let after = parent.firstElementChild;
  for (const child of children) {
    if (child === after) after = after.nextElementSibling;
    else parent.insertBefore(child, after);
  }
  while (after) {
    const next = after.nextElementSibling;
    after.remove();
    after = next;
  }
}

/** The objects of a page as elements in a layer. Showing a changed list draws only what is new in it. */
export class Drawing {
  readonly layer: HTMLElement;
  private around: Surroundings;
  private shown = new Map<string, Shown>();
  private objects: readonly DrawingObject[] = [];
  private readonly pushed = new Set<string>();
  /** Objects were pushed since the last list. */
  private isAhead = false;

  constructor(layer: HTMLElement, around: Surroundings) {
    this.layer = layer;
    this.around = around;
    layer.classList.add('drawn-layer');
    document.fonts.addEventListener('loadingdone', this.onFonts);
  }

  get surroundings(): Surroundings {
    return this.around;
  }

  /** For a page whose layout, theme or fields have changed. */
  surround(around: Surroundings): void {
    this.around = around;
    this.redraw();
  }

  redraw(): void {
    for (const { element } of this.shown.values()) element.remove();
    this.shown.clear();
    this.show(this.objects);
  }

  /** Draws what has changed since the last list. While objects are dragged, `quick` leaves the page's layout alone. */
  show(objects: readonly DrawingObject[], quick = false): void {
    const before = this.objects;
    const known = this.isAhead ? objects.map(({ id }) => this.shown.get(id)?.object) : before;
    this.objects = objects;
    this.isAhead = false;
    const changed: DrawingObject[] = [];
    let isSameOrder = before.length === objects.length && this.shown.size === objects.length;
    for (const [i, object] of objects.entries()) {
      if (object.id !== before[i]?.id) isSameOrder = false;
      if (object !== known[i]) changed.push(object);
    }
    if (!isSameOrder) {
      this.arrange(objects);
      return;
    }
    for (const object of changed) this.update(object, quick);
    if (quick) return;
    for (const id of this.pushed) {
      const known = this.shown.get(id);
      if (known) this.update(known.object, false);
    }
    this.pushed.clear();
  }

  /** Shows where objects have been dragged to by now, on a page that may have thousands of others. */
  push(objects: readonly DrawingObject[]): void {
    this.isAhead = true;
    for (const object of objects) this.update(object, true);
  }

  /** Brings one object's element up to date where it stands. */
  private update(object: DrawingObject, quick: boolean): void {
    const known = this.shown.get(object.id);
    if (!known || (known.object === object && !known.pushed)) return;
    const isPushed = quick && isMoved(known.object, object) && known.object.rot === object.rot;
    const element = isPushed ? known.element : this.elementFor(object, known);
    if (isPushed) {
      const { left, top } = known.element.style;
      // In a layer of its own, it moves over a page that stays as it is painted.
      known.element.style.willChange = 'translate';
      known.element.style.translate = `${object.x - Number.parseFloat(left)}pt ${object.y - Number.parseFloat(top)}pt`;
    } else if (element !== known.element) known.element.replaceWith(element);
    this.shown.set(object.id, { object, element, ...(isPushed && { pushed: true }) });
    if (isPushed) this.pushed.add(object.id);
  }

  /** Puts the elements into the order of their objects. */
  private arrange(objects: readonly DrawingObject[]): void {
    const next = new Map<string, Shown>();
    for (const object of objects) {
      next.set(object.id, { object, element: this.elementFor(object, this.shown.get(object.id)) });
    }
    for (const [id, { element }] of this.shown) if (next.get(id)?.element !== element) element.remove();
    this.shown = next;
    const elements = Array.from(next.values(), ({ element }) => element);
    if (elements.length <= PART) {
      putInOrder(this.layer, elements);
      return;
    }
    const parts = Array.from({ length: Math.ceil(elements.length / PART) }, (_, i) => this.partAt(i));
    putInOrder(this.layer, parts);
    for (const [i, part] of parts.entries()) putInOrder(part, elements.slice(i * PART, (i + 1) * PART));
  }

  private partAt(i: number): HTMLElement {
    const known = this.layer.children[i];
    if (known instanceof HTMLElement && known.className === 'drawn-part') return known;
    const part = document.createElement('div');
    part.className = 'drawn-part';
    return part;
  }

  elementOf(id: string): HTMLElement | null {
    return this.shown.get(id)?.element ?? this.layer.querySelector(`[data-id="${CSS.escape(id)}"]`);
  }

  /** What an element is part of: its object, and the groups around that. */
  objectsAt(element: Element): DrawingObject[] {
    const owner = element.closest<HTMLElement>('.drawn[data-id]');
    if (!owner?.parentElement) return [];
    const object = findObject(this.objects, owner.dataset.id ?? '');
    return [...(object ? [object] : []), ...this.objectsAt(owner.parentElement)];
  }

  /** Takes a record as what the page shows already: its text was typed there. */
  adopt(object: DrawingObject): void {
    const known = this.shown.get(object.id);
    if (known) this.shown.set(object.id, { ...known, object });
  }

  close(): void {
    document.fonts.removeEventListener('loadingdone', this.onFonts);
    this.layer.replaceChildren();
    this.shown.clear();
  }

  private readonly onFonts = (): void => {
    forgetLines();
    // A text that is being edited keeps its elements, and with them the caret.
    if (!this.layer.querySelector('[contenteditable="true"]')) this.redraw();
  };

  private elementFor(object: DrawingObject, known: Shown | undefined): HTMLElement {
    if (!known) return paintObject(object, this.around);
    if (known.object === object && !known.pushed) return known.element;
    if (!isMoved(known.object, object)) return paintObject(object, this.around);
    place(known.element, object);
    return known.element;
  }
}

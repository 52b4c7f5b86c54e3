import { pointAtPosition } from '../layout/points.ts';
import { compare, paragraphOf, type Point, type Selection } from '../model/places.ts';
import { plen } from '../model/text.ts';
import type { Editor } from './editor.ts';
import { wordAt } from './moves.ts';
import { isCaret, ordered, storyOf } from './spans.ts';

/** How near to the window's edge a drag makes the text scroll, and how fast. */
const EDGE = 24;
const SPEED = 0.35;

type By = 'letter' | 'word' | 'paragraph';

/** Where the pointer is, and over what. */
type Press = Pick<MouseEvent, 'clientX' | 'clientY' | 'target'>;

interface Drag {
  by: By;
  /** What the first press has selected, which stays selected. */
  start: Selection;
  x: number;
  y: number;
}

/** Selects text by mouse. Fingers select by the browser's own means, which the editor follows. */
export class TextPointer {
  private readonly editor: Editor;
  private drag: Drag | null = null;
  private scrolling = 0;
  /** Pressed in selected text: it may be dragged elsewhere, or the caret goes there. */
  private pressed: Point | null = null;
  /** Whoever takes a press first, as drawings do. */
  takes: ((event: MouseEvent) => boolean)[] = [];

  constructor(editor: Editor) {
    this.editor = editor;
    const { scroller } = editor.view;
    scroller.addEventListener('mousedown', (event) => this.press(event));
    // A browser puts the caret into selected text when its button is released, also after later clicks.
    editor.view.root.addEventListener('mouseup', (event) => event.preventDefault());
    scroller.addEventListener('dblclick', (event) => this.enterStory(event));
    window.addEventListener('mousemove', (event) => this.move(event));
    window.addEventListener('mouseup', () => this.release());
  }

  /** The part of the page that text is selected in: a text box, the header that is being written, or the text. */
  private regionAt(event: Press): HTMLElement | null {
    const { root } = this.editor.view;
    const target = event.target instanceof Element ? event.target : null;
    const box = target?.closest<HTMLElement>('.in-box');
    if (box) return box;
    const roles = root.dataset.area ? [root.dataset.area] : ['text', 'note'];
    const { clientX: x, clientY: y } = event;
    const away = (element: Element) => {
      const { left, right, top, bottom } = element.getBoundingClientRect();
      return Math.max(0, top - y, y - bottom) * 4 + Math.max(0, left - x, x - right);
    };
    const regions = Array.from(root.querySelectorAll<HTMLElement>('.page > .pc'))
      .filter(({ dataset }) => roles.includes(dataset.role ?? ''))
      .map((region) => ({
        region,
        distance: away(region.parentElement as Element) * 100 + this.awayFromText(region, x, y),
      }));
    return regions.sort((a, b) => a.distance - b.distance)[0]?.region ?? null;
  }

  /** Regions are as high as their text, which may end far above the page's foot. */
  private awayFromText(region: HTMLElement, x: number, y: number): number {
    const rects = [region.firstElementChild, region.lastElementChild].flatMap((element) =>
      element ? [element.getBoundingClientRect()] : [],
    );
    const { left, right } = region.getBoundingClientRect();
    const top = Math.min(...rects.map((rect) => rect.top));
    const bottom = Math.max(...rects.map((rect) => rect.bottom));
    return Math.max(0, top - y, y - bottom) + Math.max(0, left - x, x - right) * 2;
  }

  pointAt(event: Press): Point | null {
    const region = this.regionAt(event);
    return region && pointAtPosition(region, event.clientX, event.clientY);
  }

  private around(point: Point, by: By): Selection {
    const p = paragraphOf(this.editor.doc, point.key);
    if (!p || by === 'letter') return { a: point, f: point };
    const { start, end } = by === 'word' ? wordAt(p, point.o) : { start: 0, end: plen(p) };
    return { a: { key: p.key, o: start }, f: { key: p.key, o: end } };
  }

  private isInSelection(point: Point): boolean {
    const { selection, doc } = this.editor;
    if (!selection || isCaret(selection)) return false;
    const [from, to] = ordered(doc, selection);
    const [after, before] = [compare(doc, from, point), compare(doc, point, to)];
    return after !== undefined && before !== undefined && after <= 0 && before <= 0;
  }

  private press(event: MouseEvent): void {
    const { editor } = this;
    const { scroller, root } = editor.view;
    const isBar = event.target === scroller && event.offsetX > scroller.clientWidth;
    if (isBar || root.contentEditable === 'false' || this.takes.some((take) => take(event))) return;
    const point = this.pointAt(event);
    if (!point) return;
    if (event.button !== 0) {
      // A menu is for what is selected, or for the text under it.
      if (event.button === 2 && !this.isInSelection(point)) editor.select({ a: point, f: point });
      if (event.button === 2) event.preventDefault();
      return;
    }
    if (event.detail === 1 && !event.shiftKey && this.isInSelection(point)) {
      this.pressed = point;
      return;
    }
    event.preventDefault();
    if (document.activeElement instanceof HTMLElement && !root.contains(document.activeElement))
      document.activeElement.blur();
    const sheet = event.target instanceof Element ? event.target.closest<HTMLElement>('.page') : null;
    if (root.dataset.area && sheet) editor.enterPage(sheet);
    const by: By = event.detail === 2 ? 'word' : event.detail >= 3 ? 'paragraph' : 'letter';
    const { selection } = editor;
    const start = event.shiftKey && selection ? { a: selection.a, f: selection.a } : this.around(point, by);
    this.drag = { by, start, x: event.clientX, y: event.clientY };
    editor.select(event.shiftKey && selection ? { a: selection.a, f: point } : start);
  }

  private move(event: MouseEvent): void {
    const { drag } = this;
    if (!drag) return;
    if (!(event.buttons & 1)) {
      this.release();
      return;
    }
    Object.assign(drag, { x: event.clientX, y: event.clientY });
    this.extend(event);
    this.scrollAtEdge();
  }

  /** From where the drag began to where it is, by whole words or paragraphs if it began with one. */
  private extend(event: Press): void {
    const { drag, editor } = this;
    const point = this.pointAt(event);
    if (!drag || !point || storyOf(editor.doc, point.key) !== storyOf(editor.doc, drag.start.a.key)) return;
    const [from, to] = ordered(editor.doc, drag.start);
    const [first, last] = ordered(editor.doc, this.around(point, drag.by));
    const isBack = (compare(editor.doc, point, from) ?? 0) < 0;
    editor.select(isBack ? { a: to, f: first } : { a: from, f: last });
  }

  private scrollAtEdge(): void {
    if (this.scrolling) return;
    const step = () => {
      this.scrolling = 0;
      const { drag } = this;
      if (!drag) return;
      const { scroller } = this.editor.view;
      const { top, bottom } = scroller.getBoundingClientRect();
      const beyond = Math.min(0, drag.y - top - EDGE) + Math.max(0, drag.y - bottom + EDGE);
      if (beyond === 0) return;
      scroller.scrollTop += beyond * SPEED;
      const at = { clientX: drag.x, clientY: Math.min(Math.max(drag.y, top + 1), bottom - 1), target: null };
      this.extend(at);
      this.scrolling = requestAnimationFrame(step);
    };
    this.scrolling = requestAnimationFrame(step);
  }

  private release(): void {
    const { pressed, editor } = this;
    this.drag = null;
    this.pressed = null;
    if (pressed) editor.select({ a: pressed, f: pressed });
  }

  /** The selection is being dragged: its press was no click. */
  keepsSelection(): void {
    this.pressed = null;
  }

  /** A double click leads into headers and footers, and out of them again. */
  private enterStory(event: MouseEvent): void {
    const { root } = this.editor.view;
    const region = event.target instanceof Element ? event.target.closest<HTMLElement>('.page > .pc') : null;
    const { role } = region?.dataset ?? {};
    const area = role === 'header' || role === 'footer' ? role : undefined;
    if (area === root.dataset.area || root.contentEditable === 'false' || this.editor.readOnly) return;
    this.editor.setArea(area ?? null, region?.closest<HTMLElement>('.page') ?? null);
    const point = this.pointAt(event);
    if (point) this.editor.select({ a: point, f: point });
  }
}

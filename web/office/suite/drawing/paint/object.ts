/*
 * Builds the HTML element for an object of a drawing. Each object becomes a positioned div, filled
 * according to its kind with a figure, text, a table, a chart or further objects, for which the
 * same painting is called again. While a text is being edited, a second way in paints the shape
 * afresh and takes over just its figure and styles, so the element and its words stay in the page.
 */
import { s } from '../../core/dom.ts';
import { textRect } from '../geometry/geometry.ts';
import type { DrawingObject, KeptObject, Placement, Shape } from '../model.ts';
import { inGroup, placedAt } from '../placement.ts';
import { canvas, figure, inPixels, shadowFilter } from './figure.ts';
import { type Look, lookOf } from './look.ts';
import { mediaImage } from './media-image.ts';
import { pictureFigure } from './picture.ts';
import type { Surroundings } from './surroundings.ts';
import { tableElement } from './table.ts';
import { paintParagraphs, textBox } from './text.ts';
import { bodyLook, objectTextStyles } from './text-look.ts';

/** Puts an object's element where the object lies. */
export function place(element: HTMLElement, { x, y, w, h, rot = 0 }: Placement): void {
  // The empty strings matter when an element is placed again: they clear an earlier rotation and
  // any translate or will-change set on it meanwhile.
  Object.assign(element.style, {
    left: `${x}pt`,
    top: `${y}pt`,
    width: `${w}pt`,
    height: `${h}pt`,
    transform: rot ? `rotate(${rot}deg)` : '',
    translate: '',
    willChange: '',
  });
}

/** A mirrored shape's text has its place mirrored, and stands on its head when the shape does; it is never mirrored itself. */
function shapeText(shape: Shape, { fill, shadow }: Look, around: Surroundings): HTMLElement | null {
  const { text, content, w, h, flipH, flipV } = shape;
  if (!text) return null;
  const [left, top, right, bottom] = textRect(shape);
  // Mirroring swaps the edges: in a width of 100, text from 10 to 70 goes from 30 to 90.
  const rect = [
    flipH ? w - right : left,
    flipV ? h - bottom : top,
    flipH ? w - left : right,
    flipV ? h - top : bottom,
  ] as const;
  const styles = objectTextStyles(shape, around);
  const first = text.paragraphs[0]?.props;
  // The box takes its alignment from the first paragraph, or from the style of that paragraph's
  // level if it has none of its own.
  const { box, words } = textBox(
    { rect, body: bodyLook(shape, around) },
    first?.align ?? styles(first?.level ?? 0).paragraph.align,
  );
  if (flipV) box.style.transform = 'rotate(180deg)';
  // Where nothing lies behind the letters, they throw the shadow themselves.
  if (!fill || fill.t === 'none') box.style.filter = shadowFilter(shadow, around);
  // The surroundings may supply an element for the content. If they give none, the paragraphs are
  // painted as usual.
  const own = content === undefined ? null : around.content?.(content, shape);
  if (own) words.replaceChildren(own);
  else paintParagraphs(words, text, styles, around);
  return box;
}

function keptPicture({ media: id, ...object }: KeptObject): Element {
  // Without a picture an empty figure marks the place, with classes of its own for styling.
  if (!id) return s('svg', { class: 'drawn-figure drawn-unknown no-print' });
  const { w, h } = inPixels(object);
  return canvas({ w, h }, [], [mediaImage(id, { width: w, height: h })]);
}

function contentOf(object: DrawingObject, around: Surroundings): (Element | null | undefined)[] {
  switch (object.kind) {
    case 'shape': {
      const look = lookOf(object, around);
      return [figure(object, look, around), shapeText(object, look, around)];
    }
    case 'picture':
      return [pictureFigure(object, around)];
    case 'connector': {
      // The defaults apply to undefined alone, so a shadow of null still means none, whatever the
      // style has.
      const { line = object.style?.line, shadow = object.style?.shadow } = object;
      return [figure(object, { line, shadow }, around)];
    }
    case 'group':
      // Items are stored in the group's own coordinates, so each gets its converted placement
      // before it is painted.
      return object.items.map((item) => paintObject(placedAt(item, inGroup(object, item)), around));
    case 'table':
      return [tableElement(object, around)];
    case 'chart':
      return [around.chart?.(object)];
    case 'kept': {
      const { items } = object;
      // Unlike those of a group, these items are painted with the placement they have.
      return items ? items.map((item) => paintObject(item, around)) : [keptPicture(object)];
    }
  }
}

/** An object as an element that can be placed on a page, which counts in points. */
export function paintObject(object: DrawingObject, around: Surroundings): HTMLElement {
  const element = document.createElement('div');
  element.className = `drawn drawn-${object.kind}`;
  element.dataset.id = object.id;
  if (object.alt) {
    element.role = 'img';
    element.ariaLabel = object.alt;
  }
  element.hidden = object.hidden ?? false;
  place(element, object);
  // append would write null or undefined as text, so missing parts are taken out first.
  element.append(...contentOf(object, around).filter((part) => part !== null && part !== undefined));
  return element;
}

/** Draws a shape anew around its text, whose elements stay: somebody is typing there. */
export function redrawAround(element: HTMLElement, shape: Shape, around: Surroundings): void {
  // Painted in full but never put into the page; it just supplies the parts.
  const fresh = paintObject(shape, around);
  const parts = [
    ['.drawn-figure', fresh.querySelector('.drawn-figure')],
    ['.drawn-text', fresh.querySelector<HTMLElement>('.drawn-text')],
  ] as const;
  place(element, shape);
  for (const [selector, part] of parts) {
    // Looks at direct children only, so that nothing nested deeper is taken for the shape's own
    // part.
    const old = element.querySelector<HTMLElement>(`:scope > ${selector}`);
    // The figure can be exchanged, but replacing the text box would lose the caret, so it gets the
    // new styles alone.
    if (selector === '.drawn-figure' && part) old?.replaceWith(part);
    else if (part instanceof HTMLElement && old) old.style.cssText = part.style.cssText;
  }
}

import { clamp } from '../../../../src/common/clamp.ts';
import { extentOf } from '../layout/paragraph.ts';
import { domOf } from '../layout/points.ts';
import type { Point } from '../model/places.ts';

/** Steps of the caret from line to line, by what the page looks like. */

export interface CaretBox {
  x: number;
  top: number;
  bottom: number;
}

/** Where a line is broken, the caret is before the first letter of the next one. */
function besideLetter(text: Text, offset: number): CaretBox {
  const range = document.createRange();
  const isLast = offset >= text.length;
  range.setStart(text, isLast ? Math.max(0, offset - 1) : offset);
  range.setEnd(text, isLast ? offset : offset + 1);
  const parent = text.parentElement as Element;
  const rect = Array.from(range.getClientRects()).at(isLast ? -1 : 0) ?? parent.getBoundingClientRect();
  const isRightToLeft = getComputedStyle(parent).direction === 'rtl';
  return { x: isLast === isRightToLeft ? rect.left : rect.right, top: rect.top, bottom: rect.bottom };
}

/** Where the caret stands in the window, if its page is drawn. */
export function caretBox(root: HTMLElement, point: Point): CaretBox | null {
  const place = domOf(root, point);
  if (!place) return null;
  const { node, offset } = place;
  if (node instanceof Text) return besideLetter(node, offset);
  const children = (node as Element).childNodes;
  const [next, last] = [children[offset], children[offset - 1]];
  const element = (next ?? last) as Element | undefined;
  const rects = element instanceof Element ? Array.from(element.getClientRects()) : [];
  const rect = next ? rects[0] : rects.at(-1);
  if (!rect) return null;
  return { x: next ? rect.left : rect.right, top: rect.top, bottom: rect.bottom };
}

interface Line {
  p: HTMLElement;
  left: number;
  right: number;
  middle: number;
  top: number;
  bottom: number;
}

/** The lines of a paragraph on the screen, from its pieces of text. */
function linesOf(p: HTMLElement): Line[] {
  const lines: Line[] = [];
  for (const child of p.children) {
    if (child.classList.contains('lb') || child.classList.contains('away')) continue;
    for (const { left, right, top, bottom } of child.getClientRects()) {
      const middle = (top + bottom) / 2;
      const line = lines.at(-1);
      if (line && middle < line.bottom && middle > line.top) {
        Object.assign(line, { left: Math.min(line.left, left), right: Math.max(line.right, right) });
      } else lines.push({ p, left, right, middle, top, bottom });
    }
  }
  return lines;
}

/** How far a place lies beside a paragraph's column or cell. */
const beside = (p: Element, x: number): number => {
  const { left, right } = (p.closest('.tc, .pc') ?? p).getBoundingClientRect();
  return Math.max(0, left - x, x - right);
};

const paragraphsIn = (region: Element): HTMLElement[] => Array.from(region.querySelectorAll<HTMLElement>('.wp'));

/** The lines of a region from the top to the bottom, those nearest to `x` first where several stand side by side. */
function chosenLine(lines: readonly Line[], x: number, direction: 1 | -1): Line | undefined {
  const ranked = lines
    .map((line) => ({ line, away: beside(line.p, x) }))
    .sort((a, b) => (a.line.middle - b.line.middle) * direction);
  const first = ranked[0];
  if (!first) return undefined;
  // Cells of one row begin at about the same height.
  const row = ranked.filter(({ line }) => Math.abs(line.middle - first.line.middle) < (line.bottom - line.top) * 1.5);
  const [next, ...others] = row.filter(({ away }) => away === 0);
  if (!next) return (ranked.find(({ away }) => away === 0) ?? first).line;
  // A line may go on behind something that stands in its middle.
  const level = others.filter(({ line }) => Math.abs(line.middle - next.line.middle) < (line.bottom - line.top) / 2);
  const apart = ({ line: { p } }: typeof next) => {
    const { left, right } = p.getBoundingClientRect();
    return Math.max(0, left - x, x - right);
  };
  return [next, ...level].toSorted((a, b) => apart(a) - apart(b))[0]?.line;
}

/** The letter of a text at which a line reaches `x`. Letters follow each other by line, and then across. */
function letterAt(text: Text, { top, bottom }: Line, x: number): number {
  const range = document.createRange();
  const isRightToLeft = getComputedStyle(text.parentElement as Element).direction === 'rtl';
  let [low, high] = [0, text.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    range.setStart(text, middle);
    range.setEnd(text, middle + 1);
    const rect = range.getBoundingClientRect();
    const y = (rect.top + rect.bottom) / 2;
    const isPast = (rect.left + rect.right) / 2 < x !== isRightToLeft;
    if (y < top || (y <= bottom && isPast)) low = middle + 1;
    else high = middle;
  }
  return low;
}

/** The place in a line nearest to `x`, wherever the window stands. */
function pointIn(line: Line, across: number): Point {
  const { p, top, bottom } = line;
  const x = clamp(across, line.left, line.right);
  const key = Number(p.dataset.key);
  const pieces = Array.from(p.children).flatMap((child) => {
    const extent = extentOf(child);
    const rect = Array.from(child.getClientRects()).find((each) => {
      const middle = (each.top + each.bottom) / 2;
      return middle >= top && middle <= bottom;
    });
    return extent && rect ? [{ child, extent, rect }] : [];
  });
  const away = ({ rect }: (typeof pieces)[number]) => Math.max(0, rect.left - x, x - rect.right);
  const near = pieces.toSorted((a, b) => away(a) - away(b))[0];
  if (!near) return { key, o: 0 };
  const { child, extent, rect } = near;
  const text = child.firstChild;
  const isPlain = text instanceof Text && text.length === extent.to - extent.from;
  if (!isPlain) return { key, o: x > (rect.left + rect.right) / 2 ? extent.to : extent.from };
  const o = letterAt(text, line, x);
  // Behind the last letter of a line that was broken, one would be in the next line.
  const isBroken = o < text.length && o > 0 && x >= rect.right && /\s/.test(text.data.charAt(o - 1));
  return { key, o: extent.from + (isBroken ? o - 1 : o) };
}

/** A line up or down from a place, as near to `x` as it gets. Null at the first and the last line. */
export function lineStep(root: HTMLElement, from: Point, x: number, direction: 1 | -1): Point | null {
  const box = caretBox(root, from);
  const place = domOf(root, from);
  const node = place?.node instanceof Element ? place.node : place?.node.parentElement;
  const region = node?.closest<HTMLElement>('.pc');
  if (!box || !region) return null;
  const middle = (box.top + box.bottom) / 2;
  const isBeyond = (line: Line) => (line.middle - middle) * direction > (box.bottom - box.top) * 0.4;
  // In a cell, the cell's own lines come first.
  const cell = node?.closest('.tc');
  const inCell = cell && chosenLine(paragraphsIn(cell).flatMap(linesOf).filter(isBeyond), x, direction);
  const near = inCell ?? chosenLine(paragraphsIn(region).flatMap(linesOf).filter(isBeyond), x, direction);
  if (near) return pointIn(near, x);
  const { role, story } = region.dataset;
  if (role !== 'text' || region.classList.contains('in-box')) return null;
  const regions = Array.from(root.querySelectorAll<HTMLElement>('.page > .pc[data-role="text"]'));
  const next = regions.filter((other) => other.dataset.story === story)[
    regions.filter((other) => other.dataset.story === story).indexOf(region) + direction
  ];
  const line = next && chosenLine(paragraphsIn(next).flatMap(linesOf), x, direction);
  return line ? pointIn(line, x) : null;
}

/** The first or the last place of the line that the caret is in. */
export function lineEnd(root: HTMLElement, from: Point, direction: 1 | -1): Point {
  const box = caretBox(root, from);
  const place = domOf(root, from);
  const node = place?.node instanceof Element ? place.node : place?.node.parentElement;
  const p = node?.closest<HTMLElement>('.wp');
  if (!box || !p) return from;
  const middle = (box.top + box.bottom) / 2;
  const line = linesOf(p).find(({ top, bottom }) => middle >= top && middle <= bottom);
  if (!line) return from;
  const isRight = direction > 0 !== (getComputedStyle(p).direction === 'rtl');
  return pointIn(line, isRight ? Infinity : -Infinity);
}

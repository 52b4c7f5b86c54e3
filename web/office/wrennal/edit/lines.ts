import { domOf, pointAtPosition } from '../layout/points.ts';
import type { Point } from '../model/places.ts';

/** Steps of the caret from line to line, by what the page looks like. */

export interface CaretBox {
  x: number;
  top: number;
  bottom: number;
}

/** Where the caret stands in the window, if its page is drawn. */
export function caretBox(root: HTMLElement, point: Point): CaretBox | null {
  const place = domOf(root, point);
  if (!place) return null;
  const { node, offset } = place;
  const range = document.createRange();
  if (node instanceof Text) {
    range.setStart(node, offset);
    const own = range.getClientRects()[0];
    if (own) return { x: own.left, top: own.top, bottom: own.bottom };
    const { left, top, bottom } = (node.parentElement as Element).getBoundingClientRect();
    return { x: left, top, bottom };
  }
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
  const { left, right } = (p.closest('.tc') ?? p).getBoundingClientRect();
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
  return (row.find(({ away }) => away === 0) ?? ranked.find(({ away }) => away === 0) ?? first).line;
}

/** The place in a line nearest to `x`. */
function pointIn(root: HTMLElement, { left, right, middle, p }: Line, x: number): Point | null {
  const found = pointAtPosition(root, Math.min(Math.max(x, left + 0.5), right - 0.5), middle);
  return found?.key === Number(p.dataset.key) ? found : { key: Number(p.dataset.key), o: found?.o ?? 0 };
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
  if (near) return pointIn(root, near, x);
  const { role, story } = region.dataset;
  if (role !== 'text' || region.classList.contains('in-box')) return null;
  const regions = Array.from(root.querySelectorAll<HTMLElement>('.page > .pc[data-role="text"]'));
  const next = regions.filter((other) => other.dataset.story === story)[
    regions.filter((other) => other.dataset.story === story).indexOf(region) + direction
  ];
  const line = next && chosenLine(paragraphsIn(next).flatMap(linesOf), x, direction);
  return line ? pointIn(root, line, x) : null;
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
  return pointIn(root, line, direction > 0 ? Infinity : -Infinity) ?? from;
}

import type { ParaProps, RunProps, TabStop } from '../model/props.ts';
import { indentsOf } from './paragraph.ts';
import { px } from './units.ts';

/** A paragraph whose tabs are to be laid out. */
export interface TabbedParagraph {
  element: HTMLElement;
  props: ParaProps;
  mark: RunProps;
  /** Of the column, in pixels. */
  width: number;
  /** Distance of the stops that every document has. */
  every: number;
  /** How many screen pixels one of the layout's is. */
  scale: number;
}

const LEAST = 1;
/** Browsers pass over a stop that is nearer, and know none to the left of where lines begin. */
const NEAR = 5;
/** Text that ends just at the column's edge is not to be pushed into the next line. */
const ROUNDING = 0.1;

function stopAfter(x: number, { props, mark, width, every }: TabbedParagraph): TabStop {
  const { left, first } = indentsOf(props, mark);
  const own = (props.tabs ?? []).filter(({ type }) => type !== 'clear' && type !== 'bar');
  // The indent of hanging lines is a stop for what hangs out of them.
  const stops = [
    ...own.map((stop) => ({ ...stop, at: px(stop.at) })),
    ...(first < 0 ? [{ at: left, type: 'left' }] : []),
  ];
  const next = stops.filter(({ at }) => at > x + LEAST).sort((a, b) => a.at - b.at)[0];
  if (next) return next;
  return { at: Math.min((Math.floor((x + LEAST) / every) + 1) * every, Math.max(width, x + every)), type: 'left' };
}

/** The width of the text after a tab that has to fit before or around its stop. */
function widthAfter(tab: HTMLElement, type: string): number {
  const range = document.createRange();
  range.setStartAfter(tab);
  const next =
    tab.parentElement &&
    Array.from(tab.parentElement.children).find(
      (other) => (other.classList.contains('tb') || other.firstElementChild?.localName === 'br') && follows(tab, other),
    );
  if (next) range.setEndBefore(next);
  else range.setEndAfter(tab.parentElement?.lastChild ?? tab);
  if (type === 'decimal') {
    const text = range.toString();
    const point = text.search(/[.,](?=\d*\D*$)/);
    if (point >= 0) endAt(range, point);
  }
  const top = tab.getBoundingClientRect().top;
  const rects = Array.from(range.getClientRects()).filter((rect) => Math.abs(rect.top - top) < rect.height);
  // Elements and the texts in them are both listed, so widths do not add up.
  const [left, right] = [Math.min(...rects.map((rect) => rect.left)), Math.max(...rects.map((rect) => rect.right))];
  return rects.length > 0 ? right - left : 0;
}

const follows = (a: Node, b: Node): boolean => (a.compareDocumentPosition(b) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;

function endAt(range: Range, offset: number): void {
  const walker = document.createTreeWalker(range.commonAncestorContainer, NodeFilter.SHOW_TEXT);
  let left = offset;
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    if (!range.intersectsNode(node)) continue;
    const { length } = node as Text;
    if (left <= length) {
      range.setEnd(node, left);
      return;
    }
    left -= length;
  }
}

interface Placed {
  tab: HTMLElement;
  /** Where it begins and where it leads to, from where the paragraph's lines begin. */
  x: number;
  stop: number;
  leader?: string;
}

function place(tab: HTMLElement, paragraph: TabbedParagraph): Placed {
  const { element, props, width: column, scale } = paragraph;
  const box = element.getBoundingClientRect();
  const indent = Number.parseFloat(element.style.marginInlineStart) || 0;
  const rect = tab.getBoundingClientRect();
  const x = (props.rtl ? box.right - rect.right : rect.left - box.left) / scale;
  const to = tab.dataset.to;
  const stop = to
    ? { at: to === 'left' ? 0 : to === 'center' ? column / 2 : column, type: to }
    : stopAfter(x + indent, paragraph);
  const at = stop.at - indent;
  if (stop.type === 'left' || stop.type === 'num') return { tab, x, stop: at, leader: stop.leader };
  const width = (widthAfter(tab, stop.type) / scale) * (stop.type === 'center' ? 0.5 : 1);
  return { tab, x, stop: at - width - ROUNDING, leader: stop.leader };
}

/**
 * Leads every tab to its stop. The first tabs of all paragraphs are measured together, then the second ones, as a change
 * after each would cost a layout each. What hangs out on the left has its stop where the other lines begin.
 */
export function placeTabs(paragraphs: readonly TabbedParagraph[]): void {
  const waiting = paragraphs.map((paragraph) => ({
    paragraph,
    tabs: Array.from(paragraph.element.querySelectorAll<HTMLElement>(':scope > .tb')),
  }));
  const most = Math.max(0, ...waiting.map(({ tabs }) => tabs.length));
  for (const { tabs } of waiting) for (const tab of tabs) tab.style.tabSize = '0';
  for (let i = 0; i < most; i++) {
    const placed = waiting.flatMap(({ paragraph, tabs }) => tabs.slice(i, i + 1).map((tab) => place(tab, paragraph)));
    for (const { tab, x, stop, leader } of placed) {
      if (stop > 0 && stop - x >= NEAR) tab.style.tabSize = `${stop}px`;
      else tab.style.paddingInlineEnd = `${Math.max(0, stop - x)}px`;
      if (leader && leader !== 'none') tab.dataset.leader = leader;
    }
  }
}

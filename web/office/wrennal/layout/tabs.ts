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

/** Where the text after a tab ends that has to fit before or around the stop. */
function textAfter(tab: HTMLElement, type: string): { width: number } {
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
  const rects = Array.from(range.getClientRects()).filter((rect) => Math.abs(rect.top - top) < rect.height * 2);
  return { width: rects.reduce((sum, rect) => sum + rect.width, 0) };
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
  width: number;
  leader?: string;
}

function place(tab: HTMLElement, paragraph: TabbedParagraph): Placed {
  const { element, props, width: column, scale } = paragraph;
  const box = element.getBoundingClientRect();
  const margin = Number.parseFloat(element.style.marginInlineStart) || 0;
  const rect = tab.getBoundingClientRect();
  const start = props.rtl ? (box.right - rect.right) / scale : (rect.left - box.left) / scale;
  const x = start + margin;
  const to = tab.dataset.to;
  const stop = to
    ? { at: to === 'left' ? 0 : to === 'center' ? column / 2 : column, type: to }
    : stopAfter(x, paragraph);
  const room = stop.at - x;
  if (stop.type === 'left' || stop.type === 'num') return { tab, width: room, leader: stop.leader };
  const { width } = textAfter(tab, stop.type);
  const share = stop.type === 'center' ? 0.5 : 1;
  return { tab, width: room - (width / scale) * share, leader: stop.leader };
}

/**
 * Gives every tab its width. The first tabs of all paragraphs are measured together, then the second ones, as a change
 * after each would cost a layout each.
 */
export function placeTabs(paragraphs: readonly TabbedParagraph[]): void {
  const waiting = paragraphs.map((paragraph) => ({
    paragraph,
    tabs: Array.from(paragraph.element.querySelectorAll<HTMLElement>(':scope > .tb')),
  }));
  const most = Math.max(0, ...waiting.map(({ tabs }) => tabs.length));
  for (const { tabs } of waiting) for (const tab of tabs) tab.style.width = '0';
  for (let i = 0; i < most; i++) {
    const placed = waiting.flatMap(({ paragraph, tabs }) => tabs.slice(i, i + 1).map((tab) => place(tab, paragraph)));
    for (const { tab, width, leader } of placed) {
      tab.style.width = `${Math.max(LEAST, width)}px`;
      if (leader && leader !== 'none') tab.dataset.leader = leader;
    }
  }
}

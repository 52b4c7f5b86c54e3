import type { ParagraphProps } from '../model.ts';

/**
 * Tabs that lead to a paragraph's own stops. A browser only knows stops at equal distances, and no text that ends or has its
 * middle at one. But it counts the distance from the start of the line for each tab, so each gets the place that it leads to.
 */

type Stop = NonNullable<ParagraphProps['tabs']>[number];

const POINTS_PER_PIXEL = 0.75;
const STANDARD_DISTANCE = 72;
/** Browsers pass over a stop that is closer than half a digit, in sizes of the font. */
const TOO_CLOSE = 0.3;
const DECIMAL_SIGN = /(?<=\d)[.,](?=\d)|(?<=^\D*\d+)(?!\d)/;

/** A text whose tabs are elements of their own. */
export const withTabs = (text: string): (string | HTMLElement)[] =>
  text.split(/(\t)/).map((piece) => {
    if (piece !== '\t') return piece;
    const tab = document.createElement('span');
    tab.className = 'drawn-tab';
    tab.textContent = piece;
    return tab;
  });

/** What stands between a tab and the next one, or the end of its line. */
interface Stretch {
  width: number;
  /** How much of it stands before the decimal sign. */
  whole: number;
  startsLine: boolean;
}

/** Measures the stretches of a paragraph, whether it is on the page or not; the first stands before all tabs. */
function stretchesOf(paragraph: HTMLElement, fit: string): Stretch[] {
  const probe = document.createElement('div');
  probe.className = 'drawn-words drawn-unwrapped';
  probe.style.cssText = `position:absolute;visibility:hidden;left:0;top:0;--fit:${fit || 1}`;
  const copy = paragraph.cloneNode(true) as HTMLElement;
  Object.assign(copy.style, { textIndent: '0', padding: '0', textAlign: 'left', textAlignLast: '' });
  delete copy.dataset.bullet;
  const mark = () => Object.assign(document.createElement('i'), { className: 'drawn-tab' });
  for (const tab of copy.querySelectorAll('.drawn-tab')) tab.replaceChildren();
  for (const end of copy.querySelectorAll('br')) end.before(mark());
  copy.prepend(mark());
  copy.append(mark());
  probe.append(copy);
  document.body.append(probe);
  const marks = [...copy.querySelectorAll<HTMLElement>('.drawn-tab')];
  const left = (element: Element | Range) => element.getBoundingClientRect().left;
  const range = document.createRange();
  const stretches = marks.slice(0, -1).map((from, i): Stretch => {
    const to = marks[i + 1] ?? from;
    range.setStartAfter(from);
    range.setEndBefore(to);
    const start = from.tagName === 'I' ? 0 : left(from);
    const width = (left(to) - start) * POINTS_PER_PIXEL;
    const sign = range.toString().search(DECIMAL_SIGN);
    return {
      width,
      whole: sign < 0 ? width : (leftOfSign(range, sign) - start) * POINTS_PER_PIXEL,
      startsLine: from.tagName === 'I',
    };
  });
  probe.remove();
  return stretches;
}

/** Where a character of a range begins. */
function leftOfSign(range: Range, at: number): number {
  const letters = document.createTreeWalker(range.commonAncestorContainer, NodeFilter.SHOW_TEXT);
  let rest = at;
  while (letters.nextNode()) {
    const text = letters.currentNode as Text;
    if (!range.intersectsNode(text)) continue;
    if (rest <= text.length) {
      const place = document.createRange();
      place.setStart(text, rest);
      return place.getBoundingClientRect().left;
    }
    rest -= text.length;
  }
  return range.getBoundingClientRect().right;
}

/** Where the text behind a tab begins, that leads to a stop. */
function startAt({ at, align }: Stop, { width, whole }: Stretch): number {
  if (align === 'r') return at - width;
  if (align === 'ctr') return at - width / 2;
  return align === 'dec' ? at - whole : at;
}

/** Lays out a paragraph's tabs. `start` is how far its lines begin from the edge of the text, in points. */
export function alignTabs(paragraph: HTMLElement, props: ParagraphProps, start: number, fit: string): void {
  const tabs = [...paragraph.querySelectorAll<HTMLElement>('.drawn-tab')];
  if (tabs.length === 0 || !props.tabs?.length) return;
  const stops = props.tabs.map((stop) => ({ ...stop, at: stop.at - start })).sort((a, b) => a.at - b.at);
  const standard = (at: number) => (Math.floor((at + start) / STANDARD_DISTANCE) + 1) * STANDARD_DISTANCE - start;
  const size = Number.parseFloat(/[\d.]+/.exec(paragraph.style.fontSize)?.[0] ?? '18');
  // A bullet takes the room that the first line hangs out.
  let at = paragraph.dataset.bullet === undefined ? (props.indent ?? 0) : 0;
  let next = 0;
  for (const [i, stretch] of stretchesOf(paragraph, fit).entries()) {
    if (stretch.startsLine) {
      at = (i === 0 ? at : 0) + stretch.width;
      continue;
    }
    const tab = tabs[next++];
    const stop = stops.find((one) => one.at > at + 0.1) ?? { at: standard(at), align: 'l' };
    const to = Math.max(at, startAt(stop, stretch));
    const isClose = at < 0 || to - at < size * TOO_CLOSE;
    if (tab)
      Object.assign(tab.style, {
        tabSize: isClose ? '0' : `${to}pt`,
        paddingInlineStart: isClose ? `${to - at}pt` : '',
      });
    at = to + stretch.width;
  }
}

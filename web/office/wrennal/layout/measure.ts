import type { Paragraph } from '../model/blocks.ts';
import { extentOf, lineOf, type PageFields, paintPiece, type Piece, type TextContext } from './paragraph.ts';
import { placeTabs } from './tabs.ts';
import { px } from './units.ts';

export interface Line {
  /** Lower edge, from the top of the piece. */
  bottom: number;
  /** The first character of the next line. */
  end: number;
}

export interface PieceRequest extends Piece {
  context: TextContext;
  width: number;
  /** What the text runs around, relative to the piece's upper left corner. */
  around?: readonly Obstacle[];
}

export interface Obstacle {
  side: 'left' | 'right' | 'all';
  top: number;
  bottom: number;
  /** How far it reaches into the column. */
  width: number;
}

interface Known {
  key: string;
  cell: Piece['cell'];
  cascade: TextContext['cascade'];
  height: number;
  lines?: Line[];
}

const keyOf = ({ p, from, to, width, context, around, framed }: PieceRequest): string => {
  const label = from === 0 ? context.labels.get(p.key)?.text : '';
  const { grid } = context.section;
  return [
    from,
    to,
    width,
    label,
    grid?.type,
    grid?.pitch,
    grid?.charSpace,
    around ? JSON.stringify(around) : '',
    framed ? JSON.stringify(framed) : '',
  ].join('|');
};

/** Elements that keep text away from what it runs around. */
export function obstacleElements(around: readonly Obstacle[] = []): HTMLElement[] {
  return around.map(({ side, top, bottom, width }) => {
    const element = document.createElement('span');
    element.className = 'away';
    element.contentEditable = 'false';
    const above = Math.max(0, top);
    Object.assign(element.style, {
      float: side === 'right' ? 'right' : 'left',
      width: side === 'all' ? '100%' : `${width}px`,
      height: `${bottom}px`,
      shapeOutside: `inset(${above}px 0 0 0)`,
    });
    return element;
  });
}

/** A piece as it is laid out and painted: with its tabs placed, once it is in the page. */
export function pieceElement(request: PieceRequest, pageFields?: PageFields): HTMLElement {
  const element = paintPiece(request, request.width, request.context, pageFields);
  element.prepend(...obstacleElements(request.around));
  // A word that is too long for the room beside something stands below it, and is not torn.
  if (request.around) element.style.overflowWrap = 'normal';
  return element;
}

export function placeTabsOf(entries: readonly { element: HTMLElement; request: PieceRequest }[], scale: number): void {
  const tabbed = entries.filter(({ element }) => element.querySelector(':scope > .tb') && !element.closest('.turned'));
  if (tabbed.length === 0) return;
  placeTabs(
    tabbed.map(({ element, request: { p, cell, context, width } }) => ({
      element,
      width,
      scale,
      props: context.cascade.paragraph(p, cell),
      mark: context.cascade.mark(p, cell),
      every: px(context.doc.settings.defaultTab),
    })),
  );
}

/**
 * Lets the browser lay out paragraphs in a column that nobody sees, and remembers how high they are. What is measured
 * once is measured again only when its record has changed.
 */
export class Measurer {
  private readonly column = document.createElement('div');
  private known = new WeakMap<Paragraph, Known[]>();

  constructor(host: HTMLElement) {
    this.column.className = 'measure';
    this.column.ariaHidden = 'true';
    host.append(this.column);
  }

  /** Forgets everything, as new fonts make every line another. */
  forget(): void {
    this.known = new WeakMap();
  }

  close(): void {
    this.column.remove();
  }

  private find(request: PieceRequest): Known | undefined {
    const key = keyOf(request);
    const { cell, context } = request;
    return this.known
      .get(request.p)
      ?.find((known) => known.key === key && known.cell === cell && known.cascade === context.cascade);
  }

  knows(request: PieceRequest): boolean {
    return this.find(request) !== undefined;
  }

  /** Measures together what has not been measured yet. */
  prepare(requests: readonly PieceRequest[]): void {
    const missing = requests.filter((request) => !this.find(request));
    if (missing.length === 0) return;
    const shown = this.show(missing);
    for (const { element, request } of shown) {
      const known = this.remember(request, element);
      // The paragraph that is being written may well be the one at the end of its page.
      if (shown.length === 1) known.lines = linesIn(element, request);
    }
    this.column.replaceChildren();
  }

  private show(requests: readonly PieceRequest[]): { element: HTMLElement; request: PieceRequest }[] {
    const shown = requests.map((request) => ({ request, element: pieceElement(request) }));
    const holders = shown.map(({ element, request }) => {
      const holder = document.createElement('div');
      holder.style.width = `${request.width}px`;
      holder.append(element);
      return holder;
    });
    this.column.replaceChildren(...holders);
    placeTabsOf(shown, 1);
    return shown;
  }

  private remember(request: PieceRequest, element: HTMLElement): Known {
    const known: Known = {
      key: keyOf(request),
      cell: request.cell,
      cascade: request.context.cascade,
      height: element.getBoundingClientRect().height,
    };
    const all = this.known.get(request.p) ?? [];
    all.push(known);
    this.known.set(request.p, all);
    return known;
  }

  height(request: PieceRequest): number {
    const found = this.find(request);
    if (found) return found.height;
    this.prepare([request]);
    return this.find(request)?.height ?? 0;
  }

  /** Asked only of a piece that a column's end may cut. */
  lines(request: PieceRequest): readonly Line[] {
    const found = this.find(request);
    if (found?.lines) return found.lines;
    const [shown] = this.show([request]);
    if (!shown) return [];
    const known = found ?? this.remember(request, shown.element);
    known.lines = linesIn(shown.element, request);
    this.column.replaceChildren();
    return known.lines;
  }

  /** The width that text takes when nothing limits it, and the least that it can do with. */
  widths(requests: readonly PieceRequest[]): { least: number; most: number }[] {
    const shown = requests.map((request) => pieceElement(request));
    const holders = shown.map((element) => {
      const holder = document.createElement('div');
      holder.append(element);
      return holder;
    });
    this.column.replaceChildren(...holders);
    const widthsAs = (width: string) => {
      for (const { style } of holders) style.width = width;
      return holders.map((holder) => holder.getBoundingClientRect().width);
    };
    const [least, most] = [widthsAs('min-content'), widthsAs('max-content')];
    this.column.replaceChildren();
    return holders.map((_, i) => ({ least: least[i] ?? 0, most: most[i] ?? 0 }));
  }
}

/** The first character of an element's text that lies below `y`. */
function charBelow(element: Element, y: number): number {
  const text = element.firstChild;
  if (!(text instanceof Text)) return 0;
  const range = document.createRange();
  let [low, high] = [0, text.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    range.setStart(text, middle);
    range.setEnd(text, middle + 1);
    const rect = range.getBoundingClientRect();
    if (rect.top + rect.height / 2 > y) high = middle;
    else low = middle + 1;
  }
  return low;
}

/** Lines from what the browser has made of them. Their heights follow from those of the texts in them. */
export function linesIn(element: HTMLElement, { to }: Piece): Line[] {
  const top = element.getBoundingClientRect().top;
  const lines: Line[] = [];
  let bottom = -Infinity;
  for (const child of element.children) {
    const extent = extentOf(child);
    if (!extent) continue;
    for (const [i, rect] of Array.from(child.getClientRects()).entries()) {
      const middle = rect.top + rect.height / 2 - top;
      if (middle > bottom) {
        const start = i === 0 ? extent.from : extent.from + charBelow(child, top + Math.max(bottom, 0));
        const last = lines.at(-1);
        if (last) last.end = start;
        lines.push({ bottom: middle, end: to });
      }
      const line = lines.at(-1);
      const room = child.classList.contains('ob') ? rect.height / 2 : lineOf(child) / 2;
      if (line) line.bottom = Math.max(line.bottom, middle + room);
      bottom = Math.max(bottom, line?.bottom ?? 0);
    }
  }
  // Letters may stand higher or lower in their lines than in the middle, in all of them alike.
  const shift = element.getBoundingClientRect().height - (lines.at(-1)?.bottom ?? 0);
  return lines.map((line) => ({ ...line, bottom: line.bottom + shift }));
}

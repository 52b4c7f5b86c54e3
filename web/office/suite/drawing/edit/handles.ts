import { rotPt } from '../../core/geometry.ts';
import { adj, handles, isLine } from '../geometry/geometry.ts';
import type { DrawingObject, Placement } from '../model.ts';
import { canTurn } from './arrange.ts';
import { type End, endsOf, type Site } from './connectors.ts';
import type { Grip } from './resize.ts';
import type { Guide } from './snap.ts';
import type { TableLine } from './tables.ts';

/** What a press on the overlay takes hold of. */
export type Hold =
  | { t: 'grip'; grip: Grip }
  | { t: 'turn' }
  | { t: 'adjust'; index: number }
  | { t: 'end'; end: 0 | 1 }
  | { t: 'cut'; grip: Grip }
  | { t: 'line'; line: TableLine };

/** The width, in points, of an element that measures the page: whole pixels, which browsers don't round. */
const PROBE = 225;

export const hasEnds = (object: DrawingObject): boolean =>
  object.kind === 'connector' || (object.kind === 'shape' && isLine(object.geom));

const AWAY = '-10000pt -10000pt';

const SIDES = [-1, 0, 1] as const;
const GRIPS: readonly Grip[] = SIDES.flatMap((down) => SIDES.map((across) => ({ across, down }))).filter(
  ({ across, down }) => across !== 0 || down !== 0,
);

const CURSORS = ['ew-resize', 'nwse-resize', 'ns-resize', 'nesw-resize'];

/** The arrow that points along a grip of a turned object. */
function cursorOf({ across, down }: Grip, rot: number): string {
  const angle = (Math.atan2(down, across) * 180) / Math.PI + rot;
  return CURSORS[((Math.round(angle / 45) % 4) + 4) % 4] ?? 'move';
}

/** A shape's own points, on its page. */
export function adjustPoints(object: DrawingObject, place: Placement): End[] {
  if (!('geom' in object) || object.kind === 'picture') return [];
  const { x, y, w, h, rot = 0, flipH, flipV } = place;
  return handles(object).map((handle) => {
    const [px, py] = handle.pos(w, h, adj(object));
    return rotPt(x + (flipH ? w - px : px), y + (flipV ? h - py : py), x + w / 2, y + h / 2, rot);
  });
}

/** A point of the page in a shape's own coordinates. */
export function inShape({ x, y, w, h, rot = 0, flipH, flipV }: Placement, point: End): [x: number, y: number] {
  const local = rotPt(point.x, point.y, x + w / 2, y + h / 2, -rot);
  return [flipH ? x + w - local.x : local.x - x, flipV ? y + h - local.y : local.y - y];
}

interface Chosen {
  object: DrawingObject;
  placement: Placement;
}

/** What the marks of an object depend on, besides its place. Its text, which somebody may be typing, is nothing to them. */
const FORM = ['kind', 'geom', 'adj', 'path', 'flipH', 'flipV'];

function hasSameForm(before: DrawingObject, after: DrawingObject): boolean {
  const [old, now] = [before as unknown as Record<string, unknown>, after as unknown as Record<string, unknown>];
  return before.id === after.id && FORM.every((key) => old[key] === now[key]);
}

/** How far all of these have gone together since the marks were made; null when anything else about them has changed. */
function shiftBetween(before: readonly Chosen[], after: readonly Chosen[]): End | null {
  const [first] = before;
  const [now] = after;
  if (!first || !now || before.length !== after.length) return null;
  const shift = { x: now.placement.x - first.placement.x, y: now.placement.y - first.placement.y };
  const isSame = after.every(({ object, placement }, i) => {
    const old = before[i];
    if (!old || !hasSameForm(old.object, object)) return false;
    const { x, y } = old.placement;
    return (
      Math.abs(placement.x - x - shift.x) < 1e-6 &&
      Math.abs(placement.y - y - shift.y) < 1e-6 &&
      placement.w === old.placement.w &&
      placement.h === old.placement.h &&
      placement.rot === old.placement.rot
    );
  });
  return isSame ? shift : null;
}

/** The frames, grips and guides over a drawing. They are as large at any zoom, and no part of the page. */
export class Handles {
  readonly element: HTMLElement;
  private readonly holds = new WeakMap<Element, Hold>();
  private readonly guides = { across: this.guide('across'), down: this.guide('down') };
  /** A frame that is being drawn, or places to tie a line to. */
  private readonly passing = document.createElement('div');
  private readonly marks = document.createElement('div');
  /** What the marks were made for. */
  private shown: readonly Chosen[] = [];
  private readonly probe = document.createElement('div');

  constructor(layer: HTMLElement) {
    this.element = document.createElement('div');
    this.element.className = 'drawn-handles no-print';
    this.probe.className = 'drawn-probe';
    this.marks.className = 'drawn-marks';
    this.element.append(this.probe, this.passing, this.guides.across, this.guides.down, this.marks);
    layer.after(this.element);
  }

  /** Screen pixels for each point of the page. */
  scale = 1;

  /** Looks how large the page shows now. */
  measure(): void {
    this.scale = this.probe.getBoundingClientRect().width / PROBE || 1;
    this.element.style.setProperty('--scale', String(this.scale * 0.75));
  }

  /** Where a pointer is on the page. */
  pointAt({ clientX, clientY }: MouseEvent): End {
    const { left, top } = this.probe.getBoundingClientRect();
    return { x: (clientX - left) / this.scale, y: (clientY - top) / this.scale };
  }

  holdAt(event: Event): Hold | undefined {
    return event.target instanceof Element ? this.holds.get(event.target) : undefined;
  }

  private mark(className: string, hold: Hold | null, at?: End): HTMLElement {
    const element = document.createElement('i');
    element.className = className;
    if (at) Object.assign(element.style, { left: `${at.x}pt`, top: `${at.y}pt` });
    if (hold) this.holds.set(element, hold);
    return element;
  }

  private frame({ x, y, w, h, rot = 0 }: Placement, className = 'drawn-frame'): HTMLElement {
    const element = this.mark(className, null, { x, y });
    Object.assign(element.style, { width: `${w}pt`, height: `${h}pt`, transform: `rotate(${rot}deg)` });
    return element;
  }

  private grips(place: Placement, t: 'grip' | 'cut'): HTMLElement[] {
    return GRIPS.map((grip) => {
      const element = this.mark(`drawn-${t}`, { t, grip });
      const at = (side: number) => `${(side + 1) * 50}%`;
      Object.assign(element.style, {
        left: at(grip.across),
        top: at(grip.down),
        cursor: cursorOf(grip, place.rot ?? 0),
      });
      return element;
    });
  }

  /** Shows what can be done with the chosen objects. `lines` are those of a table. */
  show(chosen: readonly Chosen[], whole: Placement | null, lines: readonly TableLine[] = []): void {
    // While objects are dragged, their marks go along without a new layout.
    const shift = lines.length === 0 ? shiftBetween(this.shown, chosen) : null;
    if (shift) {
      this.marks.style.translate = `${shift.x}pt ${shift.y}pt`;
      return;
    }
    const marks: HTMLElement[] = [];
    const [only, ...others] = chosen;
    for (const { placement } of others.length > 0 ? chosen : []) marks.push(this.frame(placement));
    if (only && others.length === 0 && hasEnds(only.object)) {
      for (const [i, end] of endsOf(only.placement).entries()) {
        marks.push(this.mark('drawn-end', { t: 'end', end: i as 0 | 1 }, end));
      }
    } else if (whole) {
      const frame = this.frame(whole);
      for (const line of lines) {
        const mark = this.mark(`drawn-line ${line.way}`, { t: 'line', line });
        mark.style[line.way === 'column' ? 'left' : 'top'] = `${line.at}pt`;
        frame.append(mark);
      }
      frame.append(...this.grips(whole, 'grip'));
      if (chosen.every(({ object }) => canTurn(object))) frame.append(this.mark('drawn-turn', { t: 'turn' }));
      marks.push(frame);
    }
    if (only && others.length === 0) {
      for (const [index, point] of adjustPoints(only.object, only.placement).entries()) {
        marks.push(this.mark('drawn-adjust', { t: 'adjust', index }, point));
      }
    }
    this.put(marks, lines.length === 0 ? chosen : []);
  }

  private put(marks: readonly HTMLElement[], shown: readonly Chosen[]): void {
    this.shown = shown;
    this.marks.style.translate = '';
    this.marks.replaceChildren(...marks);
  }

  /** Shows how a picture is cut: the whole of it, and the frame that is left. */
  showCut(place: Placement, url: string, whole: Placement): void {
    const frame = this.frame(place, 'drawn-frame drawn-cutting');
    const image = document.createElement('img');
    image.src = url;
    image.alt = '';
    Object.assign(image.style, {
      left: `${whole.x}pt`,
      top: `${whole.y}pt`,
      width: `${whole.w}pt`,
      height: `${whole.h}pt`,
      scale: `${place.flipH ? -1 : 1} ${place.flipV ? -1 : 1}`,
    });
    frame.append(image, ...this.grips(place, 'cut'));
    this.put([frame], []);
  }

  /** A line over the whole page. It waits beside the page, as one that came and went would have all painted anew. */
  private guide(way: Guide['way']): HTMLElement {
    const line = this.mark(`drawn-guide ${way}`, null);
    line.style.translate = AWAY;
    return line;
  }

  showGuides(guides: readonly Guide[]): void {
    for (const way of ['across', 'down'] as const) {
      const at = guides.find((guide) => guide.way === way)?.at;
      const place = way === 'across' ? `0 ${at}pt` : `${at}pt`;
      this.guides[way].style.translate = at === undefined ? AWAY : place;
    }
    this.passing.replaceChildren();
  }

  showBand(band: Placement): void {
    this.passing.replaceChildren(this.frame(band, 'drawn-band'));
  }

  /** Shows where a line can be tied to an object. */
  showSites(sites: readonly Site[], tied: Site | undefined): void {
    this.passing.replaceChildren(
      ...sites.map((site) => this.mark(site === tied ? 'drawn-site tied' : 'drawn-site', null, site)),
    );
  }

  remove(): void {
    this.element.remove();
  }
}

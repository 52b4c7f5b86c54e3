/*
 * Makes new shapes, text boxes, connectors and freehand forms from pointer presses. A press starts
 * one of two sessions: a single drag or click for most tools, or a run of clicks for forms and
 * curves. Both take the objects and the next free id at the press, show the draft beside those
 * objects without adding it to them, and hand the outcome to the draft's callback, which gets null
 * when nothing was drawn.
 */
import type { Rect } from '../../core/geometry.ts';
import { drag } from '../../ui/drag.ts';
import { lineBetween } from '../geometry/geometry.ts';
import { getPreset } from '../geometry/presets.ts';
import type { PathCommand } from '../geometry/types.ts';
import type { Connector, DrawingObject, Fill, Shape } from '../model.ts';
import { boundsOf } from '../placement.ts';
import { type End, TIE_REACH, tiedNearby } from './connectors.ts';
import type { DrawingHost } from './host.ts';
import { constrained, rectBetween } from './points.ts';
import { highestId } from './records.ts';

/** What is drawn next: a shape or line of that geometry, a box for text, or a form of the user's own. */
export type DrawingTool =
  | { kind: 'shape'; geom: string }
  | { kind: 'line'; geom: string; arrow?: boolean }
  | { kind: 'textBox' }
  | { kind: 'freeform' }
  | { kind: 'curve' };

const ACCENT: Fill = { t: 'solid', c: '#4F81BD', a: 1, ref: { scheme: 'accent1' } };
const WHITE: Fill = { t: 'solid', c: '#FFFFFF', a: 1, ref: { scheme: 'lt1' } };
const DARKER = { c: '#385D8A', a: 1, ref: { scheme: 'accent1', mods: [{ name: 'shade', val: 50_000 }] } };
const OUTLINE = { ...DARKER, w: 1, dash: 'solid' };

/** The size of what is drawn with a mere click. */
const STANDARD: Rect = { x: 0, y: 0, w: 96, h: 72 };

const newText = (fill?: Fill): Shape['text'] => ({
  ...(fill && { anchor: 'ctr' }),
  paragraphs: [{ props: fill ? { align: 'ctr' } : {}, runs: [], endProps: fill ? { fill } : {} }],
});

function newShape(id: string, geom: string, rect: Rect): Shape {
  const name = `${getPreset(geom).label} ${id}`;
  return { kind: 'shape', id, name, ...rect, geom, fill: ACCENT, line: OUTLINE, text: newText(WHITE) };
}

function newTextBox(id: string, rect: Rect, isClick: boolean): Shape {
  // A box made by a click doesn't wrap its text, while one that was dragged out does. The plain
  // paragraph replaces the one from newText, so it has no endProps.
  const text = { ...newText(), wrap: !isClick, fit: { t: 'shape' as const }, paragraphs: [{ props: {}, runs: [] }] };
  return { kind: 'shape', id, name: `Text Box ${id}`, ...rect, geom: 'rect', fill: { t: 'none' }, textBox: true, text };
}

const ARROW = { tail: { type: 'triangle', w: 'med', len: 'med' } };

function newLine(id: string, { geom, arrow }: { geom: string; arrow?: boolean }, from: End, to: End): Connector {
  const place = lineBetween([
    [from.x, from.y],
    [to.x, to.y],
  ]);
  // ACCENT is spread over OUTLINE to replace its colour and reference, while width and dash stay.
  // Its t belongs to a fill, so it is blanked.
  return {
    kind: 'connector',
    id,
    name: `${getPreset(geom).label} ${id}`,
    ...place,
    geom,
    line: { ...OUTLINE, ...ACCENT, t: undefined, ...(arrow && ARROW) },
  };
}

/** Runs a smooth curve through points. */
function curveThrough(points: readonly End[], isClosed: boolean): PathCommand[] {
  // Past the ends a closed curve goes on round to the other end, while an open one repeats its end
  // point.
  const at = (i: number): End => {
    const n = points.length;
    const index = isClosed ? (i + n) % n : Math.min(n - 1, Math.max(0, i));
    return points[index] ?? { x: 0, y: 0 };
  };
  return Array.from({ length: points.length - (isClosed ? 0 : 1) }, (_, i) => {
    const [before, from, to, after] = [at(i - 1), at(i), at(i + 1), at(i + 2)];
    // The handles lie a sixth of the way between each point's neighbours, which makes neighbouring
    // pieces meet without a kink. For an open curve through (0,0), (60,0) and (60,60), the first
    // piece leaves by (10,0) and arrives by (50,-10).
    const leave = [from.x + (to.x - before.x) / 6, from.y + (to.y - before.y) / 6] as const;
    const arrive = [to.x - (after.x - from.x) / 6, to.y - (after.y - from.y) / 6] as const;
    return ['C', ...leave, ...arrive, to.x, to.y];
  });
}

/** A form through points of the page. One that ends where it began is filled. */
export function formThrough(id: string, points: readonly End[], kind: 'freeform' | 'curve', reach = 0): Shape {
  const [first, last] = [points[0], points.at(-1)];
  // Closing takes at least three corners and a last point back near the first. With the default
  // reach of 0 the two must coincide.
  const isClosed = points.length > 3 && first && last ? Math.hypot(first.x - last.x, first.y - last.y) <= reach : false;
  // The last point of a closed form only repeats the first, so it is dropped, and Z or the curve's
  // last piece leads back.
  const corners = isClosed ? points.slice(0, -1) : points;
  const box = boundsOf(corners.map(({ x, y }) => ({ x, y, w: 0, h: 0 })));
  // The path is told from the box's own corner, so moving the object leaves its commands alone.
  const local = corners.map(({ x, y }) => ({ x: x - box.x, y: y - box.y }));
  const lines = local.slice(1).map(({ x, y }): PathCommand => ['L', x, y]);
  const way = kind === 'curve' ? curveThrough(local, isClosed) : lines;
  const cmds: PathCommand[] = [
    ['M', local[0]?.x ?? 0, local[0]?.y ?? 0],
    ...way,
    ...(isClosed ? [['Z'] as PathCommand] : []),
  ];
  return {
    kind: 'shape',
    id,
    name: `${kind === 'curve' ? 'Curve' : 'Freeform'} ${id}`,
    ...box,
    geom: 'custom',
    path: { paths: [{ w: box.w, h: box.h, cmds, fill: isClosed ? 'norm' : 'none' }] },
    fill: isClosed ? ACCENT : { t: 'none' },
    line: OUTLINE,
  };
}

export interface DrawingSession {
  /** Gives up what is being drawn. */
  cancel: () => void;
}

interface Draft {
  host: DrawingHost;
  pointAt: (event: MouseEvent) => End;
  /** Screen pixels for each point of the page. */
  scale: number;
  done: (object: DrawingObject | null) => void;
}

/** Draws by dragging, or in standard size by a click. Shift keeps the sides alike, or a line in a main direction. */
function dragOut(
  press: PointerEvent,
  tool: Extract<DrawingTool, { kind: 'shape' | 'line' | 'textBox' }>,
  draft: Draft,
): DrawingSession {
  const { host, pointAt, done } = draft;
  const objects = host.objects();
  const id = String(highestId(objects) + 1);
  const from = pointAt(press);
  const style = (object: DrawingObject) => host.style?.(object) ?? object;

  function drawn(to: End, isEven: boolean, isClick: boolean): DrawingObject {
    if (tool.kind === 'line') {
      const end = isClick ? { x: from.x + STANDARD.w, y: from.y + STANDARD.h } : isEven ? constrained(from, to) : to;
      // TIE_REACH is divided by the scale to give a distance on the page, so it feels the same at
      // any zoom. A click passes 0 instead.
      return style(tiedNearby(newLine(id, tool, from, end), objects, isClick ? 0 : TIE_REACH / draft.scale));
    }
    const side = Math.max(Math.abs(to.x - from.x), Math.abs(to.y - from.y));
    // Both sides take the longer distance, and the signs keep the direction of the drag. From
    // (10,10) to (40,-10) the side is 30 and the corner becomes (40,-20).
    const even = { x: from.x + Math.sign(to.x - from.x) * side, y: from.y + Math.sign(to.y - from.y) * side };
    const rect = isClick ? { ...STANDARD, ...from } : rectBetween(from, isEven ? even : to);
    return style(tool.kind === 'textBox' ? newTextBox(id, rect, isClick) : newShape(id, tool.geom, rect));
  }
  const cancel = () => {
    // Showing the host's objects again takes the draft off the page.
    host.drawing.show(host.objects());
    done(null);
  };
  drag(press, {
    capture: host.drawing.layer,
    cursor: 'crosshair',
    move: (event) => host.drawing.show([...objects, drawn(pointAt(event), event.shiftKey, false)]),
    up: (event, { moved }) => done(drawn(pointAt(event), event.shiftKey, !moved)),
    cancel,
  });
  press.preventDefault();
  return { cancel };
}

/** Draws by clicks, or along a drag, until a double click or Enter. */
function clickThrough(
  press: PointerEvent,
  kind: 'freeform' | 'curve',
  { host, pointAt, scale, done }: Draft,
): DrawingSession {
  const { drawing } = host;
  const objects = host.objects();
  const id = String(highestId(objects) + 1);
  const points: End[] = [pointAt(press)];
  // One signal holds all three window listeners, so a single abort removes them together.
  const listening = new AbortController();
  const { signal } = listening;
  const near = 8 / scale;
  // With no point to compare to, the distance is infinite, so a point is added whatever the gap.
  const distance = (a: End, b: End | undefined) => (b ? Math.hypot(a.x - b.x, a.y - b.y) : Infinity);

  function finish(): void {
    listening.abort();
    // A lone point makes no form. An emptied list ends here too, which is how giving up yields
    // null.
    const form = points.length > 1 ? formThrough(id, points, kind, near) : null;
    drawing.show(host.objects());
    done(form && (host.style?.(form) ?? form));
  }
  const add = (point: End, apart: number) => {
    if (distance(point, points.at(-1)) > apart) points.push(point);
  };
  const options = { signal, capture: true };
  window.addEventListener(
    'pointermove',
    (event) => {
      const point = pointAt(event);
      // While the button is held, points are kept only when more than 8 screen pixels apart. The
      // draft below also runs to the pointer, but that point isn't stored.
      if (event.buttons & 1) add(point, near);
      drawing.show([...objects, formThrough(id, [...points, point], kind)]);
    },
    options,
  );
  window.addEventListener(
    'pointerdown',
    (event) => {
      // A press outside the drawing ends the form and goes on to whatever it hit, since it isn't
      // stopped.
      if (!(event.target instanceof Node) || !drawing.layer.parentElement?.contains(event.target)) {
        finish();
        return;
      }
      event.preventDefault();
      event.stopPropagation();
      const point = pointAt(event);
      // This has to be measured before the point is added; afterwards the last point could be this
      // very one, at distance 0.
      const isRepeated = distance(point, points.at(-1)) < 2 / scale;
      add(point, 0);
      if (isRepeated || (points.length > 3 && distance(point, points[0]) < near)) finish();
    },
    options,
  );
  window.addEventListener(
    'keydown',
    (event) => {
      if (!['Enter', 'Escape', 'Backspace'].includes(event.key)) return;
      event.preventDefault();
      event.stopPropagation();
      // The first point stays, so the form can still go on from where it began.
      if (event.key === 'Backspace') points.length = Math.max(1, points.length - 1);
      else {
        // Emptying the points first makes finish hand over null, whereas Enter keeps what was
        // drawn.
        if (event.key === 'Escape') points.length = 0;
        finish();
      }
    },
    options,
  );
  press.preventDefault();
  return {
    cancel: () => {
      points.length = 0;
      finish();
    },
  };
}

export function draw(press: PointerEvent, tool: DrawingTool, draft: Draft): DrawingSession {
  return tool.kind === 'freeform' || tool.kind === 'curve'
    ? clickThrough(press, tool.kind, draft)
    : dragOut(press, tool, draft);
}

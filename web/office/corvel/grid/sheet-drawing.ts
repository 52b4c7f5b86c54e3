import { PX_PER_PT } from '../../suite/core/units.ts';
import type { DrawingObject, Placement } from '../../suite/drawing/model.ts';
import { Drawing } from '../../suite/drawing/paint/drawing.ts';
import type { Surroundings } from '../../suite/drawing/paint/surroundings.ts';
import { pagePicture } from '../../suite/picture/page-picture.ts';
import { edited } from '../../suite/source/origins.ts';
import type { Anchor, AnchoredObject, AnchorPoint } from '../model/drawings.ts';
import type { Sheet, Workbook } from '../model/workbook.ts';
import { paintChart } from '../objects/live-charts.ts';
import type { Grid } from './grid.ts';
import type { SheetMetrics } from './metrics.ts';
import type { Viewport } from './viewport.ts';

/** Points from the sheet's first corner. */
function positionOf(metrics: SheetMetrics, { r, c, x, y }: AnchorPoint): { x: number; y: number } {
  const within = (offset: number, length: number) => Math.min(offset, length / PX_PER_PT);
  return {
    x: metrics.columns.start(c) / PX_PER_PT + within(x, metrics.columns.length(c)),
    y: metrics.rows.start(r) / PX_PER_PT + within(y, metrics.rows.length(r)),
  };
}

function placeOf(metrics: SheetMetrics, anchor: Anchor): { x: number; y: number; w: number; h: number } {
  if (anchor.type === 'sheet') return anchor;
  const from = positionOf(metrics, anchor.from);
  if (anchor.type === 'cell') return { ...from, w: anchor.w, h: anchor.h };
  const to = positionOf(metrics, anchor.to);
  return { ...from, w: Math.max(0, to.x - from.x), h: Math.max(0, to.y - from.y) };
}

/** Whether an object lies more on its side than upright. */
const isSteep = ({ rot = 0 }: Placement) => Math.abs(Math.sin((rot * Math.PI) / 180)) > Math.SQRT1_2;

/** The object where its anchor puts it now. One that lies on its side is stored as if it stood. */
export function placedObject(metrics: SheetMetrics, { anchor, object }: AnchoredObject): DrawingObject {
  const { x, y, w, h } = placeOf(metrics, anchor);
  const place =
    isSteep(object) && anchor.type === 'cells'
      ? { x: x + (w - h) / 2, y: y + (h - w) / 2, w: h, h: w }
      : { x, y, w, h };
  return edited(object, place);
}

/** An anchor of the same kind that holds an object where it lies. */
export function anchorFor(
  metrics: SheetMetrics,
  object: Placement,
  type: Anchor['type'],
  keep?: 'size' | 'place',
): Anchor {
  const { w, h } = isSteep(object) && type === 'cells' ? { w: object.h, h: object.w } : object;
  const x = Math.max(0, object.x + (object.w - w) / 2);
  const y = Math.max(0, object.y + (object.h - h) / 2);
  if (type === 'sheet') return { type, x, y, w, h };
  const point = (px: number, py: number): AnchorPoint => {
    const [c, r] = [metrics.columns.at(px * PX_PER_PT), metrics.rows.at(py * PX_PER_PT)];
    return { r, c, x: px - metrics.columns.start(c) / PX_PER_PT, y: py - metrics.rows.start(r) / PX_PER_PT };
  };
  if (type === 'cell') return { type, from: point(x, y), w, h };
  return { type, from: point(x, y), to: point(x + w, y + h), ...(keep && { keep }) };
}

export function surroundingsOf(wb: Workbook): Surroundings {
  return { ...(wb.theme && { theme: wb.theme }), chart: (object) => paintChart(wb, object) };
}

/** Points. */
const NEAR = 0.1;

export interface Layer {
  clip: HTMLElement;
  /** What lies on the sheet, as large as that shows. */
  page: HTMLElement;
  drawing: Drawing;
}

/** Pictures, shapes and charts over the cells, in each part of the window that scrolls by itself. */
export class SheetDrawing {
  private readonly grid: Grid;
  private readonly layers: Layer[] = [];
  private book: Workbook | null = null;
  private shown: { list: readonly AnchoredObject[]; metrics: SheetMetrics; objects: DrawingObject[] } | null = null;
  /** Hears of each layer, whose number differs with the frozen panes. */
  onLayer: (layer: Layer) => void = () => {};
  /** Hears that the objects are in their places. */
  onPlace: () => void = () => {};

  constructor(grid: Grid) {
    this.grid = grid;
    grid.onPaint((viewport) => this.place(viewport));
  }

  /** The objects of the shown sheet where they lie on it now, in points. */
  get objects(): readonly DrawingObject[] {
    const { drawing: list } = this.grid.sheet();
    const { metrics } = this.grid.viewport;
    if (this.shown?.list === list && this.shown.metrics === metrics) return this.shown.objects;
    const before = new Map(this.shown?.list.map((anchored, i) => [anchored, this.shown?.objects[i]]));
    const objects = list.map((anchored) => {
      const next = placedObject(metrics, anchored);
      const old = before.get(anchored);
      // Anchors count in whole units of the file, by which nobody sees a difference.
      const stays = old && (['x', 'y', 'w', 'h'] as const).every((key) => Math.abs(old[key] - next[key]) < NEAR);
      return stays ? old : next;
    });
    this.shown = { list, metrics, objects };
    return objects;
  }

  /** Takes over a list that was made from objects which show already, as while their text is typed. */
  adopt(list: readonly AnchoredObject[], objects: readonly DrawingObject[]): void {
    this.shown = { list, metrics: this.grid.viewport.metrics, objects: [...objects] };
  }

  private layer(i: number, wb: Workbook): Layer {
    const known = this.layers[i];
    if (known) return known;
    const clip = document.createElement('div');
    clip.className = 'grid-objects';
    const page = clip.appendChild(document.createElement('div'));
    this.grid.element.append(clip);
    const element = page.appendChild(document.createElement('div'));
    const layer = { clip, page, drawing: new Drawing(element, surroundingsOf(wb)) };
    this.layers[i] = layer;
    this.onLayer(layer);
    return layer;
  }

  /** Draws all objects anew, as when the cells behind charts have changed. */
  redraw(): void {
    for (const { drawing } of this.layers) drawing.redraw();
  }

  private place(viewport: Viewport): void {
    const { sheet, metrics, panes, zoom } = viewport;
    if (this.book !== sheet.wb) {
      this.book = sheet.wb;
      for (const { drawing } of this.layers) drawing.surround(surroundingsOf(sheet.wb));
    }
    for (const [i, { clip }] of this.layers.entries()) clip.hidden = i >= panes.length;
    for (const [i, pane] of panes.entries()) {
      const { clip, page, drawing } = this.layer(i, sheet.wb);
      Object.assign(clip.style, {
        left: `${pane.clip.x}px`,
        top: `${pane.clip.y}px`,
        width: `${pane.clip.w}px`,
        height: `${pane.clip.h}px`,
      });
      const x = pane.x - pane.clip.x - metrics.columns.start(pane.range.c1) * zoom;
      const y = pane.y - pane.clip.y - metrics.rows.start(pane.range.r1) * zoom;
      page.style.transform = `translate(${x}px, ${y}px) scale(${zoom})`;
      drawing.show(this.objects);
    }
    this.onPlace();
  }
}

/** The objects over a part of a sheet, for paper. Null when there are none. */
export async function drawingPicture(
  sheet: Sheet,
  metrics: SheetMetrics,
  { x, y, w, h }: { x: number; y: number; w: number; h: number },
  scale: number,
): Promise<HTMLCanvasElement | null> {
  if (sheet.drawing.length === 0) return null;
  const page = document.createElement('div');
  const layer = page.appendChild(document.createElement('div'));
  Object.assign(page.style, { position: 'relative', width: `${w}px`, height: `${h}px`, overflow: 'hidden' });
  const drawing = new Drawing(layer, { ...surroundingsOf(sheet.wb), still: true });
  drawing.show(sheet.drawing.map((object) => placedObject(metrics, object)));
  layer.style.transform = `translate(${-x}px, ${-y}px)`;
  const holder = document.createElement('div');
  holder.style.cssText = 'position:fixed;left:-99999px;top:0';
  holder.append(page);
  document.body.append(holder);
  try {
    return await pagePicture(page, { width: w, height: h, scale, background: 'transparent' });
  } finally {
    drawing.close();
    holder.remove();
  }
}

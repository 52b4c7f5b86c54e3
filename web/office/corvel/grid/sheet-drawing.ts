import { chartPainter } from '../../suite/charts/document-charts.ts';
import { PX_PER_PT } from '../../suite/core/units.ts';
import type { DrawingObject } from '../../suite/drawing/model.ts';
import { Drawing } from '../../suite/drawing/paint/drawing.ts';
import type { Surroundings } from '../../suite/drawing/paint/surroundings.ts';
import { placedAt } from '../../suite/drawing/placement.ts';
import { pagePicture } from '../../suite/picture/page-picture.ts';
import type { Anchor, AnchoredObject, AnchorPoint } from '../model/drawings.ts';
import type { Sheet, Workbook } from '../model/workbook.ts';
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

/** The object where its anchor puts it now. One that lies on its side is stored as if it stood. */
export function placedObject(metrics: SheetMetrics, { anchor, object }: AnchoredObject): DrawingObject {
  const { x, y, w, h } = placeOf(metrics, anchor);
  const isSteep = Math.abs(Math.sin(((object.rot ?? 0) * Math.PI) / 180)) > Math.SQRT1_2;
  if (!isSteep || anchor.type !== 'cells') return placedAt(object, { ...object, x, y, w, h });
  return placedAt(object, { ...object, x: x + (w - h) / 2, y: y + (h - w) / 2, w: h, h: w });
}

export function surroundingsOf({ pkg, theme }: Workbook): Surroundings {
  return { ...(theme && { theme }), chart: chartPainter(pkg, theme ?? undefined) };
}

interface Layer {
  clip: HTMLElement;
  drawing: Drawing;
}

/** Pictures, shapes and charts over the cells, in each part of the window that scrolls by itself. */
export class SheetDrawing {
  private readonly grid: Grid;
  private readonly layers: Layer[] = [];
  private book: Workbook | null = null;
  private shown: { objects: readonly AnchoredObject[]; metrics: SheetMetrics } | null = null;
  private placed: readonly DrawingObject[] = [];

  constructor(grid: Grid) {
    this.grid = grid;
    grid.onPaint((viewport) => this.place(viewport));
  }

  private layer(i: number, wb: Workbook): Layer {
    const known = this.layers[i];
    if (known) return known;
    const clip = document.createElement('div');
    clip.className = 'grid-objects';
    const element = clip.appendChild(document.createElement('div'));
    this.grid.element.insertBefore(clip, this.grid.bars.element);
    const layer = { clip, drawing: new Drawing(element, surroundingsOf(wb)) };
    this.layers[i] = layer;
    return layer;
  }

  private place(viewport: Viewport): void {
    const { sheet, metrics, panes, zoom } = viewport;
    const isNew = this.shown?.objects !== sheet.drawing || this.shown.metrics !== metrics;
    if (isNew) {
      this.shown = { objects: sheet.drawing, metrics };
      this.placed = sheet.drawing.map((object) => placedObject(metrics, object));
    }
    if (this.book !== sheet.wb) {
      this.book = sheet.wb;
      for (const { drawing } of this.layers) drawing.surround(surroundingsOf(sheet.wb));
    }
    const count = sheet.drawing.length > 0 ? panes.length : 0;
    for (const [i, { clip }] of this.layers.entries()) clip.hidden = i >= count;
    for (const [i, pane] of panes.slice(0, count).entries()) {
      const { clip, drawing } = this.layer(i, sheet.wb);
      Object.assign(clip.style, {
        left: `${pane.clip.x}px`,
        top: `${pane.clip.y}px`,
        width: `${pane.clip.w}px`,
        height: `${pane.clip.h}px`,
      });
      const x = pane.x - pane.clip.x - metrics.columns.start(pane.range.c1) * zoom;
      const y = pane.y - pane.clip.y - metrics.rows.start(pane.range.r1) * zoom;
      drawing.layer.style.transform = `translate(${x}px, ${y}px) scale(${zoom})`;
      drawing.show(this.placed);
    }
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

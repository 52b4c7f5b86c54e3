import type { SheetRange } from '../model/ranges.ts';
import type { SheetMetrics } from './metrics.ts';
import type { CellPainter } from './painter.ts';

/** In pixels of the canvas. */
const HEIGHT = 512;
const MOST = 12;

/** The part of a sheet that a pane shows, in pixels of the canvas from the sheet's first corner. */
export interface PaintWindow {
  x: number;
  y: number;
  w: number;
  h: number;
  /** Pixels of the canvas for one at 100 %. */
  scale: number;
}

interface Band {
  canvas: HTMLCanvasElement;
  used: number;
}

/**
 * Keeps stretches of painted cells, so that scrolling mostly copies pictures. While nothing else is to do, the next ones
 * are painted ahead. It knows one state of a sheet.
 */
export class PaintedBands {
  private readonly painter: CellPainter;
  private readonly metrics: SheetMetrics;
  private readonly bands = new Map<string, Band>();
  private turn = 0;
  private idle = 0;
  private last = 0;

  constructor(painter: CellPainter, metrics: SheetMetrics) {
    this.painter = painter;
    this.metrics = metrics;
  }

  draw(context: CanvasRenderingContext2D, window: PaintWindow, left: number, top: number): void {
    const [first, last] = [Math.floor(window.y / HEIGHT), Math.floor((window.y + window.h - 1) / HEIGHT)];
    this.turn++;
    for (let band = first; band <= last; band++) {
      const from = Math.max(window.y, band * HEIGHT);
      const to = Math.min(window.y + window.h, (band + 1) * HEIGHT);
      const canvas = this.band(band, window);
      context.drawImage(
        canvas,
        0,
        from - band * HEIGHT,
        window.w,
        to - from,
        left,
        top + from - window.y,
        window.w,
        to - from,
      );
    }
    this.prepare(window, window.y < this.last ? [first - 1, last + 1] : [last + 1, first - 1, last + 2]);
    this.last = window.y;
  }

  close(): void {
    cancelIdleCallback(this.idle);
    this.bands.clear();
  }

  private prepare(window: PaintWindow, wanted: readonly number[]): void {
    cancelIdleCallback(this.idle);
    const next = wanted.find((band) => band >= 0 && !this.bands.has(keyOf(band, window)));
    if (next === undefined) return;
    this.idle = requestIdleCallback(() => {
      this.band(next, window);
      this.prepare(window, wanted);
    });
  }

  private band(number: number, window: PaintWindow): HTMLCanvasElement {
    const key = keyOf(number, window);
    const known = this.bands.get(key);
    if (known) {
      known.used = this.turn;
      return known.canvas;
    }
    const canvas = this.free() ?? document.createElement('canvas');
    if (canvas.width !== window.w || canvas.height !== HEIGHT) [canvas.width, canvas.height] = [window.w, HEIGHT];
    const context = canvas.getContext('2d', { alpha: false });
    if (context) this.paint(context, number * HEIGHT, window);
    this.bands.set(key, { canvas, used: this.turn });
    return canvas;
  }

  /** The canvas of the band that has not been seen for the longest time. */
  private free(): HTMLCanvasElement | null {
    if (this.bands.size < MOST) return null;
    const [key, band] = Array.from(this.bands).reduce((oldest, next) =>
      next[1].used < oldest[1].used ? next : oldest,
    );
    this.bands.delete(key);
    return band.canvas;
  }

  private paint(context: CanvasRenderingContext2D, top: number, { x, w, scale }: PaintWindow): void {
    const { rows, columns } = this.metrics;
    // What lies beside the band has edges and texts that reach into it.
    const range: SheetRange = {
      r1: Math.max(0, rows.at(top / scale) - 1),
      c1: columns.at(x / scale),
      r2: rows.at((top + HEIGHT) / scale) + 1,
      c2: columns.at((x + w) / scale),
    };
    context.fillStyle = '#FFFFFF';
    context.fillRect(0, 0, w, HEIGHT);
    this.painter.paint(context, {
      range: { ...range, r2: Math.min(range.r2, 1_048_575) },
      scale,
      x: Math.round(columns.start(range.c1) * scale) - x,
      y: Math.round(rows.start(range.r1) * scale) - top,
    });
  }
}

const keyOf = (band: number, { x, w, scale }: PaintWindow): string => `${band} ${x} ${w} ${scale}`;

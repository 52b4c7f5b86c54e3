/*
 * Paints the visible cells of one sheet to a canvas and keeps the scroll bars in step with them.
 * Whatever changes ends in one scheduled animation frame, which fits the bars, draws the panes
 * with their selection and marks, then the headings and the lines of frozen panes, and last calls
 * the listeners with the same viewport. Two caches carry the state: the prepared record holds
 * metrics, looks and painted bands until contents change or another sheet is shown, and the
 * viewport lasts until the next schedule. Scroll positions are kept by sheet in unzoomed units,
 * while the bars work in zoomed pixels and the canvas in device pixels.
 */
import { clamp } from '../../../../src/common/clamp.ts';
import type { CorvelPage } from '../../suite/contract/corvel.ts';
import { bus } from '../../suite/core/bus.ts';
import { h } from '../../suite/core/dom.ts';
import { lookColor, onLook } from '../../suite/core/look-colors.ts';
import type { Cell } from '../model/cell.ts';
import {
  columnName,
  contains,
  intersection,
  LAST_COLUMN,
  LAST_ROW,
  type SheetRange,
  wholeColumns,
  wholeRows,
} from '../model/ranges.ts';
import type { Sheet, Workbook, WorkbookChanges } from '../model/workbook.ts';
import type { Workspace } from '../workspace.ts';
import { SheetExtras } from './sheet-extras.ts';
import { forgetWidths } from './fonts.ts';
import { PaintedBands } from './bands.ts';
import { Looks } from './looks.ts';
import { SheetMetrics } from './metrics.ts';
import { CellPainter } from './painter.ts';
import { shownHeight } from './row-heights.ts';
import { ScrollBars } from './scroll-bars.ts';
import { type Box, type Pane, Viewport } from './viewport.ts';

const GRID_LINES = '#DADDE2';
/**
 * In percent, like the zoom of a sheet's view.
 */
const [LEAST_ZOOM, MOST_ZOOM] = [10, 400];

/** A frame around cells: what was copied, or what a formula names. */
export interface Mark {
  /**
   * A mark is drawn only while this very sheet object is the one shown.
   */
  sheet: Sheet;
  range: SheetRange;
  color: string;
  dashed?: boolean;
}

/** What is worked out once for a state of the sheet. */
interface Prepared {
  sheet: Sheet;
  metrics: SheetMetrics;
  looks: Looks;
  /**
   * Has to be closed before the record is dropped, which is why the record is cleared through
   * forget alone.
   */
  bands: PaintedBands;
  /**
   * Null for a sheet without used cells; the bars then count from the first row and column.
   */
  used: SheetRange | null;
}

/** The cells of the shown sheet on one canvas, with headings and selection. */
export class Grid {
  readonly element: HTMLElement;
  readonly bars: ScrollBars;
  private readonly workspace: Workspace;
  private readonly canvas = h('canvas', { class: 'grid-cells', 'aria-hidden': 'true' });
  /**
   * The distance from the sheet's origin at a zoom of 100, so a change of zoom keeps the same
   * cells in the corner. A sheet without an entry starts at the origin, and the weak keys let
   * removed sheets be collected.
   */
  private readonly scrolls = new WeakMap<Sheet, { x: number; y: number }>();
  private readonly painted = new Set<(viewport: Viewport) => void>();
  /**
   * Belongs to one sheet and is replaced as soon as another one is shown.
   */
  private prepared: Prepared | null = null;
  /**
   * Null when something has changed since it was worked out; the getter then builds it anew.
   */
  private view: Viewport | null = null;
  /**
   * The id of the requested animation frame, or 0 when none is pending.
   */
  private frame = 0;
  /** There is nothing to fill while somebody types. */
  isEditing = false;
  /** Further frames, by whoever shows them. */
  readonly marks = new Map<string, readonly Mark[]>();

  constructor(element: HTMLElement, workspace: Workspace) {
    this.element = element;
    this.workspace = workspace;
    // The bars report zoomed pixels, which are divided by the zoom before they are kept: 300
    // pixels at 150 percent become 200.
    this.bars = new ScrollBars(() => {
      const { zoom } = this;
      const { x, y } = this.bars.scroll;
      this.scrolls.set(this.sheet(), { x: x / zoom, y: y / zoom });
      this.schedule();
    });
    element.append(this.canvas, this.bars.element);
    new ResizeObserver(() => this.schedule()).observe(element);
    // Texts measured before a font arrived have the widths of its substitute. The widths go first,
    // so that the full paint measures and lays out anew.
    document.fonts.addEventListener('loadingdone', () => {
      forgetWidths();
      this.paint(true);
    });
    onLook(() => this.schedule());
    workspace.on((event, changes) => {
      // A selection is drawn over the finished bands, so metrics, looks and bands can all stay.
      if (event === 'selection') this.schedule();
      else if (event === 'content' && changes) this.changed(changes);
      else this.paint(true);
    });
  }

  /** Hears of every frame, to place what lies over the cells. */
  onPaint(listener: (viewport: Viewport) => void): void {
    this.painted.add(listener);
  }

  sheet(): Sheet {
    return this.workspace.sheet;
  }

  get wb(): Workbook {
    return this.workspace.wb;
  }

  get zoom(): number {
    return this.sheet().view.zoom / 100;
  }

  setZoom(percent: number): void {
    const sheet = this.sheet();
    // A result that is not finite, or equal to the present zoom, ends here without a frame and
    // without an event.
    const zoom = clamp(Math.round(percent), LEAST_ZOOM, MOST_ZOOM);
    if (!Number.isFinite(zoom) || zoom === sheet.view.zoom) return;
    sheet.view = { ...sheet.view, zoom };
    // The prepared record stays, since its metrics are unzoomed; only the viewport depends on the
    // zoom.
    this.schedule();
    bus.emit('zoom');
  }

  /** Paints in the next frame; `full` when cells, heights or formats may have changed. */
  paint(full = false): void {
    // Without this the next frame reuses the painted bands, and changed cells would keep their old
    // picture.
    if (full) this.forget();
    this.schedule();
  }

  /** Other contents seldom move anything: working out all rows anew would hold up typing in a long sheet. */
  private changed({ cells, formats, structure, others }: WorkbookChanges): void {
    // Keeps the row and column metrics when an edit leaves the heights of the touched rows as they
    // were, and falls back to a full paint for changes of structure, for those counted as others,
    // and for more than 1000 places. Looks and bands are made anew in either case, so the new
    // contents do show.
    const { prepared } = this;
    // Changes on other sheets drop out here; with no place left, the metrics of the shown sheet
    // are kept.
    const places = [...cells, ...formats].filter(({ sheet }) => sheet === prepared?.sheet);
    if (!prepared || structure || others || places.length > 1000) {
      this.paint(true);
      return;
    }
    const { sheet, metrics, looks, used } = prepared;
    // A row is compared once, however many of its cells changed. Its height by the new contents is
    // set against the one that the metrics still hold.
    const isMoved = [...new Set(places.map(({ r }) => r))].some((r) => {
      const row = sheet.rows[r];
      return row && shownHeight(sheet, row, r, looks) !== metrics.rows.length(r);
    });
    // Has to come before prepare, which would otherwise find the old record for this sheet and
    // return it with the old bands.
    this.forget();
    // The used range can only grow here: with contents down to row index 40, an edit at 52 gives
    // 52, while clearing the last cell leaves 40 until the next full preparation. This spares a
    // search through the sheet.
    const reach = (side: 'r' | 'c', last: number | undefined) =>
      Math.max(last ?? 0, ...places.map((place) => place[side]));
    // When a row did change its height nothing is prepared here, and the next reader works out all
    // metrics anew.
    if (!isMoved) this.prepare({ metrics, used: { r1: 0, c1: 0, r2: reach('r', used?.r2), c2: reach('c', used?.c2) } });
    this.schedule();
  }

  /**
   * Leaves the cached viewport alone, so callers go on to schedule, which drops it.
   */
  private forget(): void {
    this.prepared?.bands.close();
    this.prepared = null;
  }

  private schedule(): void {
    // Dropped even when a frame is already pending, since somebody may ask for the viewport before
    // that frame comes.
    this.view = null;
    // Any number of changes before the next frame lead to a single drawing.
    if (this.frame) return;
    this.frame = requestAnimationFrame(() => {
      // Cleared before drawing, so that a change made by a listener during the drawing can ask for
      // another frame.
      this.frame = 0;
      this.draw();
    });
  }

  /**
   * Returns the record of the shown sheet, making it when there is none. What is handed in as
   * known replaces only the metrics and the used range; the rest is built anew, as it may depend
   * on changed cells.
   */
  private prepare(known?: Pick<Prepared, 'metrics' | 'used'>): Prepared {
    const sheet = this.sheet();
    if (this.prepared?.sheet === sheet) return this.prepared;
    this.forget();
    const looks = new Looks(sheet.wb);
    // Row heights depend on formats, so the metrics get them through the same looks that the
    // painter uses.
    const metrics = known?.metrics ?? new SheetMetrics(sheet, (row, r) => shownHeight(sheet, row, r, looks));
    const extras = new SheetExtras(sheet);
    const { calculator } = sheet.wb;
    const painter = new CellPainter(sheet, metrics, looks, {
      gridLines: sheet.view.gridLines ? GRID_LINES : null,
      extras: (r, c, cell) => extras.at(r, c, cell),
      ...(sheet.view.formulas && {
        // Handed over only while the view shows formulas. The cell's place goes along with the
        // formula, since the text shown can depend on it.
        formula: (cell: Cell, r: number, c: number) =>
          `=${(cell.f && calculator?.shown(cell.f, { sheet, r, c })) ?? ''}`,
      }),
    });
    this.prepared = {
      sheet,
      metrics,
      looks,
      bands: new PaintedBands(painter, metrics),
      used: known?.used ?? sheet.used(),
    };
    return this.prepared;
  }

  /** Where everything lies right now. */
  get viewport(): Viewport {
    // Mouse handling, keyboard and painting can read this often: it is built once and then shared
    // until the next schedule.
    if (this.view) return this.view;
    const { sheet, metrics } = this.prepare();
    // The size comes from the bars' element rather than the canvas, because the canvas is only
    // adjusted during drawing.
    const { clientWidth: width, clientHeight: height } = this.bars.element;
    const scroll = this.scrolls.get(sheet) ?? { x: 0, y: 0 };
    this.view = new Viewport(sheet, metrics, { width, height }, scroll, window.devicePixelRatio || 1);
    return this.view;
  }

  /** The bars reach a little beyond the contents, and further as the user goes on. */
  private fitBars(): void {
    // Works in unzoomed units and multiplies by the zoom only for the bars. It runs at the start
    // of a drawing, so the range of the bars follows both edits and scrolling.
    const { metrics, used } = this.prepare();
    const { viewport, zoom } = this;
    const { width, height, scrollX, scrollY } = viewport;
    // Half a window is left beyond the contents or the visible end, whichever is further. With
    // contents up to 1000 and a window of 600 at full size, the end is 1300 at first; scrolled to
    // 700 it is 1600. The sheet's total is the limit.
    const reach = (end: number, scroll: number, size: number, total: number) =>
      Math.min(total, Math.max(end, scroll + size / zoom) + size / zoom / 2);
    // The start of the column after the last used one is the end of the contents.
    const right = reach(metrics.columns.start((used?.c2 ?? 0) + 1), scrollX, width, metrics.columns.total);
    const bottom = reach(metrics.rows.start((used?.r2 ?? 0) + 1), scrollY, height, metrics.rows.total);
    this.bars.resize(right * zoom + viewport.headingWidth, bottom * zoom + viewport.headingHeight);
    // The bars are resized first, since the wanted position may lie beyond their former end. A
    // difference below one pixel is ignored, or mere rounding would move the bars again in one
    // frame after another.
    const wanted = { x: scrollX * zoom, y: scrollY * zoom };
    const { scroll } = this.bars;
    if (Math.abs(scroll.x - wanted.x) >= 1 || Math.abs(scroll.y - wanted.y) >= 1) this.bars.move(wanted);
  }

  resetScroll(): void {
    // Without an entry the viewport falls back to the origin.
    this.scrolls.delete(this.sheet());
    this.schedule();
  }

  scrollTo(r: number, c: number): void {
    // The present viewport works out the new position, which is only stored here; the bars follow
    // in the next frame.
    this.scrolls.set(this.sheet(), this.viewport.scrollTo(r, c));
    this.schedule();
  }

  select(r: number, c: number): void {
    // Selects before scrolling, so the frame that follows shows both.
    this.workspace.selectCell(r, c);
    this.scrollTo(r, c);
  }

  sel(): ReturnType<CorvelPage['grid']['sel']> {
    return this.sheet().selection;
  }

  ranges(): SheetRange[] {
    return this.sheet().selection.ranges;
  }

  guardProtect(action: string): boolean {
    return this.workspace.isForbidden(action as 'formatCells');
  }

  /* ---------------------------------------------------------------- painting */

  /** The cells as they show. */
  get picture(): HTMLCanvasElement {
    return this.canvas;
  }

  /** Paints at once. */
  draw(): void {
    const { clientWidth: width, clientHeight: height } = this.bars.element;
    // A hidden grid has no size. The canvas keeps its last picture then, and the resize observer
    // asks for a frame when the size returns.
    if (width === 0 || height === 0) return;
    this.fitBars();
    const ratio = window.devicePixelRatio || 1;
    // The canvas has as many pixels as the screen gives its area: 800 wide at a ratio of 1.5 makes
    // 1200. The style below keeps it at 800 on the page.
    const [w, height2] = [Math.round(width * ratio), Math.round(height * ratio)];
    // Setting the size of a canvas clears it and resets its context, even to the same value, so
    // this happens only on a real change.
    if (this.canvas.width !== w || this.canvas.height !== height2) {
      this.canvas.width = w;
      this.canvas.height = height2;
      this.canvas.style.width = `${width}px`;
      this.canvas.style.height = `${height}px`;
    }
    const context = this.canvas.getContext('2d', { alpha: false });
    if (!context) return;
    const { viewport } = this;
    const { bands } = this.prepare();
    // Covers the whole canvas first, which also erases the last frame and stays visible where the
    // sheet ends before the window does.
    context.fillStyle = lookColor('desk', '#e6e9ee');
    context.fillRect(0, 0, w, height2);
    for (const pane of viewport.panes) this.drawPane(context, bands, viewport, pane, ratio);
    this.drawHeadings(context, viewport, ratio);
    this.drawFrozenLines(context, viewport, ratio);
    // Comes last, when canvas and bars agree with the viewport that the listeners receive.
    for (const listener of this.painted) listener(viewport);
  }

  private drawPane(
    context: CanvasRenderingContext2D,
    bands: PaintedBands,
    viewport: Viewport,
    pane: Pane,
    ratio: number,
  ): void {
    const { clip, range } = pane;
    const { metrics, zoom } = viewport;
    // From here on the measures are device pixels, rounded so that the bands are copied without
    // blurring.
    const [left, top] = [Math.round(clip.x * ratio), Math.round(clip.y * ratio)];
    const end = viewport.boxIn(pane, range);
    // The pane is cut off where its cells end, so at the far edge of a sheet nothing is drawn over
    // the background.
    const [w, height] = [
      Math.round(Math.min(clip.w, end.x + end.w - clip.x) * ratio),
      Math.round(Math.min(clip.h, end.y + end.h - clip.y) * ratio),
    ];
    if (w <= 0 || height <= 0) return;
    const scale = zoom * ratio;
    // The place within the whole scaled sheet that belongs in the pane's upper left corner. With a
    // clip at 40, a pane at 30, a ratio of 2 and a first column starting at 100 at full size, it
    // is 20 + 200 = 220.
    const x = Math.round((clip.x - pane.x) * ratio + metrics.columns.start(range.c1) * scale);
    const y = Math.round((clip.y - pane.y) * ratio + metrics.rows.start(range.r1) * scale);
    // The clip holds for the bands, the selection and the marks alike, so a frame that runs on
    // into a neighbouring pane is cut at the border.
    context.save();
    context.beginPath();
    context.rect(left, top, w, height);
    context.clip();
    bands.draw(context, { x, y, w, h: height, scale }, left, top);
    this.drawSelection(context, viewport, pane, ratio);
    for (const mark of [...this.marks.values()].flat()) {
      // Marks of other sheets stay in the map and show up again once their sheet does.
      if (mark.sheet !== viewport.sheet || !intersection(mark.range, range)) continue;
      const box = scaled(viewport.boxIn(pane, mark.range), ratio);
      context.strokeStyle = mark.color;
      context.lineWidth = 2 * Math.round(ratio);
      context.setLineDash(mark.dashed ? [6 * ratio, 4 * ratio] : []);
      context.strokeRect(box.x, box.y, box.w - 1, box.h - 1);
      context.setLineDash([]);
    }
    context.restore();
  }

  private drawSelection(context: CanvasRenderingContext2D, viewport: Viewport, pane: Pane, ratio: number): void {
    const { selection, merges, kind } = viewport.sheet;
    if (kind !== 'worksheet') return;
    const accent = lookColor('accent', '#0a8068');
    // When the active cell lies in a merge, the whole merge counts as the active cell.
    const active = merges.find((merge) => contains(merge, selection.r, selection.c)) ?? {
      r1: selection.r,
      c1: selection.c,
      r2: selection.r,
      c2: selection.c,
    };
    const several = selection.ranges.length > 1;
    const hole = scaled(viewport.boxIn(pane, active), ratio);
    for (const range of selection.ranges) {
      if (!intersection(range, pane.range)) continue;
      const box = scaled(viewport.boxIn(pane, range), ratio);
      context.save();
      context.beginPath();
      context.rect(box.x, box.y, box.w, box.h);
      // The active cell stays clear.
      context.rect(hole.x, hole.y, hole.w, hole.h);
      // The even-odd rule leaves out what lies in both rectangles, which keeps the tint off an
      // active cell within the range.
      context.globalAlpha = 0.12;
      context.fillStyle = accent;
      context.fill('evenodd');
      context.restore();
      context.strokeStyle = accent;
      context.lineWidth = (several ? 1 : 2) * Math.round(ratio);
      context.strokeRect(box.x - (several ? 0.5 : 0), box.y - (several ? 0.5 : 0), box.w, box.h);
      // The fill handle belongs to a single range and is hidden during editing.
      if (several || this.isEditing) continue;
      // At a ratio of 2 the handle is 12 pixels wide, on a white square of 14 that sets it off
      // from the cells.
      const handle = 6 * Math.round(ratio);
      context.fillStyle = '#FFFFFF';
      context.fillRect(box.x + box.w - handle / 2 - 1, box.y + box.h - handle / 2 - 1, handle + 2, handle + 2);
      context.fillStyle = accent;
      context.fillRect(box.x + box.w - handle / 2, box.y + box.h - handle / 2, handle, handle);
    }
    // Several ranges have thin frames, so the active cell gets a thick one of its own, drawn last
    // and only in panes that show it.
    if (!several || !intersection(active, pane.range)) return;
    context.strokeStyle = accent;
    context.lineWidth = 2 * Math.round(ratio);
    context.strokeRect(hole.x, hole.y, hole.w - 1, hole.h - 1);
  }

  private drawHeadings(context: CanvasRenderingContext2D, viewport: Viewport, ratio: number): void {
    const { headingHeight: top, headingWidth: left, sheet, panes } = viewport;
    // A heading height of 0 means that headings are switched off, for rows as well as columns.
    if (top === 0) return;
    const [chrome, ink, dim, line] = [
      lookColor('panel', '#f7f8fa'),
      lookColor('ink', '#1b222e'),
      lookColor('ink-dim', '#4f5968'),
      lookColor('line-strong', '#c8ccd2'),
    ];
    const accent = lookColor('accent', '#0a8068');
    const { ranges } = sheet.selection;
    context.save();
    // A canvas does not inherit fonts, so the family is read from the element, and the size is
    // scaled to device pixels.
    context.font = `${12 * ratio}px ${getComputedStyle(this.element).fontFamily}`;
    context.textAlign = 'center';
    context.textBaseline = 'middle';
    const heading = (box: Box, text: string, isSelected: boolean, isWhole: boolean, isRow: boolean) => {
      const { x, y, w, h: height } = scaled(box, ratio);
      if (w <= 0 || height <= 0) return;
      context.fillStyle = chrome;
      context.fillRect(x, y, w, height);
      if (isSelected) {
        // A column or row selected as a whole is tinted twice as strongly as one that is merely
        // touched by the selection.
        context.globalAlpha = isWhole ? 0.32 : 0.16;
        context.fillStyle = accent;
        context.fillRect(x, y, w, height);
        context.globalAlpha = 1;
      }
      context.fillStyle = line;
      context.fillRect(x + w - 1, y, 1, height);
      context.fillRect(x, y + height - 1, w, 1);
      if (isSelected) {
        context.fillStyle = accent;
        if (isRow) context.fillRect(x + w - 2 * ratio, y, 2 * ratio, height);
        else context.fillRect(x, y + height - 2 * ratio, w, 2 * ratio);
      }
      // Below 9 CSS pixels, in height for rows and in width for columns, the name is left out and
      // only the background and lines remain.
      if ((isRow ? height : w) < 9 * ratio) return;
      context.fillStyle = isSelected ? ink : dim;
      context.fillText(text, x + w / 2, y + height / 2 + ratio);
    };
    // Keeps a heading that is partly scrolled away from running into the neighbouring pane's
    // headings.
    const clipped = (box: Box, draw: () => void) => {
      const { x, y, w, h: height } = scaled(box, ratio);
      context.save();
      context.beginPath();
      context.rect(x, y, w, height);
      context.clip();
      draw();
      context.restore();
    };
    // Only panes level with the first one name the columns; the panes below them would repeat the
    // same names.
    for (const pane of panes.filter(({ clip }) => clip.y === panes[0]?.clip.y)) {
      clipped({ x: pane.clip.x, y: 0, w: pane.clip.w, h: top }, () => {
        for (let { c1: c } = pane.range; c <= pane.range.c2; c++) {
          const { x, w } = viewport.boxIn(pane, { r1: 0, c1: c, r2: 0, c2: c });
          const isSelected = ranges.some((range) => c >= range.c1 && c <= range.c2);
          const isWhole = ranges.some((range) => wholeColumns(range) && c >= range.c1 && c <= range.c2);
          heading({ x, y: 0, w, h: top }, columnName(c), isSelected, isWhole, false);
        }
      });
    }
    // Likewise, only the panes at the left edge number the rows.
    for (const pane of panes.filter(({ clip }) => clip.x === panes[0]?.clip.x)) {
      clipped({ x: 0, y: pane.clip.y, w: left, h: pane.clip.h }, () => {
        for (let { r1: r } = pane.range; r <= pane.range.r2; r++) {
          const { y, h: height } = viewport.boxIn(pane, { r1: r, c1: 0, r2: r, c2: 0 });
          const isSelected = ranges.some((range) => r >= range.r1 && r <= range.r2);
          const isWhole = ranges.some((range) => wholeRows(range) && r >= range.r1 && r <= range.r2);
          heading({ x: 0, y, w: left, h: height }, String(r + 1), isSelected, isWhole, true);
        }
      });
    }
    // The corner is painted after the rows and columns, and the triangle that follows goes on top
    // of it.
    heading({ x: 0, y: 0, w: left, h: top }, '', false, false, true);
    context.fillStyle = dim;
    context.beginPath();
    context.moveTo((left - 5) * ratio, 8 * ratio);
    context.lineTo((left - 5) * ratio, (top - 5) * ratio);
    context.lineTo((left - 14) * ratio, (top - 5) * ratio);
    context.fill();
    context.restore();
  }

  private drawFrozenLines(context: CanvasRenderingContext2D, viewport: Viewport, ratio: number): void {
    const { frozen } = viewport.sheet.view;
    // The last pane is the one that scrolls, so its upper left corner is where the frozen part
    // ends. The lines take the pixel just before it.
    const last = viewport.panes.at(-1);
    if (!last) return;
    context.fillStyle = lookColor('ink-faint', '#8a919c');
    const [x, y] = [Math.round(last.clip.x * ratio), Math.round(last.clip.y * ratio)];
    if (frozen.columns > 0) context.fillRect(x - 1, 0, 1, this.canvas.height);
    if (frozen.rows > 0) context.fillRect(0, y - 1, this.canvas.width, 1);
  }
}

function scaled({ x, y, w, h: height }: Box, ratio: number): Box {
  // Both edges are rounded and the size is taken from them, so neighbours meet without a gap or
  // overlap. At a ratio of 1.5, a box from 5 to 10 runs from 8 to 15 and the next one starts at
  // 15; a width rounded by itself would reach 16.
  const [left, top] = [Math.round(x * ratio), Math.round(y * ratio)];
  return { x: left, y: top, w: Math.round((x + w) * ratio) - left, h: Math.round((y + height) * ratio) - top };
}

export const WHOLE_SHEET: SheetRange = { r1: 0, c1: 0, r2: LAST_ROW, c2: LAST_COLUMN };

/*
 * Draws each page of a sheet on a canvas and hands the pages as JPEG pictures to a PDF file or to
 * the browser's printing. The page plan decides once which cells go on which page; then every page
 * is painted in turn: white ground, headers and footers, cells with their repeated titles, and the
 * objects over them. Three units meet here: paper and margins are in points or inches, cells in
 * pixels of the sheet, and the canvas in dots, so lengths are converted just before drawing.
 */
import type { PdfPage } from '../../suite/contract.ts';
import { buildPDF } from '../../suite/core/pdf.ts';
import { PX_PER_PT } from '../../suite/core/units.ts';
import { saveFile } from '../../suite/files/save.ts';
import { t } from '../../suite/page/i18n.ts';
import { jpegOf } from '../../suite/picture/page-jpegs.ts';
import { printPictures } from '../../suite/picture/print.ts';
import { busy } from '../../suite/ui/busy.ts';
import { msg } from '../../suite/ui/message.ts';
import { fontCss } from '../grid/fonts.ts';
import { Looks } from '../grid/looks.ts';
import { SheetMetrics } from '../grid/metrics.ts';
import { CellPainter } from '../grid/painter.ts';
import { shownHeight } from '../grid/row-heights.ts';
import { SheetExtras } from '../grid/sheet-extras.ts';
import { drawingPicture } from '../grid/sheet-drawing.ts';
import { hexOf } from '../model/colors.ts';
import { columnName, type SheetRange } from '../model/ranges.ts';
import type { Sheet } from '../model/workbook.ts';
import type { Workspace } from '../workspace.ts';
import { type HeaderPicture, headerPictures } from './header-pictures.ts';
import { type HeaderFacts, type HeaderRun, headerParts } from './header-text.ts';
import { HEADING, type PagePlan, pagesOf } from './page-plan.ts';

/**
 * With 72 points to the inch this gives about 2.78 dots for a point: a page of 595.3 by 841.9
 * points becomes a canvas of 1654 by 2339 dots.
 */
const DOTS_PER_INCH = 200;
const INCH = 72;
const GRID_LINES = '#808080';

/** Puts a sheet on paper with the painter of the window. */
export class SheetPrinter {
  private readonly workspace: Workspace;

  constructor(workspace: Workspace) {
    this.workspace = workspace;
  }

  async exportPDF(): Promise<unknown> {
    busy(true, t('Preparing pages...'));
    // Assigned inside the try, so that the busy sign goes away before any message or saving, and
    // also when drawing fails; the error then goes on to the caller.
    let pages: PdfPage[];
    try {
      pages = await this.pictures();
    } finally {
      busy(false);
    }
    if (pages.length === 0) return msg('There is nothing to print on this sheet.');
    const { title } = this.workspace;
    // Only the last ending is cut off: "plan.v2.xlsx" becomes "plan.v2".
    const name = title.replace(/\.[^.]*$/, '');
    return saveFile(`${name}.pdf`, buildPDF(pages, { title: name }));
  }

  async print(): Promise<void> {
    const { sheet } = this.workspace;
    if (!sheet.used() && sheet.drawing.length === 0) await msg('There is nothing to print on this sheet.');
    else await printPictures(() => this.pictures());
  }

  /** Every page as a picture, one after another, so that the window stays alive. */
  async pictures(sheet: Sheet = this.workspace.sheet): Promise<PdfPage[]> {
    // This wait has to come before the SheetPaper is made, because its constructor already
    // measures rows and cuts pages by the values in the cells.
    await sheet.wb.calculator?.settled();
    const paper = new SheetPaper(sheet, this.workspace.title, await headerPictures(sheet));
    const made: PdfPage[] = [];
    for (const [i, plan] of paper.plans.entries()) {
      const canvas = await paper.paint(plan, i);
      // The paper size goes along in points and the picture size in dots, so that whoever places
      // the picture can scale one to the other.
      made.push({ pw: plan.width, ph: plan.height, iw: canvas.width, ih: canvas.height, jpeg: await jpegOf(canvas) });
      // A timer is needed for this pause: a promise that is already resolved would go on before
      // the browser handles input or repaints.
      await new Promise((resolve) => setTimeout(resolve));
    }
    return made;
  }
}

/**
 * A range with only rows or only columns gets just those names. Where a body corner is left out,
 * the corner of the whole page stands in for it.
 */
interface Headings {
  range: Partial<SheetRange>;
  /** The corner of all cells on the page, and that of those in the range. */
  x: number;
  y: number;
  bodyX?: number;
  bodyY?: number;
  scale: number;
}

/**
 * One sheet prepared for printing. Planning and painting share the same metrics, so the cells fill
 * the pages just as they were cut.
 */
class SheetPaper {
  readonly plans: PagePlan[];
  private readonly sheet: Sheet;
  private readonly file: string;
  private readonly metrics: SheetMetrics;
  private readonly painter: CellPainter;
  private readonly pictures: ReadonlyMap<string, HeaderPicture>;

  constructor(sheet: Sheet, file: string, pictures: ReadonlyMap<string, HeaderPicture>) {
    const looks = new Looks(sheet.wb);
    const extras = new SheetExtras(sheet);
    this.sheet = sheet;
    this.file = file;
    this.pictures = pictures;
    this.metrics = new SheetMetrics(sheet, (row, r) => shownHeight(sheet, row, r, looks));
    this.painter = new CellPainter(sheet, this.metrics, looks, {
      gridLines: sheet.page.gridLines ? GRID_LINES : null,
      extras: (r, c, cell) => extras.formatted(r, c, cell),
    });
    // Comes last, as it needs the finished metrics. The length of this list is also the page count
    // that headers show.
    this.plans = pagesOf(sheet, this.metrics, looks);
  }

  async paint(plan: PagePlan, index: number): Promise<HTMLCanvasElement> {
    const unit = DOTS_PER_INCH / INCH;
    const canvas = document.createElement('canvas');
    [canvas.width, canvas.height] = [Math.round(plan.width * unit), Math.round(plan.height * unit)];
    const context = canvas.getContext('2d', { alpha: false });
    if (!context) throw new Error('The browser has no canvas to draw on');
    // A canvas without alpha starts out black, so the whole page is made white first.
    context.fillStyle = '#FFFFFF';
    context.fillRect(0, 0, canvas.width, canvas.height);
    // A picture in a header may be as large as the page, and lies under the cells.
    this.headers(context, plan, index, unit);
    // Has to be awaited, since the objects over the cells are drawn only after their picture is
    // ready; otherwise the page could be encoded without them.
    await this.cells(context, plan, unit);
    return canvas;
  }

  private async cells(context: CanvasRenderingContext2D, plan: PagePlan, unit: number): Promise<void> {
    const { metrics } = this;
    const { page } = this.sheet;
    const { range, titles } = plan;
    /** Dots of the paper for a pixel of the sheet. */
    const scale = (plan.scale / PX_PER_PT) * unit;
    // The titles take their room from the page, so their size counts for centring and for where
    // the body begins.
    const title = {
      w: titles.columns ? metrics.columns.start(titles.columns[1] + 1) - metrics.columns.start(titles.columns[0]) : 0,
      h: titles.rows ? metrics.rows.start(titles.rows[1] + 1) - metrics.rows.start(titles.rows[0]) : 0,
    };
    const body = metrics.box(range);
    const heading = page.headings ? HEADING : { width: 0, height: 0 };
    const { left, right, top, bottom } = page.margins;
    // What is left between the margins, in dots. It can be negative, as a single row or column
    // larger than the page still gets a page; centring then adds nothing and the cells start at
    // the margin.
    const free = {
      w: (plan.width - (left + right) * INCH) * unit - (body.w + title.w + heading.width) * scale,
      h: (plan.height - (top + bottom) * INCH) * unit - (body.h + title.h + heading.height) * scale,
    };
    // The left edge of the cells, titles included. The row names stand to the left of it, which is
    // why their width is added.
    const x = Math.round(
      left * INCH * unit + (page.centerAcross ? Math.max(0, free.w / 2) : 0) + heading.width * scale,
    );
    const y = Math.round(top * INCH * unit + (page.centerDown ? Math.max(0, free.h / 2) : 0) + heading.height * scale);
    const [bodyX, bodyY] = [x + Math.round(title.w * scale), y + Math.round(title.h * scale)];
    // Up to four blocks: the body, the title rows above it with the body's columns, the title
    // columns beside it with the body's rows, and the corner where both titles meet.
    const parts = [
      { range, x: bodyX, y: bodyY },
      titles.rows && { range: { ...range, r1: titles.rows[0], r2: titles.rows[1] }, x: bodyX, y },
      titles.columns && { range: { ...range, c1: titles.columns[0], c2: titles.columns[1] }, x, y: bodyY },
      titles.rows &&
        titles.columns && {
          range: { r1: titles.rows[0], r2: titles.rows[1], c1: titles.columns[0], c2: titles.columns[1] },
          x,
          y,
        },
    ];
    for (const part of parts) {
      if (!part) continue;
      const box = metrics.box(part.range);
      context.save();
      context.beginPath();
      // The clip keeps a block from painting over its neighbours. Two dots are left around it, so
      // that lines on its outer edge are not cut through.
      context.rect(part.x - 2, part.y - 2, box.w * scale + 4, box.h * scale + 4);
      context.clip();
      this.painter.paint(context, { range: part.range, scale, x: part.x, y: part.y });
      context.restore();
    }
    if (page.headings) {
      const [rows, columns] = [titles.rows, titles.columns];
      // The first call names the body's rows and columns, the next two those of the titles. These
      // start at the page's own corner instead of the body's, so that each name lines up with its
      // block.
      this.headings(context, { range, x, y, bodyX, bodyY, scale });
      if (rows) this.headings(context, { range: { r1: rows[0], r2: rows[1] }, x, y, bodyY: y, scale });
      if (columns) this.headings(context, { range: { c1: columns[0], c2: columns[1] }, x, y, bodyX: x, scale });
    }
    // Asked for the body alone and drawn last, so that the objects lie over the cells.
    const picture = await drawingPicture(this.sheet, metrics, body, scale);
    if (picture) context.drawImage(picture, bodyX, bodyY);
  }

  /** The names of rows and columns, which stand at the edges of the whole. */
  private headings(context: CanvasRenderingContext2D, { range, x, y, bodyX = x, bodyY = y, scale }: Headings): void {
    const { metrics } = this;
    context.save();
    Object.assign(context, {
      fillStyle: '#000000',
      strokeStyle: GRID_LINES,
      textAlign: 'center',
      textBaseline: 'middle',
    });
    context.font = `${12 * scale}px sans-serif`;
    const box = (left: number, top: number, w: number, h: number, text: string) => {
      context.strokeRect(left, top, w, h);
      context.fillText(text, left + w / 2, top + h / 2);
    };
    // With an end of -1, the loop of a direction that the range leaves out does not run at all.
    const { r1 = 0, r2 = -1, c1 = 0, c2 = -1 } = range;
    for (let c = c1; c <= c2; c++) {
      // Measured from the first column of the range, since a later page begins again at its own
      // left edge.
      const left = bodyX + (metrics.columns.start(c) - metrics.columns.start(c1)) * scale;
      box(left, y - HEADING.height * scale, metrics.columns.length(c) * scale, HEADING.height * scale, columnName(c));
    }
    for (let r = r1; r <= r2; r++) {
      const top = bodyY + (metrics.rows.start(r) - metrics.rows.start(r1)) * scale;
      box(x - HEADING.width * scale, top, HEADING.width * scale, metrics.rows.length(r) * scale, String(r + 1));
    }
    context.restore();
  }

  private headers(context: CanvasRenderingContext2D, plan: PagePlan, index: number, unit: number): void {
    const { page, name } = this.sheet;
    // A first page number of 5 makes the third page number 7. That number also decides between odd
    // and even, while the special first page goes by its place in the list.
    const number = (page.firstPage ?? 1) + index;
    const facts: HeaderFacts = { page: number, pages: this.plans.length, file: this.file, sheet: name };
    for (const which of ['header', 'footer'] as const) {
      const { odd, even, first } = page[which];
      // An empty text for the first or an even page still counts as given: that page then has no
      // header, rather than the one of the odd pages.
      const [marks, kind] =
        index === 0 && first !== undefined
          ? [first, 'FIRST']
          : number % 2 === 0 && even !== undefined
            ? [even, 'EVEN']
            : [odd, ''];
      if (!marks) continue;
      const parts = headerParts(marks, facts);
      for (const side of ['L', 'C', 'R'] as const) {
        // Keys join side, place and kind: "LH" is the left of the ordinary header, "CFEVEN" the
        // centre of the footer on even pages.
        const picture = this.pictures.get(`${side}${which === 'header' ? 'H' : 'F'}${kind}`);
        this.headerPart(context, plan, which, side, parts[side], unit, picture);
      }
    }
  }

  private headerPart(
    context: CanvasRenderingContext2D,
    plan: PagePlan,
    which: 'header' | 'footer',
    side: 'L' | 'C' | 'R',
    runs: readonly HeaderRun[],
    unit: number,
    picture: HeaderPicture | undefined,
  ): void {
    const { margins } = this.sheet.page;
    // A line break inside a run starts a new line, and both pieces keep the run's look. A picture
    // has an empty text, which splits into one piece, so it is neither lost nor doubled.
    const lines: HeaderRun[][] = [[]];
    for (const run of runs) {
      for (const [i, text] of run.text.split(/\r\n|\n/).entries()) {
        if (i > 0) lines.push([]);
        lines.at(-1)?.push({ ...run, text });
      }
    }
    const heightOf = ({ size, isPicture }: HeaderRun) => (isPicture && picture ? picture.h : size * 1.2);
    // A line is at least 12 points high, so an empty one still takes up room. Otherwise its
    // tallest run decides: text of size 20 needs 24 points.
    const heights = lines.map((line) => Math.max(12, ...line.map(heightOf)) * unit);
    const total = heights.reduce((sum, height) => sum + height, 0);
    // A header grows downwards from its margin. A footer grows upwards, so its whole height is
    // taken off first and its last line ends at the margin.
    let y = which === 'header' ? margins.header * INCH * unit : (plan.height - margins.footer * INCH) * unit - total;
    context.textBaseline = 'alphabetic';
    for (const [i, line] of lines.entries()) {
      const fontOf = ({ font, size, bold, italic }: HeaderRun) =>
        fontCss(font ?? 'Calibri', { sz: size, b: bold, i: italic }, unit / PX_PER_PT);
      // All widths are needed before anything is drawn, as the right and centre parts start at a
      // place that depends on their sum.
      const widths = line.map((run) => {
        if (run.isPicture) return (picture?.w ?? 0) * unit;
        context.font = fontOf(run);
        return context.measureText(run.text).width;
      });
      const width = widths.reduce((sum, part) => sum + part, 0);
      const [start, end] = [margins.left * INCH * unit, (plan.width - margins.right * INCH) * unit];
      let x = side === 'L' ? start : side === 'R' ? end - width : (start + end - width) / 2;
      // From here on y is the bottom of the line: pictures stand on it, and text of size 10 has
      // its baseline 2 points above.
      y += heights[i] ?? 0;
      for (const [at, run] of line.entries()) {
        if (run.isPicture && picture) {
          const { image, w, h } = picture;
          context.drawImage(image, x, y - h * unit, w * unit, h * unit);
        }
        context.font = fontOf(run);
        context.fillStyle = hexOf(this.sheet.wb, run.color) ?? '#000000';
        context.fillText(run.text, x, y - run.size * 0.2 * unit);
        if (run.underline) context.fillRect(x, y, widths[at] ?? 0, Math.max(1, unit / 2));
        x += widths[at] ?? 0;
      }
    }
  }
}

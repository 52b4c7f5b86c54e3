import { bus } from '../../suite/core/bus.ts';
import { forgetLines } from '../../suite/drawing/paint/line-height.ts';
import { t } from '../../suite/page/i18n.ts';
import type { PaperPage } from '../../suite/picture/page-jpegs.ts';
import { pagePicture } from '../../suite/picture/page-picture.ts';
import type { Surroundings } from '../../suite/drawing/paint/surroundings.ts';
import type { DrawingItem } from '../model/blocks.ts';
import type { Doc } from '../model/document.ts';
import { numberIn } from '../model/numbers.ts';
import type { Point } from '../model/places.ts';
import { TextContexts } from './contexts.ts';
import { Filler } from './fill.ts';
import { flowsOf, sectionOf } from './flows.ts';
import { Looks } from './looks.ts';
import { Measurer } from './measure.ts';
import { firstStart, type Page, PageFiller, type PageShape, type PageStart } from './pages.ts';
import { PagePainter } from './paint.ts';
import type { PageFields, TextContext } from './paragraph.ts';
import { paragraphsOf } from './placed.ts';
import { domOf } from './points.ts';
import { firstRow, isSameStart, moved, sameEnd, sameStart } from './reuse.ts';
import { pt } from './units.ts';

/** A page with its place among the others. Only one near the view has its text in the element. */
export interface ShownPage {
  el: HTMLElement;
  page: Page;
  /** Pixels at 100 %. */
  top: number;
  left: number;
  painted: Page | null;
}

export interface FoundObject {
  shown: ShownPage;
  item: DrawingItem;
  x: number;
  y: number;
  context: TextContext;
}

export type ViewKind = 'print' | 'web' | 'reading';
export type Fit = 'pageWidth' | 'wholePage' | 'twoPages';

const GAP = 14;
/** As many paragraphs may wait at the top of a page for the next one. */
const KEPT_TOGETHER = 4;
/** How much of the document is laid out before the window gets its turn. */
const SLICE_MS = 24;
const WEB_PAGE = 1400;
const WEB_MARGIN = 32;

export class PageView {
  readonly sizer = document.createElement('div');
  readonly root = document.createElement('div');
  scroller!: HTMLElement;
  pages: ShownPage[] = [];
  /** A document that was just opened is still being laid out. */
  partial = false;
  readonly opts = { textBoundaries: false };

  private readonly fonts = loadFonts();
  private doc: Doc | null = null;
  private opening: Doc | null = null;
  private looks = new Looks();
  private measurer!: Measurer;
  private filler!: PageFiller;
  private painter!: PagePainter;
  private ratio = 1;
  private kind: ViewKind = 'print';
  private perRow = 1;
  /** Where the layout goes on that has not reached the end. */
  private next: PageStart | null = null;
  private waiting: ReturnType<typeof setTimeout> | undefined;
  private readonly contexts = new TextContexts({
    doc: () => this.current,
    looks: () => this.looks,
    painter: () => this.painter,
    pages: () => this.pages,
  });

  /** Builds the page root in the element that scrolls it. */
  mount(scroller: HTMLElement): void {
    this.scroller = scroller;
    this.sizer.className = 'sizer';
    this.root.className = 'pages';
    this.root.id = 'pages';
    this.root.contentEditable = 'true';
    this.root.spellcheck = false;
    this.root.role = 'textbox';
    this.root.ariaMultiLine = 'true';
    this.root.ariaLabel = t('Document');
    this.root.translate = false;
    this.sizer.append(this.root);
    scroller.append(this.sizer);
    this.measurer = new Measurer(this.sizer);
    const filler = new Filler(this.measurer);
    this.painter = new PagePainter(filler);
    this.filler = new PageFiller(filler, (section, story) => this.contexts.of(section, story));
    scroller.addEventListener('scroll', () => this.paintVisible(), { passive: true });
    new ResizeObserver(() => this.resized()).observe(scroller);
    document.fonts.addEventListener('loadingdone', () => this.refreshFonts());
  }

  /** Settles when the document that was opened last shows. */
  shown: Promise<void> = Promise.resolve();

  private get current(): Doc {
    if (!this.doc) throw new Error('No document is open');
    return this.doc;
  }

  private fieldsOf({ start, section }: Page): PageFields {
    return (name, code) => {
      const format = /\\\*\s*(?:Arabic|roman|ROMAN|alphabetic|ALPHABETIC)/.exec(code)?.[0].replace(/\\\*\s*/, '');
      const own = { roman: 'lowerRoman', ROMAN: 'upperRoman', alphabetic: 'lowerLetter', ALPHABETIC: 'upperLetter' };
      const shown = (n: number, dflt?: string) => numberIn(own[format as keyof typeof own] ?? dflt, n);
      if (name === 'PAGE') return shown(start.number, section.pageNumbers?.format);
      if (name === 'NUMPAGES') return this.partial ? undefined : shown(this.pages.length);
      if (name === 'SECTION') return shown(sectionOf(this.current, start.flow) + 1);
      if (name !== 'SECTIONPAGES' || this.partial) return undefined;
      return shown(this.pages.filter(({ page }) => page.start.flow === start.flow && !page.start.isBlank).length);
    };
  }

  /* ------------------------------------------------------------------ layout */

  /** Shows a document from its beginning, once its fonts are there. Pages beyond the view follow in steps. */
  open(doc: Doc): Promise<void> {
    this.shown = this.show(doc);
    return this.shown;
  }

  private async show(doc: Doc): Promise<void> {
    this.opening = doc;
    await this.fonts;
    // Another document may have been opened meanwhile.
    if (this.opening !== doc) return;
    this.stop();
    this.looks.close();
    this.looks = new Looks();
    this.contexts.forget();
    this.doc = doc;
    this.clear();
    this.scroller.scrollTo(0, 0);
    this.restart();
  }

  private clear(): void {
    for (const { el } of this.pages) el.remove();
    this.pages = [];
  }

  /** Lays out the whole document anew. */
  restart(): void {
    this.stop();
    this.next = firstStart(this.current);
    this.truncate(0);
    this.partial = true;
    this.goOn(this.scroller.clientHeight / this.ratio);
  }

  private stop(): void {
    clearTimeout(this.waiting);
    this.next = null;
  }

  /** Lays out pages until the view is full, or for as long as a step may take. */
  private goOn(upTo = 0): void {
    const started = performance.now();
    const known = this.pages.length;
    while (this.next) {
      const last = this.pages.at(-1);
      const isFull = last !== undefined && last.top + last.page.height > upTo;
      const isEnough = isFull && performance.now() - started > (upTo > 0 ? 0 : SLICE_MS);
      if (isEnough) break;
      this.addPage();
    }
    this.partial = this.next !== null;
    this.arrange(known);
    this.paintVisible();
    bus.emit('layout-done', { partial: this.partial });
    if (this.next) this.waiting = setTimeout(() => this.goOn());
  }

  private addPage(): void {
    if (!this.next) return;
    const { page, next } = this.filler.fill(this.current, this.next);
    const el = document.createElement('div');
    el.className = 'page';
    this.root.append(el);
    this.pages.push({ el, page, top: 0, left: 0, painted: null });
    this.next = next;
    this.position(this.pages.length - 1);
  }

  private truncate(count: number): void {
    for (const { el } of this.pages.splice(count)) el.remove();
  }

  /** Lays out the rest at once, as paper needs it. */
  finish(): void {
    clearTimeout(this.waiting);
    if (this.next) this.goOn(Infinity);
  }

  /** Shows what an edit has made of the document. Pages are filled anew from the edit to the first that begins as before. */
  update(doc: Doc): void {
    const before = this.current;
    this.doc = doc;
    const isLocal =
      before.styles === doc.styles &&
      before.lists === doc.lists &&
      before.section === doc.section &&
      before.stories === doc.stories &&
      before.settings === doc.settings;
    if (!isLocal) {
      this.refill(0, null);
      return;
    }
    const [old, now] = [before.main.blocks, doc.main.blocks];
    if (old === now) return;
    const same = sameStart(old, now);
    const tail = sameEnd(old, now, same);
    const row = firstRow(old[same], now[same]);
    const changed = this.pages.findIndex(({ page }) => {
      const { cursor, flow } = page.start;
      if (flow > 0 && flowsOf(before)[flow]?.note) return true;
      // A page may also begin within the block that has changed.
      const begunRow = cursor.row?.row ?? (cursor.from > 0 ? 0 : -1);
      return cursor.i > same || (cursor.i === same && begunRow >= row);
    });
    const holder = (changed < 0 ? this.pages.length : changed) - 1;
    // From the top of a page, text may move back to the one before, with what it is to stay together with.
    const isNearTop = same - (this.pages[holder]?.page.start.cursor.i ?? 0) <= KEPT_TOGETHER;
    const from = Math.max(0, isNearTop ? holder - 1 : holder);
    const hasSections = flowsOf(before).length !== flowsOf(doc).length;
    this.refill(from, hasSections ? null : { oldTail: old.length - tail, shift: now.length - old.length });
  }

  private refill(from: number, tail: { oldTail: number; shift: number } | null): void {
    clearTimeout(this.waiting);
    const rest = this.pages.slice(from);
    const unfinished = this.next;
    const first = rest[0]?.page.start;
    let next: PageStart | null = from === 0 || !first ? firstStart(this.current) : first;
    const made: ShownPage[] = [];
    const started = performance.now();
    let reused: ShownPage[] = [];
    let restOf: PageStart | null = null;
    while (next) {
      const start: PageStart = next;
      const old = tail ? rest.findIndex(({ page }) => isSameStart(page.start, start, tail)) : -1;
      if (tail && old >= 0 && made.length > 0 && this.mayReuse(rest[old], start)) {
        const numbered = start.number - (rest[old]?.page.start.number ?? 0);
        reused = rest.slice(old);
        if (tail.shift !== 0 || numbered !== 0) {
          reused = reused.map((shown) => {
            const begins = moved(shown.page.start, tail.shift, numbered);
            return { ...shown, page: { ...shown.page, start: begins } };
          });
        }
        restOf = unfinished && moved(unfinished, tail.shift, 0);
        break;
      }
      const filled = this.filler.fill(this.current, start);
      const shown = rest[made.length];
      const el = shown?.el ?? document.createElement('div');
      made.push({ el, page: filled.page, top: 0, left: 0, painted: shown?.painted ?? null });
      next = filled.next;
      if (next && performance.now() - started > SLICE_MS * 2 && this.isBeyondView(from + made.length)) {
        restOf = next;
        break;
      }
    }
    // An element that a refilled page took over leaves its old page without one.
    const taken = new Set(made.map(({ el }) => el));
    const robbed = reused.filter(({ el }) => taken.has(el));
    for (const shown of robbed) Object.assign(shown, { el: document.createElement('div'), painted: null });
    this.pages = [...this.pages.slice(0, from), ...made, ...reused];
    const used = new Set(this.pages.slice(from).map(({ el }) => el));
    for (const { el } of rest) if (!used.has(el)) el.remove();
    for (const [i, { el }] of this.pages.entries()) {
      if (el.isConnected) continue;
      el.className = 'page';
      // The selection runs through the pages in their order.
      const before = this.pages[i - 1]?.el;
      if (before) before.after(el);
      else this.root.prepend(el);
    }
    this.next = restOf;
    this.partial = restOf !== null;
    this.arrange(from, made.length + robbed.length);
    this.paintVisible();
    bus.emit('layout-done', { partial: this.partial });
    if (restOf) this.waiting = setTimeout(() => this.goOn());
  }

  /** Pages whose numbers change may get other headers and margins, or an empty page before them. */
  private mayReuse(old: ShownPage | undefined, { number }: PageStart): boolean {
    const { evenAndOdd, mirrorMargins } = this.current.settings;
    const hasSides = flowsOf(this.current).some(({ section: { type } }) => type === 'oddPage' || type === 'evenPage');
    return old?.page.start.number === number || !(evenAndOdd || mirrorMargins || hasSides);
  }

  private isBeyondView(count: number): boolean {
    const last = this.pages[Math.min(count, this.pages.length) - 1];
    const bottom = (this.scroller.scrollTop + this.scroller.clientHeight * 2) / this.ratio;
    return last !== undefined && last.top > bottom;
  }

  private refreshFonts(): void {
    forgetLines();
    if (!this.doc) return;
    this.looks.close();
    this.looks = new Looks();
    this.measurer.forget();
    this.contexts.forget();
    for (const shown of this.pages) shown.painted = null;
    this.refill(0, null);
  }

  /* -------------------------------------------------------------------- pages */

  /** Finds the place of a page, below those before it or beside the one in its row. */
  private position(i: number): void {
    const shown = this.pages[i];
    if (!shown) return;
    const inRow = i % this.perRow;
    const gap = this.kind === 'web' ? 0 : GAP;
    const rowAbove = this.pages.slice(Math.max(0, i - inRow - this.perRow), i - inRow);
    const beside = inRow > 0 ? this.pages[i - 1] : undefined;
    shown.top = beside?.top ?? Math.max(0, ...rowAbove.map(({ top, page }) => top + page.height)) + gap;
    if (beside) shown.left = beside.left + beside.page.width + gap;
    else {
      // A row that fits stands in the middle of the window, whatever the others do.
      const row = this.pages.slice(i, i + this.perRow);
      const width = row.reduce((sum, { page }) => sum + page.width + gap, -gap);
      shown.left = Math.max(gap, (this.scroller.clientWidth / this.ratio - width) / 2);
    }
  }

  /** Puts the pages from the given one in their places. Of those, only the first `changed` ones are new. */
  private arrange(from = 0, changed = Infinity): void {
    this.contexts.recount();
    const first = from - (from % this.perRow);
    let end = first;
    for (; end < this.pages.length; end++) {
      const before = this.pages[end]?.top;
      this.position(end);
      // What stands where it stood leaves the pages below it where they are.
      if (end >= from + changed + this.perRow && this.pages[end]?.top === before) break;
    }
    const gap = this.kind === 'web' ? 0 : GAP;
    const width = Math.max(0, ...this.pages.map(({ left, page }) => left + page.width + gap));
    const last = this.pages.at(-1);
    const height = last ? last.top + last.page.height + GAP : 0;
    setStyle(this.root, `width:${width}px;transform:scale(${this.ratio})`);
    setStyle(
      this.sizer,
      `width:${Math.max(this.scroller.clientWidth, width * this.ratio)}px;height:${height * this.ratio}px`,
    );
    for (const { el, top, left, page } of this.pages.slice(first, end + 1)) {
      setStyle(el, `left:${left}px;top:${top}px;width:${page.width}px;height:${page.height}px`);
    }
  }

  private paintVisible(): void {
    const { scrollTop, clientHeight } = this.scroller;
    const [top, bottom] = [(scrollTop - clientHeight) / this.ratio, (scrollTop + 2 * clientHeight) / this.ratio];
    for (const shown of this.pages) {
      const isNear = shown.top < bottom && shown.top + shown.page.height > top;
      if (isNear) this.paint(shown);
      else if (shown.painted && !holdsSelection(shown.el)) {
        shown.el.replaceChildren();
        shown.painted = null;
      }
    }
  }

  paint(shown: ShownPage): void {
    if (shown.painted === shown.page && !this.hasFields(shown)) return;
    this.painter.paint(shown.el, shown.page, this.fieldsOf(shown.page), this.ratio);
    shown.painted = shown.page;
    if (this.opts.textBoundaries) drawCrops(shown);
  }

  /** Draws a paragraph anew whose element was written in. */
  redraw(paragraph: HTMLElement): void {
    const shown = this.pages.find(({ el }) => el.contains(paragraph));
    if (!shown) return;
    this.painter.forget(paragraph);
    shown.painted = null;
    this.paint(shown);
  }

  /** Numbers of pages are known only at the end. */
  private hasFields({ page }: ShownPage): boolean {
    return page.regions.some(({ role }) => role === 'header' || role === 'footer');
  }

  /** The page that a place of the text is on, which may have to be laid out first. */
  private pageAt({ key, o }: Point): ShownPage | undefined {
    const isOn = ({ page }: ShownPage) =>
      page.regions.some(({ parts }) =>
        Array.from(paragraphsOf(parts)).some(({ p, from, to }) => p.key === key && o >= from && o <= to),
      );
    while (this.next && !this.pages.some(isOn)) this.addPage();
    return this.pages.find(isOn);
  }

  /** The number of the page on which a paragraph begins. */
  pageNumberOf(key: number): number | undefined {
    return this.pageAt({ key, o: 0 })?.page.start.number;
  }

  /** Draws the page that a place is on, wherever the window stands. False when it is nowhere on the pages. */
  paintAt(point: Point): boolean {
    const shown = this.pageAt(point);
    if (shown) this.paint(shown);
    return shown !== undefined;
  }

  /** Brings a place of the text into view. False when it is nowhere on the pages. */
  reveal({ key, o }: Point): boolean {
    const shown = this.pageAt({ key, o });
    if (!shown) return false;
    this.arrange();
    this.paint(shown);
    const place = domOf(shown.el, { key, o });
    const target = place?.node instanceof Element ? place.node : place?.node.parentElement;
    (target ?? shown.el).scrollIntoView({ block: 'center' });
    this.paintVisible();
    return true;
  }

  /** All pages with their content, one at a time, for paper. */
  *paper(): Generator<PaperPage> {
    this.finish();
    this.root.classList.add('paper');
    try {
      for (const shown of this.pages) {
        this.paint(shown);
        yield { el: shown.el, pw: pt(shown.page.width), ph: pt(shown.page.height) };
      }
    } finally {
      this.root.classList.remove('paper');
      this.paintVisible();
    }
  }

  async firstPagePicture(): Promise<HTMLCanvasElement | null> {
    const [first] = this.pages;
    if (!first) return null;
    this.paint(first);
    const { width, height } = first.page;
    return pagePicture(first.el, { width, height, scale: 0.5 });
  }

  resized(): void {
    if (!this.doc) return;
    if (this.kind === 'web') this.reshape();
    else this.arrange();
    this.paintVisible();
  }

  /* --------------------------------------------------------------------- zoom */

  get zoom(): number {
    return this.ratio;
  }

  set zoom(ratio: number) {
    const { scrollTop, clientHeight } = this.scroller;
    const middle = (scrollTop + clientHeight / 2) / this.ratio;
    this.ratio = Math.min(5, Math.max(0.1, ratio));
    if (this.kind === 'web') this.reshape();
    else this.arrange();
    this.scroller.scrollTop = middle * this.ratio - clientHeight / 2;
    this.paintVisible();
    bus.emit('zoom');
  }

  /** How many screen pixels one of the layout's is. */
  scale(): number {
    return this.ratio;
  }

  zoomFor(key: Fit): number {
    const page = this.pages[this.pageInView()]?.page;
    if (!page) return 1;
    const [width, height] = [this.scroller.clientWidth - 2 * GAP, this.scroller.clientHeight - 2 * GAP];
    if (key === 'pageWidth') return width / page.width;
    const across = key === 'twoPages' ? 2 * page.width + GAP : page.width;
    return Math.min(width / across, height / page.height);
  }

  setPagesPerRow(count: number): void {
    if (this.perRow === count) return;
    this.perRow = count;
    this.arrange();
    this.paintVisible();
  }

  /** A drawing on the pages, with its place on its page in pixels. One in the line is where its element is. */
  findObject(id: string, anchor: number): FoundObject | undefined {
    for (const shown of this.pages) {
      const float = shown.page.floats.find(({ item, key }) => item.object.id === id && key === anchor);
      if (float) return { shown, item: float.item, x: float.x, y: float.y, context: float.context };
      const inLine = shown.el.querySelector(`.wp[data-key="${anchor}"] > .ob[data-object="${CSS.escape(id)}"]`);
      const parts = inLine ? shown.page.regions.flatMap(({ parts }) => Array.from(paragraphsOf(parts))) : [];
      const part = parts.find(({ p }) => p.key === anchor);
      const item = part?.p.runs.find((each) => each.t === 'drawing' && each.object.id === id);
      if (!inLine || !part || item?.t !== 'drawing') continue;
      const [box, sheet] = [inLine.getBoundingClientRect(), shown.el.getBoundingClientRect()];
      const at = (distance: number) => distance / this.ratio;
      return { shown, item, x: at(box.left - sheet.left), y: at(box.top - sheet.top), context: part.context };
    }
    return undefined;
  }

  /** The paragraph that a drawing at a height of a page belongs to, with its column's corner in pixels. */
  anchorOn({ page }: ShownPage, y: number): { key: number; left: number; top: number } | undefined {
    const all = page.regions.flatMap((region) => {
      if (region.role !== 'text') return [];
      return region.parts.flatMap((part) =>
        part.t === 'p' ? [{ key: part.p.key, left: region.x, top: region.y + part.y, begins: part.from === 0 }] : [],
      );
    });
    // A drawing is on the page on which its paragraph begins.
    const begun = all.filter(({ begins }) => begins);
    return begun.findLast(({ top }) => top <= y) ?? begun[0] ?? all[0];
  }

  /** What drawings on a page are painted with. */
  surroundingsOn({ page }: ShownPage): Surroundings {
    return this.contexts.of(page.section, 'main').surroundings;
  }

  /** The first letter of the main text on a page. */
  firstPlaceOn({ page }: ShownPage): Point | undefined {
    const texts = page.regions
      .filter(({ role }) => role === 'text')
      .flatMap(({ parts }) => Array.from(paragraphsOf(parts)));
    const [first] = texts;
    return first && { key: first.p.key, o: first.from };
  }

  /** Brings a page into view, which may have to be laid out first. */
  showPage(i: number): void {
    while (this.next && this.pages.length <= i) this.addPage();
    this.arrange();
    const shown = this.pages[Math.min(i, this.pages.length - 1)];
    if (shown) this.scroller.scrollTop = (shown.top - GAP) * this.ratio;
    this.paintVisible();
  }

  pageInView(): number {
    const middle = (this.scroller.scrollTop + this.scroller.clientHeight / 2) / this.ratio;
    const after = this.pages.findIndex(({ top }) => top > middle);
    return after < 0 ? Math.max(0, this.pages.length - 1) : Math.max(0, after - 1);
  }

  get view(): ViewKind {
    return this.kind;
  }

  setView(kind: ViewKind): void {
    if (this.kind === kind) return;
    this.kind = kind;
    this.scroller.dataset.view = kind;
    this.perRow = 1;
    if (this.doc) this.reshape();
  }

  /** A view without pages is one column as wide as the window. */
  private reshape(): void {
    const width = this.scroller.clientWidth / this.ratio;
    const shape: PageShape | null = this.kind === 'web' ? { width, height: WEB_PAGE, margin: WEB_MARGIN } : null;
    if (this.filler.shape?.width === shape?.width && (shape === null) === (this.filler.shape === null)) return;
    this.filler.shape = shape;
    this.restart();
  }
}

/** A page on which the selection begins or ends keeps its text, however far away it is. */
function holdsSelection(page: HTMLElement): boolean {
  const { anchorNode = null, focusNode = null } = document.getSelection() ?? {};
  return (anchorNode !== null && page.contains(anchorNode)) || (focusNode !== null && page.contains(focusNode));
}

const styles = new WeakMap<HTMLElement, string>();

/** Writes an element's style only when it has changed, as most pages stay where they are. */
function setStyle(element: HTMLElement, style: string): void {
  if (styles.get(element) === style) return;
  styles.set(element, style);
  element.style.cssText = style;
}

function drawCrops({ el, page }: ShownPage): void {
  const { margin, width, height } = page;
  const [left, right, top, bottom] = [margin.left, width - margin.right, margin.top, height - margin.bottom];
  for (const [x, y, name] of [
    [left, top, 'tl'],
    [right, top, 'tr'],
    [left, bottom, 'bl'],
    [right, bottom, 'br'],
  ] as const) {
    const crop = document.createElement('div');
    crop.className = `crop ${name}`;
    Object.assign(crop.style, { left: `${x}px`, top: `${y}px` });
    el.append(crop);
  }
}

/** The page's own typefaces, of which documents use some. They come while a file is being read. */
async function loadFonts(): Promise<void> {
  const faces = Array.from(document.fonts, ({ family, style }) => `${style} 16px ${family}`);
  const fonts = Array.from(new Set(faces)).flatMap((font) => [font, `bold ${font}`]);
  // A face that can't be had is stood in for, as on any page.
  await Promise.allSettled(fonts.map((font) => document.fonts.load(font)));
}

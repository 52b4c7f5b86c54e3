import { inLanguage } from '../../markdown/texts.ts';
import type { WrennalPage } from '../../suite/contract/wrennal.ts';
import { type FrameWindow, sheetPage, slidePage, wordPage } from './pages.ts';

const WORD_ZOOM_FIXED = [200, 150, 100, 75, 50];
const WORD_ZOOM_FITS = [
  ['page width', 'pageWidth'],
  ['whole page', 'wholePage'],
  ['two pages', 'twoPages'],
] as const;
type Fit = (typeof WORD_ZOOM_FITS)[number];

/** The fit that the user has chosen for a page, until its zoom is changed otherwise or it holds another document. */
const latches = new WeakMap<FrameWindow, { fit: Fit; appliedPct: number; fileName: string }>();

function percentOf(ratio: unknown): number | undefined {
  return typeof ratio === 'number' && ratio > 0 && Number.isFinite(ratio) ? Math.round(ratio * 100) : undefined;
}

function wordPercent({ layout, app }: WrennalPage): number | undefined {
  return percentOf(layout.zoom) ?? percentOf(app.opts.zoom);
}

function fitPercent({ layout }: WrennalPage, [, key]: Fit): number | undefined {
  try {
    return percentOf(layout.zoomFor(key));
  } catch {
    // Before its first page is laid out, the document fits nothing.
    return undefined;
  }
}

function latchOf(win: FrameWindow, { app }: WrennalPage) {
  const latch = latches.get(win);
  if (!latch || latch.fileName === app.fileName) return latch;
  latches.delete(win);
  return undefined;
}

/** Zooms a document: "zoom" to a value that its app knows, "zoomIn" and "zoomOut" by a step. */
export function officeZoom(win: FrameWindow, id: string, value = ''): void {
  const direction = id === 'zoomIn' ? 1 : -1;
  const word = wordPage(win);
  const sheet = sheetPage(win);
  const slides = slidePage(win);
  if (word) zoomWord(win, word, id === 'zoom' ? value : direction);
  else if (sheet) {
    if (id !== 'zoom') sheet.grid.setZoom((sheet.grid.sheet().view.zoom || 100) + 10 * direction);
    else if (value === 'selection') sheet.app.zoomToSelection();
    else sheet.grid.setZoom(Number(value));
  } else if (slides) {
    const { editor } = slides;
    if (id === 'zoom' && value === 'fit') {
      editor.setZoom('fit');
      return;
    }
    const now = editor.zoom === 'fit' ? 1 : editor.zoom || 1;
    const target = id === 'zoom' ? Number(value) || 1 : now + 0.1 * direction;
    editor.setZoom(Math.round(Math.min(4, Math.max(0.25, target)) * 100) / 100);
  }
}

function zoomWord(win: FrameWindow, page: WrennalPage, to: string | number): void {
  if (typeof to === 'number') {
    page.app.zoomTo(String(Math.min(500, Math.max(10, (wordPercent(page) ?? 100) + 10 * to))));
    return;
  }
  page.app.zoomTo(to);
  const fit = WORD_ZOOM_FITS.find(([mode]) => mode === to);
  const appliedPct = wordPercent(page);
  if (fit && appliedPct) latches.set(win, { fit, appliedPct, fileName: page.app.fileName });
  else latches.delete(win);
}

/** The zoom menu's entry for the word processor's zoom. */
export function wordZoomPick(win: FrameWindow, page: WrennalPage, percent: number): string {
  const latch = latchOf(win, page);
  if (latch && fitPercent(page, latch.fit) === percent) return latch.fit[0];
  if (WORD_ZOOM_FIXED.includes(percent)) return `${percent}%`;
  return WORD_ZOOM_FITS.find((fit) => fitPercent(page, fit) === percent)?.[0] ?? `${percent}%`;
}

/** Fits the document anew after its frame has another size, unless the user has zoomed since. Tells whether it did. */
export function refitWord(win: FrameWindow): boolean {
  const page = wordPage(win);
  const latch = page && latchOf(win, page);
  if (!latch) return false;
  const now = wordPercent(page);
  const next = fitPercent(page, latch.fit);
  if (now !== latch.appliedPct || !next || next === now) return false;
  page.app.zoomTo(latch.fit[0]);
  latch.appliedPct = next;
  return true;
}

/** Zoom as the toolbar and the status bar show it. */
export function zoomState(win: FrameWindow): { zoom?: string; zoomLabel?: string; zoomPick?: string } {
  const word = wordPage(win);
  const sheet = sheetPage(win);
  const slides = slidePage(win);
  if (word) {
    const percent = wordPercent(word);
    if (!percent) return {};
    return { zoom: `${percent}%`, zoomLabel: `${percent}%`, zoomPick: wordZoomPick(win, word, percent) };
  }
  if (sheet) {
    const percent = Math.round(sheet.grid.sheet().view.zoom || 0);
    return percent ? { zoom: String(percent), zoomLabel: `${percent}%` } : {};
  }
  const zoom = slides?.editor.zoom;
  if (zoom === 'fit') return { zoom, zoomLabel: inLanguage('适应', 'Fit') };
  return zoom ? { zoom: String(Math.round(zoom * 100) / 100), zoomLabel: `${Math.round(zoom * 100)}%` } : {};
}

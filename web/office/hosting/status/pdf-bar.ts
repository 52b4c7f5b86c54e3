/*
 * Describes an open PDF for the status bar: page number, paper size, single or double pages, and
 * zoom. `pdfBar` reads the viewer afresh with each call, and `pdfPaperName` names the first page's
 * box. While no document is loaded it falls back to page 1 at 100 %, without a jump or a paper
 * name.
 */
import { inLanguage } from '../../markdown/texts.ts';
import type { PdfViewerPage } from '../pdf/viewer-page.ts';
import type { BarModel, Stat } from './bar-model.ts';
import { presetPick, zoomMenu } from './zoom.ts';

/** Short side, long side and name, in points. */
const PAPERS: readonly (readonly [short: number, long: number, name: string])[] = [
  [842, 1191, 'A3'],
  [595, 842, 'A4'],
  [420, 595, 'A5'],
  [298, 420, 'A6'],
  [709, 1001, 'B4'],
  [499, 709, 'B5'],
  [729, 1032, 'JIS B4'],
  [516, 729, 'JIS B5'],
  [612, 792, 'Letter'],
  [612, 1008, 'Legal'],
  [792, 1224, 'Tabloid'],
  [540, 720, '4:3'],
  [540, 960, '16:9'],
];
/**
 * Both sides must be closer than this to an entry. The nearest two, B5 and JIS B5, lie 17 and 20
 * points apart, so no page can match two names. A new entry should keep that distance.
 */
const TOLERANCE = 8;

/** The name of a page's size; empty for one without a name. */
export function pdfPaperName([x0, y0, x1, y1]: readonly number[] = []): string {
  if (x0 === undefined || y0 === undefined || x1 === undefined || y1 === undefined) return '';
  // The corners may come in either order, so the sides are taken without sign.
  const [width, height] = [Math.abs(x1 - x0), Math.abs(y1 - y0)];
  if (!(width > 0 && height > 0)) return '';
  // Sorting the sides lets upright and sideways pages share an entry: 842 by 595 is looked up as
  // 595 by 842, which is A4.
  const [short, long] = [Math.min(width, height), Math.max(width, height)];
  const paper = PAPERS.find(([a, b]) => Math.abs(short - a) < TOLERANCE && Math.abs(long - b) < TOLERANCE);
  return paper?.[2] ?? '';
}

/** What the status bar says of a PDF. */
export function pdfBar({ pdfViewer }: PdfViewerPage): BarModel {
  const page = pdfViewer.currentPageNumber || 1;
  const pages = pdfViewer.pagesCount || 0;
  const text = pages
    ? inLanguage(`第 ${page} / ${pages} 页`, `Page ${page} of ${pages}`)
    : inLanguage('第 1 页', 'Page 1');
  const stats: Stat[] = [{ id: 'page', text, jump: pages > 0, page, pages }];
  const paper = pages ? pdfPaperName(pdfViewer.getPageView(0)?.viewport?.viewBox) : '';
  if (paper) stats.push({ id: 'paper', text: paper, minor: true });

  const double = pdfViewer.spreadMode === 1;
  const pct = Math.round((pdfViewer.currentScale || 1) * 100);
  const fits: Readonly<Record<string, string>> = {
    'page-width': inLanguage('页宽', 'Width'),
    'page-fit': inLanguage('整页', 'Page'),
    auto: inLanguage('自动', 'Auto'),
  };
  const scale = pdfViewer.currentScaleValue;
  // A named fit serves as label and pick alike. A plain scale does not: 1.5 is labelled '150%' and
  // picks '1.5', while 1.1 is '110%' and picks nothing.
  const fit = fits[scale];
  return {
    stats,
    views: [
      { id: 'single', title: inLanguage('单页', 'Single pages'), icon: 'page', on: !double },
      { id: 'double', title: inLanguage('双页', 'Two pages'), icon: 'two', on: double },
    ],
    menu: zoomMenu('pdf'),
    zoomLabel: fit ?? `${pct}%`,
    zoomPick: fit ? scale : presetPick(pct),
    zoomPct: pct,
    fitTitle: inLanguage('适应页宽', 'Fit page width'),
    showFit: true,
  };
}

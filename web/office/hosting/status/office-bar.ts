/*
 * Reads the live page of an office document inside its frame and boils it down to the model of a
 * status bar. `officeBar` asks which kind of page the frame holds, has the matching function
 * gather its numbers, and adds views, zoom menu and fit title. Pages may be read while they load
 * or change, so most reads go through `quietly`, which puts a fallback in place of an error.
 * Nothing is kept between calls; the word counts come in from the caller because counting a long
 * text is slow.
 */
import { inLanguage } from '../../markdown/texts.ts';
import type { CorvelPage } from '../../suite/contract/corvel.ts';
import type { DovrinPage } from '../../suite/contract/dovrin.ts';
import type { WordParagraph, WrennalPage } from '../../suite/contract/wrennal.ts';
import { type FrameWindow, type OfficeFormat, sheetPage, slidePage, wordPage } from '../office/pages.ts';
import { zoomState } from '../office/zoom.ts';
import type { BarModel, Stat, ViewButton } from './bar-model.ts';
import { countLine, formatStatNumber, statFold } from './statistics.ts';
import { pctFromLabel, presetPick, zoomMenu } from './zoom.ts';

/** Beyond this many cells, the sums are of those that came first. */
const MAX_CELLS = 200_000;

/* Documents */

/** The page at the reading line, which lies one third down what is visible. */
export function wordPageIndex({ pages, scroller }: Pick<WrennalPage['layout'], 'pages' | 'scroller'>): {
  page: number;
  pages: number;
} {
  // Without pages or scroller the answer is page 1, so that the bar never reads "0 of 0" for a
  // text.
  const none = { page: 1, pages: pages.length || 1 };
  if (pages.length === 0 || !scroller) return none;
  const box = scroller.getBoundingClientRect();
  const line = box.top + box.height / 3;
  // The pages stand in order, so halving finds the one among thousands.
  let [low, high] = [0, pages.length - 1];
  // The wanted page is the first whose bottom edge reaches the line, and it stays between `low`
  // and `high`. With bottoms at 900, 1800 and 2700 and the line at 1000, `high` drops to 1, then
  // `low` rises to 1: page 2. A line below the last page gives the last page, as `high` starts
  // there.
  while (low < high) {
    const middle = (low + high) >> 1;
    const bottom = pages[middle]?.el.getBoundingClientRect().bottom ?? Infinity;
    if (bottom >= line) high = middle;
    else low = middle + 1;
  }
  return { page: low + 1, pages: pages.length };
}

/** Shows a page from its top. Only the document scrolls, and not the windows around its frame. */
export function jumpWordPage(
  { pages, scroller }: Pick<WrennalPage['layout'], 'pages' | 'scroller'>,
  n: unknown,
): boolean {
  // What isn't a number, and 0, become page 1; numbers too high become the last page. With no
  // pages this is 0, so the lookup finds nothing and the jump reports false.
  const number = Math.min(pages.length, Math.max(1, Math.round(Number(n)) || 1));
  const page = pages[number - 1];
  if (!page || !scroller) return false;
  // Both tops are measured in the same viewport, so their difference is the way still to scroll: a
  // page at 700 in a scroller at 100 moves it on by 600.
  scroller.scrollTop += page.el.getBoundingClientRect().top - scroller.getBoundingClientRect().top;
  return true;
}

export interface WordTotals {
  words: number;
  chars: number;
  paras: number;
}

/** The words of the selected text. */
function selectedWords({ ed, D }: WrennalPage): number {
  // A bare caret selects nothing, and leaving here saves the walk through the paragraphs.
  if (!ed.sel || ed.collapsed()) return 0;
  const [start, end] = ed.range();
  const between = D.parasBetween(D.doc as never, start.p, end.p);
  const cut = between.map((paragraph: WordParagraph) => {
    // Only the first and last paragraphs can be cut. A selection from offset 3 of one paragraph to
    // offset 4 of a later one takes the first from 3 to its end, the last from 0 to 4, and those
    // between whole. Within one paragraph both limits apply at once.
    const from = paragraph === start.p ? start.o : 0;
    const to = paragraph === end.p ? end.o : D.plen(paragraph);
    // Whole paragraphs go on as they are; a part is wrapped in a paragraph of its own, because
    // `D.stats` counts paragraphs.
    return from === 0 && to === D.plen(paragraph) ? paragraph : D.para(D.sliceRuns(paragraph, from, to));
  });
  return D.stats(cut).words;
}

/** Counts a whole document, which takes longer the longer that is. Null while its text is being replaced. */
export function wordCounts({ D }: WrennalPage): WordTotals | null {
  return quietly(() => {
    const { words, chars, charsNoSp, paras } = D.stats(D.allParas(D.doc));
    // Characters are counted without spaces where the page tells that number, else with them.
    return { words, chars: charsNoSp ?? chars, paras };
  }, null);
}

/**
 * Catches only what `read` throws while it runs; a promise that fails later would slip through. A
 * null or undefined that `read` returns is passed on and not replaced by `otherwise`.
 */
function quietly<T>(read: () => T, otherwise: T): T {
  try {
    return read();
  } catch {
    // A document that is just being replaced has nothing to tell.
    return otherwise;
  }
}

function wordStats(page: WrennalPage, counts: WordTotals | null): Stat[] {
  const at = quietly(() => wordPageIndex(page.layout), { page: 1, pages: 1 });
  // Until a first count has arrived the numbers stand at 0, and the words item below gets an empty
  // detail.
  const { words = 0, chars = 0, paras = 0 } = counts ?? {};
  const selected = quietly(() => selectedWords(page), 0);
  const shown = formatStatNumber(words);
  const stats: Stat[] = [
    {
      id: 'page',
      text: inLanguage(`页面：${at.page} / ${at.pages}`, `Page ${at.page} of ${at.pages}`),
      detail: statFold({ words, chars, paras }),
      jump: true,
      ...at,
    },
    {
      id: 'words',
      text: inLanguage(`字数：${shown}`, `${shown} words`),
      detail: counts ? countLine({ chars, paras }) : '',
    },
  ];
  if (selected > 0) {
    const number = formatStatNumber(selected);
    stats.push({ id: 'sel', text: inLanguage(`选中 ${number} 字`, `${number} selected`), minor: true });
  }
  return stats;
}

/* Workbooks */

export type SheetStats = { multi: false } | { multi: true; sum: number; avg: number; count: number };

/** Sum, average and count of the selected cells; a single one has none. Rows that a filter hides don't count. */
export function sheetStats(grid: Pick<CorvelPage['grid'], 'sel' | 'sheet'>): SheetStats {
  try {
    const sheet = grid.sheet();
    const { ranges } = grid.sel();
    const [first] = ranges;
    // One range whose corners coincide is a single cell. Two separate cells are two ranges and do
    // get sums.
    const isOne = ranges.length === 1 && first && first.r1 === first.r2 && first.c1 === first.c2;
    if (!first || isOne) return { multi: false };
    let [sum, numbers, count, visited] = [0, 0, 0, 0];
    for (const { r1, c1, r2, c2 } of ranges) {
      sheet.each(r1, c1, r2, c2, ({ v }, r) => {
        // `visited` runs on across the ranges, so the limit holds for the selection as a whole and
        // not for each range. Cells skipped below use it up too.
        if (++visited > MAX_CELLS) return false;
        const row = sheet.rows[r];
        // A row has to be both hidden and marked as filtered to be left out; one that is merely
        // hidden still counts.
        if ((row?.hidden && row.filtered) || v === undefined || v === null || v === '') return true;
        count++;
        // Text raises the count but not the sum or the average's divisor: 10, 20 and 'x' give sum
        // 30, average 15 and count 3.
        if (typeof v === 'number' && Number.isFinite(v)) {
          sum += v;
          numbers++;
        }
        return true;
      });
    }
    return { multi: true, sum, avg: numbers ? sum / numbers : 0, count };
  } catch {
    // A sheet that is still being read has no sums yet.
    return { multi: false };
  }
}

/**
 * A function and not a constant, so that the word follows the current language.
 */
const ready = (): Stat => ({ id: 'ready', text: inLanguage('就绪', 'Ready') });

function workbookStats({ grid }: CorvelPage): Stat[] {
  const stats = sheetStats(grid);
  if (!stats.multi) return [ready()];
  const [sum, avg, count] = [stats.sum, stats.avg, stats.count].map(formatStatNumber);
  return [
    ready(),
    { id: 'sum', text: inLanguage(`求和：${sum}`, `Sum: ${sum}`) },
    { id: 'avg', text: inLanguage(`平均：${avg}`, `Average: ${avg}`), minor: true },
    { id: 'count', text: inLanguage(`计数：${count}`, `Count: ${count}`), minor: true },
  ];
}

/* Presentations */

const ASPECTS = [
  [4 / 3, '4:3'],
  [16 / 9, '16:9'],
  [16 / 10, '16:10'],
] as const;

/**
 * Widths and heights seldom divide exactly, hence the margin of 0.01: 1280 by 720 gives 1.778 and
 * so 16:9. Other shapes, upright ones included, have no label.
 */
function aspectLabel(width: number, height: number): string {
  return ASPECTS.find(([ratio]) => Math.abs(width / height - ratio) < 0.01)?.[1] ?? '';
}

function deckStats({ pres, editor }: DovrinPage): Stat[] {
  const pages = pres.slides.length;
  // `idx` counts from 0, the bar from 1. An empty deck stays at 0 and gets no jump, as there is no
  // slide to go to.
  const page = pages && (Number.isFinite(editor.idx) ? editor.idx + 1 : 1);
  const text = inLanguage(`幻灯片：${page} / ${pages}`, `Slide ${page} of ${pages}`);
  const ratio = aspectLabel(pres.W, pres.H);
  const stats: Stat[] = [{ id: 'slide', text, ...(pages > 0 && { jump: true, page, pages }) }];
  return ratio ? [...stats, { id: 'ratio', text: ratio, minor: true }] : stats;
}

/* All of them */

function viewsOf(win: FrameWindow): ViewButton[] {
  const shown = quietly(() => wordPage(win)?.app.view ?? slidePage(win)?.app.view ?? '', '') || 'normal';
  const view = (id: string, title: string, icon: string, on = shown === id) => ({ id, title, icon, on });
  if (wordPage(win)) {
    return [
      view('print', inLanguage('页面视图', 'Pages'), 'page'),
      view('reading', inLanguage('阅读视图', 'Reading'), 'book'),
      view('web', inLanguage('网页视图', 'Web'), 'globe'),
    ];
  }
  if (sheetPage(win)) return [view('normal', inLanguage('普通视图', 'Normal'), 'table', true)];
  // Presenting is a command and not a lasting view, so its button is never shown as on.
  return [
    view('normal', inLanguage('普通视图', 'Normal'), 'panelLeft'),
    view('sorter', inLanguage('浏览视图', 'Slide sorter'), 'layoutGrid'),
    view('show', inLanguage('放映', 'Present'), 'play', false),
  ];
}

const FIT_TITLES: Readonly<Record<OfficeFormat, readonly [chinese: string, english: string]>> = {
  word: ['适应页宽', 'Fit page width'],
  xlsx: ['适应选区', 'Fit selection'],
  pptx: ['适应', 'Fit window'],
};

/** What the status bar says of an office document. The word counts of a text are those of its last `wordCounts`. */
export function officeBar(win: FrameWindow, format: OfficeFormat, counts: WordTotals | null = null): BarModel {
  const { zoomLabel = '100%', zoomPick = '' } = quietly(() => zoomState(win), {});
  const slides = slidePage(win);
  const isFit = slides?.editor.zoom === 'fit';
  // A fitted slide gets its real percentage from the editor. If that fails or is 0, the number in
  // the label serves, and 100 where the label has none.
  const zoomPct = (isFit && quietly(() => slides.editor.zoomPct(), 0)) || pctFromLabel(zoomLabel);
  // Each menu names its entries in its own way, and the pick must match them: at 150 % a
  // workbook's is '150' but a deck's is '1.5'. A deck at 120 % has no entry and so an empty pick.
  const picks: Readonly<Record<OfficeFormat, string>> = {
    word: zoomPick,
    xlsx: String(Math.round(zoomPct)),
    pptx: isFit ? 'fit' : presetPick(Math.round(zoomPct)),
  };
  const word = wordPage(win);
  const sheet = sheetPage(win);
  // The first kind of page that is there supplies the items. If none is, or reading fails, the bar
  // just says that it is ready.
  const stats = quietly(
    () => (word && wordStats(word, counts)) ?? (sheet && workbookStats(sheet)) ?? (slides && deckStats(slides)),
    null,
  );
  return {
    stats: stats ?? [ready()],
    views: viewsOf(win),
    menu: zoomMenu(format),
    zoomLabel,
    zoomPct,
    zoomPick: picks[format],
    fitTitle: inLanguage(...FIT_TITLES[format]),
    showFit: true,
  };
}

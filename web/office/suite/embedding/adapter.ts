/*
 * Adjusts a running office page for the page that embeds it, and reads pages, selections and
 * pictures out of it. The functions reach the app through the global `L` of a window, by default
 * their own, and pass over parts that it lacks. Some set options or remove entries; others put a
 * wrapper in place of a method of the app and call the original from it. Lasting wrappers are
 * noted in `wrapped`, so a second call doesn't stack another. `startEmbedding` applies part of
 * this at once and the rest when the page is ready.
 */
import type { Box, EmbeddingAdapter, MenuItem, Suite } from '../contract.ts';
import type { AnyPage, OfficeWindow } from '../contract/frame.ts';
import type { WrennalPage } from '../contract/wrennal.ts';
import { alignRibbon, dockViewBar } from './bars.ts';
import { bindDocmapSide } from './outline-side.ts';
import { attachedApp } from '../page/attached.ts';

/**
 * Both globals are made optional again, so that the compiler demands a check before each use.
 */
type Frame = Omit<OfficeWindow, 'L' | 'MO'> & { L?: AnyPage; MO?: Suite };

/** A page of any app. Each member below does what the page has parts for, and leaves out the rest. */
const frameOf = (win: Window = window) => win as unknown as Frame;
const wordOf = (win?: Window): Partial<WrennalPage> => (frameOf(win).L ?? {}) as Partial<WrennalPage>;

function addRules(win: Window, rules: string): void {
  const style = win.document.createElement('style');
  style.textContent = rules;
  win.document.head.append(style);
}

/** What has been wrapped, so that nothing is wrapped twice. */
const wrapped = new WeakSet<object>();

function hideSpelling(win?: Window): void {
  const { ui, app } = frameOf(win).L ?? {};
  const spelling = ui?.cmds.spelling;
  // Changes the command in place: code that already holds the object gets the disabled one too.
  if (spelling) Object.assign(spelling, { enabled: () => false, run: () => {} });
  if (app?.opts) app.opts.spell = false;
  addRules(win ?? window, '[data-cmd="spelling"],.sb-spell{display:none !important}');
}

const PREVIEW_RULES = `
.cmdbars,.ribbon,.drawrow,.statusbar,.taskpane,.viewbar,.docmap,#hruler,#vruler,#rcorner{display:none !important}
#work{grid-template-columns:1fr !important;grid-template-rows:1fr !important}
.pages .pc,#pages .pc{caret-color:transparent !important}`;

function lockPreview(win: Window = window): void {
  const { app, ed, layout } = wordOf(win);
  if (app && app.view !== 'print') app.setView('print');
  if (ed) ed.readOnly = true;
  layout?.root.setAttribute('contenteditable', 'false');
  addRules(win, PREVIEW_RULES);
  // Hiding the bars changes the room for the pages but not the window's size, so the browser sends
  // no such event itself.
  win.dispatchEvent(new Event('resize'));
}

let collecting: Promise<unknown> = Promise.resolve();

/** Lets the app make its PDF, and keeps the pages that it would put in. One run waits for the other. */
function pageJpegs(win?: Window): ReturnType<EmbeddingAdapter['pageJpegs']> {
  const run = collecting.then(() => collectPages(win));
  // The caller still gets the failure from `run`; the queue swallows it, or one failed run would
  // block all later ones.
  collecting = run.catch(() => {});
  return run;
}

async function collectPages(win?: Window) {
  const page = wordOf(win) as WrennalPage;
  const build = page.buildPDF;
  let pages: Parameters<WrennalPage['buildPDF']>[0] = [];
  // Receives the finished pages in place of the real builder and answers with an empty file, so no
  // PDF is put together.
  page.buildPDF = (made) => {
    pages = made;
    return new Blob();
  };
  try {
    await page.app.buildPDF();
  } finally {
    // Put back after a failure too, or later exports would yield the empty file.
    page.buildPDF = build;
    page.ui.busy(false);
  }
  return pages.map(({ jpeg, iw, ih }) => ({ jpeg, width: iw, height: ih }));
}

interface DirtyPlaces {
  D?: { doc?: { dirty: boolean } };
  hist?: { dirty: boolean };
  app?: { docs?: { doc?: { dirty: boolean } }[]; books?: { dirty: boolean }[]; hist?: { dirty: boolean } };
}

function markClean(win?: Window): void {
  const { D, hist, app } = (frameOf(win).L ?? {}) as DirtyPlaces;
  // The apps keep their flags in different places. Those missing here come out as undefined and
  // are skipped by the loop.
  const flags = [D?.doc, hist, app?.hist, ...(app?.books ?? []), ...(app?.docs ?? []).map(({ doc }) => doc)];
  for (const flag of flags) if (flag) flag.dirty = false;
}

function hideScout(win?: Window): void {
  const { ui, assistant } = frameOf(win).L ?? {};
  if (ui) {
    delete ui.cmds.showAssistant;
    for (const menu of ui.menus) {
      // Filters only lists that stand ready; a menu whose items aren't an array stays as it is.
      if (Array.isArray(menu.items)) menu.items = menu.items.filter((item) => item !== 'showAssistant');
    }
  }
  assistant?.hide(true);
}

const isSeparator = (item: unknown) => item === '-' || item === '|' || (item as MenuItem | null)?.sep === true;
const showsCode = (item: unknown) => /view code/i.test(String((item as MenuItem | null)?.label ?? ''));

function hideSheetCode(win?: Window): void {
  const { ui } = frameOf(win).L ?? {};
  if (!ui || wrapped.has(ui)) return;
  wrapped.add(ui);
  const open = ui.openMenu;
  ui.openMenu = (items, anchor, options) => {
    // A function is called at each opening, so the filter sees the items of that moment.
    const list = typeof items === 'function' ? items() : items;
    if (!Array.isArray(list)) return open(list, anchor, options);
    const shown = list.filter((item) => !showsCode(item));
    // Without its last entry a menu could end in a line: Rename, '-', View Code becomes Rename,
    // '-' and then Rename. An empty list ends the loop, as undefined is no separator.
    while (isSeparator(shown.at(-1))) shown.pop();
    return open(shown, anchor, options);
  };
}

const SHEET = '工作表';

interface SheetNaming {
  model?: { Workbook?: { prototype: { nextSheetName: (base?: string) => string } } };
  app?: { blankWorkbook?: () => { sheets: { name: string }[]; sheetByName: (name: string) => unknown } };
}

function chineseSheets(win?: Window): void {
  const { model, app } = (frameOf(win).L ?? {}) as SheetNaming;
  const naming = model?.Workbook?.prototype;
  if (naming && !wrapped.has(naming)) {
    wrapped.add(naming);
    const next = naming.nextSheetName;
    // Not an arrow function: `this` has to be the workbook on which the method is called. The
    // change to the prototype reaches workbooks that exist already.
    naming.nextSheetName = function (base) {
      return next.call(this, base === undefined || base === 'Sheet' ? SHEET : base);
    };
  }
  const make = app?.blankWorkbook;
  if (!app || !make || wrapped.has(app)) return;
  wrapped.add(app);
  app.blankWorkbook = () => {
    const book = make.call(app);
    for (const sheet of book.sheets) {
      const number = /^Sheet(\d+)$/.exec(sheet.name)?.[1];
      // 'Sheet1' becomes '工作表1', unless the book has a sheet of that name; then it keeps its own.
      // 'Sheet1a' doesn't fit the pattern and stays.
      if (number && !book.sheetByName(SHEET + number)) sheet.name = SHEET + number;
    }
    return book;
  };
}

function hideRulers(win?: Window): void {
  const { app } = wordOf(win);
  if (!app?.opts || !('ruler' in app.opts)) return;
  const { opts } = app;
  opts.ruler = false;
  opts.vruler = false;
  app.updateRulers?.();
  // With both panes off already there is nothing to close, and the toggle isn't called.
  if (!opts.docMap && !opts.thumbs) return;
  opts.docMap = false;
  opts.thumbs = false;
  app.toggleDocMap(false);
}

function hideTextBoundaries(win: Window = window): void {
  const { app, layout, bus } = wordOf(win);
  const places = [app?.opts, layout?.opts].filter((opts) => opts && 'textBoundaries' in opts);
  if (places.length === 0) return;
  for (const opts of places) if (opts) opts.textBoundaries = false;
  const removeMarks = () => {
    // Looks at the option anew after each layout, so marks stay once somebody turns it on again.
    if (layout?.opts?.textBoundaries) return;
    for (const mark of win.document.querySelectorAll('.crop')) mark.remove();
  };
  removeMarks();
  bus?.on('layout-done', removeMarks);
}

function selection(win: Window = window): { text: string; rect: Box | null } | null {
  try {
    const { ed, O } = wordOf(win);
    if (!ed?.sel || ed.collapsed() || !O) return null;
    const [start, end] = ed.range();
    const text = O.textRange(start, end, '\n').trim();
    if (!text) return null;
    // `getRangeAt` throws when the window has no range; the result is then null as a whole, not
    // text without a place.
    const range = win.getSelection()?.getRangeAt(0).getBoundingClientRect();
    const { left = 0, top = 0, bottom = 0, width = 0, height = 0 } = range ?? {};
    return { text, rect: width || height ? { left, top, bottom, width, height } : null };
  } catch {
    // A page that is being redrawn has no selection for the moment.
    return null;
  }
}

/** Replaces just the text that `selection` gave out: not the white space around it, which may hold a paragraph's end. */
function replaceSelection(text: string, win?: Window): boolean {
  try {
    const { app, ed, O } = wordOf(win);
    if (!ed || ed.readOnly || ed.collapsed() || !O || !String(text ?? '').trim()) return false;
    const [start, end] = ed.range();
    const whole = O.textRange(start, end, '\n');
    // For '  Hello\n', 8 characters long, `before` is 8 - 6 = 2 and `after` is 8 - 7 = 1. The
    // selection shrinks by these before the text is replaced.
    const before = whole.length - whole.trimStart().length;
    const after = whole.length - whole.trimEnd().length;
    if (before > 0 || after > 0) app?.narrowSelection?.(before, after);
    ed.rewordTextAt(text, 'Rewrite');
    return true;
  } catch (error) {
    console.warn('rewrite:', error);
    return false;
  }
}

async function snapshot(): Promise<Blob | null> {
  const hooks = attachedApp()?.hooks;
  if (!hooks?.snapshot) return null;
  try {
    const doc = hooks.current?.();
    const made = doc && (await hooks.snapshot(doc));
    // No open document and a result that isn't a Blob both give null, like a failure.
    return made instanceof Blob ? made : null;
  } catch (error) {
    console.warn('snapshot:', error);
    return null;
  }
}

/** `ostrel` of `MO`: how the page that embeds this one adjusts it and reads from it. */
export const adapter: EmbeddingAdapter = {
  alignRibbon,
  hideSpelling,
  lockPreview,
  pageJpegs,
  markClean,
  hideScout,
  hideSheetCode,
  chineseSheets,
  hideRulers,
  hideTextBoundaries,
  dockViewBar,
  bindDocmapSide,
  selection,
  replaceSelection,
  snapshot,
};

/** In the embedding page's own look, the page adjusts itself. */
export function startEmbedding({ whenReady, lang }: Suite['i18n']): void {
  if (document.documentElement.dataset.look !== 'ostrel') return;
  hideScout();
  hideSheetCode();
  if (lang === 'zh-CN') chineseSheets();
  // These look for their parts just once, when called, and skip missing ones without trying again;
  // hence the wait.
  whenReady(() => {
    hideRulers();
    hideTextBoundaries();
    dockViewBar();
    bindDocmapSide();
  });
}

/*
 * Carries toolbar and status bar commands to the three kinds of office page, and reads back what
 * the toolbar shows. A command passes through runOfficeCommand, which takes printing and zoom
 * itself, then tries the table of the page's app, and last the page's own commands. State flows
 * the other way: officeState lays the cached lists, the selection's values and the zoom over a set
 * of defaults. createOfficeHost joins both directions and asks for the window anew at each call,
 * so one host can outlive the document in the frame.
 */
import type { CorvelPage, SheetFont } from '../../suite/contract/corvel.ts';
import type { DovrinPage } from '../../suite/contract/dovrin.ts';
import type { AnyPage } from '../../suite/contract/frame.ts';
import type { WordRunProps, WrennalPage } from '../../suite/contract/wrennal.ts';
import { officePrint } from '../office/pdf.ts';
import { type FrameWindow, sheetPage, slidePage, wordPage } from '../office/pages.ts';
import { officeZoom, refitWord, zoomState } from '../office/zoom.ts';
import { CN_FONTS, CN_SIZES, PLAIN_SIZES, STYLE_ZH } from '../toolbar/catalogue.ts';
import { normalizeToolbarMode, type ToolbarMode } from '../toolbar/modes.ts';
import { attachWhenReady, type CommandHost, type ToolbarState } from './command-host.ts';

/** About four seconds. */
const ATTACH_RETRIES = 80;
/**
 * Dragging a window edge fires a stream of resize events; the refit waits until none has come for
 * this long.
 */
const REFIT_DELAY_MS = 200;
const HIDE_ID = 'ostrel-doc-toolbar-hide';
const HIDE_OFFICE_CHROME = `
.cmdbars, .ribbon, .drawrow, .statusbar, .viewbar, #taskpane:has(#gs-search) { display: none !important }`;

/**
 * Heading4 or a custom style has no entry here, so WORD.style applies it by name.
 */
const STYLE_CMD: Readonly<Record<string, string>> = {
  Normal: 'styleNormal',
  Heading1: 'styleH1',
  Heading2: 'styleH2',
  Heading3: 'styleH3',
};

/**
 * The page comes first so that ownCommand can bind it, which leaves a function of the value alone.
 */
type Commands<Page> = Readonly<Record<string, (page: Page, value: string) => unknown>>;

const WORD: Commands<WrennalPage> = {
  font: ({ app }, name) => app.setFont(name),
  size: ({ app }, points) => app.setFontSize(Number(points)),
  style({ ui, app }, id) {
    const command = STYLE_CMD[id];
    if (command && ui.cmds[command]) return ui.exec(command);
    return app.applyStyleByName(id);
  },
  // Word takes the colour without its hash, '#C00000' as 'C00000'; the sheet and slide entries
  // pass it on unchanged.
  fontColor: ({ app }, color) => app.applyFontColor(color.replace('#', '')),
  highlight({ app, ed, N }, hl) {
    app.highlighter.stop();
    app.lastHighlight = hl;
    ed.formatRun({ hl }, N('Highlight'));
  },
};

const SHEET: Commands<CorvelPage> = {
  font: (page, name) => formatCells(page, { name, scheme: undefined }, 'Font'),
  size(page, text) {
    const sz = Number(text);
    // Text that is no number becomes NaN and fails both comparisons, so 'abc' ends in the message
    // just as 0 and 410 do, while 10.5 passes.
    if (sz >= 1 && sz <= 409) return formatCells(page, { sz }, 'Font Size');
    return page.ui.msg('The number must be between 1 and 409.', { icon: 'warn' });
  },
  fontColor: ({ app }, color) => app.applyFontColor(color),
  fillColor: ({ app }, color) => app.applyFill(color),
};

const SLIDES: Commands<DovrinPage> = {
  font: ({ app }, name) => app.setFontName(name),
  size: ({ app }, points) => app.setFontSize(Number(points)),
  fontColor({ app }, color) {
    app.lastFontColor = color;
    app.applyFontColor(color);
  },
  // A deck's name has no extension, but may well have a dot.
  exportPDF: ({ app }) => app.exportAs('pdf', app.fileName || 'Presentation'),
};

/** Gives the selected cells a font, and the rows the height that it takes. */
function formatCells({ grid, editor, ops, app, N }: CorvelPage, font: SheetFont, label: string): void {
  const sheet = grid.sheet();
  // Text still being typed into a cell is committed first. If that commit is refused, or the
  // protection guard answers true, no formatting happens.
  if ((editor.active && !editor.commit()) || grid.guardProtect('formatCells')) return;
  ops.format(sheet, grid.ranges(), { font }, N(label));
  // Rows marked customHeight keep their height; only the others are fitted to the new font.
  const rows = app.selRows().filter((r) => !sheet.rows[r]?.customHeight);
  ops.tx(grid.wb, N('AutoFit'), () => {
    for (const r of rows) ops.autoRow(sheet, r);
  });
  grid.paint();
}

/** Runs a command of the toolbar or the status bar on the document in a frame. */
export function runOfficeCommand(win: FrameWindow | null, id: string, arg = ''): unknown {
  if (!win?.L) return undefined;
  if (id === 'print') return officePrint(win);
  if (id === 'zoom' || id === 'zoomIn' || id === 'zoomOut') return officeZoom(win, id, arg);
  const own = ownCommand(win.L, id);
  // A table entry runs only with a value, except exportPDF, which needs none. So 'font' with an
  // empty argument goes to ui.exec with undefined, as does an id that the app's table doesn't
  // list.
  return own && (arg || id === 'exportPDF') ? own(arg) : win.L.ui.exec(id, arg || undefined);
}

/** What an app's own functions do for a command, which the others leave to their command table. */
function ownCommand(page: AnyPage, id: string): ((value: string) => unknown) | undefined {
  // Each case narrows the page to one type, so a table is bound only to the kind of page it was
  // written for.
  switch (page.APP_ID) {
    case 'wrennal':
      return WORD[id]?.bind(null, page);
    case 'corvel':
      return SHEET[id]?.bind(null, page);
    case 'dovrin':
      return SLIDES[id]?.bind(null, page);
  }
}

/* What the document tells of itself */

function quietly<T extends object>(read: () => T): Partial<T> {
  try {
    return read();
  } catch {
    // A document that is being drawn anew has nothing to tell for the moment.
    return {};
  }
}

/** A style by the id that the toolbar knows it by. */
function styleId(name: string): string {
  // An id or Chinese name from STYLE_ZH wins. Failing that, 'heading 2' or '标题2' gives the digit 2
  // and so 'Heading2'. Only one digit is matched, so 'heading 10' comes back as it is.
  const known = Object.keys(STYLE_ZH).find((id) => id === name.trim() || STYLE_ZH[id] === name.trim());
  const level = /^(?:heading|标题)\s*(\d)$/i.exec(name.trim())?.[1];
  return known ?? (level ? `Heading${level}` : name);
}

function wordState({ ed, D, app }: WrennalPage): ToolbarState {
  const selected = ed.sel;
  const paragraph = selected?.f.p.pPr.style || 'Normal';
  // A style that can't be resolved yields an empty object here, and the document's defaults then
  // fill in.
  const style: WordRunProps = quietly(() => D.styleProps(D.doc, paragraph).rPr);
  const { rPr: defaults } = D.doc.defaults;
  const run = selected ? ed.curRun() : {};
  // Goes from the nearest source to the farthest: the whole selection, the current run, the
  // paragraph's style, the document's defaults. An empty answer falls through to the next, and
  // within a source font comes before fontEA.
  const font =
    (selected && ed.uniformRun('font')) ||
    run.font ||
    run.fontEA ||
    style.font ||
    style.fontEA ||
    defaults.font ||
    defaults.fontEA;
  const size = (selected && ed.uniformRun('sz')) || run.sz || style.sz || defaults.sz;
  // Calibri and 11 stand in only while something is selected. Without a selection the style is
  // blank, and font and size show what Normal or the defaults give, or nothing.
  return {
    font: font || (selected ? 'Calibri' : ''),
    size: String(size || (selected ? 11 : '')),
    style: selected ? styleId(app.styleState() || paragraph) : '',
  };
}

function sheetState({ grid, layout, app }: CorvelPage): ToolbarState {
  const sheet = grid.sheet();
  const { r, c } = grid.sel();
  const { font } = layout.styleOf(sheet, r, c, sheet.get(r, c));
  // Read apart from the rest, so that a failure here costs only this name and font.name takes its
  // place.
  const { name } = quietly(() => ({ name: layout.fontName(grid.wb, font) }));
  const row = app.freezeTargetRow();
  // Rows count from 0 inside the page and from 1 for the user, so row 0 becomes 1. The test is
  // against undefined because 0 is a valid row.
  return {
    font: firstFamily(name) || font.name || 'Calibri',
    size: String(font.sz || 11),
    ...(row !== undefined && { freezeRow: row + 1 }),
  };
}

/** The app may answer with the whole list that it draws with. */
function firstFamily(list = ''): string {
  // Turns '"Segoe UI", sans-serif' into 'Segoe UI'. Quotes go only as a matching pair around the
  // name.
  return (list.split(',')[0] ?? '').trim().replace(/^(["'])(.*)\1$/, '$2');
}

function slideState({ fmt }: DovrinPage): ToolbarState {
  const { font, sz } = fmt.state();
  return { font: font || 'Calibri', size: String(sz || 18) };
}

/**
 * The wrennal entry also serves while no page is loaded.
 */
const DEFAULTS: Readonly<Record<string, ToolbarState>> = {
  wrennal: { font: '', size: '', style: '' },
  corvel: { font: 'Calibri', size: '11', style: '' },
  dovrin: { font: 'Calibri', size: '18', style: '' },
};

/** Lists are as long as the fonts of the machine, and the same after every keystroke. */
const lists = new WeakMap<FrameWindow, { fonts: string[]; sizes: string[] }>();

function listsOf(win: FrameWindow): { fonts: string[]; sizes: string[] } {
  // Callers share the cached arrays, so they must not change them. The weak key lets an entry go
  // together with its window.
  const known = lists.get(win);
  if (known) return known;
  const page = win.L;
  const given = page?.app.FONTS;
  const own = typeof given === 'function' ? quietly(() => ({ fonts: given() })).fonts : given;
  const fonts = [...CN_FONTS, ...(page?.FONT_LIST ?? []), ...(own ?? [])].filter(Boolean);
  const sizes = [...CN_SIZES.map(([, points]) => points), ...(page?.SIZE_LIST ?? PLAIN_SIZES)];
  // A Set keeps the first of equal entries, so the Chinese fonts and sizes stay in front. Sizes
  // become strings first, since 12 and '12' would otherwise both stay.
  const made = { fonts: [...new Set(fonts)], sizes: [...new Set(sizes.map(String))] };
  if (page) lists.set(win, made);
  return made;
}

export function officeState(win: FrameWindow | null): ToolbarState {
  if (!win?.L) return { ...DEFAULTS.wrennal };
  const word = wordPage(win);
  const sheet = sheetPage(win);
  const slides = slidePage(win);
  const shown = quietly(
    () => (word && wordState(word)) ?? (sheet && sheetState(sheet)) ?? (slides && slideState(slides)) ?? {},
  );
  // Later spreads win: what the document tells replaces the defaults, and a read that throws adds
  // nothing and leaves them standing.
  return { ...DEFAULTS[win.L.APP_ID], ...listsOf(win), ...shown, ...quietly(() => zoomState(win)) };
}

/** Calls back whenever the document's state, selection or zoom may have changed. Gives the function that ends it. */
export function subscribeOffice(win: FrameWindow | null, callback: () => void): () => void {
  const bus = win?.L?.bus;
  if (!bus) return () => {};
  const isWord = !!wordPage(win);
  // Word announces a moved selection under another event name than the other two apps.
  const leave = [
    bus.on(isWord ? 'sel' : 'selection', callback),
    bus.on('ui-refresh', callback),
    bus.on('zoom', callback),
  ];
  let timer: ReturnType<typeof setTimeout> | undefined;
  const resized = () => {
    clearTimeout(timer);
    timer = setTimeout(() => {
      if (refitWord(win)) callback();
    }, REFIT_DELAY_MS);
  };
  if (isWord) win.addEventListener('resize', resized);
  // The timer is cleared too, so no callback comes after the end. Removing a resize listener that
  // was never added does nothing.
  return () => {
    for (const end of leave) end();
    clearTimeout(timer);
    win.removeEventListener('resize', resized);
  };
}

/** The command host of an office document. `getWin` gives nothing while no document is open. */
export function createOfficeHost(getWin: () => FrameWindow | null): Required<Omit<CommandHost, 'visible'>> {
  return {
    exec: (id, arg) => runOfficeCommand(getWin(), id, arg),
    checked: (id) => quietly(() => ({ on: getWin()?.L?.ui.checked(id) })).on ?? false,
    // With no such command in the page, undo and redo are off, while other ids stay on because the
    // tables above or the zoom may still handle them. A command without an enabled function, or
    // whose function throws, counts as on.
    enabled(id) {
      const { command } = quietly(() => ({ command: getWin()?.L?.ui.cmds[id] }));
      if (!command) return id !== 'undo' && id !== 'redo';
      return quietly(() => ({ on: !command.enabled || Boolean(command.enabled()) })).on ?? true;
    },
    state: () => officeState(getWin()),
    subscribe: (callback) =>
      attachWhenReady(() => {
        const win = getWin();
        if (!win?.L?.bus) return undefined;
        const leave = subscribeOffice(win, callback);
        // The document may have settled before anyone listened, so the first state is reported
        // without waiting for an event.
        callback();
        return leave;
      }, ATTACH_RETRIES),
  };
}

/** The page's own bars show only where no document toolbar stands above them. */
export function applyOfficeChrome(win: FrameWindow, mode: ToolbarMode): void {
  const { document: page, L: app } = win;
  const hidden = page.getElementById(HIDE_ID);
  // Can be called repeatedly: the style is found by its id, so it is added at most once and
  // removed in pro mode.
  if (normalizeToolbarMode(mode) === 'pro') hidden?.remove();
  else if (!hidden) {
    const style = Object.assign(page.createElement('style'), { id: HIDE_ID, textContent: HIDE_OFFICE_CHROME });
    page.head.append(style);
  }
  quietly(() => {
    // Puts the task pane away when it holds nothing or the getting-started pane; another pane
    // stays open. The empty object only satisfies quietly, which needs an object back.
    const pane = app?.panes.task.current;
    if (!pane || pane === 'getting-started') app?.app.toggleTask(false);
    return {};
  });
}

/*
 * Finds and replaces in an office frame through the page's own search functions, and answers with
 * a result that the find bar can show. officeFind checks the input, hands over to the function for
 * the page's app, and turns an error into a message. Word and presentation pages choose the next
 * hit themselves, while for a sheet it is worked out here from the selected cell.
 * bindOfficeFindKeys covers the other direction, from the page's commands to the bar.
 */
import type { CorvelPage, SheetHit, SheetQuery } from '../../suite/contract/corvel.ts';
import type { DovrinPage } from '../../suite/contract/dovrin.ts';
import type { WordQuery, WrennalPage } from '../../suite/contract/wrennal.ts';
import { currentBook, type FrameWindow } from './pages.ts';

export type FindAction = 'next' | 'replace' | 'all';

export interface FindOptions {
  /** Taken as it is, with the white space around it. */
  what: string;
  with: string;
  matchCase: boolean;
  whole: boolean;
}

/**
 * ok is false both when nothing was found and when the search could not run; the message tells
 * which.
 */
export interface FindResult {
  ok: boolean;
  /** For the user; empty when there is nothing to say. */
  message: string;
  /** How many were replaced. */
  n?: number;
  /** The search went on from the beginning. */
  wrapped?: boolean;
}

export function findText(lang = '') {
  // Any tag that starts with 'en', such as 'en-GB' or 'EN', gives English; all else, the empty
  // default included, gives Chinese.
  const say = (chinese: string, english: string) => (/^en/i.test(lang) ? english : chinese);
  return {
    none: say('没有找到', 'Not found'),
    need: say('请输入查找内容', 'Enter something to find'),
    unavailable: say('查找还不可用', "Find isn't ready yet"),
    wrapped: say('已从开头继续', 'Continued from the beginning'),
    failed: say('查找没有完成', "Find didn't finish"),
    replaced: (n: number) => say(`已替换 ${n} 处`, `Replaced ${n}`),
  };
}

type Messages = ReturnType<typeof findText>;

const replacedAll = (n: number, texts: Messages): FindResult => ({
  ok: n > 0,
  n,
  message: n > 0 ? texts.replaced(n) : texts.none,
});
const found = (wrapped: boolean, texts: Messages): FindResult => ({
  ok: true,
  wrapped,
  message: wrapped ? texts.wrapped : '',
});

/** Finds or replaces in the document of a frame, whose own dialogs for that never show. */
export async function officeFind(
  win: FrameWindow | null,
  action: FindAction,
  options: FindOptions,
  lang = '',
): Promise<FindResult> {
  const texts = findText(lang);
  const page = win?.L;
  // Only the empty string is turned away, so a single space is a valid search.
  if (!options.what) return { ok: false, message: texts.need };
  if (!page) return { ok: false, message: texts.unavailable };
  try {
    if (page.APP_ID === 'wrennal') return wordFind(page, action, options, texts);
    // The await keeps a rejection inside this try; returning the bare promise would carry it past
    // the catch.
    if (page.APP_ID === 'corvel') return await excelFind(page, action, options, texts);
    return pptFind(page, action, options, texts);
  } catch (error) {
    console.warn('find:', error);
    return { ok: false, message: texts.failed };
  }
}

function wordFind({ find, app }: WrennalPage, action: FindAction, options: FindOptions, texts: Messages): FindResult {
  const query: WordQuery = {
    text: options.what,
    replace: options.with,
    matchCase: options.matchCase,
    wholeWord: options.whole,
    dir: 'all',
    scope: 'main',
  };
  if (!find) return { ok: false, message: texts.unavailable };
  if (action === 'all') return replacedAll(find.replaceAll(query), texts);
  // The flag lives on the page's find object, so a true left by an earlier search could otherwise
  // be reported again.
  find.wrapped = false;
  const hit = action === 'replace' ? find.replaceOne(query) : find.next(query);
  if (!hit) return { ok: false, message: texts.none };
  // The find bar keeps the keyboard.
  app.gotoPos(hit.a, hit.b, { focus: false });
  return found(find.wrapped, texts);
}

async function excelFind(
  page: CorvelPage,
  action: FindAction,
  options: FindOptions,
  texts: Messages,
): Promise<FindResult> {
  const { grid, ops, app } = page;
  const book = currentBook(page);
  if (!book) return { ok: false, message: texts.unavailable };
  const sheet = grid.sheet();
  const query: SheetQuery = { ...options, within: 'sheet', by: 'rows', lookIn: 'formulas', sheet };
  // findAll runs without waiting, so the sheet's cells have to be there before it starts.
  await sheet.ensureLoaded();

  if (action === 'all') {
    const hits = ops.findAll(book, query);
    const n = hits.length > 0 ? ops.replaceAll(book, query, hits) : 0;
    if (n > 0) grid.paint(true);
    return replacedAll(n, texts);
  }
  const { r, c } = grid.sel();
  if (action === 'replace') {
    // Narrows the replacement to the selected cell. If that doesn't match, nothing changes and the
    // search just moves on to the next hit.
    const here = { ...query, range: { r1: r, c1: c, r2: r, c2: c } };
    const hits = ops.findAll(book, here);
    if (hits.length > 0 && ops.replaceAll(book, here, hits) > 0) grid.paint(true);
  }

  // Searched afresh, because a replacement above may have removed or altered a hit.
  const hits = ops.findAll(book, query);
  const place = ({ sh, r: row, c: column }: SheetHit) => [book.sheets.indexOf(sh), row, column] as const;
  const now = [book.sheets.indexOf(sheet), r, c] as const;
  // Compares sheet, row and column at the first place where they differ. From [0, 4, 2], the hit
  // [0, 4, 1] differs in the column and lies before, while [0, 5, 0] differs in the row and lies
  // after. The selected cell itself differs nowhere, gives -1 and is skipped.
  const after = hits.find((hit) => {
    const at = place(hit);
    const differs = at.findIndex((number, i) => number !== now[i]);
    return differs >= 0 && (at[differs] ?? 0) > (now[differs] ?? 0);
  });
  const hit = after ?? hits[0];
  if (!hit) return { ok: false, message: texts.none };
  // When the only hit is the cell already selected, the selection stays put, so no wrap is
  // reported.
  const isOnlyHere = hits.length === 1 && place(hit).every((number, i) => number === now[i]);
  const sheetIndex = book.sheets.indexOf(hit.sh);
  // select takes only a row and a column, so the hit's sheet has to be active first.
  if (hit.sh !== sheet && sheetIndex >= 0) app.activateSheet(sheetIndex);
  grid.select(hit.r, hit.c);
  return found(!after && !isOnlyHere, texts);
}

/** A presentation knows best where its texts stand and how a change of them is undone. */
function pptFind({ dlg }: DovrinPage, action: FindAction, options: FindOptions, texts: Messages): FindResult {
  const search = dlg.prepareFind(options);
  if (action === 'all') return replacedAll(dlg.findReplaceAll(search), texts);
  const hit = action === 'replace' ? dlg.findReplaceOne(search) : dlg.findNext(search);
  // The page answers just yes or no here, so a wrapped search is not reported for presentations.
  return { ok: hit, message: hit ? '' : texts.none };
}

/** Lets the page's own commands for finding, and their keys, open the find bar around the frame. */
export function bindOfficeFindKeys(win: FrameWindow, open: (mode: 'find' | 'replace') => void): void {
  for (const id of ['find', 'replace', 'goTo']) {
    const command = win.L?.ui.cmds[id];
    // The mark keeps a command from being bound twice; on a later call the first open function
    // stays in place.
    if (!command || command.ostrelFind) continue;
    command.ostrelFind = true;
    // goTo has no mode of its own and opens the bar for finding.
    command.run = () => open(id === 'replace' ? 'replace' : 'find');
  }
}

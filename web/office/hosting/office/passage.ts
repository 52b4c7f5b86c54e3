/*
 * Finds the first place where a text stands in the open document and moves the view there. The app
 * of the page decides how: a text search with a jump to the hit, a search sheet by sheet, or a
 * comparison with the words of each slide. Where nothing matches, the view stays as it was and the
 * caller isn't told.
 */
import type { CorvelPage } from '../../suite/contract/corvel.ts';
import type { DovrinPage } from '../../suite/contract/dovrin.ts';
import type { WrennalPage } from '../../suite/contract/wrennal.ts';
import { currentBook, type FrameWindow } from './pages.ts';

/** Goes to where a text stands in a document, which changes nothing and leaves the keyboard where it is. */
export async function showPassage({ L: page }: FrameWindow, text: string): Promise<void> {
  if (page?.APP_ID === 'wrennal') showInText(page, text);
  else if (page?.APP_ID === 'corvel') await showInBook(page, text);
  else if (page) showSlide(page, text);
}

function showInText({ find, app }: WrennalPage, text: string): void {
  const hit = find?.next({ text, replace: '', matchCase: false, wholeWord: false, dir: 'all', scope: 'main' });
  if (hit) app.gotoPos(hit.a, hit.b, { focus: false });
}

async function showInBook(page: CorvelPage, text: string): Promise<void> {
  const { ops, app, grid } = page;
  const book = currentBook(page);
  if (!book) return;
  for (const [index, sheet] of book.sheets.entries()) {
    // Sheets load one by one in the book's order, so the search loads none behind the first hit.
    await sheet.ensureLoaded();
    const [hit] = ops.findAll(book, { what: text, within: 'sheet', by: 'rows', lookIn: 'formulas', sheet });
    if (!hit) continue;
    // The selection takes only a row and a column, so the hit's sheet has to be the active one
    // first.
    if (sheet !== grid.sheet()) app.activateSheet(index);
    grid.select(hit.r, hit.c);
    return;
  }
}

function showSlide({ pres, model, txt, editor }: DovrinPage, text: string): void {
  const wanted = text.toLowerCase();
  const index = pres.slides.findIndex(({ shapes }) => {
    // One entry for each paragraph, so a text that runs across two paragraphs isn't found.
    const words: string[] = [];
    model.walk(shapes, ({ tx, tbl, wa }) => {
      const texts = [tx, ...(tbl?.rows.flatMap(({ cells }) => cells.map((cell) => cell.tx)) ?? [])];
      for (const each of texts) words.push(...(each?.ps.map(txt.paraText) ?? []));
      if (wa) words.push(wa.text);
    });
    return words.some((line) => line.toLowerCase().includes(wanted));
  });
  if (index >= 0) editor.goto(index);
}

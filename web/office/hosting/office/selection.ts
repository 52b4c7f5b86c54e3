import type { DovrinPage } from '../../suite/contract/dovrin.ts';
import type { WrennalPage } from '../../suite/contract/wrennal.ts';
import { type FrameSelection, readFrameSelection, writeControlSelection } from '../selection/frame-selection.ts';
import { lineBox } from '../selection/place-bar.ts';
import { type FrameWindow, slidePage, wordPage } from './pages.ts';

/** The word processor and the slides keep their text in models of their own, so that is where it is read and written. */

/** What is selected in an office document, with the boxes of its lines. */
export function readSelection(win: FrameWindow | null): FrameSelection | null {
  if (!win?.L) return null;
  const shown = readFrameSelection(win as unknown as Window);
  const word = readOfficeSelection(win);
  const slides = slidePage(win);
  const text = word?.text ?? (slides?.te.active() ? slides.te.selectedText() : shown?.text) ?? shown?.text ?? '';
  if (!text.trim()) return null;
  if (shown) return { text, lines: shown.lines };
  const { left = 0, top = 0, bottom = 0, width = 0, height = 0 } = word?.rect ?? {};
  const line = lineBox({ left, top, width, height: height || Math.max(0, bottom - top) });
  return { text, lines: line.width || line.height ? [line] : [] };
}

function readOfficeSelection(win: FrameWindow) {
  return wordPage(win) ? win.MO?.ostrel.selection(win as unknown as Window) : null;
}

/**
 * Puts a text in place of the selection it was made from, or behind that, as one undo step. False when something else is
 * selected by now, or nothing can be written there.
 */
export function writeSelection(
  win: FrameWindow | null,
  mode: 'replace' | 'insert',
  text: string,
  source: string,
): boolean {
  if (!win?.L || !text.trim() || readSelection(win)?.text !== source) return false;
  const behind = mode === 'insert';
  const word = wordPage(win);
  if (word) return behind ? insertInWord(word, text) : writeOfficeSelection(win, text);
  const slides = slidePage(win);
  if (slides?.te.active()) return writeInSlide(slides, text, behind);
  // Any other text is only drawn from what the document holds.
  return writeControlSelection(win.document.activeElement, text, { behind });
}

function writeOfficeSelection(win: FrameWindow, text: string): boolean {
  return win.MO?.ostrel.replaceSelection(text, win as unknown as Window) ?? false;
}

/** The selected text keeps its formatting, its links and its pictures. */
function insertInWord({ app, ed, O, N }: WrennalPage, text: string): boolean {
  if (ed.readOnly || ed.collapsed()) return false;
  const [start, end] = ed.range();
  const selected = O.textRange(start, end, '\n');
  const space = selected.length - selected.trimEnd().length;
  if (space > 0) app.narrowSelection(0, space);
  const [, behind] = ed.range();
  app.gotoPos(behind, behind, { focus: false });
  ed.insertTextAt(text, N('Insert'));
  return true;
}

function writeInSlide({ te }: DovrinPage, text: string, behind: boolean): boolean {
  const selection = te.getSel();
  const target = te.target();
  if (!selection || !target) return false;
  if (behind) {
    const { p0, o0, p1, o1 } = selection;
    const [p, o] = p1 > p0 || (p1 === p0 && o1 >= o0) ? [p1, o1] : [p0, o0];
    const { cell } = te.state;
    te.begin(target.sh.id, { ...(cell && { cell }), sel: { p0: p, o0: o, p1: p, o1: o } });
    te.insertText(text);
  } else te.rewordText(text);
  return true;
}

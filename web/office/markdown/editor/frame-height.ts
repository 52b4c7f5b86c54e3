/*
 * Sets the height of an iframe from two measures: the text inside it and the room left in the
 * host's scrolling pane. The larger one wins, so a short text still fills the pane. Without
 * automatic height, or before the editor's root exists, the inline height is taken away again.
 */
import { CONTENT_ROOT, WRITING_SURFACE } from './library.ts';
import { pageBoxes } from './page-boxes.ts';
import { hostScroller } from './reveal.ts';

/** Room below the last line of a note. */
const TAIL = 24;

/** Makes the frame as high as its text, and at least as high as what is left of the page around it. */
export function fitFrameHeight(frame: HTMLIFrameElement, autoHeight: boolean, isPaper: boolean): void {
  const doc = frame.contentDocument;
  const root = doc?.getElementById('editor-root');
  if (!autoHeight || !doc || !root) {
    frame.style.removeProperty('height');
    return;
  }
  const content = writingHeight(doc, isPaper);
  const floor = paneFloor(frame);
  const height = Math.max(content, floor);
  // The pixel of slack absorbs rounding: a floor of 600 over a content of 599 does not yet count
  // as filling.
  root.classList.toggle('omd-fill', floor > content + 1);
  if (height > 0 && frame.style.height !== `${height}px`) frame.style.height = `${height}px`;
}

function writingHeight(doc: Document, isPaper: boolean): number {
  const surface = doc.querySelector(WRITING_SURFACE);
  const content = doc.querySelector(CONTENT_ROOT);
  if (!surface || !content) return 0;
  const top = surface.getBoundingClientRect().top;
  const toolbar = doc.querySelector<HTMLElement>('.vditor-toolbar')?.offsetHeight ?? 0;
  const last = isPaper ? pageBoxes(surface).at(-1) : content.lastElementChild;
  const bottom = (last ?? content).getBoundingClientRect().bottom;
  const tail = isPaper ? Number.parseFloat(getComputedStyle(surface).paddingBottom) || 0 : TAIL;
  return Math.ceil(Math.max(0, bottom - top) + tail) + toolbar;
}

function paneFloor(frame: HTMLIFrameElement): number {
  const scroller = hostScroller(frame);
  if (!scroller || scroller.clientHeight === 0) return 0;
  // Adding scrollTop makes the offset independent of scrolling. A frame that starts 100 px down
  // shows at 60 after scrolling by 40, and 60 + 40 is 100 again; a pane of 800 then leaves 698.
  const offset = frame.getBoundingClientRect().top - scroller.getBoundingClientRect().top + scroller.scrollTop;
  return Math.max(0, Math.floor(scroller.clientHeight - offset - 2));
}

import { lineBox, type LineBox } from './place-bar.ts';

/** Selected text in a frame, with the boxes of its lines in pixels of the frame's window. */
export interface FrameSelection {
  text: string;
  lines: LineBox[];
}

type TextControl = HTMLInputElement | HTMLTextAreaElement;

/** The toolbars and panels of the pages in frames, whose own texts are no part of the document. */
const CHROME = [
  '[role="toolbar"], [role="menu"], [role="menubar"], [role="dialog"]',
  '.vditor-toolbar, .vditor-panel, .vditor-hint, .omd-table-bar',
  '.cmdbars, .ribbon, .drawrow, .statusbar, .viewbar, .taskpane, .dlg',
].join(', ');

// Nodes of a frame belong to its own realm, where they are instances of other classes than here.
function elementOf(node: Node | null | undefined): HTMLElement | null {
  return (node?.nodeType === 1 ? node : (node?.parentElement ?? null)) as HTMLElement | null;
}

function isChrome(node: Node | null | undefined): boolean {
  return !!elementOf(node)?.closest(CHROME);
}

function isTextControl(element: Element | null | undefined): element is TextControl {
  if (element?.tagName === 'TEXTAREA') return true;
  return element?.tagName === 'INPUT' && ['text', 'search'].includes((element as HTMLInputElement).type.toLowerCase());
}

function scaled(box: LineBox, factor: number): LineBox {
  return lineBox({
    left: box.left * factor,
    top: box.top * factor,
    width: box.width * factor,
    height: box.height * factor,
  });
}

/**
 * What the boxes of a node in a zoomed page must be multiplied by: browsers differ in whether they give them before or
 * after the zoom.
 */
export function zoomForRects(node: Node | null, zoom = 1): number {
  const z = zoom > 0 ? zoom : 1;
  if (Math.abs(z - 1) < 0.02) return 1;
  const element = elementOf(node);
  const box = element?.getBoundingClientRect();
  if (!element || !box) return z;
  const [drawn, laidOut] = element.offsetHeight ? [box.height, element.offsetHeight] : [box.width, element.offsetWidth];
  return laidOut && drawn && drawn / laidOut > 0.7 * z ? 1 : z;
}

const MIRRORED = [
  'font',
  'letterSpacing',
  'lineHeight',
  'padding',
  'borderWidth',
  'borderStyle',
  'boxSizing',
  'wordBreak',
] as const;

/** The boxes of a part of a text field's value, which the browser doesn't tell: measured in a copy of the field. */
export function controlRangeRects(control: TextControl, start: number, end: number): LineBox[] {
  const { ownerDocument: page } = control;
  const box = control.getBoundingClientRect();
  const style = page.defaultView?.getComputedStyle(control);
  if (!style || !page.body) return [lineBox(box)];

  const mirror = page.createElement('div');
  for (const property of MIRRORED) mirror.style[property] = style[property];
  Object.assign(mirror.style, {
    position: 'fixed',
    left: '-9999px',
    top: '0',
    visibility: 'hidden',
    overflow: 'hidden',
    whiteSpace: style.whiteSpace === 'nowrap' || control.tagName === 'INPUT' ? 'pre' : 'pre-wrap',
    width: `${control.offsetWidth || control.clientWidth}px`,
  });
  const marker = page.createElement('span');
  marker.textContent = control.value.slice(start, end) || ' ';
  mirror.append(control.value.slice(0, start), marker);
  page.body.append(mirror);
  const origin = mirror.getBoundingClientRect();
  const lines = [...marker.getClientRects()];
  mirror.remove();

  return lines.map(({ left, top, width, height }) =>
    lineBox({
      left: left + box.left - origin.left - control.scrollLeft,
      top: top + box.top - origin.top - control.scrollTop,
      width,
      height,
    }),
  );
}

/** The selected part of a text field, if it is one. */
export function controlSelection(control: Element | null | undefined, factor = 1): FrameSelection | null {
  if (!isTextControl(control)) return null;
  const { selectionStart: start, selectionEnd: end } = control;
  if (start === null || end === null || end <= start) return null;
  const text = control.value.slice(start, end);
  if (!text.trim()) return null;
  const lines = controlRangeRects(control, start, end).map((line) => scaled(line, factor));
  return lines.length > 0 ? { text, lines } : null;
}

/** What is selected in a frame's document; `zoom` is that of its page. */
export function readFrameSelection(
  win: Window | null | undefined,
  { zoom = 1 }: { zoom?: number } = {},
): FrameSelection | null {
  const focused = win?.document?.activeElement;
  if (!win?.document || isChrome(focused)) return null;
  const inField = controlSelection(focused, zoomForRects(focused ?? null, zoom));
  if (inField) return inField;

  const selection = win.getSelection();
  if (!selection || selection.isCollapsed || selection.rangeCount === 0 || isChrome(selection.anchorNode)) return null;
  const text = selection.toString();
  if (!text.trim()) return null;
  const range = selection.getRangeAt(0);
  const rects = [...range.getClientRects()];
  const factor = zoomForRects(selection.anchorNode, zoom);
  const lines = (rects.length > 0 ? rects : [range.getBoundingClientRect()]).map((rect) =>
    scaled(lineBox(rect), factor),
  );
  return { text, lines };
}

/** Puts text in place of a field's selected part, or behind that. False where nothing is selected in a field. */
export function writeControlSelection(
  control: Element | null | undefined,
  text: string,
  { behind = false }: { behind?: boolean } = {},
): boolean {
  if (!isTextControl(control)) return false;
  const { selectionStart: start, selectionEnd: end } = control;
  if (start === null || end === null || end <= start) return false;
  control.setRangeText(text, behind ? end : start, end, 'end');
  const { Event: FrameEvent } = control.ownerDocument.defaultView ?? window;
  control.dispatchEvent(new FrameEvent('input', { bubbles: true }));
  return true;
}

/** Puts text in place of what is selected in a frame. False when nothing is. */
export function writeFrameSelection(win: Window | null | undefined, text: string): boolean {
  if (!win?.document) return false;
  if (writeControlSelection(win.document.activeElement, text)) return true;
  const selection = win.getSelection();
  if (!selection || selection.isCollapsed || selection.rangeCount === 0) return false;
  const range = selection.getRangeAt(0);
  range.deleteContents();
  range.insertNode(win.document.createTextNode(text));
  selection.removeAllRanges();
  return true;
}

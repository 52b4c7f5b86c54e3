/*
 * Puts the component's rules for keys, presses and the wheel in front of the editor library's, by
 * capturing listeners on the frame's document. In a read-only text, events that would change it
 * are stopped outside the free zones, while reading and copying go on. In a writable one it mends
 * triple-click selections and carries the caret out of blank table cells. Selections, scrolling,
 * outline presses and zooming are passed to the callbacks in the options.
 */
import { blockContentLinkJump } from '../link-guard.ts';
import { isText, nodeElement, placeCaretAt, selectedRange, textNodes } from './dom.ts';
import { selectionInHeading } from './heading-selection.ts';
import { CONTENT_ROOT, OUTLINE, PANEL, SPECIAL_BLOCK } from './library.ts';
import { UNDERLINE_PAINT_BLOCK } from './mark-stream.ts';
import { blankCellArrow } from './paper-caret.ts';

interface WatchOptions {
  readonly: () => boolean;
  /** A heading of the library's outline was pressed. */
  onOutline: (heading: Element) => void;
  onZoom: (factor: number) => void;
  onSelection: () => void;
  onScroll: () => void;
  onPress: () => void;
}

/** What a reader may press without changing the text. */
const READING_KEYS = new Set(
  'ArrowLeft ArrowRight ArrowUp ArrowDown Home End PageUp PageDown Shift Escape Tab'.split(' '),
);
/**
 * Read-only mode leaves events in these places alone, so that their controls keep working.
 */
const FREE_ZONES = `${PANEL}, .omd-document-end`;
const SELECTION_MS = 150;

/** The component's own rules for keys and presses in the frame, until the returned function is called. */
export function watchEditorFrame(doc: Document, options: WatchOptions): () => void {
  const released = new AbortController();
  const { signal } = released;
  let selectionTimer: ReturnType<typeof setTimeout> | undefined;

  // Capturing on the document comes before the handlers of the elements within, so an event
  // stopped here does not reach them.
  const listen = <Name extends keyof DocumentEventMap>(
    name: Name,
    listener: (event: DocumentEventMap[Name]) => void,
    more: AddEventListenerOptions = {},
  ) => doc.addEventListener(name, listener as EventListener, { capture: true, signal, ...more });

  listen('selectionchange', () => {
    // Moving the caret raises this event again, but the offset is then 0 instead of 1, so it ends
    // after one more round.
    leaveLineBreak(doc);
    clearTimeout(selectionTimer);
    selectionTimer = setTimeout(options.onSelection, SELECTION_MS);
  });
  listen('scroll', options.onScroll);
  // After the library's own handling.
  const pressed = () => setTimeout(options.onPress);
  listen('click', pressed);
  listen('keyup', ({ ctrlKey, altKey }) => (ctrlKey || altKey) && pressed());

  listen('mouseup', ({ detail }) => {
    if (detail === 3) keepToParagraph(doc);
  });

  const guard = (event: Event) => {
    // Stops the event on its way down but not the other listeners on this document, which is why
    // the later keydown listeners check for read-only themselves.
    if (!options.readonly() || nodeElement(event.target as Node)?.closest(FREE_ZONES)) return;
    event.preventDefault();
    event.stopPropagation();
  };
  for (const name of ['beforeinput', 'paste', 'drop', 'cut'] as const) listen(name, guard);
  listen('keydown', (event) => {
    const { key, ctrlKey, metaKey } = event;
    // With Ctrl or Cmd only A and C pass, as selecting all and copying leave the text as it is;
    // Ctrl+V is held back. Other keys must be in the reading list.
    const passes = ctrlKey || metaKey ? /^[ac]$/i.test(key) : READING_KEYS.has(key);
    if (!passes) guard(event);
  });
  // A task's box is no form field, and takes a press also while the text can't be written.
  listen('click', (event) => {
    if ((event.target as Element).matches?.('input[type="checkbox"]')) guard(event);
  });

  listen('keydown', (event) => {
    // While an input method is composing, or reports key code 229, the arrows belong to it and
    // must not move the caret to another cell.
    if (!options.readonly() && !event.isComposing && event.keyCode !== 229 && !event.defaultPrevented) {
      leaveBlankCell(doc, event);
    }
  });
  // Swallows the shortcut for bold in a heading, the same exception that the bold command makes.
  listen('keydown', (event) => {
    const isBold = (event.ctrlKey || event.metaKey) && !event.altKey && !event.shiftKey && /^b$/i.test(event.key);
    if (!isBold || options.readonly() || !selectionInHeading(doc)) return;
    event.preventDefault();
    event.stopPropagation();
  });
  listen('click', (event) => {
    const target = nodeElement(event.target as Node);
    if (!target?.closest(OUTLINE) || target.closest(`${OUTLINE}__action`)) return;
    const id = target.closest<HTMLElement>('[data-target-id]')?.dataset.targetId;
    const heading = id && doc.getElementById(id);
    // Without a matching heading the press goes on to the library untouched.
    if (!heading) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    options.onOutline(heading);
  });
  // Trackpad pinches arrive as wheel events with ctrlKey set. The listener can't be passive, or
  // preventDefault would be ignored and the browser would zoom the page.
  listen(
    'wheel',
    (event) => {
      if (!event.ctrlKey) return;
      event.preventDefault();
      // The exponential keeps the factor positive and lets opposite turns cancel out: a deltaY of
      // 10 gives about 0.905, one of -10 about 1.105, and their product is 1.
      options.onZoom(Math.exp(-event.deltaY / 100));
    },
    { passive: false },
  );
  const releaseLinks = blockContentLinkJump(doc);

  return () => {
    clearTimeout(selectionTimer);
    releaseLinks();
    released.abort();
  };
}

/**
 * Three clicks select up to the next paragraph, which would then be drawn into what one types, or only up to the first
 * formula.
 */
function keepToParagraph(doc: Document): void {
  const range = selectedRange(doc);
  const blockOf = (node?: Node) => nodeElement(node)?.closest(UNDERLINE_PAINT_BLOCK);
  const block = blockOf(range?.startContainer);
  if (!range || range.collapsed || !block) return;
  const formulaAt = (node: Node) => {
    const formula = nodeElement(node)?.closest(SPECIAL_BLOCK);
    return formula && block.contains(formula) ? formula : null;
  };
  // True when either end of the selection lies in a formula of this block, the sign that it
  // stopped short there.
  const isCut = !!formulaAt(range.startContainer) || !!formulaAt(range.endContainer);
  if (blockOf(range.endContainer) === block && !isCut) return;
  // A cut selection is widened to all the text of the block. Otherwise only texts whose end lies
  // within the range count, which drops those of the next paragraph.
  const texts = textNodes(block).filter(
    (text) => text.length > 0 && (isCut ? blockOf(text) === block : range.comparePoint(text, text.length) === 0),
  );
  const [first, last] = [texts[0], texts.at(-1)];
  if (!first || !last) return;
  const [opening, closing] = [formulaAt(first), formulaAt(last)];
  if (closing) range.setEndAfter(closing);
  else range.setEnd(last, last.length);
  // A task keeps its box, and the space behind that.
  const isTask = first.previousSibling?.nodeName === 'INPUT';
  // For a task whose text is " milk" the start becomes 1, so that only "milk" is selected.
  if (opening) range.setStartBefore(opening);
  else if (isCut || isTask) range.setStart(first, isTask && first.data.startsWith(' ') ? 1 : 0);
}

/** Behind the line break of an empty paragraph an input method would leave its first letter. */
function leaveLineBreak(doc: Document): void {
  const selection = doc.getSelection();
  const paragraph = selection?.anchorNode;
  if (!selection?.isCollapsed || selection.anchorOffset !== 1 || paragraph?.nodeName !== 'P') return;
  if (paragraph.childNodes.length === 1 && paragraph.firstChild?.nodeName === 'BR') placeCaretAt(doc, paragraph, 0);
}

const CELL_CONTENT = 'img, .vditor-image, video, audio, svg, .katex';

function leaveBlankCell(doc: Document, event: KeyboardEvent): void {
  const selection = doc.getSelection();
  const cell = selection?.isCollapsed
    ? nodeElement(selection.anchorNode)?.closest(`${CONTENT_ROOT} :is(td, th)`)
    : null;
  // A cell with just a picture or a formula may have no text and would pass for blank.
  if (!cell || cell.querySelector(CELL_CONTENT)) return;
  const { shiftKey: shift, ctrlKey: ctrl, altKey: alt, metaKey: meta } = event;
  const way = blankCellArrow(cell.textContent, event.key, { shift, ctrl, alt, meta });
  if (!way) return;
  // Cells are taken in document order, so rows follow one another: in a table of three columns,
  // index 2 leads on to index 3, the first cell of the second row. Beyond either end there is no
  // cell, and the key keeps its usual effect.
  const cells = [...(cell.closest('table')?.querySelectorAll('td, th') ?? [])];
  const next = cells[cells.indexOf(cell) + (way === 'next' ? 1 : -1)];
  if (!next) return;
  event.preventDefault();
  event.stopPropagation();
  const last = next.lastChild;
  if (way === 'next') placeCaretAt(doc, next, 0);
  else if (isText(last)) placeCaretAt(doc, last, last.length);
  else placeCaretAt(doc, next, next.childNodes.length);
}

/*
 * Places the floating panels of the editor at the selected text and decides when they show.
 * Presses, keys, scrolling and style changes all end in either dismissing or revealing the panels,
 * and a reveal measures the selection in the next animation frame before it writes the position as
 * custom properties. Flags shared by the listeners tell whether the last press was on the text or
 * in a panel. The function returned by the binding ends all of it.
 */
import { nodeElement, selectedRange } from './dom.ts';
import { CONTENT_ROOT, OUTLINE, PANEL, WRITING_SURFACE } from './library.ts';

const GAP = 8;
const EDGE = 4;

/** The ends of a selection, in the window's coordinates. */
interface SelectionPoint {
  clientX: number;
  clientY: number;
  belowClientX: number;
  clientBottom: number;
}

/** Places a panel above the selection, or below it where there is no room, and never beside the paper. */
export function positionWysiwygPopover(
  popover: HTMLElement,
  point: SelectionPoint,
): { left: number; top: number } | null {
  const parent = popover.offsetParent;
  // A panel that isn't displayed has no offset parent and can't be measured.
  if (!parent) return null;
  const box = parent.getBoundingClientRect();
  // Sizes are multiplied by the zoom to compare them with window coordinates, and the result is
  // divided by it again, as the panel's own lengths are zoomed.
  const zoom = Number(getComputedStyle(popover).zoom) || 1;
  const width = popover.offsetWidth * zoom;
  const height = popover.offsetHeight * zoom;
  const paper = popover.closest('.omd-page') ? parent.querySelector(CONTENT_ROOT)?.getBoundingClientRect() : undefined;

  const lowest = paper ? Math.max(EDGE, paper.left - box.left + GAP) : EDGE;
  const right = paper ? paper.right - box.left : parent.clientWidth || box.width;
  // A panel wider than the room keeps to the left limit. With limits 4 and 392 and a width of 200,
  // a middle of 50 gives left 4 and a middle of 550 gives 392.
  const highest = Math.max(lowest, right - width - GAP);
  // With the parent's top at 100 and a height of 40, text at 300 gives 152, above it. Text at 140
  // gives -8, so the panel goes below: a bottom of 160 gives 68.
  const above = point.clientY - box.top - height - GAP;
  const isBelow = above < EDGE;
  const middle = (isBelow ? point.belowClientX : point.clientX) - box.left;
  const left = Math.min(highest, Math.max(lowest, middle - width / 2));
  const top = isBelow ? point.clientBottom - box.top + GAP : above;

  // The parent's scroll offset is added because the panel is laid out in its scrolled content, not
  // in its visible box.
  const place = {
    left: Math.round((left + parent.scrollLeft) / zoom),
    top: Math.round((top + parent.scrollTop) / zoom),
  };
  // A style that is set anew counts as a change, also when it stays the same.
  for (const [name, value] of Object.entries(place)) {
    const property = `--omd-popover-${name}`;
    if (popover.style.getPropertyValue(property) !== `${value}px`) popover.style.setProperty(property, `${value}px`);
  }
  return place;
}

/** Shows the writing panels while text is selected, and only once the selection has come to rest. */
export function bindWysiwygPopoverPosition(root: HTMLElement): () => void {
  const surface = root.querySelector<HTMLElement>(WRITING_SURFACE);
  const doc = root.ownerDocument;
  const view = doc.defaultView;
  if (!surface || !view) return () => {};
  const released = new AbortController();
  let frame = 0;
  let dismissed = false;
  /** The last press was on the text, not on an outline. */
  let onText = true;
  let inPanel = false;

  const panels = () => surface.querySelectorAll<HTMLElement>(`:scope > ${PANEL}.omd-writing-popover`);
  const isText = (node?: Node | null) => {
    const element = nodeElement(node);
    return !!element && surface.contains(element) && !element.closest(`${OUTLINE}, .vditor-toc`);
  };

  function point(): SelectionPoint | null {
    const range = selectedRange(doc);
    if (!range || range.collapsed || !range.toString().trim()) return null;
    // Empty rectangles are dropped, since they would pass for the first or last line. The panel
    // centres on the first line when above and on the last when below.
    const lines = [...range.getClientRects()].filter(({ width, height }) => width > 0 || height > 0);
    const [first, last] = [lines[0] ?? range.getBoundingClientRect(), lines.at(-1) ?? range.getBoundingClientRect()];
    return {
      clientX: first.left + first.width / 2,
      clientY: first.top,
      belowClientX: last.left + last.width / 2,
      clientBottom: last.bottom,
    };
  }

  function dismiss(value: boolean): void {
    dismissed = value;
    if (value) view?.cancelAnimationFrame(frame);
    for (const panel of panels()) panel.classList.toggle('omd-popover-dismissed', value);
  }

  // Safe to call repeatedly: a waiting frame is replaced, so one placement runs at most.
  function reveal(): void {
    if (inPanel) return;
    if (!point() || !onText || !isText(selectedRange(doc)?.commonAncestorContainer)) return dismiss(true);
    dismiss(false);
    view?.cancelAnimationFrame(frame);
    frame =
      view?.requestAnimationFrame(() => {
        // Measured again, as the selection may have changed since the frame was requested. A panel
        // without width stays pending for a later reveal.
        const place = point();
        if (!place || dismissed) return;
        for (const panel of panels()) {
          if (panel.offsetWidth && positionWysiwygPopover(panel, place)) panel.classList.remove('omd-popover-pending');
        }
      }) ?? 0;
  }

  /** The library places the panel of a link as if the text began at the top of its surface, which it doesn't on paper. */
  function seatBesideLink(panel: HTMLElement): void {
    const link = nodeElement(doc.getSelection()?.anchorNode)?.closest(`${CONTENT_ROOT} a`);
    if (!link || panel.style.display !== 'block') return;
    const { left, width, top, bottom } = link.getBoundingClientRect();
    const middle = left + width / 2;
    const point = { clientX: middle, clientY: top, belowClientX: middle, clientBottom: bottom };
    for (const [name, value] of Object.entries(positionWysiwygPopover(panel, point) ?? {})) {
      // Writing an equal value would wake the observer, which calls this function again, without
      // end.
      if (panel.style.getPropertyValue(name) !== `${value}px`) panel.style.setProperty(name, `${value}px`);
    }
  }

  const listen = (target: EventTarget, name: string, listener: (event: Event) => void, capture = true) =>
    target.addEventListener(name, listener, { capture, signal: released.signal });
  listen(root, 'mousedown', ({ target }) => {
    const element = nodeElement(target as Node);
    // Stays set until the mouse is released over the surface, so that a press in a panel neither
    // hides nor moves it.
    inPanel = !!element?.closest(PANEL);
    if (inPanel) return;
    if (element?.closest(`${OUTLINE}, .vditor-toc`)) onText = false;
    // A press elsewhere, such as on a toolbar, leaves the panels alone while the text was the last
    // thing pressed.
    if (!onText || isText(element)) dismiss(true);
  });
  listen(
    surface,
    'mouseup',
    ({ target }) => {
      const wasInPanel = inPanel || !!nodeElement(target as Node)?.closest(PANEL);
      inPanel = false;
      if (wasInPanel) return;
      onText = isText(target as Node);
      // The browser settles the selection after this event.
      setTimeout(reveal);
    },
    false,
  );
  listen(
    surface,
    'keyup',
    () => {
      if (inPanel) return;
      onText = isText(selectedRange(doc)?.commonAncestorContainer);
      reveal();
    },
    false,
  );
  // Scroll events of inner elements don't bubble, but the capture phase passes them through here.
  for (const target of [root, view]) {
    listen(target, 'scroll', () => dismiss(true));
    listen(target, 'scrollend', () => {
      const place = onText && !inPanel ? point() : null;
      const { top, bottom } = surface.getBoundingClientRect();
      // Some part of the selection must be in view. On a surface from 100 to 700, text from 650 to
      // 720 brings the panels back, and text from 720 to 760 doesn't.
      if (place && place.clientBottom > top && place.clientY < bottom) reveal();
    });
  }
  const observer = new MutationObserver((records) => {
    const isPending = ({ target }: MutationRecord) =>
      target === doc.documentElement || (target as Element).classList.contains('omd-popover-pending');
    // Taking the pending class off is a change too, but its target is no longer pending then, so
    // the reveal doesn't repeat itself.
    if (records.some(isPending)) reveal();
    const own = surface.querySelector<HTMLElement>(`:scope > ${PANEL}:not(.omd-writing-popover, .vditor-panel--arrow)`);
    if (own && records.some(({ target }) => target === own)) seatBesideLink(own);
  });
  observer.observe(surface, { attributeFilter: ['class', 'style'], subtree: true });
  observer.observe(doc.documentElement, { attributeFilter: ['style'] });

  return () => {
    // The abort signal covers the listeners alone, so the frame and the observer are ended
    // separately.
    view.cancelAnimationFrame(frame);
    observer.disconnect();
    released.abort();
  };
}

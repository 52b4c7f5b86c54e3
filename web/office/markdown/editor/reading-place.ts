import { nodeElement } from './dom.ts';
import { CURRENT, EDITOR_SCROLL_SURFACE, PREVIEW_PANE, SURFACES, toolbarButton } from './library.ts';

/** The pages around an editor that grows with its text. */
const OUTER_SCROLLERS = ['.doc-scroll', '.content'];
const ANCHORS = [
  '.omd-page-title',
  ...['p', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'li', 'pre', 'table', 'blockquote', 'figure'].map(
    (tag) => `.vditor-reset ${tag}`,
  ),
].join(', ');

interface ScrollTarget {
  el: Element;
  /** Whether the text scrolls in the frame, or the frame in the page. */
  kind: 'inner' | 'outer';
}

interface ZoomAnchor extends ScrollTarget {
  frame: HTMLIFrameElement;
  block: Element;
  offset: number;
}

const scrollRange = (el: Element) => Math.max(0, el.scrollHeight - el.clientHeight);

export function scrollRatio(el: Element | null): number {
  const range = el ? scrollRange(el) : 0;
  return el && range > 0 ? Math.min(1, Math.max(0, el.scrollTop / range)) : 0;
}

export function scrollToRatio(el: Element | null, ratio: number): void {
  if (el) el.scrollTop = Math.round(ratio * scrollRange(el));
}

/** The surface on show, as far as it scrolls by itself. */
export function shownSurface(doc?: Document | null): HTMLElement | null {
  const surfaces = [...(doc?.querySelectorAll<HTMLElement>(`${EDITOR_SCROLL_SURFACE}, ${PREVIEW_PANE}`) ?? [])];
  const shown = surfaces.filter((surface) => surface.offsetHeight > 0);
  const own = shown[0];
  // On paper the surface around the text's box scrolls.
  const around = own?.closest<HTMLElement>(SURFACES);
  return around && scrollRange(around) > scrollRange(own ?? around) ? around : (own ?? null);
}

export function zoomScrollTarget(frame: HTMLIFrameElement | null, autoHeight = false): ScrollTarget | null {
  const view = shownSurface(frame?.contentDocument);
  const outer = OUTER_SCROLLERS.map((selector) => frame?.closest(selector)).find(Boolean);
  if (outer && (autoHeight || (scrollRange(outer) > 0 && !(view && scrollRange(view) > 0)))) {
    return { el: outer, kind: 'outer' };
  }
  if (view) return { el: view, kind: 'inner' };
  return outer ? { el: outer, kind: 'outer' } : null;
}

function topOf(block: Element, frame: HTMLIFrameElement, kind: ScrollTarget['kind']): number {
  return block.getBoundingClientRect().top + (kind === 'outer' ? frame.getBoundingClientRect().top : 0);
}

/** Notes the block at the top of the view, which a change of zoom would move away. */
export function captureZoomAnchor(frame: HTMLIFrameElement | null, autoHeight = false): ZoomAnchor | null {
  const target = zoomScrollTarget(frame, autoHeight);
  const doc = frame?.contentDocument;
  if (!frame || !target || !doc) return null;
  const { top, height } = target.el.getBoundingClientRect();
  if (height === 0) return null;
  let first: ZoomAnchor | null = null;
  for (const block of doc.querySelectorAll(ANCHORS)) {
    const box = block.getBoundingClientRect();
    const offset = topOf(block, frame, target.kind) - top;
    if (box.height === 0 || offset + box.height <= 0.5) continue;
    if (!first || offset < first.offset) first = { ...target, frame, block, offset };
    // Blocks follow one another, so the first below the top ends the search.
    if (offset > 0) break;
  }
  return first;
}

export function restoreZoomAnchor({ el, kind, frame, block, offset }: ZoomAnchor): boolean {
  if (!block.isConnected) return false;
  const shift = topOf(block, frame, kind) - el.getBoundingClientRect().top - offset;
  if (!(Math.abs(shift) > 1)) return false;
  el.scrollTop = Math.max(0, el.scrollTop + shift);
  return true;
}

/** When the library's preview closes, the text goes to the place that was read there. */
export function bindPreviewScrollBack(root: HTMLElement): () => void {
  const released = new AbortController();
  const options = { capture: true, signal: released.signal };
  const surfaces = () => [...root.querySelectorAll<HTMLElement>(EDITOR_SCROLL_SURFACE)];
  let last = surfaces().find((surface) => surface.offsetHeight > 0);
  root.addEventListener(
    'scroll',
    ({ target }) => {
      last = surfaces().find((surface) => surface === target) ?? last;
    },
    options,
  );
  root.addEventListener(
    'click',
    ({ target }) => {
      const button = toolbarButton(root.ownerDocument, 'preview');
      const pane = root.querySelector(PREVIEW_PANE);
      const surface = last ?? surfaces()[0];
      if (!button?.contains(nodeElement(target as Node)) || !button.classList.contains(CURRENT)) return;
      if (!pane || !surface) return;
      const ratio = scrollRatio(pane);
      // The library shows the text while it handles the click.
      setTimeout(() => scrollToRatio(surface, ratio));
    },
    options,
  );
  return () => released.abort();
}

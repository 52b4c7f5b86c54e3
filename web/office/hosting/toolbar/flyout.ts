import type { CSSProperties } from 'vue';
import flyStyles from './flyout.css?inline';

const FLY_Z = 10050;
const STYLE_ID = 'ostrel-doc-toolbar-fly';

export interface FlyAnchor {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** The room for a fly-out, in page pixels; `zoom` is that of the element it is put into. */
export interface FlyView {
  innerWidth?: number;
  innerHeight?: number;
  left?: number;
  right?: number;
  top?: number;
  bottom?: number;
  zoom?: number;
}

export type FlyStyle = Pick<CSSProperties, 'position' | 'left' | 'top' | 'zIndex' | 'width'>;

/** Below the anchor, or above it where there is no room, and never past the limits. */
export function placeFly(
  anchor: Element | FlyAnchor,
  pop?: HTMLElement | { w?: number; h?: number } | null,
  view: FlyView = {},
): FlyStyle {
  const zoom = view.zoom && view.zoom > 0 ? view.zoom : 1;
  const rect = anchor instanceof Element ? anchor.getBoundingClientRect() : anchor;
  const [left, right, top, bottom] = [rect.left, rect.right, rect.top, rect.bottom].map((edge) => edge / zoom) as [
    number,
    number,
    number,
    number,
  ];
  const size = pop instanceof HTMLElement ? { w: pop.offsetWidth, h: pop.offsetHeight } : pop;
  const height = size?.h || 0;
  let width = size?.w || 168;

  const pageWidth = (view.innerWidth ?? window.innerWidth) || 800;
  const pageHeight = (view.innerHeight ?? window.innerHeight) || 600;
  const limits = {
    left: (view.left ?? 8) / zoom,
    right: (view.right ?? pageWidth - 8) / zoom,
    top: (view.top ?? 8) / zoom,
    bottom: (view.bottom ?? pageHeight - 8) / zoom,
  };

  const room = limits.right - limits.left;
  const narrowed = room > 0 && room < width;
  if (narrowed) width = room;
  let x = left + width > limits.right ? right - width : left;
  x = Math.max(x, limits.left);
  if (x + width > limits.right) x = Math.max(limits.left, limits.right - width);
  let y = bottom + 4;
  if (height && y + height > limits.bottom) y = Math.max(limits.top, top - 4 - height);

  return {
    position: 'fixed',
    left: `${Math.round(x)}px`,
    top: `${Math.round(y)}px`,
    zIndex: FLY_Z,
    ...(narrowed && { width: `${Math.floor(width)}px` }),
  };
}

function isVisible(element: Element): boolean {
  const { width, height } = element.getBoundingClientRect();
  const { display, visibility } = getComputedStyle(element);
  return width > 0 && height > 0 && display !== 'none' && visibility !== 'hidden';
}

/** Only what lies inside a full-screen element shows, so fly-outs go there. */
export function flyTeleportTarget(page: Document): Element {
  const full = page.fullscreenElement;
  if (!full || full === page.documentElement) return page.body;
  const places = full.shadowRoot ? [full.shadowRoot, full] : [full];
  for (const selector of ['.pv-body', '.office-live']) {
    const found = places.flatMap((place) => [...place.querySelectorAll(selector)]).find(isVisible);
    if (found) return found;
  }
  return full.shadowRoot?.querySelector('app-root, .app-root') ?? full.shadowRoot?.firstElementChild ?? full;
}

/** How many page pixels one pixel inside the fly-outs' host takes. */
export function flyZoom(page: Document, host: Element): number {
  if (host === page.body) return 1;
  const scale = Number(getComputedStyle(page.documentElement).getPropertyValue('--font-scale'));
  if (scale > 0) return scale;
  return Number(getComputedStyle(host).zoom) || 1;
}

export function ensureFlyStyleRoot(root: ShadowRoot | Element): void {
  if (root.querySelector(`#${STYLE_ID}`)) return;
  root.append(Object.assign(document.createElement('style'), { id: STYLE_ID, textContent: flyStyles }));
}

/** The fly-outs stand in the page itself, which doesn't have the sheets of the apps. */
export function ensureFlyStyle(page: Document): void {
  ensureFlyStyleRoot(page.head);
}

/** Makes sure of the styles wherever the fly-outs go. */
export function styleFlyHost(page: Document, host: Element): void {
  ensureFlyStyle(page);
  if (host === page.body) return;
  const root = host.getRootNode();
  ensureFlyStyleRoot(root instanceof ShadowRoot ? root : host);
}

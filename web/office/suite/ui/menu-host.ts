import menuRules from '../styles/menus.css?inline';

interface FullScreenDocument extends Document {
  webkitFullscreenElement?: Element | null;
}

/** Where a menu has to stand to be seen: in the element that fills the screen, or in the page's body. */
export function menuHostFor(doc: Document = document): HTMLElement | null {
  const full = doc.fullscreenElement ?? (doc as FullScreenDocument).webkitFullscreenElement;
  if (!full || full === doc.documentElement) return doc.body ?? null;
  const { shadowRoot } = full;
  const host = shadowRoot ? (shadowRoot.querySelector('app-root, .app-root') ?? shadowRoot.firstElementChild) : full;
  return host as HTMLElement | null;
}

/** By how much the host draws its content larger. */
export function menuZoomFor(doc: Document | null, host: HTMLElement | null): number {
  if (!doc || !host || host === doc.body) return 1;
  const style = doc.defaultView?.getComputedStyle(doc.documentElement);
  const scales = [style?.getPropertyValue('--font-scale'), doc.defaultView?.getComputedStyle(host).zoom];
  return scales.map(Number).find((scale) => Number.isFinite(scale) && scale > 0) ?? 1;
}

const STYLE_ID = 'mo-menu-shadow-style';

/** A shadow tree does not see the page's sheets, so it gets the menus' rules with the first menu. */
export function addMenuStyles(element: Element, doc: Document = document): void {
  const root = element.getRootNode();
  if (!(root instanceof ShadowRoot) || root.getElementById(STYLE_ID)) return;
  const style = doc.createElement('style');
  style.id = STYLE_ID;
  style.textContent = menuRules;
  root.append(style);
}

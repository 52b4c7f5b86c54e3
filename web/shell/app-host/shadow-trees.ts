import { fullscreenElement, onFullscreenChange } from '../../core/fullscreen.ts';
import { appShadowRoots } from '../../services/styles/lib-sheets.ts';

/** Covers its container and lets the pointer through. */
const COVER = 'position: absolute; inset: 0; pointer-events: none';

export type AppTree = ReturnType<typeof createAppTree>;

/** The shadow trees in which a window's app lives: the body's, and those added beside it with the same sheets. */
export function createAppTree(body: HTMLElement) {
  const mainRow = body.closest<HTMLElement>('.win-main') ?? body;
  const shadow = body.shadowRoot ?? body.attachShadow({ mode: 'open' });
  const besideBody = new Map<HTMLElement, ShadowRoot>();
  const life = new AbortController();

  // While the body is in full screen nothing outside it shows, so the desktop sends its dialogs into this slot.
  const dialogSlot = Object.assign(document.createElement('slot'), { name: 'sys-dialog' });
  dialogSlot.style.cssText = `display: block; z-index: var(--z-front); ${COVER}`;
  const root = Object.assign(element('app-root'), { tabIndex: -1 });
  shadow.replaceChildren(dialogSlot, root);
  appShadowRoots.add(shadow);

  function fill(host: HTMLElement, target: HTMLElement): HTMLElement {
    const hostShadow = host.attachShadow({ mode: 'open' });
    hostShadow.adoptedStyleSheets = [...shadow.adoptedStyleSheets];
    hostShadow.append(target);
    appShadowRoots.add(hostShadow);
    besideBody.set(host, hostShadow);
    return target;
  }

  return {
    root,
    mainRow,

    adopt(sheets: CSSStyleSheet[]): void {
      shadow.adoptedStyleSheets = sheets;
    },

    /** Returns the element for the app's dialogs. */
    addModalLayer(): HTMLElement {
      const host = element('win-app-modal-host', `z-index: var(--z-cover); ${COVER}`);
      const place = () => {
        const inFullscreen = fullscreenElement() === body;
        const parent = inFullscreen ? (fullscreenElement(shadow) ?? shadow) : mainRow;
        host.style.zoom = inFullscreen ? '1' : 'var(--font-scale, 1)';
        if (host.parentNode !== parent) parent.append(host);
      };
      place();
      onFullscreenChange(place, life.signal);
      return fill(host, element('', COVER));
    },

    /** Returns the element for the app's navigation pane. The column is never moved: frames in it would reload. */
    addSideColumn(): HTMLElement {
      const host = element('win-side');
      body.parentElement?.before(host);
      return fill(host, element('', 'position: relative; display: flex; flex: 1; height: 100%; min-height: 0'));
    },

    remove(): void {
      life.abort();
      appShadowRoots.delete(shadow);
      for (const [host, hostShadow] of besideBody) {
        appShadowRoots.delete(hostShadow);
        host.remove();
      }
    },
  };
}

function element(className: string, style = ''): HTMLElement {
  const div = document.createElement('div');
  if (className) div.className = className;
  if (style) div.style.cssText = style;
  return div;
}

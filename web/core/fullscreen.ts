// Safari on iPad has only the prefixed forms.
interface PrefixedElement {
  webkitRequestFullscreen?(): void;
}

interface PrefixedDocument {
  webkitExitFullscreen?(): void;
  webkitFullscreenElement?: Element | null;
}

const page = (): Document & PrefixedDocument => document;

/** Takes an element into full screen, or the page out of it. Rejects when the browser refuses. */
export async function setFullscreen(element: Element & PrefixedElement, on: boolean): Promise<void> {
  if (on) await (element.requestFullscreen ? element.requestFullscreen() : element.webkitRequestFullscreen?.());
  else await (page().exitFullscreen ? page().exitFullscreen() : page().webkitExitFullscreen?.());
}

export function setDocFullscreen(on: boolean): Promise<void> {
  return setFullscreen(document.documentElement, on);
}

/** What is in full screen, as `root` sees it: to the document, anything in a shadow tree is that tree's host. */
export function fullscreenElement(root: DocumentOrShadowRoot & PrefixedDocument = document): Element | null {
  return root.fullscreenElement ?? root.webkitFullscreenElement ?? null;
}

export function isDocFullscreen(): boolean {
  return fullscreenElement() !== null;
}

/** Calls `listener` whenever anything enters or leaves full screen, until `signal` aborts. */
export function onFullscreenChange(listener: () => void, signal: AbortSignal): void {
  for (const type of ['fullscreenchange', 'webkitfullscreenchange']) {
    document.addEventListener(type, listener, { signal });
  }
}

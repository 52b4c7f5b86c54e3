// Safari on iPad has only the prefixed forms.
interface PrefixedRoot {
  webkitRequestFullscreen?(): void;
}

interface PrefixedDocument {
  webkitExitFullscreen?(): void;
  webkitFullscreenElement?: Element | null;
}

const page = (): Document & PrefixedDocument => document;

/** Takes the whole page into full screen, or out of it. Rejects when the browser refuses. */
export async function setDocFullscreen(on: boolean): Promise<void> {
  const root: HTMLElement & PrefixedRoot = document.documentElement;
  if (on) await (root.requestFullscreen ? root.requestFullscreen() : root.webkitRequestFullscreen?.());
  else await (page().exitFullscreen ? page().exitFullscreen() : page().webkitExitFullscreen?.());
}

export function isDocFullscreen(): boolean {
  return Boolean(page().fullscreenElement ?? page().webkitFullscreenElement);
}

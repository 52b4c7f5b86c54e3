import { hasDocumentToolbar } from './catalogue.ts';

/** Whether a window's document toolbars show: "simple" ones, or the bars of the embedded page in their place. */
export type ToolbarMode = 'simple' | 'pro' | 'hidden';

const OFFICE_CONFIG = { professionalToolbar: false };
const STORE_KEY = 'ostrel.docToolbar.mode';
const MODE_EVENT = 'ostrel-doc-toolbar-mode';
const POP_EVENT = 'ostrel-doc-toolbar-pop';

interface ModeNews {
  mode: ToolbarMode;
  /** Empty outside windows. */
  winId: string;
}

declare global {
  interface WindowEventMap {
    'ostrel-doc-toolbar-mode': CustomEvent<ModeNews | undefined>;
    'ostrel-doc-toolbar-pop': CustomEvent<string>;
  }
}

/** Every window keeps its own mode; the one set last is where a new window begins. */
const windowModes = new Map<string, ToolbarMode>();

function isMode(value: unknown): value is ToolbarMode {
  return value === 'simple' || value === 'pro' || value === 'hidden';
}

export function normalizeToolbarMode(mode: unknown): ToolbarMode {
  return isMode(mode) && (mode !== 'pro' || OFFICE_CONFIG.professionalToolbar) ? mode : 'simple';
}

export function modeChoices(format: string): ToolbarMode[] {
  if (!hasDocumentToolbar(format)) return [];
  return OFFICE_CONFIG.professionalToolbar ? ['simple', 'pro', 'hidden'] : ['simple', 'hidden'];
}

export function effectiveMode(mode: unknown, format: string): ToolbarMode {
  return hasDocumentToolbar(format) ? normalizeToolbarMode(mode) : 'hidden';
}

function pageStore(): Storage | undefined {
  try {
    return localStorage;
  } catch {
    // Some browsers refuse access as such. The choice then lasts as long as the page.
    return undefined;
  }
}

export function readToolbarMode(store: Pick<Storage, 'getItem'> | undefined = pageStore()): ToolbarMode {
  try {
    return normalizeToolbarMode(store?.getItem(STORE_KEY));
  } catch {
    return 'simple';
  }
}

export function writeToolbarMode(
  mode: unknown,
  store: Pick<Storage, 'setItem'> | undefined = pageStore(),
): ToolbarMode {
  const normal = normalizeToolbarMode(mode);
  try {
    store?.setItem(STORE_KEY, normal);
  } catch {
    // A full store costs only the memory of the choice.
  }
  return normal;
}

/** The shell's window around an element, which may lie in shadow trees. */
export function hostWindow(element: Element | null | undefined): HTMLElement | null {
  let at = element;
  for (let depth = 0; at && depth < 8; depth++) {
    const found = at.closest<HTMLElement>('.window');
    if (found) return found;
    const root = at.getRootNode();
    at = root instanceof ShadowRoot ? root.host : null;
  }
  return null;
}

export function windowIdOf(element: Element | null | undefined): string {
  return hostWindow(element)?.dataset.winId ?? '';
}

export function readModeFor(element: Element | null | undefined): ToolbarMode {
  const winId = windowIdOf(element);
  const mode = normalizeToolbarMode(windowModes.get(winId) ?? readToolbarMode());
  if (winId) windowModes.set(winId, mode);
  return mode;
}

export function writeModeFor(element: Element | null | undefined, mode: unknown): ToolbarMode {
  const winId = windowIdOf(element);
  const normal = writeToolbarMode(mode);
  if (winId) windowModes.set(winId, normal);
  return normal;
}

/** Sets the mode of the element's window, and tells every toolbar and switch in it. */
export function changeMode(element: Element | null, mode: ToolbarMode): void {
  const detail: ModeNews = { mode: writeModeFor(element, mode), winId: windowIdOf(element) };
  window.dispatchEvent(new CustomEvent(MODE_EVENT, { detail }));
}

/** The mode that an event sets for the element's window; null when it is about another one. */
export function modeFromEvent(event: CustomEvent<ModeNews | undefined>, element: Element | null): ToolbarMode | null {
  const { mode, winId } = event.detail ?? {};
  if (!isMode(mode) || (winId && winId !== windowIdOf(element))) return null;
  return normalizeToolbarMode(mode);
}

/** A closed window is forgotten; one that only shows another document keeps its mode. */
export function scheduleWindowModeCleanup(element: Element | null | undefined): void {
  const shellWindow = hostWindow(element);
  const winId = shellWindow?.dataset.winId;
  if (!winId) return;
  setTimeout(() => {
    if (!shellWindow.isConnected) windowModes.delete(winId);
  });
}

/** Says that a menu opens or closes, so that others close theirs. */
export function announcePop(source: string): void {
  window.dispatchEvent(new CustomEvent(POP_EVENT, { detail: source }));
}

/** What a document tells of itself, for the toolbar and the status bar. A missing entry is not known. */
export interface ToolbarState {
  font?: string;
  /** Points, as text. */
  size?: string;
  style?: string;
  fonts?: string[];
  sizes?: string[];
  /** The page that is shown, as text, and how many there are. */
  page?: string;
  pages?: number;
  zoom?: string;
  zoomLabel?: string;
  /** The entry of the zoom menu that stands for the zoom. */
  zoomPick?: string;
  /** Counts from 1. */
  freezeRow?: number;
}

/** How a document toolbar acts on a document, of whatever kind. */
export interface CommandHost {
  exec?: (id: string, arg?: string) => unknown;
  checked?: (id: string) => boolean;
  enabled?: (id: string) => boolean;
  /** False hides the command. */
  visible?: (id: string) => boolean;
  state?: () => ToolbarState;
  /** Calls back whenever any of the answers may have changed. Gives the function that ends it. */
  subscribe?: (callback: () => void) => () => void;
}

const RETRY_MS = 50;

/**
 * Tries to attach to a page that may not have run yet, at once and then every 50 ms. `attach` gives the function that
 * detaches, or nothing while it is too early. The returned function ends either.
 */
export function attachWhenReady(attach: () => (() => void) | undefined, retries: number): () => void {
  let detach: (() => void) | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let left = retries;
  const attempt = () => {
    detach = attach();
    if (!detach && left-- > 0) timer = setTimeout(attempt, RETRY_MS);
  };
  attempt();
  return () => {
    clearTimeout(timer);
    detach?.();
    left = 0;
  };
}

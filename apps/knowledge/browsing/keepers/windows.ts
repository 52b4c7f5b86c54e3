import type { Os } from '../../../../web/shell/api/app-api.ts';
import type { WindowRecord } from '../../../../web/core/records/window.ts';
import type { Passage } from '../../window/browse-port.ts';

/** How long a click waits for another window that is only just opening the document. */
const OPENING_WAIT_MS = 4000;

/** What the app's windows may ask one another. */
interface DocumentWindow {
  hasDoc(kb: string, id: string): boolean;
  isOpening(kb: string, id: string): boolean;
  /** Settles when that opening is over, whatever came of it. */
  openingPromise(kb: string, id: string): Promise<unknown> | null;
  /** Brings the window forward with the document, at a passage if there is one. False when that failed. */
  activateDoc(kb: string, id: string, passage?: Passage | null): Promise<boolean>;
}

declare global {
  /** By window id. All windows of the page share it, though each may have loaded the app anew. */
  var __ostrelKbDocWindows: Map<string, DocumentWindow> | undefined;
  /** The id of the window that keeps its tabs for the next start. */
  var __ostrelKbPrimaryWindow: string | undefined;
}

export type OtherWindows = ReturnType<typeof createOtherWindows>;

interface Context {
  win: Pick<WindowRecord, 'id' | 'options'>;
  os: Pick<Os, 'restore' | 'open'>;
  hasDoc(kb: string, id: string): boolean;
  /** Shows the document's tab. */
  activate(kb: string, id: string, passage: Passage | null): Promise<boolean>;
}

const keyOf = (kb: string, id: string) => `${kb}\0${id}`;

/** A document is open in one window at a time; the others bring that window forward. */
export function createOtherWindows({ win, os, hasDoc, activate }: Context) {
  const windows = (globalThis.__ostrelKbDocWindows ??= new Map());
  const opening = new Map<string, Promise<unknown>>();
  /** It was opened for one document. */
  const isDocumentWindow = win.options.tabScope === true;

  const own: DocumentWindow = {
    hasDoc,
    isOpening: (kb, id) => opening.has(keyOf(kb, id)),
    openingPromise: (kb, id) => opening.get(keyOf(kb, id)) ?? null,
    async activateDoc(kb, id, passage = null) {
      os.restore();
      return activate(kb, id, passage);
    },
  };
  if (win.id) windows.set(win.id, own);

  function holderOf(kb: string, id: string): DocumentWindow | undefined {
    return [...windows].find(([winId, other]) => {
      if (!win.id || winId === win.id) return false;
      try {
        return other.hasDoc(kb, id) || other.isOpening(kb, id);
      } catch {
        // A window that is broken holds nothing.
        return false;
      }
    })?.[1];
  }

  return {
    /** Only one window keeps its tabs, or they would overwrite each other's. */
    isPrimary(): boolean {
      if (!win.id) return true;
      if (isDocumentWindow) return false;
      const primary = globalThis.__ostrelKbPrimaryWindow;
      if (!primary || !windows.has(primary)) globalThis.__ostrelKbPrimaryWindow = win.id;
      return globalThis.__ostrelKbPrimaryWindow === win.id;
    },

    /** True when another window has the document, and has come forward with it. */
    async yieldTo(kb: string, id: string, passage: Passage | null = null): Promise<boolean> {
      if (hasDoc(kb, id)) return false;
      let holder = holderOf(kb, id);
      const landing = holder?.hasDoc(kb, id) ? null : holder?.openingPromise(kb, id);
      if (landing) {
        const { promise: timeout, resolve } = Promise.withResolvers<void>();
        const timer = setTimeout(resolve, OPENING_WAIT_MS);
        await Promise.race([landing.catch(() => {}), timeout]);
        clearTimeout(timer);
        holder = holderOf(kb, id);
      }
      return holder?.hasDoc(kb, id) === true && holder.activateDoc(kb, id, passage).catch(() => false);
    },

    /** Another window has shown the document since. */
    isElsewhere: (kb: string, id: string): boolean => !hasDoc(kb, id) && holderOf(kb, id)?.hasDoc(kb, id) === true,

    /** Tells the other windows that the document is about to be shown here. */
    async whileOpening<Answer>(kb: string, id: string, open: () => Promise<Answer>): Promise<Answer> {
      const key = keyOf(kb, id);
      const done = open();
      opening.set(key, done);
      try {
        return await done;
      } finally {
        if (opening.get(key) === done) opening.delete(key);
      }
    },

    open: (kb: string, id: string) => os.open('knowledge', { kb, id, forceNew: true, ephemeral: true, tabScope: true }),

    dispose(): void {
      // A window that was mounted again has put its new entry there.
      if (windows.get(win.id) === own) windows.delete(win.id);
      if (globalThis.__ostrelKbPrimaryWindow === win.id && !windows.has(win.id)) {
        globalThis.__ostrelKbPrimaryWindow = undefined;
      }
    },
  };
}

import { type InjectionKey, shallowRef, watch } from 'vue';
import type { Os } from '../../../web/shell/api/app-api.ts';
import type { PreviewStatus } from '../../../web/widgets/preview/preview-types.ts';
import { loadWhenServed } from '../../../web/widgets/server-back.ts';
import { createQueue } from '../data/queue.ts';
import { originalFile } from '../documents/files.ts';
import type { OpenedDocument, OwnEditor } from '../documents/opened-document.ts';
import type { Tr } from '../texts/dictionary.ts';
import { officeDraftRel } from './draft-file.ts';
import type { OfficeDraft } from './draft-record.ts';
import type { DraftStore } from './draft-store.ts';
import { chooseText } from './questions.ts';

/** After the first edit, and then for as long as there are any. */
const FIRST_AFTER_MS = 2500;
const EVERY_MS = 20_000;
/** A long document isn't written so often that typing suffers. */
const SHARE_OF_TIME = 20;
/** For as long a change of the file is taken for the one that the editor has just made itself. */
const OWN_SAVE_MS = 5000;

/** The editor loads after its document. */
const EDITOR_WAIT_MS = 15_000;

/** The part of a file's viewer that keeps and brings back its edits. */
export interface OfficeViewer {
  isOfficeDirty(): boolean;
  /** Null when it can't be had now. */
  snapshotOffice(): Promise<Blob | null>;
  /** False when the viewer can't take it. */
  openOfficeDraft(bytes: Blob): boolean;
  reload(): unknown;
}

interface EditedFile {
  document: OpenedDocument;
  /** The document's own file, which a draft can stand in for. */
  file: { path: string; name: string };
  viewer(): OfficeViewer | null;
}

export type OfficeKeeper = ReturnType<typeof createOfficeKeeper>;
export type KeptFile = ReturnType<OfficeKeeper['keep']>;
export const OFFICE_KEEPER: InjectionKey<OfficeKeeper> = Symbol('drafts of Office documents');

interface Context {
  drafts: DraftStore;
  os: Pick<Os, 'choose' | 'notify' | 'fileUrl'>;
  tr: Tr;
}

/** Keeps the unsaved edits of Office documents, and offers them again when their document opens. */
export function createOfficeKeeper({ drafts, os, tr }: Context) {
  const kept = new Set<{ store(options?: { keepalive?: boolean }): Promise<void> }>();

  async function read({ kb, id }: OpenedDocument): Promise<OfficeDraft | null> {
    const draft = await drafts.read(kb, id);
    return draft?.type === 'office' && draft.file ? draft : null;
  }

  /** The file may have been saved since. Then the user says which of the two is wanted. */
  async function isWanted({ baseHash }: OfficeDraft, { entry }: OpenedDocument): Promise<boolean> {
    if (!baseHash || !entry.contentHash || baseHash === entry.contentHash) return true;
    return (await chooseText({ os, tr }, entry)) === 'draft';
  }

  /** Lets the edits in a draft be saved or dropped though no editor shows them. */
  function standInFor(document: OpenedDocument, stored: OfficeDraft): OwnEditor {
    const dirty = shallowRef(true);
    const drop = async () => {
      dirty.value = false;
      await drafts.remove(document.kb, stored);
    };
    async function save(): Promise<boolean> {
      const file = originalFile(document.entry, document.kb);
      const bytes = file && (await drafts.files.read(stored.file));
      if (!file || !bytes) return false;
      await drafts.files.write(file.path, bytes);
      await drop();
      return true;
    }
    return {
      get dirty() {
        return dirty.value;
      },
      save,
      discard: drop,
    };
  }

  function keep({ document, file, viewer }: EditedFile) {
    const { kb, id } = document;
    const enqueue = createQueue();
    let draft: OfficeDraft | null = null;
    let baseHash = '';
    let isDirty = false;
    let isOffered = false;
    let savedFrom: string | null = null;
    let timer: ReturnType<typeof setTimeout> | undefined;

    async function write({ keepalive = false } = {}): Promise<number> {
      const started = performance.now();
      const snapshot = isDirty ? await viewer()?.snapshotOffice() : null;
      // Saved or dropped while the picture was taken.
      if (!snapshot || !isDirty) return 0;
      const path = officeDraftRel(kb, id, file.name);
      await drafts.files.write(path, snapshot, { keepalive });
      const title = document.entry.title || file.name;
      const fields = { id, title, baseHash, file: path, name: file.name, updatedAt: Date.now() };
      draft = await drafts.write(kb, { type: 'office', state: 'edit', ...fields }, draft, { keepalive });
      return performance.now() - started;
    }

    function schedule(delay: number): void {
      clearTimeout(timer);
      timer = setTimeout(async () => {
        // What can't be kept now is tried again.
        const took = await enqueue(write).catch(() => 0);
        if (isDirty) schedule(Math.max(EVERY_MS, took * SHARE_OF_TIME));
      }, delay);
    }

    /** Edits that were made since keep the draft. */
    const removeDraft = () =>
      enqueue(async () => {
        if (isDirty) return;
        const stored = draft ?? (await read(document));
        if (isDirty) return;
        if (stored) await drafts.remove(kb, stored);
        draft = null;
      });

    /** The edits are in the file now, or nobody wants them. */
    function drop(): Promise<void> {
      clearTimeout(timer);
      isDirty = false;
      return removeDraft();
    }

    async function offer(): Promise<void> {
      const stored = await read(document);
      if (!stored) return;
      if (!(await isWanted(stored, document))) return drafts.remove(kb, stored);
      const bytes = await drafts.files.read(stored.file);
      if (!bytes) return;
      const until = Date.now() + EDITOR_WAIT_MS;
      while (!isDirty && !viewer()?.openOfficeDraft(bytes)) {
        if (Date.now() > until) {
          os.notify(tr('draftOfficeUnavailable'), '', { type: 'warning' });
          return;
        }
        await new Promise((resolve) => setTimeout(resolve, 200));
      }
      draft = stored;
      ({ baseHash } = stored);
    }

    // What the editor has just saved itself is no news to it.
    const unwatch = watch(
      () => document.entry.contentHash,
      (now, before) => {
        const isOwn = savedFrom === before;
        savedFrom = null;
        if (now && before && !isOwn && !isDirty) viewer()?.reload();
      },
    );

    const own = {
      store: (options?: { keepalive?: boolean }) => enqueue(() => write(options)).then(() => {}),
      drop,

      /** Stores the edits, so that the viewer can go. Null when they can't be had or kept. */
      async shelve(): Promise<OwnEditor | null> {
        const took = await enqueue(write);
        return took > 0 && draft ? standInFor(document, draft) : null;
      },

      onStatus({ officeDirty, officeSaved, officeEdit, loading }: PreviewStatus): void {
        if (officeDirty && !isDirty) {
          baseHash ||= document.entry.contentHash;
          isDirty = true;
          schedule(FIRST_AFTER_MS);
        } else if (!officeDirty && isDirty && officeSaved) {
          savedFrom = document.entry.contentHash;
          setTimeout(() => (savedFrom = null), OWN_SAVE_MS);
          baseHash = '';
          clearTimeout(timer);
          isDirty = false;
          // A draft that stays behind would be offered again, beside the newer file.
          loadWhenServed(removeDraft).catch(() => {});
        }
        if (loading || !officeEdit || isOffered) return;
        isOffered = true;
        // Without an answer the file shows as it was saved.
        offer().catch(() => {});
      },

      stop(): void {
        clearTimeout(timer);
        unwatch();
        kept.delete(own);
      },
    };
    kept.add(own);
    return own;
  }

  return {
    keep,

    /** Whatever is unsaved, from a page that may be gone soon. */
    storeAll: (options?: { keepalive?: boolean }) => Promise.allSettled([...kept].map(({ store }) => store(options))),

    /** Takes up the unsaved edits of a document that no editor shows. */
    async adopt(document: OpenedDocument): Promise<void> {
      const stored = document.ownEditor ? null : await read(document);
      if (stored) document.ownEditor = standInFor(document, stored);
    },
  };
}

import { type EffectScope, effectScope, shallowReactive } from 'vue';
import type { Entry } from '../../../src/common/knowledge/entry.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import { createQueue } from '../data/queue.ts';
import { type DraftKeeper, keepDraft } from '../drafts/draft-keeper.ts';
import type { DraftRecord, TextDraft } from '../drafts/draft-record.ts';
import type { DraftStore } from '../drafts/draft-store.ts';
import { hasOwnBody, isBoard, isFolder } from '../entries/kinds.ts';
import { createOpenedDocument, documentKey, type OpenedDocument } from './opened-document.ts';

export type OpenDocuments = ReturnType<typeof createOpenDocuments>;

/** What an editor tells of a document, which need not be the one on screen. */
export interface EditorReport {
  /** The document's key. */
  document: string;
  body?: string;
  title?: string;
}

interface Kept {
  document: OpenedDocument;
  keeper: DraftKeeper;
  scope: EffectScope;
}

interface Context {
  api: Pick<KnowledgeApi, 'getEntry'>;
  drafts: DraftStore;
  /** Nothing can be changed in the base, and so no draft is offered. */
  isReadonly(kb: string): boolean;
  /** Which of a stored draft and the entry that was changed since the user wants; null to decide later. */
  chooseText(entry: Entry): Promise<'draft' | 'entry' | null>;
  onDraftFailure(error: unknown): void;
}

/** The documents that a window has open. There is one object for each, from the first look at it until its tab closes. */
export function createOpenDocuments({ api, drafts, isReadonly, chooseText, onDraftFailure }: Context) {
  const kept = shallowReactive(new Map<string, Kept>());
  const closing = new Map<string, Kept & { done: Promise<void> }>();
  /** Work on what is stored of closed documents. No document opens before it is done. */
  const changeStored = createQueue();
  const settled = async (key: string) => {
    await closing.get(key)?.done;
    await changeStored(async () => {});
  };

  function keep(document: OpenedDocument): OpenedDocument {
    const scope = effectScope(true);
    const keeper = scope.run(() => keepDraft(document, { drafts, onFailure: onDraftFailure }));
    if (keeper) kept.set(document.key, { document, keeper, scope });
    return document;
  }

  function at(key: string): OpenedDocument | undefined {
    return kept.get(key)?.document ?? closing.get(key)?.document;
  }

  /** The object of an entry that has just been read. */
  function of(kb: string, entry: Entry): OpenedDocument {
    const document = kept.get(documentKey(kb, entry.id))?.document;
    if (!document) return keep(createOpenedDocument(kb, entry));
    if (document.entry !== entry) document.take(entry);
    return document;
  }

  /** The document's unsaved work, unless the user wants the entry as it is now. */
  async function draftFor(kb: string, entry: Entry, draft: DraftRecord | null): Promise<TextDraft | null> {
    if (isReadonly(kb) || isFolder(entry) || !hasOwnBody(entry)) return null;
    if (draft?.type !== (isBoard(entry) ? 'canvas' : 'note')) return null;
    // The answer to a new board's first save may have been lost.
    if (draft.state === 'new' && draft.type === 'note') return null;
    const isCurrent = !draft.baseHash || draft.baseHash === entry.contentHash || draft.body === entry.body;
    const choice = isCurrent ? 'draft' : await chooseText(entry);
    if (choice === 'entry') await drafts.remove(kb, draft);
    return choice === 'draft' ? draft : null;
  }

  return {
    at,
    of,
    all: () => [...kept.values()].map(({ document }) => document),

    /**
     * Reads what it takes to open a document; null when there is no such entry. Calling the answer opens it, which is
     * the last thing to do before it is shown.
     */
    async load(kb: string, id: string, track?: 'view' | 'search'): Promise<(() => OpenedDocument) | null> {
      const key = documentKey(kb, id);
      // What was typed is on its way to the entry or into the draft, and is read from there.
      await settled(key);
      const opened = kept.get(key)?.document;
      if (opened) return () => kept.get(key)?.document ?? keep(opened);
      const [entry, stored] = await Promise.all([api.getEntry(kb, id, track), drafts.read(kb, id)]);
      if (!entry) return null;
      const draft = await draftFor(kb, entry, stored);
      return () => kept.get(key)?.document ?? keep(createOpenedDocument(kb, entry, draft));
    },

    /** The same for a board that has no entry yet. `first` is how it begins, without what is unsaved in it. */
    async loadNew(kb: string, first: Entry): Promise<() => OpenedDocument> {
      const key = documentKey(kb, first.id);
      await settled(key);
      const draft = kept.has(key) ? null : await drafts.read(kb, first.id);
      const stored = draft?.type === 'canvas' && draft.state === 'new' ? draft : null;
      const entry = stored ? { ...first, parentId: stored.parent, title: stored.title || first.title } : first;
      return () => kept.get(key)?.document ?? keep(createOpenedDocument(kb, entry, stored, { isNew: true }));
    },

    /** Runs `work` on the entry and the draft of a document that isn't open. It gets undefined for one that is. */
    async whileClosed<Answer>(key: string, work: () => Promise<Answer>): Promise<Answer | undefined> {
      await closing.get(key)?.done;
      return changeStored(async () => (kept.has(key) ? undefined : work()));
    },

    /** Makes something that ends when the document closes. */
    accompany<Companion>({ key }: OpenedDocument, make: () => Companion): Companion {
      const companion = (kept.get(key) ?? closing.get(key))?.scope.run(make);
      if (!companion) throw new Error(`The document "${key}" is not open`);
      return companion;
    },

    report({ document: key, body, title }: EditorReport): void {
      const document = at(key);
      if (!document) return;
      if (title !== undefined) document.form.title = title;
      if (body === undefined) return;
      document.body = body;
      document.typing = false;
    },

    /** Lets go of a document that is no longer on screen. What is unsaved stays as its draft. */
    async close(document: OpenedDocument): Promise<void> {
      const { key } = document;
      const closed = kept.get(key);
      if (!closed) return closing.get(key)?.done;
      document.reportTyping?.();
      kept.delete(key);
      const done = (async () => {
        // A save that still runs decides what is unsaved.
        await document.exchange(async () => {});
        await closed.keeper.store().catch(() => {});
        closed.scope.stop();
        closing.delete(key);
      })();
      closing.set(key, { ...closed, done });
      await done;
    },

    /** Stores all that is unsaved, from a page that may be gone in the next moment. */
    async storeDrafts(options?: { keepalive?: boolean }): Promise<void> {
      await Promise.allSettled([...kept.values(), ...closing.values()].map(({ keeper }) => keeper.store(options)));
    },

    dispose(): void {
      for (const { scope } of kept.values()) scope.stop();
      kept.clear();
    },
  };
}

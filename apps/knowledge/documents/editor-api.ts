import type { InjectionKey } from 'vue';
import { type Closable, settleUnsaved } from '../closing/settle-unsaved.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import type { Tr } from '../texts/dictionary.ts';
import type { BrowsePort } from '../window/browse-port.ts';
import type { Running } from '../window/running.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';
import type { OnScreen } from './on-screen.ts';
import type { OpenDocuments } from './open-documents.ts';
import type { OpenedDocument } from './opened-document.ts';
import { createRenaming } from './renaming.ts';
import { saveDocument } from './saving.ts';

export type EditorApi = ReturnType<typeof createEditorApi>;
export const EDITOR: InjectionKey<EditorApi> = Symbol('editor controller');

interface Context {
  os: Os;
  tr: Tr;
  onScreen: OnScreen;
  documents: OpenDocuments;
  api: KnowledgeApi;
  browse: Pick<BrowsePort, 'refreshTree' | 'patchTreeEntry'>;
  run: Running['run'];
}

/** Reading and editing the open document. */
export function createEditorApi({ os, tr, onScreen, documents, api, browse, run }: Context) {
  /** Saves text, properties and what an editor of its own holds. A failure rejects. */
  async function store(document: OpenedDocument): Promise<boolean> {
    const { ownEditor } = document;
    if (ownEditor?.dirty && !(await ownEditor.save())) return false;
    if (!document.dirty) return true;
    const saved = await saveDocument(document, { api, os, tr });
    void run(browse.refreshTree);
    return saved;
  }

  const save = async (document: OpenedDocument): Promise<boolean> => (await run(() => store(document))) ?? false;

  const renaming = createRenaming({ api, documents, browse });

  const closableOf = (document: OpenedDocument): Closable => ({
    key: document.key,
    title: document.form.title || document.entry.title,
    unsaved: isUnsaved(document),
    save: () => store(document),
    async discard() {
      await document.ownEditor?.discard();
      document.revert();
    },
  });

  return {
    ...onScreen,
    ...renaming,
    report: documents.report,
    save,
    /** Saves the document on screen. True as well when there is nothing to save. */
    async saveEntry(): Promise<boolean> {
      const document = onScreen.document.value;
      return !document || save(document);
    },

    /**
     * Asks what is to become of the unsaved work in these documents, and in boards that have no entry yet, and sees to
     * it. False when they have to stay open. Whoever closes them calls `documents.close` afterwards.
     */
    settleUnsaved: (leaving: readonly OpenedDocument[], boards: readonly Closable[] = []): Promise<boolean> =>
      settleUnsaved([...leaving.map(closableOf), ...boards], { os, tr }),
  };
}

/** For the dot in the document's tab, and for all that asks before it goes. */
export const isUnsaved = ({ dirty, ownEditor }: OpenedDocument) => dirty || (ownEditor?.dirty ?? false);

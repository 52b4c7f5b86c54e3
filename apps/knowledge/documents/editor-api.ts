import type { InjectionKey } from 'vue';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import type { BrowsePort } from '../window/browse-port.ts';
import type { Running } from '../window/running.ts';
import type { OnScreen } from './on-screen.ts';
import type { OpenDocuments } from './open-documents.ts';
import type { OpenedDocument } from './opened-document.ts';
import { saveDocument } from './saving.ts';

export type EditorApi = ReturnType<typeof createEditorApi>;
export const EDITOR: InjectionKey<EditorApi> = Symbol('editor controller');

interface Context {
  onScreen: OnScreen;
  documents: OpenDocuments;
  api: KnowledgeApi;
  browse: Pick<BrowsePort, 'refreshTree'>;
  run: Running['run'];
}

/** Reading and editing the open document. */
export function createEditorApi({ onScreen, documents, api, browse, run }: Context) {
  async function save(document: OpenedDocument): Promise<boolean> {
    const saved = await run(() => saveDocument(document, api));
    if (saved) await run(browse.refreshTree);
    return saved ?? false;
  }

  return {
    ...onScreen,
    report: documents.report,
    save,
    /** Saves the document on screen. True as well when there is nothing to save. */
    async saveEntry(): Promise<boolean> {
      const document = onScreen.document.value;
      return !document || save(document);
    },
  };
}

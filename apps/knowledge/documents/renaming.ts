import type { EntryMeta } from '../../../src/common/knowledge/entry.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import type { BrowsePort } from '../window/browse-port.ts';
import type { OpenDocuments } from './open-documents.ts';
import { documentKey, type OpenedDocument } from './opened-document.ts';

interface EntryTitle {
  id: string;
  title: string;
  path?: string;
  entry?: Partial<EntryMeta>;
}

interface Context {
  api: Pick<KnowledgeApi, 'inv'>;
  documents: Pick<OpenDocuments, 'at'>;
  browse: Pick<BrowsePort, 'patchTreeEntry'>;
}

/** Gives entries new titles, from wherever the user does it. Every place in the window shows them at once. */
export function createRenaming({ api, documents, browse }: Context) {
  /** Shows a title that an entry has got. */
  function syncTitle(kb: string, { id, title, path, entry }: EntryTitle): void {
    const shown = title.trim();
    if (!id || !shown) return;
    const patch = { title: shown, ...(path && { path }) };
    browse.patchTreeEntry(id, patch);
    const document = documents.at(documentKey(kb, id));
    document?.take({ ...document.entry, ...entry, ...patch });
  }

  async function send(kb: string, id: string, title: string): Promise<void> {
    const { entry } = await api.inv({ action: 'update', target: 'entry', kb, id, title });
    syncTitle(kb, { id, title: entry.title || title, path: entry.path, entry });
  }

  async function renameEntry(kb: string, id: string, title: string): Promise<void> {
    const wanted = title.trim();
    if (!id || !wanted) return;
    const document = documents.at(documentKey(kb, id));
    if (!document) return send(kb, id, wanted);
    if (document.isNew) return document.take({ ...document.entry, title: wanted });
    await document.exchange(async () => {
      const { form } = document;
      const before = form.title;
      document.sentTitle = wanted;
      await send(kb, id, wanted);
      // What stood in the document's own field is older, unless somebody has typed there meanwhile.
      if (form.title === before) form.title = document.entry.title;
    });
  }

  return {
    syncTitle,
    renameEntry,
    /** Stores the title that stands in a document's form. */
    async commitTitle(document: OpenedDocument): Promise<void> {
      const { kb, id, form } = document;
      if (!form.title.trim()) form.title = document.entry.title;
      // A new document is named when it is stored, and so is one that was deleted.
      if (document.isNew || document.isGone || form.title.trim() === document.entry.title) return;
      await document.exchange(async () => {
        // More may have been typed meanwhile, and a save may have taken it along.
        const title = form.title.trim();
        if (!title || title === document.entry.title) return;
        document.sentTitle = title;
        await send(kb, id, title);
      });
    },
  };
}

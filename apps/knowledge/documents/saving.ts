import { genId } from '../../../src/common/ids.ts';
import type { Entry, EntryMeta } from '../../../src/common/knowledge/entry.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';
import { fetchServer, responseError } from '../../../web/widgets/failed-response.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import { hasOwnBody, isBoard } from '../entries/kinds.ts';
import { normTags } from '../entries/tags.ts';
import type { Tr } from '../texts/dictionary.ts';
import { originalFile } from './files.ts';
import type { OpenedDocument, Typed } from './opened-document.ts';

interface Context {
  api: Pick<KnowledgeApi, 'inv' | 'getEntry'>;
  os: Pick<Os, 'confirm'>;
  tr: Tr;
  /** Whether what was stored before gets a version of its own. Saves that follow one another share one otherwise. */
  keepsVersion?: boolean;
}

/**
 * Writes a document's text and properties into its entry. The text of a file's entry was extracted from the file, and
 * is left alone. True when nothing is unsaved afterwards.
 */
export function saveDocument(document: OpenedDocument, { api, os, tr, keepsVersion }: Context): Promise<boolean> {
  const { kb, id } = document;
  let isReplacing = false;
  return document.save({
    read: () => readEntry(document, api),
    async mayOverwrite() {
      isReplacing = await os.confirm(tr('overwriteChanged', { title: document.entry.title }));
      return isReplacing;
    },
    async write({ title, tags, summary, official, body }) {
      const { entry: before } = document;
      if (document.isNew) {
        const created = await createEntry(document, { title, tags, summary, official, body }, api);
        if (created) return created;
      }
      const call = { action: 'update', target: 'entry', kb, id, tags: normTags(tags), summary, official } as const;
      const isRenamed = title.trim() !== '' && title !== before.title;
      const isRewritten = hasOwnBody(before) && body !== before.body;
      const fields = {
        ...(isRenamed && { title }),
        ...(isRewritten && { content: body }),
        // What is replaced stays in the history, though saves that follow one another share a version.
        ...((isReplacing || keepsVersion) && { forceSnapshot: true }),
      };
      // A full disk is told to the user, and no fault of the app.
      const { entry } = await api.inv({ ...call, ...fields }, { reportError: false });
      return { ...before, ...entry };
    },
  });
}

type Create = Pick<KnowledgeApi, 'inv' | 'getEntry'>;

/** Stores a new document. Undefined when it is there already, because the answer to an earlier try was lost. */
async function createEntry({ kb, id, entry }: OpenedDocument, typed: Typed, api: Create): Promise<Entry | undefined> {
  const call = {
    action: 'create',
    target: 'entry',
    kb,
    id,
    parent: entry.parentId,
    ...(entry.previewStyle && { previewStyle: entry.previewStyle }),
    ...fieldsOf(entry, typed),
  } as const;
  try {
    return { ...entry, ...(await api.inv(call, { reportError: false })).entry };
  } catch (error) {
    if (await api.getEntry(kb, id).catch(() => undefined)) return undefined;
    throw error;
  }
}

function fieldsOf(entry: Entry, { title, tags, summary, official, body }: Typed) {
  const name = title.trim() || entry.title;
  const own = isBoard(entry) ? { modality: 'canvas', source: `${name}.canvas` } : {};
  return { title: name, content: body, tags: normTags(tags), summary, official, ...own };
}

interface Anew {
  api: Create;
  os: Pick<Os, 'upload' | 'fileUrl'>;
  /** The base of the new document. The old one may be gone with the deleted document. */
  into: string;
}

/** Makes a new document of what is unsaved in one that was deleted. Null when it wasn't saved, which the user knows. */
export async function saveAnew(document: OpenedDocument, { api, os, into }: Anew): Promise<EntryMeta | null> {
  document.reportTyping?.();
  const { entry: gone, ownEditor } = document;
  if (!hasOwnBody(gone)) {
    const isSaved = !ownEditor?.dirty || (await ownEditor.save());
    return isSaved ? importAnew(document, { api, os, into }) : null;
  }
  const fields = fieldsOf(gone, document.typed());
  const { entry } = await api.inv({ action: 'create', target: 'entry', kb: into, ...fields });
  document.revert();
  return entry;
}

/** A file can be read and written at its address though its document was deleted. This imports what lies there. */
export async function importAnew(document: OpenedDocument, { api, os, into }: Anew): Promise<EntryMeta> {
  const { entry: gone } = document;
  const { title, tags, summary, official } = fieldsOf(gone, document.typed());
  const { path: address = '', name = '' } = originalFile(gone, document.kb) ?? {};
  const response = await fetchServer(os.fileUrl(address));
  if (!response.ok) throw await responseError(response);
  const file = new File([await response.blob()], name);
  const { path } = await os.upload(file, `uploads/${genId('saved')}/${name}`, { silent: true });
  const { results } = await api.inv({ action: 'ingest', kb: into, path, title });
  const [{ id = '', error = name } = {}] = results;
  if (!id) throw new Error(error);
  const { entry } = await api.inv({ action: 'update', target: 'entry', kb: into, id, tags, summary, official });
  document.revert();
  return entry;
}

/** Takes in what others have written. */
export function refreshDocument(document: OpenedDocument, api: Pick<KnowledgeApi, 'getEntry'>): Promise<void> {
  return document.exchange(async () => {
    const entry = await readEntry(document, api);
    if (!entry) return;
    document.take(entry);
    document.isNew = false;
  });
}

/** Of a new document there is none, unless another window has stored it. */
async function readEntry({ kb, id, isNew }: OpenedDocument, api: Pick<KnowledgeApi, 'getEntry'>) {
  return isNew ? api.getEntry(kb, id).catch(() => undefined) : api.getEntry(kb, id);
}

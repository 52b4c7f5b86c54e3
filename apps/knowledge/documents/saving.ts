import type { EntryMeta } from '../../../src/common/knowledge/entry.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import { hasOwnBody } from '../entries/kinds.ts';
import { normTags } from '../entries/tags.ts';
import type { Tr } from '../texts/dictionary.ts';
import type { OpenedDocument } from './opened-document.ts';

interface Context {
  api: Pick<KnowledgeApi, 'inv' | 'getEntry'>;
  os: Pick<Os, 'confirm'>;
  tr: Tr;
}

/**
 * Writes a document's text and properties into its entry. The text of a file's entry was extracted from the file, and
 * is left alone. True when nothing is unsaved afterwards.
 */
export function saveDocument(document: OpenedDocument, { api, os, tr }: Context): Promise<boolean> {
  const { kb, id } = document;
  return document.save({
    read: () => api.getEntry(kb, id),
    mayOverwrite: () => os.confirm(tr('overwriteChanged', { title: document.entry.title })),
    async write({ title, tags, summary, official, body }) {
      const { entry: before } = document;
      const call = { action: 'update', target: 'entry', kb, id, tags: normTags(tags), summary, official } as const;
      const isRenamed = title.trim() !== '' && title !== before.title;
      const isRewritten = hasOwnBody(before) && body !== before.body;
      const { entry } = await api.inv({ ...call, ...(isRenamed && { title }), ...(isRewritten && { content: body }) });
      return { ...before, ...entry };
    },
  });
}

/** Makes a new document of the text in one that was deleted. */
export async function saveAnew(document: OpenedDocument, api: Pick<KnowledgeApi, 'inv'>): Promise<EntryMeta> {
  document.reportTyping?.();
  const { title, tags, summary, official, body } = document.typed();
  const fields = {
    title: title.trim() || document.entry.title,
    content: body,
    tags: normTags(tags),
    summary,
    official,
  };
  const { entry } = await api.inv({ action: 'create', target: 'entry', kb: document.kb, ...fields });
  document.revert();
  return entry;
}

/** Takes in what others have written. */
export function refreshDocument(document: OpenedDocument, api: Pick<KnowledgeApi, 'getEntry'>): Promise<void> {
  return document.exchange(async () => {
    const entry = await api.getEntry(document.kb, document.id);
    if (entry) document.take(entry);
  });
}

import type { KnowledgeApi } from '../data/knowledge-api.ts';
import type { OpenedDocument } from './opened-document.ts';

/** Writes a document's text and properties into its entry. True when nothing is unsaved afterwards. */
export function saveDocument(document: OpenedDocument, api: Pick<KnowledgeApi, 'inv'>): Promise<boolean> {
  const { kb, id } = document;
  return document.save(async ({ title, tags: typedTags, summary, official, body: content }) => {
    const tags = typedTags.split(/[,，]/).flatMap((tag) => tag.trim() || []);
    const isRenamed = title.trim() !== '' && title !== document.entry.title;
    const call = { action: 'update', target: 'entry', kb, id, content, tags, summary, official } as const;
    const { entry } = await api.inv({ ...call, ...(isRenamed && { title }) });
    return { ...document.entry, ...entry };
  });
}

/** Takes in what others have written. */
export function refreshDocument(document: OpenedDocument, api: Pick<KnowledgeApi, 'getEntry'>): Promise<void> {
  return document.exchange(async () => {
    const entry = await api.getEntry(document.kb, document.id);
    if (entry) document.take(entry);
  });
}

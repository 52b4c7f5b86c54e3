import type { KnowledgeApi } from '../data/knowledge-api.ts';
import type { OpenedDocument } from './opened-document.ts';

/** Writes a document's text and properties into its entry. True when nothing is unsaved afterwards. */
export function saveDocument(document: OpenedDocument, api: Pick<KnowledgeApi, 'inv'>): Promise<boolean> {
  const { kb, id } = document;
  return document.exchange(async () => {
    document.reportTyping?.();
    if (!document.dirty) return true;
    const sent = document.typed();
    const { title, summary, official, body: content } = sent;
    const tags = sent.tags.split(/[,，]/).flatMap((tag) => tag.trim() || []);
    const isRenamed = title.trim() !== '' && title !== document.entry.title;
    const { entry } = await api.inv({
      action: 'update',
      target: 'entry',
      kb,
      id,
      content,
      tags,
      summary,
      official,
      ...(isRenamed && { title }),
    });
    document.takeSaved({ ...document.entry, ...entry }, sent);
    return !document.dirty;
  });
}

/** Takes in what others have written. */
export function refreshDocument(document: OpenedDocument, api: Pick<KnowledgeApi, 'getEntry'>): Promise<void> {
  return document.exchange(async () => {
    const entry = await api.getEntry(document.kb, document.id);
    if (entry) document.take(entry);
  });
}

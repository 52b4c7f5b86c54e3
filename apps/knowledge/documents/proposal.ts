import type { KnowledgeApi } from '../data/knowledge-api.ts';
import type { OpenedDocument } from './opened-document.ts';

/** What a model proposes to call a document, for the user to decide. */
export interface Proposal {
  newTitle?: string;
  tags?: readonly string[];
  summary?: string;
}

declare module './opened-document.ts' {
  interface OpenedDocument {
    /** Shown above the document until the user has decided. */
    proposal?: Proposal | null;
  }
}

export function applyProposal(document: OpenedDocument, api: Pick<KnowledgeApi, 'inv' | 'getEntry'>): Promise<void> {
  return document.exchange(async () => {
    const { kb, id, entry: before, proposal } = document;
    if (!proposal) return;
    const { newTitle: title, summary, tags: proposed = [] } = proposal;
    // Somebody may have tagged it since it was opened.
    const now = proposed.length > 0 ? await api.getEntry(kb, id) : undefined;
    const tags = proposed.length > 0 && [...new Set([...(now ?? before).tags, ...proposed])];
    const changes = { ...(title && { title }), ...(tags && { tags }), ...(summary && { summary }) };
    const { entry } = await api.inv({ action: 'update', target: 'entry', kb, id, ...changes });
    document.proposal = null;
    document.take({ ...before, ...entry });
  });
}

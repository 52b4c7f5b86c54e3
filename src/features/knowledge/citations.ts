import type { KnowledgeCitation } from '../../common/citation.ts';
import type { SearchHit } from '../../common/knowledge/search.ts';

export type Citations = ReturnType<typeof createCitations>;

/** What each session's searches have found since its last turn ended. */
export function createCitations() {
  const bySession = new Map<string, Map<string, KnowledgeCitation>>();

  return {
    recordCites(sessionId: string, hits: readonly SearchHit[]): void {
      const citations = bySession.get(sessionId) ?? new Map<string, KnowledgeCitation>();
      bySession.set(sessionId, citations);
      // A host's hook may have supplied the hits, and left out what it does not know.
      for (const { cite, ref, title, path, modality, source = '', attachments = [] } of hits) {
        citations.set(ref, { ...cite, ref, title, path, modality, source, attachments });
      }
    },

    takeCitations(this: void, sessionId: string): KnowledgeCitation[] {
      const citations = bySession.get(sessionId)?.values() ?? [];
      bySession.delete(sessionId);
      return [...citations];
    },
  };
}

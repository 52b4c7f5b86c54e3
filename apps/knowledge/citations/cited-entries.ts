import type { KnowledgeCitation } from '../../../src/common/citation.ts';
import type { ListedKb } from '../../../src/common/knowledge/base.ts';
import { citeLineSpan } from '../../../src/common/knowledge/search.ts';
import { type Cite, citeChunkOf } from '../../../web/chat/bubbles/citations.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import type { ToolAnswers } from '../data/tool-answers.ts';

export interface CitedEntry {
  /** Where it was found, which need not be where the model says. */
  kb: string;
  data: ToolAnswers['get entry'];
}

export type CitedEntries = ReturnType<typeof createCitedEntries>;

interface Context {
  api: Pick<KnowledgeApi, 'inv'>;
  kbId: Readonly<{ value: string }>;
  kbs: Readonly<{ value: readonly Pick<ListedKb, 'id'>[] }>;
}

/**
 * Looks an entry up in one base after another. When none has it, the failure is that of the first, which was cited.
 */
export async function loadCiteEntry(
  api: Context['api'],
  id: string,
  kb: string,
  kbIds: readonly string[],
): Promise<CitedEntry | null> {
  const failures: { error: unknown }[] = [];
  const candidates = [...new Set([kb, ...kbIds].map((candidate) => candidate.trim()).filter(Boolean))];
  for (const candidate of id ? candidates : []) {
    try {
      const data = await api.inv({ action: 'get', target: 'entry', kb: candidate, id }, { reportError: false });
      if (data?.entry) return { kb: candidate, data };
    } catch (error) {
      if (candidate === candidates[0]) failures.unshift({ error });
      else failures.splice(1, 1, { error });
    }
  }
  if (failures[0]) throw failures[0].error;
  return null;
}

/** Reads what answers cite. Thirty passages of one entry read it once. */
export function createCitedEntries({ api, kbId, kbs }: Context) {
  const reads = new Map<string, Promise<CitedEntry | null>>();

  function read(kb: string, id: string): Promise<CitedEntry | null> {
    const key = `${kb}/${id}`;
    const running = reads.get(key);
    if (running) return running;
    const reading = loadCiteEntry(api, id, kb, [kbId.value, ...kbs.value.map((base) => base.id)]);
    reads.set(key, reading);
    // It may be there when it is cited the next time.
    const forget = () => void reads.delete(key);
    reading.then((found) => found ?? forget(), forget);
    return reading;
  }

  return {
    /** Entries change, so nothing is kept from one answer to the next. */
    forget: () => reads.clear(),

    /** The source that a citation names; null when there is none with a title. A failed look-up rejects. */
    async resolveCiteCard(cite: Cite): Promise<KnowledgeCitation | null> {
      const found = await read(cite.kb ?? '', cite.id ?? '');
      const entry = found?.data.entry;
      if (!found || !entry?.title) return null;

      const { kb, data } = found;
      const { id, title, path, source, modality, attachments, body } = entry;
      const chunkIdx = citeChunkOf(cite);
      const passage = chunkIdx === null ? undefined : data.chunks?.[chunkIdx];
      const facts = { kb, id, title, path, source, modality, attachments };
      if (chunkIdx === null || !passage) return { ref: `${kb}/${id}`, ...facts, whole: true };
      const { offset, length, heading } = passage;
      const place = { chunkIdx, offset, length, heading, ...citeLineSpan(body, offset, length) };
      return { ref: `${kb}/${id}#${chunkIdx}`, ...facts, ...place };
    },
  };
}

import { shallowRef } from 'vue';
import type { SearchFilter } from '../../../../src/common/knowledge/search.ts';
import type { KnowledgeApi } from '../../data/knowledge-api.ts';
import { entriesByTag, type TagDocuments } from '../../tree/tag-tree.ts';
import type { TagDocRow } from '../../tree/tree-row.ts';
import type { WindowState } from '../../window/state.ts';

/** How many documents one request brings. */
export const TAG_DOC_PAGE = 100;

/** `read` counts the server's rows, which may hold others too. */
type ReadTag = TagDocuments & { read: number };

interface Context {
  state: Pick<WindowState, 'kbId'>;
  api: Pick<KnowledgeApi, 'listEntryPage'>;
}

/** The documents of the tags that the user has unfolded, as far as they have been read. */
export function createTagDocuments({ state: { kbId }, api }: Context) {
  const documents = shallowRef<ReadonlyMap<string, ReadTag>>(new Map());
  const busy = new Set<string>();

  async function read(tag: string, offset: number, limit: number, known: readonly TagDocRow[] = []): Promise<void> {
    const kb = kbId.value;
    const filter: SearchFilter = { tags: [tag], tagsExact: true };
    const page = await api.listEntryPage(kb, { filter, offset, limit });
    if (kb !== kbId.value) return;
    const end = offset + page.items.length;
    const items = [...known, ...(entriesByTag(page.items).get(tag) ?? [])];
    const more = page.items.length > 0 && end < page.total;
    documents.value = new Map(documents.value).set(tag, { items, more, read: end });
  }

  return {
    documents,
    has: (tag: string) => documents.value.has(tag),

    async load(tag: string): Promise<void> {
      const known = documents.value.get(tag);
      if (busy.has(tag) || known?.more === false) return;
      busy.add(tag);
      try {
        await read(tag, known?.read ?? 0, TAG_DOC_PAGE, known?.items);
      } finally {
        busy.delete(tag);
      }
    },

    /** Reads again as many documents of each tag as were there. */
    async refresh(): Promise<void> {
      const known = [...documents.value];
      await Promise.all(known.map(([tag, { read: size }]) => read(tag, 0, Math.max(size, TAG_DOC_PAGE))));
    },

    clear: () => void (documents.value = new Map()),
  };
}

import type { Entry, EntryLink } from '../../../src/common/knowledge/entry.ts';
import { entryLinkKey } from '../../../src/common/knowledge/link-keys.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import { createQueue } from '../data/queue.ts';

export type LinkEdits = ReturnType<typeof createLinkEdits>;

/**
 * Changes the links that the user has set. Each change starts from the entry as it is then, so that it undoes nothing
 * that an agent or another window has written. All answer whether there was anything to change.
 */
export function createLinkEdits(api: Pick<KnowledgeApi, 'getEntry' | 'inv'>) {
  const inTurn = createQueue();

  function change(kb: string, id: string, changes: (links: readonly EntryLink[]) => object | null): Promise<boolean> {
    return inTurn(async () => {
      const entry: Entry | undefined = await api.getEntry(kb, id);
      const changed = entry && changes(entry.links);
      if (!changed) return false;
      await api.inv({ action: 'update', target: 'entry', kb, id, ...changed });
      return true;
    });
  }

  const leadsTo = (kb: string, key: string) => (link: EntryLink) => entryLinkKey(link.to, kb) === key;

  return {
    /** `to` is a link key, or the id of an entry in the same base. */
    async add(
      kb: string,
      id: string,
      { to, rel, note }: { to: string; rel?: string; note?: string },
    ): Promise<boolean> {
      const key = entryLinkKey(to, kb);
      if (!key || key === `${kb}/${id}`) return false;
      const link = { to: key, rel: rel || 'related', ...(note && { note }) };
      return change(kb, id, (links) => (links.some(leadsTo(kb, key)) ? null : { links: [...links, link] }));
    },

    /** A link that was found rather than set is refused for good. */
    remove: (kb: string, id: string, key: string): Promise<boolean> =>
      change(kb, id, (links) => {
        const others = links.filter((link) => !leadsTo(kb, key)(link));
        return others.length < links.length ? { links: others } : { dismissLinks: [key] };
      }),

    /** A link that was found becomes one that the user has set. */
    retype: (kb: string, id: string, key: string, rel: string): Promise<boolean> =>
      change(kb, id, (links) =>
        links.some(leadsTo(kb, key))
          ? { links: links.map((link) => (leadsTo(kb, key)(link) ? { ...link, rel } : link)) }
          : { links: [...links, { to: key, rel }], dismissLinks: [key] },
      ),
  };
}

import { resolve } from 'node:path';
import type { EdgeInput, RelatedEdge } from '../../../common/knowledge/records.ts';
import { closeIndexFile, type DbBridge, sharedDbBridge } from '../index/bridge.ts';
import type { OpArgs } from '../index/ops.ts';
import { KB_DB_FILE } from '../index/schema.ts';
import type { KbStore } from '../providers/complete-store.ts';
import type { Dismissal } from '../store/side-tables.ts';

export type EdgesFrom = readonly [from: string, edges: RelatedEdge[]];

/** Some of a base's stored edges, by the id of their source. */
export interface RelatedSnapshot {
  outbound: Map<string, RelatedEdge[]>;
  isDismissed: (from: string, to: string) => boolean;
}

export function relatedSnapshot(stored: {
  pairs: Iterable<EdgesFrom>;
  dismiss: readonly Dismissal[];
}): RelatedSnapshot {
  const dismissed = new Set(stored.dismiss.map(({ from, to }) => `${from}\0${to}`));
  return { outbound: new Map(stored.pairs), isDismissed: (from, to) => dismissed.has(`${from}\0${to}`) };
}

export type RelatedStore = ReturnType<typeof createRelatedStore>;

/**
 * The declared and inferred edges of one base. They lie in its index file, which can be rebuilt; what cannot be found
 * again, the user's dismissals and a model's suggestions, lies in its store.
 */
export function createRelatedStore(setup: { indexDir: string; store: KbStore; db?: DbBridge }) {
  const { indexDir, store, db = sharedDbBridge() } = setup;
  const file = resolve(indexDir, KB_DB_FILE);

  const dismissedFor = (from: string) => new Set(store.listDismissed([from]).map(({ to }) => to));
  const allOutbound = async () => new Map(await db.call('kb', file, 'rel.all'));

  return {
    allOutbound,
    outbound: (from: string) => db.call('kb', file, 'rel.outbound', { from }),
    outboundMany: async (froms: readonly string[]) =>
      new Map(froms.length > 0 ? await db.call('kb', file, 'rel.outboundMany', { froms: [...new Set(froms)] }) : []),
    removeFrom: (from: string) => db.call('kb', file, 'rel.removeFrom', { from }),

    /** Replaces the source's edges by those that have a target, and gives them. */
    async putOutbound<Edge extends EdgeInput>(from: string, given: readonly Edge[]): Promise<Edge[]> {
      const edges = given.filter(({ to }) => to);
      await db.call('kb', file, 'rel.put', { from, edges });
      return edges;
    },

    /** Replaces each source's edges by those found and its suggestions, less the dismissed. Gives what is stored. */
    async merge(pairs: readonly EdgesFrom[]): Promise<Map<string, RelatedEdge[]>> {
      const froms = pairs.map(([from]) => from);
      const dismissed = store.listDismissed(froms).map(({ from, to }) => [from, to] as const);
      return new Map(
        await db.call('kb', file, 'rel.merge', { pairs, kept: [...store.listLlmEdges(froms)], dismissed }),
      );
    },

    /** Forgets every edge from or to the entry. */
    async removeMentions(id: string, kb: string): Promise<void> {
      store.removeLlmMentions(id);
      await db.call('kb', file, 'rel.removeMentions', { id, kb });
    },

    /** The edges that leave one of `ids` or reach one of `refs`. */
    touching: (ids: readonly string[], refs: readonly string[], rel = '') =>
      db.call('kb', file, 'rel.touching', { ids, refs, rel }),

    dismissedFor,
    isDismissed: (from: string, to: string) => dismissedFor(from).has(to),
    dismissList: () => store.listDismissed(),
    dismiss: (from: string, to: string) => void store.setDismissed(from, to, true),
    undismiss: (from: string, to: string) => store.setDismissed(from, to, false),

    /** The edges among the heaviest nodes, with the counts of the whole. */
    async topSnapshot(request: OpArgs<'kb', 'rel.top'>) {
      const { pairs, ...counts } = await db.call('kb', file, 'rel.top', request);
      return { ...counts, snap: relatedSnapshot({ pairs, dismiss: store.listDismissed() }) };
    },

    snapshot: async () => relatedSnapshot({ pairs: await allOutbound(), dismiss: store.listDismissed() }),
    fromIds: () => db.call('kb', file, 'rel.fromIds'),
    stats: async () => ({ ...(await db.call('kb', file, 'rel.stats')), dismissed: store.countDismissed() }),
    close: () => closeIndexFile(db, 'kb', file),
  };
}

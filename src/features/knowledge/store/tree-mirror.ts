import type { EntryRef } from '../../../common/knowledge/records.ts';
import { slugify } from '../../../common/knowledge/slug.ts';
import type { StoreDatabase } from './database.ts';

export interface MirrorNode extends EntryRef {
  parentId: string;
  embedded: 0 | 1;
  live: 0 | 1;
}

const NODE_COLUMNS = 'id, title, parent_id AS parentId, embedded, trashed_at IS NULL AS live';

/** The shape of the whole tree in memory, trash included, so that paths and ancestors cost no queries. */
export class TreeShape extends Map<string, MirrorNode> {
  /** The entry and its ancestors, from the root down. */
  chain(id: string): MirrorNode[] {
    const chain = new Set<MirrorNode>();
    for (let node = this.get(id); node && !chain.has(node); node = this.get(node.parentId)) chain.add(node);
    return [...chain].reverse();
  }

  entryPath(id: string): string {
    return this.chain(id)
      .map(({ title }) => slugify(title))
      .join('/');
  }

  descendantCounts(embedded: boolean): Map<string, number> {
    const counts = new Map<string, number>();
    for (const node of this.values()) {
      if (!node.live || (node.embedded && !embedded)) continue;
      for (const { id } of this.chain(node.parentId)) counts.set(id, (counts.get(id) ?? 0) + 1);
    }
    return counts;
  }
}

export type TreeMirror = ReturnType<typeof createTreeMirror>;

export function createTreeMirror(database: StoreDatabase) {
  const { db } = database;
  const shape = database.cache(
    () => new TreeShape(db.all<MirrorNode>(`SELECT ${NODE_COLUMNS} FROM entries`).map((node) => [node.id, node])),
  );
  return {
    shape: shape.get,

    /** To be called for every row of `entries` that was written or deleted. */
    rowChanged(id: string): void {
      database.markChanged();
      const nodes = shape.peek();
      if (!nodes) return;
      const node = db.get<MirrorNode>(`SELECT ${NODE_COLUMNS} FROM entries WHERE id = ?`, id);
      if (node) nodes.set(id, node);
      else nodes.delete(id);
    },
  };
}

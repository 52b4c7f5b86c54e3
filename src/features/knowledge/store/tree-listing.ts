/*
 * Lists the entry tree below a parent, as nested nodes or as one page of a single level. A large
 * or explicitly paged level is read by one query that leaves `children` empty. Otherwise the ids
 * are gathered level by level, down to a depth or along the chains to given entries, and then
 * joined into nested nodes. Both ways apply the same `shown` condition, so lists and child counts
 * agree on what is visible.
 */
import type { FullTreeNode, PageNode, TreeNode, TreeRoot } from '../../../common/knowledge/records.ts';
import { type Connection, jsonList, LIST, rowCount } from '../sqlite/connection.ts';
import type { StoreCore } from './core.ts';
import { SIBLING_ORDER, type Tree } from './tree.ts';

export interface TreeOptions {
  depth?: number;
  /** Includes the entries that belong to boards. */
  embedded?: boolean;
  /** Lists only the chains that lead to these entries, at any depth. */
  ids?: readonly string[] | null;
  /** A page of one level, for a `depth` of 1. */
  offset?: number;
  limit?: number;
}

/** The largest level that is listed whole when no page was asked for. */
export const DIR_PAGE = 100;

/** The SQL condition for the entries that a listing shows. */
export const shown = (embedded: boolean) => `trashed_at IS NULL${embedded ? '' : ' AND embedded = 0'}`;

/**
 * Parents without a visible child are absent from the map, so readers must default to 0.
 */
export function childCounts(db: Connection, parentIds: string[], embedded: boolean): Map<string, number> {
  return new Map(
    db.tuples<[string, number]>(
      `SELECT parent_id, count(*) FROM entries WHERE parent_id IN ${LIST} AND ${shown(embedded)} GROUP BY parent_id`,
      jsonList(parentIds),
    ),
  );
}

export function createTreeListing({ database, db, mirror, reader }: StoreCore, tree: Tree) {
  const descendantsInTree = database.perVersion(() => mirror.shape().descendantCounts(false));
  const descendantsOfAnyKind = database.perVersion(() => mirror.shape().descendantCounts(true));

  // The inner SELECT cuts out the page first, so children are counted only for its rows.
  function listLevelPage(parentId: string, embedded: boolean, offset: number, limit: number): PageNode[] {
    const rows = db.all<Omit<PageNode, 'pinned' | 'children'> & { pinned: 0 | 1 }>(
      `SELECT id, parent_id AS parentId, title, modality, format, icon, pinned, source,
         (SELECT count(*) FROM entries WHERE parent_id = page.id AND ${shown(embedded)}) AS childCount
       FROM (SELECT * FROM entries WHERE parent_id = ? AND ${shown(embedded)} ORDER BY ${SIBLING_ORDER} LIMIT ? OFFSET ?)
         AS page`,
      [parentId, limit, offset],
    );
    return rows.map((row) => ({ ...row, pinned: row.pinned === 1, children: [] }));
  }

  /** The entries on the way from the start to each of the ids. */
  function chainsTo(ids: readonly string[], startId: string, embedded: boolean): Set<string> {
    const shape = mirror.shape();
    const chains = ids.flatMap((id) => {
      const node = shape.get(id);
      // Unknown and trashed entries give no chain, nor do board entries unless `embedded` is set.
      if (!node?.live || (node.embedded && !embedded)) return [];
      const chain = shape.chain(id).map((link) => link.id);
      const start = chain.indexOf(startId);
      // For a chain A, B, C, starting at A gives B and C, and the empty start gives all three. An
      // entry outside the start's subtree gives nothing.
      return startId && start < 0 ? [] : chain.slice(start + 1);
    });
    return new Set(chains);
  }

  /** Level by level, each in sibling order. */
  function idsBelow(startId: string, embedded: boolean, depth: number, kept?: Set<string>): string[] {
    const levels: string[][] = [];
    let level = [startId];
    // With `kept` the depth is ignored, and the walk ends once a level comes out empty.
    while (level.length > 0 && (kept || levels.length < depth)) {
      const children = db.column(
        `SELECT id FROM entries WHERE parent_id IN ${LIST} AND ${shown(embedded)} ORDER BY ${SIBLING_ORDER}`,
        jsonList(level),
      );
      // An entry has one parent, so a loop reachable from the start must lead back to it; leaving
      // the start out ends such a walk.
      level = children.filter((id) => id !== startId && (!kept || kept.has(id)));
      levels.push(level);
    }
    return levels.flat();
  }

  // Needs parents before their children, as `idsBelow` delivers them, because a node whose parent
  // is not in the map yet is dropped. At the depth limit `children` is empty while `childCount`
  // still tells that there are more.
  function fullNodes(startId: string, ids: string[], embedded: boolean): FullTreeNode[] {
    const counts = childCounts(db, ids, embedded);
    const descendants = embedded ? descendantsOfAnyKind() : descendantsInTree();
    const top: FullTreeNode[] = [];
    // `top` is itself the list of the start, so nodes pushed there become the result.
    const childrenOf = new Map([[startId, top]]);
    for (const meta of reader.metasOf(ids)) {
      const children: FullTreeNode[] = [];
      childrenOf.set(meta.id, children);
      const sizes = { childCount: counts.get(meta.id) ?? 0, descendants: descendants.get(meta.id) ?? 0 };
      childrenOf.get(meta.parentId)?.push({ ...meta, ...sizes, children });
    }
    return top;
  }

  return function listTree(parent = '', options: TreeOptions = {}): TreeRoot {
    const { depth = Infinity, embedded = false, ids, offset = 0, limit = 0 } = options;
    const startId = tree.resolveParent(parent);
    const childCount = db.count(`entries WHERE parent_id = ? AND ${shown(embedded)}`, startId);

    let children: TreeNode[];
    // With 250 children, a `depth` of 1 and no `limit`, the level is paged and `childCount` still
    // says 250; with 90 it is listed whole. `offset` counts only in this branch.
    if (!ids && depth <= 1 && (limit > 0 || childCount > DIR_PAGE)) {
      const first = offset > 0 ? rowCount(offset, 0) : 0;
      children = listLevelPage(startId, embedded, first, rowCount(Math.max(limit, 0), DIR_PAGE));
    } else {
      // An empty `ids` gives an empty set, which lists nothing, whereas `undefined` lists
      // everything down to `depth`.
      const kept = ids ? chainsTo(ids, startId, embedded) : undefined;
      children = fullNodes(startId, idsBelow(startId, embedded, depth, kept), embedded);
    }
    // The blank record stands for the root of the base, whose id is the empty text.
    const start = reader.getMeta(startId) ?? { id: '', title: '', parentId: '', path: '' };
    return { ...start, childCount, children };
  };
}

import { clamp } from '../../../common/clamp.ts';
import type { EntryMeta } from '../../../common/knowledge/entry.ts';
import type { EntryRef } from '../../../common/knowledge/records.ts';
import { slugify } from '../../../common/knowledge/slug.ts';
import { trimBothOf } from '../../../common/trim.ts';
import { normalizeFolder, normName } from '../text/names.ts';
import type { StoreCore } from './core.ts';
import { evenRanks, findRank, RANK_MAX_LEN } from './ranks.ts';

/** Ordered entries first. The others follow by id, which for new ids is the order of creation. */
export const SIBLING_ORDER = "rank = '', rank, id";

export interface Sibling extends EntryRef {
  rank: string;
}

/** Of `before`, `after` (ids of siblings) and `position`, the first that is given counts. */
export interface MoveOptions {
  /** An id, a title path such as `A/B`, or the empty text for the root. Without it the parent stays. */
  parentId?: string | null;
  before?: string;
  after?: string;
  position?: number;
}

export type Tree = ReturnType<typeof createTree>;

export function createTree({ database, db, t, mirror, reader }: StoreCore) {
  const siblings = (parentId: string, embedded = false) =>
    db.records<Sibling>(
      `SELECT id, title, rank FROM entries WHERE parent_id = ? AND embedded = ? AND trashed_at IS NULL
       ORDER BY ${SIBLING_ORDER}`,
      parentId,
      Number(embedded),
    );
  const siblingIds = (parentId: string, embedded = false) => siblings(parentId, embedded).map(({ id }) => id);
  const setRank = (id: string, rank = '') => db.run('UPDATE entries SET rank = ? WHERE id = ?', rank, id);

  function findDocByPath(given: string): string | undefined {
    const path = normalizeFolder(given);
    if (!path) return undefined;
    let id = '';
    for (const segment of path.split('/')) {
      const [name, slug] = [normName(segment), slugify(segment)];
      const found = siblings(id).filter(({ title }) => normName(title) === name || slugify(title) === slug);
      if (found.length > 1) {
        throw new Error(t('knowledge.parentAmbiguous', { parent: path, ids: found.map((doc) => doc.id).join(', ') }));
      }
      if (!found[0]) return undefined;
      id = found[0].id;
    }
    return id;
  }

  /** The id that an id or a title path stands for; the empty text is the root. */
  function resolveParent(ref: string | null = ''): string {
    const parent = trimBothOf(ref?.trim() ?? '', '/');
    if (!parent || reader.hasEntry(parent)) return parent;
    const id = findDocByPath(parent);
    if (!id) throw new Error(t('knowledge.parentNotFound', { parent }));
    return id;
  }

  /** Resolves a new parent for the entry, which must not end up below itself. */
  function resolveParentFor(id: string, ref: string): string {
    const parentId = resolveParent(ref);
    const chain = mirror.shape().chain(parentId);
    if (chain.some((node) => node.id === id)) throw new Error(t('knowledge.parentIntoSelf'));
    return parentId;
  }

  function renumber(ids: string[]): void {
    const ranks = evenRanks(ids.length);
    ids.forEach((id, index) => setRank(id, ranks[index]));
  }

  function targetIndex(others: Sibling[], { before, after, position = 0 }: MoveOptions): number {
    const anchor = before || after;
    if (!anchor) return clamp(position, 0, others.length);
    const index = others.findIndex(({ id }) => id === anchor);
    if (index < 0) throw new Error(t('knowledge.reorderAnchorMissing', { key: anchor }));
    return before ? index : index + 1;
  }

  function place(id: string, level: Sibling[], where: MoveOptions): void {
    const others = level.filter((sibling) => sibling.id !== id);
    const index = targetIndex(others, where);
    const rank =
      others.every((sibling) => sibling.rank) &&
      findRank(others[index - 1]?.rank ?? '', others[index]?.rank ?? '', RANK_MAX_LEN);
    if (rank) setRank(id, rank);
    else renumber(others.map((sibling) => sibling.id).toSpliced(index, 0, id));
  }

  const operations = {
    resolveParent,

    findByPath(path: string): EntryMeta | null {
      const id = findDocByPath(path.replace(/\.md$/i, ''));
      return id ? reader.getMeta(id) : null;
    },

    /** The children in the tree or, with `embedded`, those that belong to a board. */
    children: (parent = '', { embedded = false } = {}): Sibling[] => siblings(resolveParent(parent), embedded),

    /** From the root down, without the entry itself. */
    ancestors(entryId: string): EntryRef[] {
      reader.requireLive(entryId);
      const chain = mirror.shape().chain(entryId);
      return chain.slice(0, -1).map(({ id, title }) => ({ id, title }));
    },

    /** The id and its live descendants; the empty text gives the whole base. */
    subtreeEntryIds(rootId = ''): string[] {
      return db.column(
        `WITH RECURSIVE below (id) AS (
           SELECT ? UNION SELECT e.id FROM below JOIN entries e ON e.parent_id = below.id WHERE e.trashed_at IS NULL
         ) SELECT id FROM below WHERE id <> ''`,
        rootId,
      );
    },

    moveEntry(id: string, where: MoveOptions = {}): { entry: EntryMeta; order: string[] } {
      return database.transaction(() => {
        const { parentId: oldParent, embedded } = reader.requireMeta(id);
        const parentId = where.parentId == null ? oldParent : resolveParentFor(id, where.parentId);
        if (parentId !== oldParent) db.run("UPDATE entries SET parent_id = ?, rank = '' WHERE id = ?", parentId, id);
        mirror.rowChanged(id);
        const anchored = [where.before, where.after].some((anchor) => anchor && anchor !== id);
        if (anchored || Number.isInteger(where.position)) place(id, siblings(parentId, embedded), where);
        return { entry: reader.requireMeta(id), order: siblingIds(parentId, embedded) };
      });
    },

    /** Puts the listed children first, in that order; the others become unordered. */
    setOrder(parent: string, ids: readonly string[]): { parentId: string; order: string[] } {
      return database.transaction(() => {
        const parentId = resolveParent(parent);
        const children = new Set(siblingIds(parentId));
        for (const id of children) setRank(id);
        // Reversed twice, so that a repeated id counts at its last place.
        renumber([...new Set(ids.toReversed())].reverse().filter((id) => children.has(id)));
        database.markChanged();
        return { parentId, order: siblingIds(parentId) };
      });
    },
  };

  return { ...operations, operations, resolveParentFor };
}

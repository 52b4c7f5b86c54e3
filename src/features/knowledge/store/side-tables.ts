// What a rebuild of the indexes could not recreate: dismissed edges, a model's edges, and where entries came from.
import type { EdgeInput, RelatedEdge } from '../../../common/knowledge/records.ts';
import { nowIso } from '../../../common/time.ts';
import { confinedTo } from '../sqlite/connection.ts';
import { groupEdges, MENTIONS_ENTRY } from '../sqlite/edges.ts';
import type { StoreCore } from './core.ts';

export interface Dismissal {
  from: string;
  to: string;
  ts: string;
}

/** Which entry holds an item of a connector. */
export interface ExternalRecord {
  connector: string;
  externalId: string;
  entryId: string;
  /**
   * The two keys identify a record; the remaining fields are filled in by `putExternal` when the
   * caller leaves them out.
   */
  hash: string;
  mtime?: number;
  path: string;
  ts: string;
}

/**
 * Only the connector and its own id are required.
 */
type ExternalInput = Pick<ExternalRecord, 'connector' | 'externalId'> & Partial<ExternalRecord>;

export function createSideTables({ database, db }: StoreCore) {
  return {
    listDismissed(fromIds?: readonly string[] | null): Dismissal[] {
      // Leaving the ids out confines nothing.
      const [inScope, params] = confinedTo('from_id', fromIds);
      return db.records(
        `SELECT from_id AS "from", to_ref AS "to", ts FROM related_dismiss WHERE ${inScope}`,
        ...params,
      );
    },

    countDismissed: () => db.count('related_dismiss'),

    /** Tells whether anything changed. Dismissing an edge also forgets that a model proposed it. */
    setDismissed(from: string, to: string, dismissed: boolean): boolean {
      // The number of deleted rows gives the answer, so lifting a dismissal that was not there
      // returns false.
      if (!dismissed) return db.run('DELETE FROM related_dismiss WHERE from_id = ? AND to_ref = ?', from, to) > 0;
      db.run('DELETE FROM related_llm WHERE from_id = ? AND to_ref = ?', from, to);
      // A repeated dismissal is ignored by the table, which keeps the first timestamp and yields 0
      // changed rows, hence false.
      return db.run('INSERT OR IGNORE INTO related_dismiss VALUES (?, ?, ?)', from, to, nowIso()) > 0;
    },

    listLlmEdges(fromIds?: readonly string[] | null): Map<string, RelatedEdge[]> {
      const [inScope, params] = confinedTo('from_id', fromIds);
      // The table has no columns for origin and via. Both are constants here, so that these edges
      // can be told from others once they are merged.
      const select = `SELECT from_id AS "from", to_ref AS "to", rel, 'inferred' AS origin, 'llm' AS via, score, note, ts
        FROM related_llm WHERE ${inScope} ORDER BY from_id, to_ref`;
      return new Map(groupEdges(db.all(select, ...params)));
    },

    /** Replaces the edges of one source. */
    putLlmEdges(from: string, edges: readonly EdgeInput[]): void {
      // Delete and inserts share a transaction, so a failing insert leaves the old edges in place.
      // An empty list just clears the source.
      database.transaction(() => {
        db.run('DELETE FROM related_llm WHERE from_id = ?', from);
        for (const { to, rel, score, note, ts } of edges) {
          if (!to) continue;
          // `||` also replaces 0, so a score of 0 is stored as 0.5. For the note `??` keeps an
          // empty text.
          const values = [from, to, rel || 'related', score || 0.5, note ?? '', ts || nowIso()];
          db.run('INSERT OR REPLACE INTO related_llm VALUES (?, ?, ?, ?, ?, ?)', ...values);
        }
      });
    },

    removeLlmMentions(id: string): void {
      // `?1` is numbered so that the one bound id can serve the whole condition.
      db.run(`DELETE FROM related_llm WHERE from_id = ?1 OR ${MENTIONS_ENTRY}`, id);
    },

    listExternal(): ExternalRecord[] {
      const rows = db.all<Omit<ExternalRecord, 'mtime'> & { mtime: number | null }>(
        'SELECT connector, external_id AS externalId, entry_id AS entryId, hash, mtime, path, ts FROM external',
      );
      // A null time is left out of the record instead of becoming an undefined key, while an mtime
      // of 0 is kept.
      return rows.map(({ mtime, ...record }) => ({ ...record, ...(mtime !== null && { mtime }) }));
    },

    putExternal({ connector, externalId, entryId = '', hash = '', mtime, path = '', ts }: ExternalInput): void {
      // The order must match the table's columns, since the insert names none.
      const values = [connector, externalId, entryId, hash, mtime ?? null, path, ts || nowIso()];
      db.run('INSERT OR REPLACE INTO external VALUES (?, ?, ?, ?, ?, ?, ?)', ...values);
    },

    removeExternal(connector: string, externalId: string): void {
      db.run('DELETE FROM external WHERE connector = ? AND external_id = ?', connector, externalId);
    },
  };
}

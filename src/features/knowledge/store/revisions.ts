import { brotliCompressSync, brotliDecompressSync } from 'node:zlib';
import { parseJson } from '../../../common/json.ts';
import { type Entry, normalizeEntry } from '../../../common/knowledge/entry.ts';
import { QUEUED_BODY_TEXTS } from '../../../common/knowledge/queued-text.ts';
import type { Revision, RevisionInfo } from '../../../common/knowledge/records.ts';
import { daysBefore, nowIso } from '../../../common/time.ts';
import type { StoreCore } from './core.ts';
import { entryFileText } from './entry-file.ts';

export interface HistoryPolicy {
  /** Unnamed revisions for each entry; 0 turns history off. */
  keep: number;
  /** 0 is no limit. */
  maxAgeDays: number;
  /** Saves of one author within this time after a revision share it. */
  coalesceMs: number;
}

/** Who writes: the user, by the app or the agent, or else an import that brings an entry in line with its source. */
export type Author = '' | 'import';

interface SnapshotOptions {
  /** Takes a revision even when the last one is recent. */
  force?: boolean;
  author?: Author;
}

function revisionMeta({ body, path, ...meta }: Entry): Revision['meta'] {
  return meta;
}

export type Revisions = ReturnType<typeof createRevisions>;

export function createRevisions({ db, t, reader }: StoreCore, { keep, maxAgeDays, coalesceMs }: HistoryPolicy) {
  const notFound = (ts: string) => new Error(t('knowledge.revisionNotFound', { ts }));

  function freeKey(id: string, time: string): string {
    const base = time.replace(/[:.]/g, '-');
    let key = base;
    for (let n = 2; db.has('revisions WHERE entry_id = ? AND ts = ?', id, key); n++) key = `${base}-${n}`;
    return key;
  }

  function prune(id: string): void {
    const unnamed = db.tuples<[number, string]>(
      "SELECT rev, created_at FROM revisions WHERE entry_id = ? AND coalesce(label, '') = '' ORDER BY rev DESC",
      id,
    );
    const cutoff = maxAgeDays > 0 ? daysBefore(maxAgeDays) : '';
    for (const [index, [rev, createdAt]] of unnamed.entries()) {
      if (index >= keep || createdAt < cutoff) db.run('DELETE FROM revisions WHERE entry_id = ? AND rev = ?', id, rev);
    }
  }

  /**
   * Keeps the state that an entry is about to leave. A revision is shared only by saves of the author who caused it, so
   * that what the user wrote is never lost to an import. To be called in a transaction.
   */
  function snapshot(entry: Entry, { force = false, author = '' }: SnapshotOptions = {}): void {
    if (keep === 0) return;
    const newest = db.get<{ rev: number; created_at: string; user_id: string }>(
      'SELECT rev, created_at, user_id FROM revisions WHERE entry_id = ? ORDER BY rev DESC LIMIT 1',
      entry.id,
    );
    if (QUEUED_BODY_TEXTS.includes(entry.body.trim())) {
      // It is no text to keep, but the newest revision must not be shared across a change of author.
      if (newest)
        db.run('UPDATE revisions SET user_id = ? WHERE entry_id = ? AND rev = ?', author, entry.id, newest.rev);
      return;
    }
    const shared = newest?.user_id === author && Date.now() - Date.parse(newest.created_at) < coalesceMs;
    if (shared && !force) return;
    const now = nowIso();
    const bytes = Buffer.from(entry.body);
    db.run(
      `INSERT INTO revisions (entry_id, rev, ts, created_at, user_id, title, body, meta, size)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      [entry.id, (newest?.rev ?? 0) + 1, freeKey(entry.id, now), now, author, entry.title],
      [brotliCompressSync(bytes), JSON.stringify(revisionMeta(entry)), bytes.length],
    );
    prune(entry.id);
  }

  const operations = {
    /** Named revisions first, each group newest first. */
    listHistory(id: string): RevisionInfo[] {
      reader.requireLive(id);
      const rows = db.all<Omit<RevisionInfo, 'label'> & { label: string | null }>(
        `SELECT ts, size, created_at AS mtime, label FROM revisions WHERE entry_id = ?
         ORDER BY coalesce(label, '') = '', rev DESC`,
        id,
      );
      return rows.map(({ label, ...info }) => ({ ...info, ...(label && { label }) }));
    },

    getRevision(id: string, ts: string): Revision {
      reader.requireLive(id);
      const row = db.get<{ body: Uint8Array | null; meta: string; label: string | null }>(
        'SELECT body, meta, label FROM revisions WHERE entry_id = ? AND ts = ?',
        id,
        ts,
      );
      if (!row) throw notFound(ts);
      const meta = revisionMeta(normalizeEntry(parseJson(row.meta)));
      const body = row.body ? brotliDecompressSync(row.body).toString() : '';
      return { meta, body, text: entryFileText(meta, body), ts, ...(row.label && { label: row.label }) };
    },

    /** A named revision is never pruned; the empty label takes the name away. */
    labelRevision(id: string, ts: string, name = ''): { id: string; ts: string; label: string } {
      reader.requireLive(id);
      const label = name.trim().slice(0, 80);
      if (!db.run('UPDATE revisions SET label = ? WHERE entry_id = ? AND ts = ?', label || null, id, ts))
        throw notFound(ts);
      return { id, ts, label };
    },
  };

  return { operations, snapshot };
}

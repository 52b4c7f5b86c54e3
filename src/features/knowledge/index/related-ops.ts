// Stores, selects and counts the declared and inferred edges between entries. What they mean is the kernel's business.
import type { EdgeInput, RelatedEdge } from '../../../common/knowledge/records.ts';
import { daysBefore, nowIso } from '../../../common/time.ts';
import { type Connection, jsonList, LIST, rowCount } from '../sqlite/connection.ts';
import { type GroupedEdges, groupEdges, MENTIONS_ENTRY } from '../sqlite/edges.ts';
import type { Allowing, IndexFile } from './files.ts';

type EdgesBySource = readonly (readonly [from: string, edges: readonly EdgeInput[]])[];

export interface MergeRequest {
  /** What discovery has just found. */
  pairs: EdgesBySource;
  /** What a model proposed earlier. */
  kept?: EdgesBySource;
  dismissed?: readonly (readonly [from: string, to: string])[];
}

/** `pin` and `allow` hold node keys, `<kb>/<id>`. An empty `rel` or `origin` is any. */
export interface TopRequest extends Allowing {
  kb: string;
  limit?: number;
  /** Nodes that must be shown. */
  pin?: readonly string[];
  rel?: string;
  origin?: string;
}

const EDGE_COLUMNS = `from_id AS "from", to_ref AS "to", iif(rel = '', 'related', rel) AS rel,
  iif(origin = '', 'inferred', origin) AS origin, via, score, note, ts`;

function edgesWhere(db: Connection, condition: string, ...params: string[]): GroupedEdges {
  return groupEdges(
    db.all(`SELECT ${EDGE_COLUMNS} FROM related_edges WHERE ${condition} ORDER BY from_id, seq`, ...params),
  );
}

function completeEdge({ to = '', rel, origin, via = '', score, note = '', ts }: EdgeInput): RelatedEdge {
  return { to, rel: rel || 'related', origin: origin || 'inferred', via, score: score || 0, note, ts: ts || nowIso() };
}

/** Replaces the edges of one source, and gives those written. */
function putEdges(db: Connection, from: string, given: readonly EdgeInput[]): RelatedEdge[] {
  const edges = given.filter(({ to }) => to).map(completeEdge);
  db.run('DELETE FROM related_edges WHERE from_id = ?', from);
  for (const [seq, { to, rel, origin, via, score, note, ts }] of edges.entries()) {
    db.run(
      'REPLACE INTO related_edges VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)',
      from,
      to,
      rel,
      origin,
      via,
      score,
      note,
      ts,
      seq,
    );
  }
  return edges;
}

function merge({ db }: IndexFile, { pairs, kept = [], dismissed = [] }: MergeRequest): GroupedEdges {
  const proposed = new Map(kept);
  const rejected = Map.groupBy(dismissed, ([from]) => from);
  function mergeSource(from: string, found: readonly EdgeInput[]): RelatedEdge[] {
    const others = (proposed.get(from) ?? []).filter((edge) => !found.some(({ to }) => to === edge.to));
    const wanted = [...found, ...others].filter((edge) => !rejected.get(from)?.some(([, to]) => to === edge.to));
    return putEdges(db, from, wanted);
  }
  return db.transaction(() => pairs.filter(([from]) => from).map(([from, found]) => [from, mergeSource(from, found)]));
}

/** Parameters: the base's id and a slash, relation, origin, allowed keys or null, pinned keys. */
const GRAPH = `
  WITH keyed AS (
    SELECT *, ?1 || from_id AS a, iif(instr(to_ref, '/'), to_ref, ?1 || to_ref) AS b, iif(origin = 'declared', 5, 1) AS weight
    FROM related_edges WHERE (?2 = '' OR rel = ?2) AND (?3 = '' OR origin = ?3)
  ), kept AS NOT MATERIALIZED (
    SELECT * FROM keyed
    WHERE ?4 IS NULL OR (a IN (SELECT value FROM json_each(?4)) AND b IN (SELECT value FROM json_each(?4)))
  ), nodes AS (
    SELECT key, sum(weight) AS weight FROM (
      SELECT a AS key, weight FROM kept UNION ALL SELECT b, weight FROM kept
      UNION ALL SELECT value, 1000000 FROM json_each(?5)
    ) GROUP BY key
  )`;

/** The nodes of most weight and the edges between them. Ranked here, as a large base has too many to hand over. */
function top({ db }: IndexFile, { kb, limit, pin = [], allow, rel = '', origin = '' }: TopRequest) {
  const params = [`${kb}/`, rel, origin, allow ? jsonList(allow) : null, jsonList(pin)];
  const [[edges, nodes, own, topKeys] = [0, 0, 0, '[]']] = db.tuples<[number, number, number, string]>(
    `${GRAPH} SELECT (SELECT count(*) FROM kept), count(*), total(substr(key, 1, length(?1)) = ?1),
       (SELECT json_group_array(key) FROM (SELECT key FROM nodes ORDER BY weight DESC LIMIT ?6)) FROM nodes`,
    ...params,
    rowCount(limit, 400),
  );
  const between = `${GRAPH} SELECT ${EDGE_COLUMNS} FROM kept
    WHERE a IN (SELECT value FROM json_each(?6)) AND b IN (SELECT value FROM json_each(?6)) ORDER BY from_id, seq`;
  return { pairs: groupEdges(db.all(between, ...params, topKeys)), edges, nodes, own };
}

export const relatedOps = {
  'rel.all': ({ db }: IndexFile) => edgesWhere(db, '1'),
  'rel.outbound': ({ db }: IndexFile, { from }: { from: string }) => edgesWhere(db, 'from_id = ?', from)[0]?.[1] ?? [],
  'rel.outboundMany': ({ db }: IndexFile, { froms }: { froms: readonly string[] }) =>
    edgesWhere(db, `from_id IN ${LIST}`, jsonList(froms)),
  'rel.top': top,
  'rel.fromIds': ({ db }: IndexFile) => db.column('SELECT DISTINCT from_id FROM related_edges'),
  'rel.put': ({ db }: IndexFile, { from, edges }: { from: string; edges: readonly EdgeInput[] }) =>
    db.transaction(() => putEdges(db, from, edges).length),
  'rel.merge': merge,
  'rel.removeFrom': ({ db }: IndexFile, { from }: { from: string }) =>
    db.run('DELETE FROM related_edges WHERE from_id = ?', from),

  /** Removes every edge from or to an entry, and counts those to it. Naming its base spares a scan. */
  'rel.removeMentions'({ db }: IndexFile, { id, kb }: { id: string; kb?: string }): number {
    return db.transaction(() => {
      const inbound = kb
        ? db.run('DELETE FROM related_edges WHERE to_ref IN (?, ?)', id, `${kb}/${id}`)
        : db.run(`DELETE FROM related_edges WHERE ${MENTIONS_ENTRY}`, id);
      db.run('DELETE FROM related_edges WHERE from_id = ?', id);
      return inbound;
    });
  },

  /** The edges that leave one of `ids` or reach one of `refs`. */
  'rel.touching'({ db }: IndexFile, request: { ids?: readonly string[]; refs?: readonly string[]; rel?: string }) {
    const { ids = [], refs = [], rel = '' } = request;
    // The row ids are gathered first, or the planner would rather scan the table in its final order than sort.
    const touching = `SELECT rowid FROM related_edges WHERE from_id IN ${LIST} OR to_ref IN ${LIST}`;
    return edgesWhere(db, `rowid IN (${touching}) AND ? IN ('', rel)`, jsonList(ids), jsonList(refs), rel);
  },

  'rel.stats': ({ db }: IndexFile) => ({
    declaredLinkCount: db.count("related_edges WHERE origin = 'declared'"),
    inferredLinkCount: db.count("related_edges WHERE origin <> 'declared'"),
    inferredNew: db.count("related_edges WHERE origin <> 'declared' AND ts >= ?", daysBefore(7)),
  }),
};

/*
 * Answers the calls of the knowledge tool from maps in memory and records them, so that a case can
 * check both what the controllers show and what they sent. `invoke` files a call under `reads` or
 * `changes` and passes it to `list` or `change`. Both work on the same `bases`, so a read sees the
 * changes made before it. Trees aren't stored but built from `parentId` at each read.
 */
import { asList, asRecord, asText, asTexts } from '../../../src/common/json.ts';
import { type Entry, normalizeEntry } from '../../../src/common/knowledge/entry.ts';

export interface StandInEntry {
  id: string;
  title?: string;
  parentId?: string;
  modality?: string;
  [field: string]: unknown;
}

type Call = Record<string, unknown>;

/** The knowledge tool over bases in memory, as far as the window's controllers need it. */
export function createStandInBases(given: Readonly<Record<string, readonly StandInEntry[]>>) {
  // Entries by base and then by id. A map keeps the order of insertion, so lists come in the order
  // in which entries were first put.
  const bases = new Map<string, Map<string, Entry>>();
  /** All calls but reads. */
  const changes: Call[] = [];
  // Kept apart so that `changes.at(-1)` is the last change, however many reads came after it.
  const reads: Call[] = [];
  // One counter for `ingest` and `create`: an ingest and then a create give `page1` and `new2`.
  let made = 0;

  function put(kb: string, fields: StandInEntry): Entry {
    // The defaults stand before the spread, so a given field wins over them.
    const entry = normalizeEntry({ title: fields.id, path: `/${fields.id}`, contentHash: '1', ...fields });
    bases.get(kb)?.set(entry.id, entry);
    return entry;
  }
  for (const [kb, entries] of Object.entries(given)) {
    bases.set(kb, new Map());
    for (const entry of entries) put(kb, entry);
  }

  const summary = (id: string) => ({
    id,
    title: id.toUpperCase(),
    entries: bases.get(id)?.size ?? 0,
    visibility: 'normal',
  });
  const below = (kb: string, parent: string) =>
    [...(bases.get(kb)?.values() ?? [])].filter((e) => e.parentId === parent);
  // `childCount` tells how many children the base holds, even where `children` is left empty
  // because only one level was asked for.
  const node = (kb: string, entry: Entry, children: object[] = []) => {
    return { ...entry, childCount: below(kb, entry.id).length, children };
  };

  /** Entries with all that lies above them. */
  function chainTo(kb: string, id: string): object[] {
    let entry = bases.get(kb)?.get(id);
    let chain: object[] = [];
    // Climbs from the entry to the top and wraps what it has so far: `k1` below `law` becomes
    // `law` with `k1` in it. Siblings are left out. The loop ends at a parent that isn't in the
    // base, so parents must not form a circle.
    while (entry) {
      chain = [node(kb, entry, chain)];
      entry = bases.get(kb)?.get(entry.parentId);
    }
    return chain;
  }

  function list({ target, kb: id, ids, parent, filter, recursive }: Call): object {
    const kb = asText(id);
    if (target === 'kb') return { kbs: [...bases.keys()].filter((other) => !kb || other === kb).map(summary) };
    if (target === 'tag') {
      const names = [...(bases.get(kb)?.values() ?? [])].flatMap(({ tags }) => tags);
      return {
        tags: [...new Set(names)].map((name) => ({
          name,
          icon: '',
          description: '',
          count: names.filter((n) => n === name).length,
        })),
      };
    }
    if (target !== 'entry') return { revisions: [], items: [] };
    if (Array.isArray(ids))
      return { tree: { id: '', childCount: 0, children: asTexts(ids).flatMap((one) => chainTo(kb, one)) } };
    const tags = asTexts(asRecord(filter).tags);
    // A tag filter looks through the whole base, as `recursive` does; otherwise only the direct
    // children of `parent` are listed.
    const all = recursive || tags.length > 0 ? [...(bases.get(kb)?.values() ?? [])] : below(kb, asText(parent));
    const items = all.filter((entry) => tags.every((tag) => entry.tags.includes(tag))).map((entry) => node(kb, entry));
    return { tree: { id: '', childCount: items.length, children: items }, items, total: items.length };
  }

  function remove(kb: string, id: string): string[] {
    // The id comes first and then all below it. Without the recursion, deeper entries would stay
    // behind with a parent that is gone.
    const gone = [id, ...below(kb, id).flatMap((child) => remove(kb, child.id))];
    for (const one of gone) bases.get(kb)?.delete(one);
    return gone;
  }

  function change(call: Call): object {
    const { action, target, blank: _blank, ...fields } = call;
    const [kb, id] = [asText(call.kb), asText(call.id)];
    // Comes before the check of `target`, so an ingest needs none.
    if (action === 'ingest') {
      const { id: page } = put(kb, { id: `page${++made}`, title: asText(call.title) || 'Page', source: call.url });
      return { results: [{ id: page, status: 'created' }] };
    }
    if (target !== 'entry')
      return action === 'enrich' || action === 'reindex'
        ? asRecord(api.answers[action])
        : { kb: summary(kb), report: [] };
    if (action === 'remove') return { id, removed: remove(kb, id) };
    // A change to an unknown id starts from the bare id, and so creates the entry.
    const before = action === 'create' ? { id: `new${++made}` } : (bases.get(kb)?.get(id) ?? { id });
    const { content, parent } = fields;
    const place = typeof parent === 'string' && { parentId: parent };
    // `invoke` has recorded the call by now, so the second change hashes to '2'. A change without
    // content keeps the hash the entry had.
    const text = typeof content === 'string' && { body: content, contentHash: `${changes.length}` };
    return { entry: put(kb, { ...before, ...fields, ...place, ...text, id: before.id }), changed: true };
  }

  const api = {
    changes,
    reads,
    put,
    /** What the tool says to "enrich" and "reindex". */
    answers: {} as Record<string, object>,

    async invoke(_tool: string, call: Call): Promise<{ ok: true; text: string; data: object }> {
      const isRead = ['list', 'get', 'stats', 'related', 'search'].includes(asText(call.action));
      // Recorded before it is answered, so a `get` that fails below is among the reads too.
      (isRead ? reads : changes).push(call);
      const entry = bases.get(asText(call.kb))?.get(asText(call.id));
      if (call.action === 'get' && !entry) throw new Error(`There is no entry ${asText(call.id)}`);
      const data = isRead
        ? { ...list(call), entry: entry && { assets: [], ...entry }, hits: [], nodes: [], edges: [] }
        : change(call);
      return { ok: true, text: '', data };
    },

    /** The last calls of an action, with the named arguments. */
    sent: (action: string, ...names: string[]) =>
      changes
        .filter((call) => call.action === action)
        .map((call) => names.map((name) => asList([call[name]])[0] ?? '')),
  };
  return api;
}

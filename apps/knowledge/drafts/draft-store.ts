import { asTexts } from '../../../src/common/json.ts';
import type { AppStorage } from '../../../web/services/storage.ts';
import { createQueue } from '../data/queue.ts';
import { storeKey } from '../data/storage-keys.ts';
import { createDraftFiles, officeDraftRel } from './draft-file.ts';
import { type DraftRecord, readRecord } from './draft-record.ts';
import { tailOf, withTail } from './draft-tail.ts';

/** What the server takes as one value. */
const RECORD_MAX_BYTES = 1024 * 1024;
/** What a page can send while it goes away, with some room for other requests. */
const LAST_MAX_BYTES = 48 * 1024;

interface WriteOptions {
  /** The page is going away: nothing can be waited for. */
  keepalive?: boolean;
}

export type DraftStore = ReturnType<typeof createDraftStore>;

/** The windows of a page change a base's list one after another, or one would undo what the other has added. */
const changeList = createQueue();

/** The unsaved work of all documents, as it is stored. All windows share it, and the last write wins. */
export function createDraftStore({ storage, fileUrl }: { storage: AppStorage; fileUrl: (path: string) => string }) {
  const files = createDraftFiles(fileUrl);
  /** Which documents of a base have drafts, as far as this window knows. */
  const listed = new Map<string, Set<string>>();

  const readList = async (kb: string) => asTexts(await storage.get(storeKey(kb, 'draftIds'), []));

  async function listOf(kb: string): Promise<Set<string>> {
    const known = listed.get(kb) ?? new Set(await readList(kb));
    listed.set(kb, known);
    return known;
  }

  function updateList(kb: string, change: (ids: Set<string>) => void): void {
    const update = changeList(async () => {
      const ids = new Set(await readList(kb));
      change(ids);
      listed.set(kb, ids);
      await storage.set(storeKey(kb, 'draftIds'), [...ids]);
    });
    // A draft that isn't listed is still found when its document opens.
    update.catch(() => {});
  }

  /** Whatever the page does next, the requests are on their way when this returns. */
  async function writeLast<Draft extends DraftRecord>(
    kb: string,
    draft: Draft,
    before: DraftRecord | null,
  ): Promise<Draft> {
    const { id } = draft;
    const send = (name: 'draft' | 'draftTail', value: object) =>
      storage.set(storeKey(kb, name, id), value, { keepalive: true });
    const ids = listed.get(kb) ?? new Set();
    const isTail = draft.type !== 'office' && before?.type === draft.type && sizeOf(draft) > LAST_MAX_BYTES;
    await Promise.all([
      isTail ? send('draftTail', tailOf(draft, before)) : send('draft', draft),
      ids.has(id) || storage.set(storeKey(kb, 'draftIds'), [...ids.add(id)], { keepalive: true }),
    ]);
    // The page may live on, and then a tail has left the stored record as it was.
    return isTail ? (before as Draft) : draft;
  }

  /** `before` is the stored record. Answers the one that is stored then, in which the body stands in any case. */
  async function write<Draft extends DraftRecord>(
    kb: string,
    draft: Draft,
    before: DraftRecord | null,
    { keepalive = false }: WriteOptions = {},
  ): Promise<Draft> {
    const { file: _file, ...fields } = draft;
    const record = { ...(draft.type === 'office' ? draft : fields), ...(before?.others && { others: before.others }) };
    const next = { ...record, updatedAt: Date.now() } as Draft;
    if (keepalive) return writeLast(kb, next, before);
    if (next.type !== 'office' && sizeOf(next) > RECORD_MAX_BYTES) {
      next.file = officeDraftRel(kb, draft.id, 'body.md');
      await files.write(next.file, next.body);
      await storage.set(storeKey(kb, 'draft', draft.id), { ...next, body: '' });
    } else {
      await storage.set(storeKey(kb, 'draft', draft.id), next);
    }
    if (before?.file && before.file !== next.file) files.remove(before.file);
    if (!listed.get(kb)?.has(draft.id)) updateList(kb, (ids) => ids.add(draft.id));
    return next;
  }

  async function read(kb: string, id: string): Promise<DraftRecord | null> {
    const tailKey = storeKey(kb, 'draftTail', id);
    const [value, tail] = await Promise.all([storage.get(storeKey(kb, 'draft', id)), storage.get(tailKey), listOf(kb)]);
    const stored = readRecord(value);
    if (!stored || stored.type === 'office') return stored;
    const body = stored.file ? await (await files.read(stored.file))?.text() : stored.body;
    if (body === undefined) return null;
    const draft = { ...stored, body };
    if (!tail) return draft;
    const longer = withTail(draft, tail);
    const whole = longer ? await write(kb, longer, draft) : draft;
    await storage.remove(tailKey);
    return whole;
  }

  return {
    files,
    read,
    write,

    /** Those of a base, in the order in which they were begun. */
    async readAll(kb: string): Promise<DraftRecord[]> {
      const drafts = await Promise.all([...(await listOf(kb))].map((id) => read(kb, id)));
      return drafts.filter((draft) => draft !== null);
    },

    /** Removes a draft as it was read or written here. What another device has stored in its place stays. */
    async remove(kb: string, { id, file, updatedAt }: DraftRecord, options: WriteOptions = {}) {
      const key = storeKey(kb, 'draft', id);
      if (options.keepalive) {
        // Only a write can outlive the page. The list may go on naming what is gone.
        await storage.set(key, null, options);
      } else {
        const stored = readRecord(await storage.get(key));
        if (stored && stored.updatedAt !== updatedAt) return;
        await storage.remove(key);
        updateList(kb, (ids) => ids.delete(id));
      }
      if (file) files.remove(file);
    },
  };
}

/** In bytes, as JSON. Few texts come near the limits, so most are only counted roughly. */
function sizeOf(draft: DraftRecord): number {
  const longest = 'body' in draft ? draft.body.length * 6 : 0;
  return longest < LAST_MAX_BYTES ? longest : new Blob([JSON.stringify(draft)]).size;
}

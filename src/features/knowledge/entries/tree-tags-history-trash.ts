// The tree, the tags, the history and the trash. The store does the work; here the indexes and the log follow it.
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { Extraction } from '../jobs/extraction.ts';
import { isQueuedMeta } from '../jobs/stale-text.ts';
import type { KbRuntime } from '../kernel-api.ts';
import type { Runtimes } from '../kernel/runtimes.ts';
import type { KernelSetup } from '../kernel/setup.ts';
import type { TagInput } from '../store/tags.ts';
import type { TreeOptions } from '../store/tree-listing.ts';
import { lineDiff, renderDiff } from '../text/line-diff.ts';
import type { EntryParts } from './writes.ts';

/**
 * Readers use `requireRuntime` and changes use `writable`. Setting an order queues nothing for the
 * indexes.
 */
export function createTree({ requireRuntime, writable }: Runtimes) {
  return {
    get: async (kb: string, parentId = '', options?: TreeOptions) =>
      (await requireRuntime(kb)).store.listTree(parentId, options),
    ancestors: async (kb: string, id: string) => (await requireRuntime(kb)).store.ancestors(id),
    setOrder: async (kb: string, parentId: string, ids: readonly string[]) =>
      (await writable(kb)).store.setOrder(parentId, ids),
  };
}

/** Tags are part of the indexed text, so the entries whose tags change are indexed again. */
export function createTags({ logger }: KernelSetup, { runtimes, indexing }: EntryParts) {
  return {
    list: async (kb: string) => (await runtimes.requireRuntime(kb)).store.listTags(),

    upsert: async (kb: string, input: TagInput) => {
      const tag = (await runtimes.writable(kb)).store.upsertTag(input);
      // Logs the name that the store returned, which need not be the one given. Unlike the other
      // two changes, this one queues no entries.
      logger.info(EVENTS.knowledge.tag, { kb, action: 'upsert', tag: tag.name });
      return tag;
    },

    rename: async (kb: string, oldName: string, newName: string) => {
      const rt = await runtimes.writable(kb);
      const renamed = rt.store.renameTag(oldName, newName);
      const { from, to, affected } = renamed;
      // Matched by the new name and after the renaming, when the old carriers bear it. Entries
      // that had the new name before are matched as well and are indexed again with them.
      indexing.enqueueIds(rt, rt.store.matchIds({ tags: [to] }));
      logger.info(EVENTS.knowledge.tag, { kb, action: 'rename', from, to, affected });
      return renamed;
    },

    remove: async (kb: string, name: string, { strip = false } = {}) => {
      const rt = await runtimes.writable(kb);
      // Collected before the removal, because entries stripped of the tag would no longer match it
      // afterwards.
      const carriers = rt.store.matchIds({ tags: [name], tagsExact: true });
      const removed = rt.store.removeTag(name, { strip });
      // Queued whether or not `strip` was set.
      indexing.enqueueIds(rt, carriers);
      logger.info(EVENTS.knowledge.tag, { kb, action: 'remove', tag: removed.name, affected: removed.affected });
      return removed;
    },
  };
}

/**
 * Counts from `before` to `after`: a line found only in `after` is added, one found only in
 * `before` is removed.
 */
function diffOf(before: string, after: string): { added: number; removed: number; text: string } {
  const diff = lineDiff(before, after);
  return { added: diff.added, removed: diff.removed, text: renderDiff(diff) };
}

export function createHistory({ logger }: KernelSetup, { runtimes, indexing }: EntryParts) {
  return {
    list: async (kb: string, id: string) => (await runtimes.requireRuntime(kb)).store.listHistory(id),

    /** `diff` adds what has changed since. */
    get: async (kb: string, id: string, ts: string, { diff = false } = {}) => {
      const { store } = await runtimes.requireRuntime(kb);
      const { meta, body } = store.getRevision(id, ts);
      // The revision is the old side and the present body the new one, so an added line was
      // written after the revision. If the entry is gone, the comparison is with an empty text and
      // the revision's lines show as removed.
      return { ts, meta, body, ...(diff && { diff: diffOf(body, store.getEntry(id)?.body ?? '') }) };
    },

    label: async (kb: string, id: string, ts: string, label?: string) =>
      (await runtimes.writable(kb)).store.labelRevision(id, ts, label),

    restore: async (kb: string, id: string, ts: string) => {
      const rt = await runtimes.writable(kb);
      const restored = rt.store.restore(id, ts);
      // Until this job runs, the indexes still hold the text that the restored one replaced.
      indexing.enqueueIndex(rt, restored.entry);
      logger.info(EVENTS.knowledge.restore, { kb, id, ts });
      return restored;
    },
  };
}

/**
 * Reads the meta afresh from the store. An id without an entry isn't waiting, so no extraction is
 * queued for it.
 */
function isWaiting({ store }: KbRuntime, id: string): boolean {
  const meta = store.getMeta(id);
  return !!meta && isQueuedMeta(meta);
}

export function createTrash(
  { logger }: KernelSetup,
  { runtimes, indexing, extraction }: EntryParts & { extraction: Extraction },
) {
  return {
    list: async (kb: string) => (await runtimes.requireRuntime(kb)).store.listTrash(),

    restore: async (kb: string, key: string) => {
      const rt = await runtimes.writable(kb);
      const { entry, path, restored } = rt.store.restoreTrash(key);
      // A plug-in's store may not say what came back with the entry.
      const ids = restored ?? rt.store.subtreeEntryIds(entry.id);
      // `removeEntry` takes each removed entry out of the indexes, so everything that came back
      // must be queued, not just the entry that the key names.
      indexing.enqueueIds(rt, ids);
      // The removal cancelled the extraction of those that were waiting for their text.
      for (const id of ids) if (isWaiting(rt, id)) extraction.queueExtractEntry(rt, id);
      logger.info(EVENTS.knowledge.restore, { kb, id: entry.id, key });
      // The ids that came back serve only the queues here and aren't passed on to the caller.
      return { entry, path };
    },

    /** Without a key, the whole trash. */
    purge: async (kb: string, key = '') => {
      const { purged } = (await runtimes.writable(kb)).store.purge(key);
      // An empty key is logged as `*`, so the record shows that no single item was named.
      logger.info(EVENTS.knowledge.purge, { kb, key: key || '*', purged });
      return { purged };
    },
  };
}

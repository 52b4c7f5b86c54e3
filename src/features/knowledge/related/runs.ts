import type { Entry, EntryMeta } from '../../../common/knowledge/entry.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { IndexJob, IndexQueue } from '../jobs/queue.ts';
import type { KbRuntime } from '../kernel-api.ts';
import { countEntries } from '../kernel/assembly.ts';
import type { Notices } from '../kernel/notices.ts';
import type { Runtimes } from '../kernel/runtimes.ts';
import type { KernelSetup } from '../kernel/setup.ts';
import { discoverOutbound, relatedConfig } from './discover.ts';
import type { EdgesFrom } from './store.ts';

/** No other job runs during a slice, so the clock is read every few entries. */
const RELATED_SLICE_MS = 2000;
const RELATED_BATCH = 4;

export type Discovery = ReturnType<typeof createDiscovery>;

/** Runs discovery and stores what it finds: for an entry, for a batch, or for a whole base in slices. */
export function createDiscovery(
  { config, logger }: KernelSetup,
  parts: { runtimes: Runtimes; queue: IndexQueue; notices: Notices },
) {
  const { runtimes, queue, notices } = parts;

  function finderFor({ meta, store, related, retrievers }: KbRuntime, { similar = true } = {}) {
    let all: EntryMeta[] | undefined;
    const base = {
      kbId: meta.id,
      store,
      retrievers: similar ? retrievers : [],
      cfg: relatedConfig(config.knowledge.related),
    };
    const metas = () => (all ??= store.allEntries());
    return (entry: Entry) => discoverOutbound({ ...base, entry, metas, dismissed: related.dismissedFor(entry.id) });
  }

  /**
   * Without `similar` it asks no retriever, and is quick enough to be part of a write. An `unrelated` entry is new, or
   * has only now got its text.
   */
  async function discoverEntry(rt: KbRuntime, entry: Entry, { similar = true, unrelated = false } = {}): Promise<void> {
    const { id } = entry;
    const found = await finderFor(rt, { similar })(entry);
    // An import should not wait on the index worker to replace no edges by none.
    if (unrelated && found.length === 0) return;
    const edges = (await rt.related.merge([[id, found]])).get(id) ?? found;
    const declared = edges.filter(({ origin }) => origin === 'declared').length;
    if (edges.length > 0)
      logger.info(EVENTS.knowledge.related, { kb: rt.meta.id, id, inferred: edges.length - declared, declared });
  }

  async function discoverMany(rt: KbRuntime, entries: Entry[], find = finderFor(rt)): Promise<void> {
    // All at once, as each mostly waits for the index worker.
    const pairs = await Promise.all(entries.map(async (entry): Promise<EdgesFrom> => [entry.id, await find(entry)]));
    const stillThere = pairs.filter(([id]) => rt.store.hasEntry(id));
    if (stillThere.length > 0) await rt.related.merge(stillThere);
  }

  /** Works for a while, and sends the rest to the end of the queue so that other jobs get their turn. */
  async function runRelatedSlice(job: IndexJob): Promise<void> {
    const { kb, title } = job;
    const rt = runtimes.peek(kb);
    if (!rt || rt.unavailable) return;
    const rest = [...job.ids];
    const total = Math.max(rest.length, countEntries(rt));
    const find = finderFor(rt);
    const deadline = performance.now() + RELATED_SLICE_MS;
    job.report(total - rest.length, total);
    while (rest.length > 0 && performance.now() < deadline && !job.cancelled) {
      const entries = rest.splice(0, RELATED_BATCH).flatMap((id) => rt.store.getEntry(id) ?? []);
      await discoverMany(rt, entries, find);
      job.report(total - rest.length, total);
    }
    if (rest.length > 0 && !job.cancelled) queue.enqueue({ kb, title, phase: 'related', ids: rest });
    else logger.info(EVENTS.knowledge.related, { kb, id: '*', cancelled: job.cancelled });
    notices.emitChanged({ kb });
  }

  return { discoverEntry, discoverMany, runRelatedSlice };
}

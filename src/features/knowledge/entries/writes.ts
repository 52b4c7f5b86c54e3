/*
 * Carries the adding, editing, removing and moving of entries from the store on to the links,
 * indexes, statistics and log. Adding and editing prepare the body, write the entry and its files
 * under the store's lock, and do the awaited follow-up once the lock is released. An edit keeps
 * the entry as it was, so that the follow-up can tell what changed and which links to look for
 * again. Removal cancels queued jobs before it clears the indexes.
 */
import { posix } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { extractDrawingFiles, type PictureAttachment } from '../../../common/board/body/attachments.ts';
import { indexBody } from '../../../common/board/marker.ts';
import { asList, asNumber, asRecord, asText, asTexts, isOneOf } from '../../../common/json.ts';
import type { Entry, EntryInput } from '../../../common/knowledge/entry.ts';
import { stripMatchingLeadingH1 } from '../../../common/knowledge/headings.ts';
import type { RelatedEdge } from '../../../common/knowledge/records.ts';
import { nowIso } from '../../../common/time.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { extOf } from '../extractors/file-types.ts';
import { headText } from '../index/entry-text.ts';
import type { Indexing } from '../jobs/indexing.ts';
import type { IndexQueue } from '../jobs/queue.ts';
import { isQueuedMeta } from '../jobs/stale-text.ts';
import type { EntryChange, EntryWrites, KbRuntime } from '../kernel-api.ts';
import { bestEffort } from '../kernel/best-effort.ts';
import type { Runtimes } from '../kernel/runtimes.ts';
import type { KernelSetup } from '../kernel/setup.ts';
import type { KbStore } from '../providers/complete-store.ts';
import { isDismissed } from '../related/discover.ts';
import type { Discovery } from '../related/runs.ts';
import type { Author } from '../store/revisions.ts';

/**
 * The values that `blank` may have. With any other, `addEntry` makes an ordinary entry without a
 * file.
 */
const BLANK_EXTS = ['docx', 'xlsx', 'pptx'] as const;
/** An id that a client made up for a draft, in the form of those that the store makes. */
const DRAFT_ID = /^k_[0-9a-z]{26}$/;

export interface EntryParts {
  runtimes: Runtimes;
  queue: IndexQueue;
  indexing: Indexing;
  discovery: Discovery;
}

/**
 * Ignores case and looks only at the end: `Report.DOCX` stays as it is, while `v1.2` becomes
 * `v1.2.docx`.
 */
const withExt = (stem: string, ext: string) => (stem.toLowerCase().endsWith(`.${ext}`) ? stem : `${stem}.${ext}`);

/** Drops a heading that only repeats the title, and sets a board's pictures aside to become attachments. */
function prepare(input: EntryInput, title: string, id?: string): { fields: EntryInput; pictures: PictureAttachment[] } {
  // An edit of the title alone has no body, and must not gain one here.
  if (typeof input.body !== 'string') return { fields: input, pictures: [] };
  const { body, files } = extractDrawingFiles(stripMatchingLeadingH1(input.body, title), id);
  return { fields: { ...input, body }, pictures: files };
}

/**
 * Pictures are filed under the entry's id, so both callers write the entry first, within the same
 * lock.
 */
function storePictures(store: KbStore, id: string, pictures: PictureAttachment[]): void {
  for (const { name, base64 } of pictures) store.putAsset(id, name, Buffer.from(base64, 'base64'));
}

/** Keeps the name of an entry's own file in step with its title. */
function renameOwnFile(store: KbStore, entry: Entry, author?: Author): Entry {
  const { id, title, source } = entry;
  const format = entry.format?.toLowerCase();
  // The entry's own file is taken to be the first asset whose extension equals the format.
  const own = store.listAssets(id).find(({ name }) => extOf(name) === format);
  // Replaces separators, colons and control characters one by one: `Q1/Q2: plan` becomes `Q1_Q2_
  // plan`. A title of spaces alone leaves no stem, and the file keeps its name.
  const stem = title.replace(/[\\/:\u0000-\u001f]/g, '_').trim();
  if (!format || !own || !stem) return entry;
  const name = withExt(stem, format);
  if (name === own.name || !store.renameAsset(id, own.name, name)) return entry;
  // A source that points elsewhere is left alone. The entry is then read again, as the one in hand
  // dates from before the renaming.
  if (source !== `/${own.name}`) return store.getEntry(id) ?? entry;
  return store.putEntry({ id, source: `/${name}` }, { author }).entry;
}

function suggestedEdge(link: unknown): RelatedEdge {
  const { to, rel, via, note, score } = asRecord(link);
  const texts = { to: asText(to), rel: asText(rel) || 'related', via: asText(via) || 'llm', note: asText(note) };
  // A missing score and a score of 0 both become 0.5. A link without a target isn't refused here,
  // but `reviseEdges` drops it.
  return { ...texts, origin: 'inferred', score: asNumber(score) || 0.5, ts: nowIso() };
}

/** Rewrites the entry's edges with the additions and without the dismissed. An edge that is there already wins. */
async function reviseEdges({ meta, related }: KbRuntime, id: string, additions: RelatedEdge[]): Promise<RelatedEdge[]> {
  // Keyed by target alone, so two edges to one entry can't both stay, even if their `rel` differs.
  // The outbound ones are walked first, which is what lets them win.
  const edges = new Map<string, RelatedEdge>();
  const dismissed = related.dismissedFor(id);
  for (const edge of [...(await related.outbound(id)), ...additions]) {
    if (edge.to && !edges.has(edge.to) && !isDismissed(dismissed, edge.to, meta.id)) edges.set(edge.to, edge);
  }
  return related.putOutbound(id, [...edges.values()]);
}

async function reviseDismissals(
  rt: KbRuntime,
  id: string,
  { dismissLinks, undismissLinks }: EntryChange,
): Promise<void> {
  for (const to of asTexts(dismissLinks)) rt.related.dismiss(id, to);
  // Without additions this pass only filters, which removes the edges to the targets just
  // dismissed.
  if (Array.isArray(dismissLinks)) await reviseEdges(rt, id, []);
  // Lifting a dismissal doesn't bring its edge back. As it comes last, a target in both lists
  // loses its edge but doesn't stay dismissed.
  for (const to of asTexts(undismissLinks)) rt.related.undismiss(id, to);
}

export function createEntryWrites(
  { logger, t }: KernelSetup,
  { runtimes, queue, indexing, discovery }: EntryParts,
): EntryWrites {
  /** The index job looks for similar entries only when the text has changed, so any other edit must not drop them. */
  async function rediscover(rt: KbRuntime, entry: Entry, before?: Entry): Promise<void> {
    // False for a new entry, so discovery always runs for one.
    const sameText =
      !!before && headText(before) === headText(entry) && indexBody(before.body) === indexBody(entry.body);
    if (sameText && isDeepStrictEqual(before.links, entry.links)) return;
    // True for a new entry and for one that has just received the text it was waiting for.
    const unrelated = !before || (isQueuedMeta(before) && !isQueuedMeta(entry));
    await discovery.discoverEntry(rt, entry, { similar: sameText, unrelated });
  }

  async function afterEdit(rt: KbRuntime, entry: Entry, before?: Entry): Promise<void> {
    rt.stats?.record('edit', entry.id);
    // A folder isn't queued for indexing. One that existed before is taken out of the indexes, and
    // a new one has nothing there to remove.
    if (entry.modality === 'folder') return before && indexing.unindexEntries(rt, [entry.id]);
    // A new text file is read in a moment, and that brings it into the indexes.
    if (!before && isQueuedMeta(entry) && isOneOf(['text', 'code'], entry.modality)) return undefined;
    // Links and tags show at once. If that fails, the next index job of a changed text discovers them with the rest.
    await bestEffort(() => rediscover(rt, entry, before));
    return indexing.enqueueIndex(rt, entry);
  }

  return {
    async addEntry(kb, { blank, id: draftId, ...input }, { parentId = '', also } = {}) {
      const rt = await runtimes.writable(kb);
      const { store } = rt;
      const title = asText(input.title);
      // Only the last part of a title with slashes is kept: `a/b` with `docx` gives `b.docx`, and
      // a blank title gives `untitled.docx`.
      const file = isOneOf(BLANK_EXTS, blank) && posix.basename(withExt(title.trim() || 'untitled', blank));
      const asFile = file && { modality: 'document', format: blank, source: `/${file}` };
      // The file's fields are spread last, so they override a modality, format or source in the
      // input.
      const { fields, pictures } = prepare({ ...input, ...asFile }, title);
      // An id of another form is passed over, and the entry is written without a given id. One in
      // the right form that is taken must be refused, since `putEntry` with an existing id is how
      // `updateEntry` edits.
      const id = DRAFT_ID.test(asText(draftId)) ? asText(draftId) : undefined;
      if (id && store.hasEntry(id)) throw new Error(t('knowledge.badId', { id }));

      const entry = store.withLock(() => {
        const { entry: written } = store.putEntry({ ...fields, id }, { parentId });
        // The editors open a file of no bytes as an empty document.
        if (file) store.putAsset(written.id, file, '');
        storePictures(store, written.id, pictures);
        also?.(written);
        return written;
      });
      // Called without an earlier entry, which marks this one as new.
      await afterEdit(rt, entry);
      logger.info(EVENTS.knowledge.store, { kb, id: entry.id, action: 'add' });
      return entry;
    },

    async updateEntry(
      kb,
      id,
      { dismissLinks, undismissLinks, inferredLinks, ...input },
      { author, forceSnapshot, also } = {},
    ) {
      const rt = await runtimes.writable(kb);
      const { store } = rt;
      // The check keeps dismissals from being recorded for an id without an entry. The error for
      // that follows below.
      if (store.hasEntry(id)) await reviseDismissals(rt, id, { dismissLinks, undismissLinks });

      // Read after the wait: writing to an entry that was removed meanwhile would create it anew.
      const before = store.getEntry(id);
      if (!before) throw new Error(t('knowledge.entryNotFound', { id }));
      const { title } = before;
      // The heading is compared with the new title if the edit brings one, else with the present
      // title.
      const { fields, pictures } = prepare(input, asText(input.title) || title, id);
      const { entry, changed } = store.withLock(() => {
        const { entry: written, changed: edited } = store.putEntry({ ...fields, id }, { author, forceSnapshot });
        storePictures(store, id, pictures);
        // Only a changed title can rename the file. `also` then receives the entry with its final
        // source.
        const named = written.title === title ? written : renameOwnFile(store, written, author);
        also?.(named);
        return { entry: named, changed: edited };
      });

      // Runs even if no field changed. Dismissed targets are filtered out first, so the edges
      // saved by `putLlmEdges` don't include them. A suggestion that names no `via` counts as
      // `llm`.
      if (Array.isArray(inferredLinks)) {
        const edges = await reviseEdges(rt, id, asList(inferredLinks).map(suggestedEdge));
        store.putLlmEdges(
          id,
          edges.filter(({ via }) => via === 'llm'),
        );
      }
      if (changed) await afterEdit(rt, entry, before);
      logger.info(EVENTS.knowledge.store, { kb, id, action: 'update', changed });
      // Dismissed or suggested links count as a change even if the fields stayed the same. Lifting
      // dismissals alone doesn't.
      return { entry, changed: changed || [dismissLinks, inferredLinks].some(Array.isArray) };
    },

    async removeEntry(kb, id, { hard = false } = {}) {
      const rt = await runtimes.writable(kb);
      const removal = rt.store.removeEntry(id, { trash: !hard });
      // Cancelled before the indexes are cleared, so that no job still in the queue puts a removed
      // entry back.
      for (const removed of removal.removed) queue.cancel(rt.meta.id, removed);
      await indexing.unindexEntries(rt, removal.removed);
      logger.info(EVENTS.knowledge.remove, { kb, id, count: removal.removed.length, hard });
      return removal;
    },

    async moveEntry(kb, id, where) {
      // A move queues no indexing and looks for no links.
      const moved = (await runtimes.writable(kb)).store.moveEntry(id, where);
      logger.info(EVENTS.knowledge.move, { kb, id, parentId: moved.entry.parentId });
      return moved;
    },
  };
}

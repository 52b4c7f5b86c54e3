/*
 * Keeps the set of bases: creates or updates them, moves removed ones to a trash folder, offers a
 * default one and describes them for lists. Settings are read and written through the directory,
 * open bases are reached through the runtimes, and a creation, update or removal is announced
 * through the notices once it is done. Removal has to quiet the index queue and close the runtime
 * before the folder moves. A counter of creations and removals also tells the default step that
 * bases have already been handled in this kernel.
 */
import { renameSync } from 'node:fs';
import { join } from 'node:path';
import { errorMessage } from '../../../common/errors.ts';
import { asText, isOneOf } from '../../../common/json.ts';
import { KB_PHASES, type KbSummary, type ListedKb } from '../../../common/knowledge/base.ts';
import { isValidId, VISIBILITIES } from '../../../common/knowledge/entry.ts';
import { PREVIEW_STYLES } from '../../../common/knowledge/official-doc.ts';
import { nowIso } from '../../../common/time.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { ensureDir } from '../../../platform/foundation/paths.ts';
import { genKbId } from '../../../platform/foundation/ulid.ts';
import type { IndexQueue } from '../jobs/queue.ts';
import { PLUGINS_DIR } from '../providers/plugins.ts';
import type { Directory } from './directory.ts';
import { checkKbId, migrateKbMeta } from './meta.ts';
import type { Notices } from './notices.ts';
import type { Runtimes } from './runtimes.ts';
import type { KernelSetup } from './setup.ts';
import type { Summaries } from './summaries.ts';
import { kbSummary, kbSummaryLite } from './summary.ts';

/**
 * For these, null and undefined both mean "left out". `source` is missing here because its null
 * has a meaning of its own.
 */
const KB_FIELDS = [
  'title',
  'description',
  'visibility',
  'previewStyle',
  'officialIssuer',
  'tags',
  'providers',
] as const;

/** What is left out stays as it is. A `source` of null unbinds the base's folder. */
export type KbFields = { id?: string } & { [Field in (typeof KB_FIELDS)[number] | 'source']?: unknown };

const DEFAULT_KB = 'defaultKb';
const REMOVE_WAIT_MS = 5000;

interface CatalogueParts {
  directory: Directory;
  runtimes: Runtimes;
  summaries: Summaries;
  queue: IndexQueue;
  notices: Notices;
}

export type Catalogue = ReturnType<typeof createCatalogue>;

/** Creates, lists and removes bases. */
export function createCatalogue({ root, enabled, config, logger, t }: KernelSetup, parts: CatalogueParts) {
  const { directory, runtimes, summaries, queue, notices } = parts;
  let version = 0;

  function freeKbId(): string {
    const id = genKbId();
    // An id that already has readable settings is taken, so another is drawn.
    return directory.readKbMeta(id) ? freeKbId() : id;
  }

  function checkFields({ id, visibility, previewStyle }: KbFields): void {
    if (!enabled) throw new Error(t('knowledge.disabled'));
    // Plugins have their folder under the same root, and `reconcileRegistry` skips that name when
    // it looks for bases.
    if (id?.trim() === PLUGINS_DIR) throw new Error(t('knowledge.badKbId', { id }));
    if (visibility !== undefined && !isOneOf(VISIBILITIES, visibility)) {
      throw new Error(t('knowledge.badVisibility', { visibility: asText(visibility) }));
    }
    if (previewStyle !== undefined && !isOneOf(PREVIEW_STYLES, previewStyle)) {
      throw new Error(t('knowledge.badPreviewStyle', { previewStyle: asText(previewStyle) }));
    }
  }

  /** Creates a base, or updates the one that has the id. */
  async function createKb(fields: KbFields = {}): Promise<{ created: boolean; kb: KbSummary }> {
    checkFields(fields);
    const kb = fields.id ? checkKbId(fields.id, t) : freeKbId();
    // Read past the directory's cache, as another kernel may have changed or removed the base in
    // the last 5 seconds.
    const existing = directory.readKbMeta(kb, { fresh: true });
    // With a stored title "Notes" and only `tags: []` given, the title stays "Notes" and the tags
    // become empty. An empty string also replaces the stored value, since `??` passes over only
    // null and undefined.
    const given = Object.fromEntries(KB_FIELDS.map((name) => [name, fields[name] ?? existing?.[name]]));
    const source = fields.source === undefined ? existing?.source : fields.source;
    const open = runtimes.peek(kb);
    const meta = directory.writeKbMeta(
      migrateKbMeta({ ...existing, ...given, source, updatedAt: nowIso() }, kb),
      existing && open?.store,
    );

    if (!existing) {
      version++;
      logger.info(EVENTS.knowledge.kbCreate, { kb });
    }
    // A runtime without a base is left over from one that another kernel removed.
    const outdated = !existing || JSON.stringify(existing.providers) !== JSON.stringify(meta.providers);
    // Providers are chosen when a runtime is assembled, so new ones take effect only after closing
    // and reopening. An unavailable runtime gets another try the same way.
    if (outdated || open?.unavailable) await runtimes.closeRuntime(kb);
    const rt = await runtimes.requireRuntime(kb);
    // A runtime that stayed open, say after a change of title alone, still holds the old record.
    rt.meta = meta;
    notices.emitChanged({ kb, kind: 'kb' });
    return { created: !existing, kb: kbSummary(rt) };
  }

  /** The folder goes to `.trash`, which nothing empties. */
  async function removeKb(id: string): Promise<{ removed: string; trashedTo: string }> {
    const kb = checkKbId(id, t);
    if (!directory.readKbMeta(kb, { fresh: true })) throw new Error(t('knowledge.kbNotFound', { kb }));
    // Colons and dots give way to hyphens to suit file names: a time of 10:20:30.456 becomes
    // 10-20-30-456. The time in front keeps apart bases removed one after the other under the same
    // id.
    const trashedTo = join(root, '.trash', `${nowIso().replace(/[:.]/g, '-')}-${kb}`);
    await runtimes.whileWithdrawn(kb, async () => {
      // A job that outlived the move would create its index files again at the old place.
      queue.cancelKb(kb);
      for (const phase of KB_PHASES) queue.cancelPhase(kb, phase);
      await queue.flush(kb, { timeoutMs: REMOVE_WAIT_MS });
      await runtimes.closeRuntime(kb);
      // Cancelled once more, for jobs queued during the flush or the closing.
      queue.cancelKb(kb);
      ensureDir(join(root, '.trash'));
      // If the move throws, the lines below do not run, so the registry does not lose a base whose
      // folder is still there.
      renameSync(directory.kbDir(kb), trashedTo);
      summaries.drop(kb);
      directory.unregister(kb);
    });
    version++;
    logger.info(EVENTS.knowledge.kbRemove, { kb });
    notices.emitChanged({ kb, kind: 'kb' });
    return { removed: kb, trashedTo };
  }

  /** Once for each data root: a default base that the user has removed does not come back. */
  async function ensureDefaultKb(): Promise<void> {
    const want = config.knowledge.defaultKb.trim();
    const id = want === 'auto' ? genKbId() : want;
    const wasOffered = directory.registry().get(DEFAULT_KB) !== undefined;
    // `createKb` does not wait for the start-up, so `version` may have grown already. It also
    // covers a base that was created and removed again before this step, which the list of ids
    // would not show.
    if (!isValidId(id) || wasOffered || version > 0 || directory.ids().length > 0) return;
    try {
      await createKb({ id, title: t('knowledge.defaultKbTitle'), description: t('knowledge.defaultKbDesc') });
      // Noted only after `createKb` has succeeded, so a failed attempt does not count as an offer.
      directory.registry().set(DEFAULT_KB, id);
    } catch (error) {
      logger.warn(EVENTS.knowledge.providerError, { kb: id, phase: 'defaultKb', error: errorMessage(error) });
    }
  }

  /** A base is opened only when its settings promise semantic search, to see whether that works. */
  async function listed(lite: KbSummary): Promise<ListedKb> {
    const { id } = lite;
    const rt = lite.modes.includes('semantic') ? await runtimes.openRuntime(id) : runtimes.peek(id);
    const summary = { ...lite, isDefault: id === directory.registry().get(DEFAULT_KB) };
    // The settings say which modes are meant, the open runtime which ones it has, so its answer
    // replaces theirs.
    if (rt && lite.modes.includes('semantic')) {
      const { modes, providers } = kbSummary(rt);
      Object.assign(summary, { modes, providers });
    }
    summary.unavailable ||= rt?.unavailable ?? false;
    summary.errors = [...new Set([...lite.errors, ...(rt?.errors ?? [])])];
    // An unavailable base keeps the entry count that came with its settings' summary.
    if (!summary.unavailable) summary.entries = summaries.listEntryCount(id);
    return summary;
  }

  function listKbs({ includePrivate = true, id = '' } = {}): Promise<ListedKb[]> {
    // A given id that is not valid yields an empty list, not an error; an empty one means all
    // bases.
    const ids = id ? [id.trim()].filter(isValidId) : directory.ids();
    // Bases whose settings cannot be read drop out here.
    const metas = ids.flatMap((kb) => directory.readKbMeta(kb) ?? []);
    const shown = metas.filter(({ visibility }) => includePrivate || visibility !== 'private');
    return Promise.all(shown.map((meta) => listed(kbSummaryLite(meta, config.knowledge, t))));
  }

  function hasKb(id: string): boolean {
    const kb = id.trim();
    // The cheapest test comes first; reading the settings last also finds a base whose folder is
    // there but not yet registered.
    return isValidId(kb) && !!(runtimes.peek(kb) || directory.ids().includes(kb) || directory.readKbMeta(kb));
  }

  /** Grows whenever a base is created or removed. */
  const structureVersion = () => version;

  return { createKb, removeKb, ensureDefaultKb, listKbs, hasKb, structureVersion };
}

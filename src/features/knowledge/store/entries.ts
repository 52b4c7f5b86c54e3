import { posix } from 'node:path';
import { asText } from '../../../common/json.ts';
import {
  type Entry,
  type EntryInput,
  type EntryMeta,
  isValidId,
  normalizeEntry,
} from '../../../common/knowledge/entry.ts';
import { rewriteWikiLinks } from '../../../common/knowledge/wiki-links.ts';
import { nowIso } from '../../../common/time.ts';
import { isWebUrl } from '../../../common/urls.ts';
import { sha256Hex } from '../../../platform/foundation/digest.ts';
import { genUlid } from '../../../platform/foundation/ulid.ts';
import { normName } from '../text/names.ts';
import type { StoreCore } from './core.ts';
import { writeEntry } from './entry-rows.ts';
import type { Author, Revisions } from './revisions.ts';
import type { Trash } from './trash.ts';
import type { Tree } from './tree.ts';

export interface PutOptions {
  /** An id, a title path such as `A/B`, or the empty text for the root. The input's own `parentId` is not read. */
  parentId?: string | null;
  /** For imports: keeps the given times, and leaves the links in the body as they are. */
  keepTimestamps?: boolean;
  /** Takes a revision even when the last one is recent. */
  forceSnapshot?: boolean;
  author?: Author;
}

export interface PutResult {
  entry: Entry;
  created: boolean;
  changed: boolean;
}

const LINK_BY_ID = /^(?:[\w.-]+\/)?k_[0-9a-z]{26}$/;

/** Equal for two states that differ only in times, place and attachments. */
function fingerprint({
  id,
  parentId,
  path,
  contentHash,
  attachments,
  createdAt,
  updatedAt,
  ...content
}: Entry): string {
  return JSON.stringify(content);
}

function isMarkdownNote({ modality, source }: Entry): boolean {
  if (modality !== 'text' || isWebUrl(source)) return false;
  return ['', '.', '.md', '.markdown'].includes(posix.extname(source.replaceAll('\\', '/')).toLowerCase());
}

export function createEntries(core: StoreCore, tree: Tree, revisions: Revisions, trash: Trash) {
  const { database, db, t, reader } = core;

  const titled = (title: string) =>
    db.all<{ id: string; parent_id: string }>(
      'SELECT id, parent_id FROM entries WHERE norm_title = ? AND trashed_at IS NULL ORDER BY created_at, id',
      normName(title),
    );

  /** Turns links by title into links by id, which survive a rename. A title that several share goes to a sibling. */
  function linkTitles({ id, parentId, modality, body }: Entry): string {
    if (modality === 'canvas') return body;
    return rewriteWikiLinks(body, ({ target, anchor, alias }) => {
      if (!target || LINK_BY_ID.test(target)) return undefined;
      const others = titled(target).filter((row) => row.id !== id);
      const [only, rival] = others.length > 1 ? others.filter((row) => row.parent_id === parentId) : others;
      return only && !rival ? `[[${only.id}${anchor}${alias || `|${target}`}]]` : undefined;
    });
  }

  function save(entry: Entry, created: boolean): PutResult {
    writeEntry(core, { ...entry, contentHash: sha256Hex(entry.body) });
    return { entry: reader.requireEntry(entry.id), created, changed: true };
  }

  function create(givenId: string, input: EntryInput, now: string, options: PutOptions): PutResult {
    if (givenId && !isValidId(givenId)) throw new Error(t('knowledge.badId', { id: givenId }));
    if (givenId && db.has('entries WHERE id = ?', givenId)) trash.hardDeleteEntries([givenId]);
    const id = givenId || genUlid('k');
    const entry = normalizeEntry({ ...input, id, parentId: tree.resolveParent(options.parentId), updatedAt: now });
    entry.createdAt ||= now;
    entry.title ||= t('knowledge.untitled');
    if (!entry.format && isMarkdownNote(entry)) entry.format = 'md';
    if (!options.keepTimestamps) entry.body = linkTitles(entry);
    return save(entry, true);
  }

  function update(previous: Entry, input: EntryInput, now: string, options: PutOptions): PutResult {
    const { id, createdAt } = previous;
    const given = Object.fromEntries(Object.entries(input).filter(([, value]) => value !== undefined));
    const parentId = options.parentId == null ? previous.parentId : tree.resolveParentFor(id, options.parentId);
    const entry = normalizeEntry({ ...previous, ...given, id, parentId, createdAt });
    entry.title ||= previous.title;
    if (input.body !== undefined && !options.keepTimestamps) entry.body = linkTitles(entry);

    const moved = parentId !== previous.parentId;
    const edited = fingerprint(entry) !== fingerprint(previous);
    if (!moved && !edited) return { entry: previous, created: false, changed: false };
    if (edited) revisions.snapshot(previous, { force: options.forceSnapshot, author: options.author });
    if (moved) db.run("UPDATE entries SET rank = '' WHERE id = ?", id);
    return save({ ...entry, updatedAt: edited ? now : previous.updatedAt }, false);
  }

  /** Updates the given fields of the live entry with the input's id, or creates an entry. */
  function putEntry(input: EntryInput, options: PutOptions = {}): PutResult {
    return database.transaction(() => {
      const id = asText(input.id).trim();
      const previous = id ? reader.getEntry(id) : null;
      const now = (options.keepTimestamps && asText(input.updatedAt)) || nowIso();
      return previous ? update(previous, input, now, options) : create(id, input, now, options);
    });
  }

  return {
    putEntry,
    getEntry: reader.getEntry,
    getMeta: reader.getMeta,
    hasEntry: reader.hasEntry,

    /** The oldest live entry with this title, in any letter case. */
    findByTitle(title: string): EntryMeta | null {
      const [oldest] = title.trim() ? titled(title) : [];
      return oldest ? reader.getMeta(oldest.id) : null;
    },

    /** Writes a revision's content back; the state it replaces becomes a revision itself. */
    restore(id: string, ts: string): PutResult {
      const { meta, body } = revisions.operations.getRevision(id, ts);
      const { title, tags, links, summary, pinned, modality, source, previewStyle, official } = meta;
      const content = { title, tags, body, links, summary, pinned, modality, source, previewStyle, official };
      return putEntry({ id, ...content }, { forceSnapshot: true });
    },
  };
}

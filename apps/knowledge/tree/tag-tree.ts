/*
 * Turns flat tag names into nested groups and hangs documents under them. `entriesByTag` sorts
 * entries into one list per tag. `tagTreeOf` builds the groups first and then appends the
 * documents it is given, so a group's sub-tags come before its documents.
 */
import type { ListedEntry, TagRecord } from '../../../src/common/knowledge/records.ts';
import type { TagDocRow, TaggedDoc, TagGroup } from './tree-row.ts';

/** The first documents of a tag. */
export interface TagDocuments {
  items: readonly TagDocRow[];
  /** The server has more of them. */
  more: boolean;
}

/** Tags such as `project/alpha` as a tree, with their documents behind their sub-tags. */
export function tagTreeOf(
  tags: readonly Pick<TagRecord, 'name' | 'count'>[],
  documents?: ReadonlyMap<string, TagDocuments>,
): { children: TagGroup[] } {
  const groups = new Map<string, TagGroup>();
  const top: TagGroup[] = [];

  function groupOf(segments: readonly string[]): TagGroup {
    const tag = segments.join('/');
    const known = groups.get(tag);
    if (known) return known;
    const group: TagGroup = { tag, name: segments.at(-1) ?? '', children: [], count: 0 };
    groups.set(tag, group);
    // Parents that no tag record names are made on the way with a count of 0: `a/b` alone yields
    // `a` (0) holding `a/b`.
    (segments.length > 1 ? groupOf(segments.slice(0, -1)).children : top).push(group);
    return group;
  }

  for (const { name, count } of tags.toSorted((a, b) => a.name.localeCompare(b.name))) {
    const segments = name.split('/').filter(Boolean);
    if (segments.length > 0) groupOf(segments).count = Number(count) || 0;
  }
  for (const [tag, { items, more }] of documents ?? []) {
    const group = groups.get(tag);
    // Documents of a tag that has no group are dropped.
    if (!group) continue;
    // `via` tells apart the copies of a document that hangs under several tags.
    group.children.push(...items.map((item): TaggedDoc => ({ ...item, via: tag, childCount: 0, children: [] })));
    group.moreDocs = more;
  }
  return { children: top };
}

/** A document is listed under each tag that it carries, and not under those above them. */
export function entriesByTag(entries: readonly Partial<ListedEntry>[]): Map<string, TagDocRow[]> {
  const byTag = new Map<string, TagDocRow[]>();
  const seen = new Set<string>();
  for (const { id, title = '', modality = '', format = '', icon = '', source = '', ...entry } of entries) {
    // Of entries with the same id the first one counts.
    if (!id || seen.has(id)) continue;
    seen.add(id);
    const { path, pinned, tags } = entry;
    const row = { id, title, modality, format, icon, source, path, pinned, tags } as TagDocRow;
    for (const tag of tags ?? []) {
      const rows = byTag.get(tag) ?? [];
      byTag.set(tag, rows);
      rows.push(row);
    }
  }
  return byTag;
}

/*
 * Manages the tags that entries carry: lists them, declares or edits them, renames, merges and
 * removes them, and turns paths into ids. Callers speak in paths such as `a/b`, while the tables
 * hold one row per level, linked by `parent_id`; `tagPaths` translates between the two and caches
 * the paths. Each change runs in a transaction, and one that alters names or parents must end with
 * `tagPaths.changed()`, or the cached paths would go stale.
 */
import { asText, asTexts, parseJson } from '../../../common/json.ts';
import type { TagInfo, TagRecord } from '../../../common/knowledge/records.ts';
import { trimBothOf } from '../../../common/trim.ts';
import { normName } from '../text/names.ts';
import type { StoreCore } from './core.ts';
import { tagSegments } from './tag-paths.ts';

interface TagRow {
  id: string;
  icon: string;
  color: string;
  description: string;
  aliases: string;
  created_at: string;
}

/** An attribute that is left out keeps its value. */
export interface TagInput {
  /**
   * The full path, not just the last level.
   */
  name: string;
  icon?: unknown;
  color?: unknown;
  description?: unknown;
  aliases?: unknown;
}

const TAG_ICONS = `tag bookmark star flag hash layers book code zap heart
  lightbulb package compass database rocket leaf gear shield globe briefcase`.split(/\s+/);

/**
 * Derives a stable icon from the path, so that nothing need be stored. `>>> 0` keeps the sum an
 * unsigned 32-bit number, hence the index is never negative. For `a` the sum is 97, and 97 % 20 =
 * 17 picks `shield`. Reordering or extending the list changes the icons of existing tags.
 */
function defaultTagIcon(path: string): string {
  const hash = [...path].reduce((sum, char) => (sum * 31 + (char.codePointAt(0) ?? 0)) >>> 0, 0);
  return TAG_ICONS[hash % TAG_ICONS.length] ?? 'tag';
}

function tagInfo(name: string, { icon, color, description, aliases, created_at: createdAt }: TagRow): TagInfo {
  return {
    name,
    icon: icon || defaultTagIcon(name),
    color,
    description,
    aliases: asTexts(parseJson(aliases)),
    createdAt,
  };
}

/**
 * Removes whitespace and characters that have a meaning in markup. If nothing is left, the empty
 * text is stored and `tagInfo` falls back to the default icon.
 */
const cleanIcon = (icon: unknown) =>
  asText(icon)
    .replace(/[<>&"'\s]/g, '')
    .slice(0, 32);

export function createTags({ database, db, t, tagPaths }: StoreCore) {
  const badTag = (tag: string) => new Error(t('knowledge.badTag', { tag }));

  // Trims every level and drops the outer slashes, so ` /a / b/ ` becomes `a/b`. An empty path,
  // control characters, commas and square brackets are refused.
  function normTagName(given: string): string {
    const segments = given.split('/').map((segment) => segment.trim());
    const path = trimBothOf(segments.join('/'), '/');
    if (!path || /[\u0000-\u001f,[\]]/.test(path)) throw badTag(given);
    return path;
  }

  const aliasesOf = (id: string) => asTexts(parseJson(db.value('SELECT aliases FROM tags WHERE id = ?', id) ?? ''));

  // Moves the entries and children of `source` to `target` and deletes `source`. A child whose
  // name exists under the target is merged in turn, any other is only rehung: merging `x` into `y`
  // joins `x/k` with an existing `y/k`, while `x/m` becomes `y/m`. The target must not lie below
  // the source.
  function mergeTag(source: string, target: string): void {
    // `OR IGNORE` skips rows that would break a constraint, such as a second link between the same
    // entry and tag; the DELETE then clears what was skipped.
    db.run('UPDATE OR IGNORE entry_tags SET tag_id = ? WHERE tag_id = ?', target, source);
    db.run('DELETE FROM entry_tags WHERE tag_id = ?', source);
    // First, because in merging `a/b` into `a` the child `a/b/b` would find its own parent to merge into.
    db.run('DELETE FROM tags WHERE id = ?', source);
    // The children still hold the id of the deleted row, so they can be found by it.
    for (const [id, name] of db.tuples<[string, string]>('SELECT id, name FROM tags WHERE parent_id = ?', source)) {
      const twin = tagPaths.child(target, name);
      if (twin) mergeTag(id, twin);
      else db.run('UPDATE tags SET parent_id = ? WHERE id = ?', target, id);
    }
  }

  return {
    /** The tags that were declared or that a live entry carries. */
    listTags(): TagRecord[] {
      const paths = tagPaths.all();
      // Counts only entries that carry the tag itself, not those of tags below it.
      const rows = db.all<TagRow & { count: number }>(
        `SELECT *, (SELECT count(*) FROM entry_tags JOIN entries e ON e.id = entry_id
                    WHERE tag_id = tags.id AND e.trashed_at IS NULL) AS count
         FROM tags WHERE registered OR count > 0`,
      );
      return rows
        .map((row) => ({ ...tagInfo(paths.get(row.id) ?? '', row), count: row.count }))
        .sort((a, b) => a.name.localeCompare(b.name));
    },

    upsertTag({ name, icon, color, description, aliases }: TagInput): TagInfo {
      const path = normTagName(name);
      // NULL makes `coalesce` keep the stored value. An empty text is not NULL and so clears it.
      const given = (value: unknown, convert = asText) => (value === undefined ? null : convert(value));
      return database.transaction(() => {
        const row = db.get<TagRow>(
          `UPDATE tags SET registered = 1, icon = coalesce(?, icon), color = coalesce(?, color),
             description = coalesce(?, description), aliases = coalesce(?, aliases)
           WHERE id = ? RETURNING *`,
          given(icon, cleanIcon),
          given(color),
          given(description),
          given(aliases, (list) => JSON.stringify(asTexts(list))),
          tagPaths.ensure(path),
        );
        if (!row) throw badTag(name);
        // Enough here, since the UPDATE touches neither names nor parents and the cached paths
        // stay right.
        database.markChanged();
        return tagInfo(path, row);
      });
    },

    /** Renames or moves a tag with all below it, or merges it into the one that has the new path. */
    renameTag(fromPath: string, toPath: string): { from: string; to: string; affected: number; merged: boolean } {
      const [from, to] = [normTagName(fromPath), normTagName(toPath)];
      if (from === to) return { from, to, affected: 0, merged: false };
      return database.transaction(() => {
        // Creates the tag if it does not exist, so renaming an unknown path still yields a tag at
        // the new one.
        const source = tagPaths.ensure(from);
        const family = tagPaths.tagSubtreeIds(source);
        const affected = tagPaths.entriesWithTags(family).length;
        const target = tagPaths.find(to);
        // A tag that is only written in other letters finds itself.
        if (target && target !== source) {
          // Merging `a` into its own child `a/b` would leave `b` as its own parent.
          if (family.includes(target)) throw badTag(toPath);
          // Collected before the merge, which deletes the source row with its aliases. The old
          // path becomes an alias too.
          const aliases = new Set([...aliasesOf(target), ...aliasesOf(source), from]);
          mergeTag(source, target);
          db.run('UPDATE tags SET aliases = ?, registered = 1 WHERE id = ?', JSON.stringify([...aliases]), target);
        } else {
          const segments = tagSegments(to);
          const name = segments.pop() ?? '';
          const parent = tagPaths.ensure(segments.join('/'));
          // Read afresh, because `ensure` may just have created levels below the source: moving
          // `a` to `a/b/c` first makes `a/b`, which `family` does not contain.
          if (tagPaths.tagSubtreeIds(source).includes(parent)) throw badTag(toPath);
          db.run(
            'UPDATE tags SET parent_id = ?, name = ?, norm_name = ? WHERE id = ?',
            parent,
            name,
            normName(name),
            source,
          );
        }
        tagPaths.changed();
        return { from, to, affected, merged: target !== '' && target !== source };
      });
    },

    /** Refuses a tag that is in use unless `strip` allows taking it off its entries. */
    removeTag(path: string, { strip = false } = {}): { name: string; affected: number } {
      const name = normTagName(path);
      return database.transaction(() => {
        const id = tagPaths.find(name);
        if (!id) return { name, affected: 0 };
        const affected = tagPaths.entriesWithTags([id]).length;
        if (affected > 0 && !strip) throw new Error(t('knowledge.tagInUse', { tag: name, count: affected }));
        // Also takes the tag off trashed entries, which `affected` leaves out and which do not
        // block the removal.
        db.run('DELETE FROM entry_tags WHERE tag_id = ?', id);
        // Tags below need this row as a link in their paths, so it stays, but blank and
        // undeclared, which hides it from `listTags`.
        if (db.has('tags WHERE parent_id = ?', id)) {
          db.run(
            "UPDATE tags SET registered = 0, icon = '', color = '', description = '', aliases = '[]' WHERE id = ?",
            id,
          );
        } else {
          db.run('DELETE FROM tags WHERE id = ?', id);
        }
        tagPaths.changed();
        return { name, affected };
      });
    },

    /** The ids of those paths that name a tag. */
    resolveTags(paths: readonly string[], { create = false } = {}): string[] {
      // Paths that are not found drop out, so the result can be shorter than `paths` and its
      // positions need not match.
      return database.transaction(() => paths.map(create ? tagPaths.ensure : tagPaths.find).filter(Boolean));
    },
  };
}

import type { TagRecord } from '../../../../src/common/knowledge/records.ts';

/** How many of the tags that are not chosen a row of tags offers. */
export const TAG_HOT_LIMIT = 8;

type CountedTag = Pick<TagRecord, 'name' | 'count'>;

export interface VisibleTags {
  selected: CountedTag[];
  /** The most used of the others. */
  visible: CountedTag[];
  /** How many there are beyond these. */
  more: number;
}

export function pickVisibleTags(
  tags: readonly CountedTag[],
  selected: readonly string[],
  limit = TAG_HOT_LIMIT,
): VisibleTags {
  const names = selected.map((name) => name.trim()).filter(Boolean);
  const others = tags
    .filter(({ name }) => !names.includes(name))
    .toSorted((a, b) => (b.count || 0) - (a.count || 0) || a.name.localeCompare(b.name));
  const visible = others.slice(0, Math.max(0, limit));
  return {
    selected: names.map((name) => tags.find((tag) => tag.name === name) ?? { name, count: 0 }),
    visible,
    more: others.length - visible.length,
  };
}

/*
 * Sorts desktop items by a chosen field and deals them out over the grid, column by column. Each
 * field supplies a first comparison, and where that is undefined the title decides, then the key.
 */
import type { IconPositionMap } from '../../core/records/desktop.ts';
import type { DesktopItem, Sortable } from './items.ts';
import { flowPositions } from './positions.ts';

export const CLEAN_UP_FIELDS = ['name', 'kind', 'modified', 'created', 'size', 'tags'] as const;
export type CleanUpField = (typeof CLEAN_UP_FIELDS)[number];

type Item = Sortable & Pick<DesktopItem, 'kind'>;

/** Undefined leaves the decision to the titles; 0 leaves two items as they are. */
type FirstKey = (a: Item, b: Item) => number | undefined;

const USER_APP_RANK = 2;

const collator = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });
const byText = (a: string, b: string) => (a === b ? undefined : collator.compare(a, b));
const presentFirst = (a: unknown, b: unknown) => Number(!a) - Number(!b);
/**
 * A time of 0 counts as unknown and goes last: 1, 2, 0. Equal times fall through to the titles.
 */
const oldestFirst = (a: number, b: number) => presentFirst(a, b) || a - b || undefined;

const FIRST_KEYS: Record<CleanUpField, FirstKey> = {
  name: () => undefined,
  kind(a, b) {
    if (kindRank(a) !== kindRank(b)) return kindRank(a) - kindRank(b);
    // The category matters only between two user apps, and an app without one is sorted as
    // 'other'.
    return kindRank(a) === USER_APP_RANK ? byText(a.category || 'other', b.category || 'other') : undefined;
  },
  modified: (a, b) => oldestFirst(a.mtime, b.mtime),
  created: (a, b) => oldestFirst(a.installedAt, b.installedAt),
  // Largest first; a difference of 0 becomes undefined, so that the title decides.
  size: (a, b) => b.size - a.size || undefined,
  tags: (a, b) => presentFirst(primaryTag(a), primaryTag(b)) || byText(primaryTag(a), primaryTag(b)),
};

export function kindRank({ kind, system }: Item): number {
  if (kind === 'app') return system ? 1 : USER_APP_RANK;
  return kind === 'folder' ? 0 : 3;
}

/**
 * Blank tags are skipped, so 'zeta', 'Alpha' and ' ' give 'Alpha'. The filter makes a new array,
 * which keeps the sort from reordering the item's own tags.
 */
export function primaryTag({ tags, category }: Item): string {
  return tags.filter((tag) => tag.trim()).sort((a, b) => collator.compare(a, b))[0] ?? category.trim();
}

export function compareDesktopItems(field: CleanUpField): (a: Item, b: Item) => number {
  return (a, b) => FIRST_KEYS[field](a, b) ?? (collator.compare(a.title, b.title) || a.key.localeCompare(b.key));
}

export function cleanUpBy(items: readonly Item[], field: CleanUpField, rows: number): IconPositionMap {
  return flowPositions(items.toSorted(compareDesktopItems(field)), rows);
}

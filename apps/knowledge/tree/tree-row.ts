import type { EntryMeta } from '../../../src/common/knowledge/entry.ts';
import type { EntryRef, TreeNode } from '../../../src/common/knowledge/records.ts';

interface RowPlace {
  key: string;
  /** 0 for the children of the root. */
  depth: number;
}

interface Foldable {
  hasKids: boolean;
  /** The row's children follow it. */
  open: boolean;
}

export interface EntryRow extends RowPlace, Foldable, EntryRef, Partial<Pick<EntryMeta, 'pinned' | 'tags' | 'path'>> {
  /** `e:<id>`, and below a tag `t:<tag>:<id>`. */
  key: string;
  kind: 'entry';
  modality: string;
  format: string;
  icon: string;
  source: string;
  parentId: string;
}

export interface TagRow extends RowPlace, Foldable {
  /** `g:<tag>`. */
  key: string;
  kind: 'group';
  /** The whole path, such as `project/alpha`. */
  tag: string;
  name: string;
  count: number;
}

/** The end of a level that holds further rows. */
export interface MoreRow extends RowPlace {
  /** `m:` and the parent's key. */
  key: string;
  kind: 'more';
  /** Empty for the root, an entry's id, or `g:<tag>`. */
  parentId: string;
  loaded: number;
  total: number;
}

/** A row of the tree beside the documents. */
export type TreeRow = EntryRow | TagRow | MoreRow;

/** An entry as the tree of tags lists it. */
export interface TagDocRow extends EntryRef, Partial<Pick<EntryMeta, 'pinned' | 'tags' | 'path'>> {
  modality: string;
  format: string;
  icon: string;
  source: string;
}

export interface TagGroup {
  tag: string;
  name: string;
  /** The groups below it, and then its documents. */
  children: (TagGroup | TaggedDoc)[];
  count: number;
  /** The server has more documents of this tag. */
  moreDocs?: boolean;
}

export interface TaggedDoc extends TagDocRow {
  /** The tag that it hangs under. */
  via: string;
  childCount: 0;
  children: never[];
}

/** A document that the sheet for moving entries offers. */
export interface PickableDoc extends Pick<TreeNode, 'id' | 'title' | 'icon' | 'modality'>, Foldable {
  depth: number;
}

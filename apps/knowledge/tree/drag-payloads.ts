// What is dragged out of the tree, into it and across it.

/** Rows of the tree, as the JSON of a `TreeDrag`. */
export const TREE_DRAG_TYPE = 'application/x-ostrel-kb';

export interface DraggedEntry {
  kind: 'entry';
  id: string;
  title: string;
  /** The entry's path in the base. */
  path: string;
}

export interface DraggedBase {
  kind: 'kb';
  id: string;
  title: string;
}

export type TreeDragItem = DraggedEntry | DraggedBase;

export interface TreeDrag {
  items: TreeDragItem[];
}

/** Where a drop puts the entries: beside the row, or below it. */
export type DropZone = 'before' | 'into' | 'after';

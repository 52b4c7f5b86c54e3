// What is dragged out of the tree, into it and across it.

/** Rows of the tree, as the JSON of a `TreeDrag`. */
export const TREE_DRAG_TYPE = 'application/x-ostrel-kb';
/** A file of the workspace, or the same text as `TREE_DRAG_TYPE`. */
export const WORKSPACE_ITEM_TYPE = 'application/x-ostrel-entry';
/** Several files of the workspace: `{ paths, dirs }`. */
export const WORKSPACE_ITEMS_TYPE = 'application/x-ostrel-entries';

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

export interface WorkspaceDragItem {
  path: string;
  dir: boolean;
}

/** A file or folder chip from the shell or a chat. */
export interface EntryChipDrag extends WorkspaceDragItem {
  /** The name under which a folder is mounted. */
  mount: string;
}

/** Files and folders of the user's own computer. */
export interface LocalTransfer {
  files: File[];
  dirs: FileSystemEntry[];
}

export interface PickedFile {
  file: File;
  /** Its path from the picked folder on, that folder's name included. */
  rel: string;
}

/** Where a drop puts the entries: beside the row, or below it. */
export type DropZone = 'before' | 'into' | 'after';

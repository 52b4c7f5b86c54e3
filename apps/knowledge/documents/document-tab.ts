import type { SearchFilter } from '../../../src/common/knowledge/search.ts';
import type { PinView } from '../window/views.ts';

/** The list that a list tab shows: the entries below a folder, or those that meet a filter. */
export type ListFilter = { parent: string } | (Pick<SearchFilter, 'tags' | 'modality' | 'month'> & { recursive: true });

/** A tab above the documents: an opened document, a board not saved yet, a view, or a list. */
export interface DocumentTab {
  /** Unique in the window. `<kb>/<id>` for a document; its form tells the kind of any other. */
  key: string;
  kbId: string;
  /** The entry's id, also that which a new board is going to have; empty for views and lists. */
  id: string;
  title: string;
  path: string;
  /** Where the reader was, in pixels. */
  scrollTop: number;
  kind?: 'canvas' | 'list' | PinView;
  /** Its id, while the board has no entry yet. */
  draftId?: string;
  /** Its draft came back, and was not opened yet. */
  unsaved?: boolean;
  folderId?: string;
  filter?: ListFilter;
}

/** A tab as it is stored. Lists are not. The `id` of a new board is empty. */
export type StoredTab = Pick<DocumentTab, 'key' | 'kbId' | 'id' | 'title' | 'scrollTop' | 'draftId' | 'kind'>;

export interface StoredTabs {
  /** A key, or empty. */
  active: string;
  tabs: StoredTab[];
}

import type { SearchFilter } from '../../../src/common/knowledge/search.ts';
import type { PinView } from '../window/views.ts';

/** The list that a list tab shows: the entries below a folder, or those that meet a filter. */
export type ListFilter = { parent: string } | (Pick<SearchFilter, 'tags' | 'modality' | 'month'> & { recursive: true });

/** A tab above the documents: an opened document, a board not saved yet, a view, or a list. */
export interface DocumentTab {
  /** Unique in the window. `<kb>/<id>` for a document; its form tells the kind of any other. */
  key: string;
  kbId: string;
  /** The entry's id; empty for views, lists and boards not saved yet. */
  id: string;
  title: string;
  path: string;
  /** Where the reader was, in pixels. */
  scrollTop: number;
  kind?: 'canvas' | 'list' | PinView;
  /** The id that a new board is going to have. */
  draftId?: string;
  /** A board's view while another tab is shown. */
  snap?: { savedId?: string; title?: string } | null;
  /** A fresh, empty board. */
  blank?: boolean;
  /** On a blank board, false means that it is known to be clean. */
  unsaved?: boolean;
  folderId?: string;
  filter?: ListFilter;
}

/** A tab as it is stored. Lists and blank boards are not. */
export type StoredTab = Pick<DocumentTab, 'key' | 'kbId' | 'id' | 'title' | 'scrollTop' | 'draftId' | 'kind'>;

export interface StoredTabs {
  /** A key, or empty. */
  active: string;
  tabs: StoredTab[];
}

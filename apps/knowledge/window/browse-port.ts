import type { EntryMeta } from '../../../src/common/knowledge/entry.ts';
import type { EntryRef } from '../../../src/common/knowledge/records.ts';
import type { Cite } from '../../../src/common/knowledge/search.ts';

/** The place in an entry that is to be shown. */
export type Passage = Partial<Omit<Cite, 'id'>> & {
  /** On a board: entries of which one has a card there. */
  attached?: readonly string[];
};

export interface OpenOptions {
  /** One of the window's own tabs was activated. */
  fromTab?: boolean;
  fromHistory?: boolean;
  newTab?: boolean;
  /** Is no step to go back over. */
  skipNav?: boolean;
  /** Shows what belongs to a board by itself, and not on its board. */
  document?: boolean;
  focusTitle?: boolean;
  /** False starts the editor without the keyboard. */
  focus?: boolean;
}

export interface ViewOptions {
  fromHistory?: boolean;
  fromTab?: boolean;
  /** A new board, in a tab of its own. */
  fresh?: boolean;
  /** The list, and not the open document. */
  list?: boolean;
}

/**
 * What the other controllers ask of browsing, which is created last. Each takes only the operations it needs, as
 * `Pick<BrowsePort, …>`, and gets them from `forwarders`.
 */
export interface BrowsePort {
  jumpTo(kb: string, id: string, passage?: Passage | null, options?: Pick<OpenOptions, 'document'>): Promise<unknown>;
  showList(parent: string, options?: { keepSel?: boolean }): Promise<unknown>;
  openTagList(name: string): Promise<unknown>;
  refreshTree(): Promise<unknown>;
  findMeta(id: string): (EntryRef & Partial<EntryMeta>) | undefined;
  /** True when a row or node of the entry was there. */
  patchTreeEntry(id: string, patch: { title?: string; path?: string }): boolean;
}

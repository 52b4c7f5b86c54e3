import type { EntryMeta } from '../../../src/common/knowledge/entry.ts';
import type { EntryRef } from '../../../src/common/knowledge/records.ts';
import type { Cite, SearchFilter } from '../../../src/common/knowledge/search.ts';
import type { KbStats, StatsScope } from '../../../src/common/knowledge/statistics.ts';
import type { MenuItem } from '../../../web/core/records/menu.ts';
import type { OpenedDocument } from '../documents/opened-document.ts';
import type { TreeDragItem } from '../tree/drag-payloads.ts';
import type { DocumentPage, View } from './views.ts';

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
  skipNav?: boolean;
  /** Shows even a board as a document. */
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

export interface EntryTitle {
  id: string;
  title: string;
  path?: string;
  entry?: Partial<EntryMeta>;
}

/**
 * What the other controllers ask of browsing, which is created last. Each takes only the operations it needs, as
 * `Pick<BrowsePort, …>`, and gets them from `forwarders`. Where no document is named, the one on screen is meant.
 */
export interface BrowsePort {
  selectKb(id: string, options?: { openActive?: boolean }): Promise<unknown>;
  setView(view: View | 'ask', options?: ViewOptions): Promise<unknown>;
  /** False when the entry was not shown, as when the user refused to leave another. */
  openEntry(id: string, passage?: Passage | null, options?: OpenOptions): Promise<unknown>;
  jumpTo(kb: string, id: string, passage?: Passage | null): Promise<unknown>;
  setTab(page: DocumentPage): Promise<unknown>;
  showList(
    parent: string,
    options?: { explicit?: boolean; keepSel?: boolean; fromHistory?: boolean },
  ): Promise<unknown>;
  openFilterList(filter: SearchFilter, title?: string): Promise<unknown>;
  openTagList(name: string): Promise<unknown>;

  refreshTree(): Promise<unknown>;
  findMeta(id: string): (EntryRef & Partial<EntryMeta>) | undefined;
  /** True when a row or node of the entry was there. */
  patchTreeEntry(id: string, patch: { title?: string; path?: string }): boolean;
  /** Changes that the window makes itself are about to be announced, and need no refresh. */
  markTreeQuiet(id?: string): void;
  loadScopeStats(
    scope?: StatsScope | null,
    options?: { fresh?: boolean; queueOnly?: boolean },
  ): Promise<KbStats | null | undefined>;

  renameEntry(id: string, title: string): Promise<unknown>;
  commitDocTitle(title: string, document?: OpenedDocument): Promise<unknown>;
  syncEntryTitle(change: EntryTitle, options?: { board?: boolean }): unknown;
  /** The entry's unsaved work is gone: saved, or dropped. */
  markEntrySaved(id: string): void;
  /** Asks about unsaved work. False when the user wants to stay. */
  confirmCloseDocs(): Promise<boolean>;
  /** Hands the passage to which an entry was opened out once. */
  takeCite(id: string): Passage | null;

  menu(event: MouseEvent, items: MenuItem[]): void;
  entryMenu(event: MouseEvent, entry: Partial<EntryMeta>, options?: { side?: boolean }): void;
  /** Rebuilds the app's menu and the buttons in the title bar. */
  applyMenu(): void;
  addItemsToChat(items: TreeDragItem[], options?: { focusAsk?: boolean }): unknown;
  isFav(id: string): boolean;
  toggleFav(entry: Partial<EntryMeta>): unknown;
  pickMoveSelection(): unknown;
  deleteSelection(): unknown;

  previewFile(file: { path: string; name: string }): void;
  closeFilesPop(): void;
  /** Takes down the chart of related documents. */
  disposeGraph(): void;
}

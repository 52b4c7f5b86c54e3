import { type ShallowRef, shallowRef } from 'vue';
import type { IndexQueueStatus, ListedKb } from '../../../src/common/knowledge/base.ts';
import type { Entry } from '../../../src/common/knowledge/entry.ts';
import type { ListedEntry, TagRecord, TreeRoot } from '../../../src/common/knowledge/records.ts';
import { DEFAULT_VIEW, type DocumentPage, type View } from './views.ts';

export type WindowState = ReturnType<typeof createWindowState>;

/**
 * The cells that the controllers of a window share. Records and lists in them are replaced, never changed in place.
 * `kbId`, `view`, `parentId`, `sel` and `tab` say what is on screen, and only `show` sets them.
 */
export function createWindowState() {
  const cell = <Value>(value: Value): ShallowRef<Value> => shallowRef(value);

  return {
    kbs: cell<ListedKb[]>([]),
    kbId: cell(''),
    /** The current base's record. */
    kbMeta: cell<ListedKb | null>(null),
    workScope: cell<'current' | 'all'>('current'),

    view: cell<View>(DEFAULT_VIEW),
    /** The folder whose list is shown; empty for the root. */
    parentId: cell(''),
    /** The list of all documents was asked for. Otherwise the chat may take its place. */
    rootListed: cell(false),
    /** The open entry as last read. */
    sel: cell<Entry | null>(null),
    tab: cell<DocumentPage>('content'),

    tree: cell<TreeRoot | null>(null),
    list: cell<ListedEntry[]>([]),
    /** Keys of the selected rows. */
    selKeys: cell<string[]>([]),
    tagList: cell<TagRecord[]>([]),
    recentIds: cell<string[]>([]),
    favIds: cell<string[]>([]),

    editing: cell(false),

    indexQueue: cell<IndexQueueStatus | null>(null),
    reindexBusy: cell(false),

    /** Something started through `run` is running. */
    busy: cell(false),
    /** The first restore has not finished. */
    booting: cell(true),
    /** The window stays hidden until its tabs are back. */
    layoutHold: cell(true),

    appEl: cell<HTMLElement | null>(null),
  };
}

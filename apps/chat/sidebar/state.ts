// What the sidebar holds. One session may be held several times over: in the root list, as a stub, under its parent
// and in a folder, each time as a record of its own.

import { reactive } from 'vue';
import type { SessionListRow, SessionPage } from '../../../src/common/protocol/payloads/session.ts';
import { nowIso } from '../../../src/common/time.ts';
import type { ChatFolder } from '../../../web/core/chat-folders.ts';
import { type ChannelPlugin, enabledPluginNameSet, sessionListFolderId } from './folders/placement.ts';

export const SIDE_PAGE = 40;
/** The largest page that the server gives. */
export const SIDE_MEMBER_PAGE = 200;
/** A burst of events or keystrokes becomes one query this long after the last. */
export const REQUERY_MS = 220;
export const SIDE_DEFAULT = 240;

export type SideItem = SessionListRow;

/** The loaded pages of a query: the root list, or a folder's. */
export interface PagedList {
  items: SideItem[];
  total: number;
  hasMore: boolean;
  loading: boolean;
}

interface ChildList {
  open: boolean;
  loading: boolean;
  items: SideItem[];
}

export interface SideState extends PagedList, Pick<SessionPage, 'channelCounts' | 'appCounts'> {
  open: boolean;
  width: number;
  q: string;
  channels: string[];
  /** The first load of the root list has ended, well or badly. */
  ready: boolean;
  failed: boolean;
  plugins: ChannelPlugin[];
  customFolders: ChatFolder[];
  membership: Record<string, string>;
  folderOpen: Set<string>;
  folderData: Map<string, PagedList & { loadedOnce: boolean }>;
  /** A chat begun inside a folder. It is filed with its first message, since the server lists no blank session. */
  pendingFolder: { sid: string; folderId: string } | null;
  /** Rows for the sessions that this window has used, which the server may not list yet. */
  stubs: Map<string, SideItem>;
  /** The sub-agents of a session, by its id. */
  subs: Map<string, ChildList>;
  /** The latest word on what each session waits for; it wins over the rows. */
  sideAwaiting: Map<string, SideItem['awaiting']>;
}

export function createSideState(): SideState {
  return reactive<SideState>({
    ...emptyList(),
    open: false,
    width: SIDE_DEFAULT,
    q: '',
    channels: [],
    ready: false,
    failed: false,
    channelCounts: {},
    appCounts: {},
    plugins: [],
    customFolders: [],
    membership: {},
    folderOpen: new Set(),
    folderData: new Map(),
    pendingFolder: null,
    stubs: new Map(),
    subs: new Map(),
    sideAwaiting: new Map(),
  });
}

const emptyList = (): PagedList => ({ items: [], total: 0, hasMore: false, loading: false });

export function blankItem(id: string, fields: Partial<SideItem> = {}): SideItem {
  return {
    id,
    model: '',
    channel: 'web',
    parentSid: '',
    taskId: '',
    taskName: '',
    title: '',
    displayTitle: '',
    appId: '',
    appTitle: '',
    messageCount: 0,
    subCount: 0,
    startTime: '',
    lastTime: nowIso(),
    lastUserMessage: '',
    workspace: '',
    status: 'open',
    busy: false,
    awaiting: '',
    lock: null,
    ...fields,
  };
}

export const sideSearching = (side: SideState) => side.q.trim() !== '';

/** A search or a filter is on, so the server's results stand alone: no folders and no stubs. */
export const sideFlat = (side: SideState) => sideSearching(side) || side.channels.length > 0;

/** The folder in which a session belongs; empty for the root list. */
export function itemFolderId({ plugins, membership }: SideState, item: SideItem): string {
  return sessionListFolderId(item, { enabledPlugins: enabledPluginNameSet(plugins), membership });
}

export function folderState({ folderData }: SideState, id: string) {
  return entryOf(folderData, id, { ...emptyList(), loadedOnce: false });
}

export function subState({ subs }: SideState, sid: string): ChildList {
  return entryOf(subs, sid, { open: false, loading: false, items: [] });
}

function entryOf<Entry>(map: Map<string, Entry>, key: string, initial: Entry): Entry {
  if (!map.has(key)) map.set(key, initial);
  // Read back, because only what comes out of the map is reactive.
  return map.get(key) ?? initial;
}

/** Every copy of every session that is held. */
export function heldItems({ items, stubs, subs, folderData }: SideState): SideItem[] {
  return [...items, ...stubs.values(), ...[...subs.values(), ...folderData.values()].flatMap((list) => list.items)];
}

export const copiesOf = (side: SideState, sid: string) => heldItems(side).filter(({ id }) => id === sid);

export const findSideItem = (side: SideState, sid: string) => heldItems(side).find(({ id }) => id === sid);

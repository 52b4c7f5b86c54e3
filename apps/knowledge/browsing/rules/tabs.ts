import type { DocumentTab, ListFilter, StoredTab, StoredTabs } from '../../documents/document-tab.ts';
import { PIN_VIEWS, type PinView } from '../../window/views.ts';
import type { TextKey } from '../../texts/dictionary.ts';

/** Names the tab of each view that has one. */
export const PIN_LABEL = {
  stats: 'navStats',
  planet: 'navPlanet',
  search: 'navSearch',
  recent: 'navRecent',
  favorites: 'navFavorites',
  personas: 'navPersonas',
  tags: 'navTags',
  trash: 'navTrash',
  sources: 'navSources',
} as const satisfies Record<PinView, TextKey>;

export const isPinView = (view: string | undefined): view is PinView => PIN_VIEWS.some((pinned) => pinned === view);

type Kind = Pick<DocumentTab, 'id' | 'kind' | 'draftId'> | null | undefined;

/** Shows one of the views, of which there is one tab at most. */
export const isPinTab = (tab: Kind): boolean => !!tab && !tab.id && !tab.draftId && isPinView(tab.kind);

export const isListTab = (tab: Kind): boolean => tab?.kind === 'list' && !tab.id;

export const tabTitleOf = (tab: Pick<DocumentTab, 'title'> | null | undefined): string => tab?.title ?? '';

const EMPTY = { id: '', title: '', path: '', scrollTop: 0 };

export const entryTab = (kbId: string, id: string, fields: Partial<DocumentTab> = {}): DocumentTab => ({
  ...EMPTY,
  key: `${kbId}/${id}`,
  kbId,
  id,
  ...fields,
});

/** A board that is not stored yet. `id` is the one that it is going to have. */
export const newBoardTab = (kbId: string, id: string, fields: Partial<DocumentTab> = {}): DocumentTab =>
  entryTab(kbId, id, { kind: 'canvas', draftId: id, ...fields });

export const pinTab = (kbId: string, kind: PinView): DocumentTab => ({ ...EMPTY, key: `pin:${kind}`, kbId, kind });

export function folderTab(kbId: string, folderId: string, title: string): DocumentTab {
  const filter = { parent: folderId };
  return { ...EMPTY, key: `folder:${kbId}:${folderId}`, kbId, kind: 'list', folderId, title, filter };
}

export function filterTab(kbId: string, filter: Exclude<ListFilter, { parent: string }>, title: string): DocumentTab {
  const { tags = [], modality, month } = filter;
  const isTag = tags.length === 1 && !modality && !month;
  const key = `list:${kbId}:${isTag ? tags[0] : JSON.stringify(filter)}`;
  return { ...EMPTY, key, kbId, kind: 'list', title, filter };
}

/** The key of one more new board. */
export function nextViewKey(tabs: readonly Pick<DocumentTab, 'key'>[], kind: 'canvas'): string {
  const keys = new Set(tabs.map(({ key }) => key));
  let key: string = kind;
  for (let n = 2; keys.has(key); n++) key = `${kind}#${n}`;
  return key;
}

/** The tabs of a base as they are stored: without lists, and without boards in which there is nothing yet. */
export function tabPayload(tabs: readonly DocumentTab[], activeKey: string, kb: string): StoredTabs {
  const stored = tabs
    .filter((tab) => tab.kbId === kb && (tab.id || tab.draftId || isPinTab(tab)))
    .map(({ key, kbId, id, title, scrollTop, draftId, kind }): StoredTab => {
      const row = { key, kbId, id: draftId ? '' : id, title, scrollTop: Math.max(0, Number(scrollTop) || 0) };
      const isKindKept = kind === 'canvas' || isPinView(kind);
      return { ...row, ...(draftId && { draftId }), ...(isKindKept && { kind }) };
    });
  return { active: stored.some(({ key }) => key === activeKey) ? activeKey : '', tabs: stored };
}

/** The tab that shows once the active one is closed: the next that stays, or else the last before it. */
export function neighbours(tabs: readonly DocumentTab[], closing: ReadonlySet<string>, from: string): DocumentTab[] {
  const at = tabs.findIndex(({ key }) => key === from);
  const stays = ({ key }: DocumentTab) => !closing.has(key);
  return [...tabs.slice(at + 1).filter(stays), ...tabs.slice(0, Math.max(at, 0)).filter(stays).reverse()];
}

// The server pushes its latest sessions after every change. They are merged into what is held at once, which is also
// the only way in which a list that has been paged beyond its first page stays current.

import { channelKeyMatches } from '../../../../src/common/session-channel.ts';
import { sessionSearch } from '../../../../src/common/session-search.ts';
import { folderState, heldItems, itemFolderId, sideFlat, type SideItem, type SideState } from '../state.ts';
import { bumpCounts, insertItems, raiseSideSubCount, sideParentSid } from './edits.ts';

/**
 * Inserts and updates, and never removes. `isNew` tells a session that has just come into being from one that is
 * merely not held, such as one in a closed folder, which the counts include already.
 */
export function mergeLiveSessions(side: SideState, list: readonly SideItem[], isNew: (sid: string) => boolean): void {
  const known = Map.groupBy(heldItems(side), ({ id }) => id);
  const pushedIds = new Set(list.map(({ id }) => id));
  const children = Map.groupBy(list, sideParentSid);
  const flat = sideFlat(side);
  const forRoot: SideItem[] = [];

  for (const pushed of list) {
    const parentSid = sideParentSid(pushed);
    const row = { ...pushed, parentSid };
    raiseSideSubCount(row, children.get(row.id)?.length);
    side.sideAwaiting.set(row.id, row.awaiting);

    const copies = known.get(row.id);
    for (const copy of copies ?? []) applyLiveFields(copy, row);
    const uncounted = !copies && isNew(row.id);

    if (parentSid) {
      upsertExpandedChild(side, row);
      const parents = uncounted && !pushedIds.has(parentSid) ? known.get(parentSid) : undefined;
      for (const parent of parents ?? []) parent.subCount = (parent.subCount ?? 0) + 1;
      if (!copies && !flat) continue;
    }

    const folderId = flat ? '' : itemFolderId(side, row);
    if (folderId) {
      if (uncounted && !side.membership[row.id]) bumpCounts(side, row, 1);
      if (side.folderOpen.has(folderId)) insertItems(folderState(side, folderId), [copies?.[0] ?? row]);
    } else if (!copies && sideMatchesFlat(side, row)) forRoot.push(row);
  }
  insertItems(side, forRoot);
}

function applyLiveFields(item: SideItem, { parentSid, appId, appTitle, subCount, ...live }: SideItem): void {
  Object.assign(item, live);
  item.parentSid = parentSid || item.parentSid;
  item.appId = appId || item.appId;
  item.appTitle = appTitle || item.appTitle;
  raiseSideSubCount(item, subCount);
}

function upsertExpandedChild({ subs }: SideState, child: SideItem): void {
  const siblings = subs.get(child.parentSid);
  if (siblings?.open && !siblings.items.some(({ id }) => id === child.id)) siblings.items.push({ ...child });
}

function sideMatchesFlat({ channels, q }: SideState, row: SideItem): boolean {
  return (channels.length === 0 || channelKeyMatches(row.channel, channels)) && sessionSearch(q)(row);
}

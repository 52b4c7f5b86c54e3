// Changes to the held lists and counts that do not wait for the server.

import type { SessionPage } from '../../../../src/common/protocol/payloads/session.ts';
import { channelCategory } from '../../../../src/common/session-channel.ts';
import { sessionPluginName } from '../folders/placement.ts';
import { findSideItem, type PagedList, type SideItem, type SideState } from '../state.ts';

const sideTimeVal = (item: SideItem) => Date.parse(item.lastTime) || 0;

export const newestFirst = (a: SideItem, b: SideItem) => sideTimeVal(b) - sideTimeVal(a);

export function sideParentSid({ parentSid, channel }: SideItem): string {
  return parentSid || (channel.startsWith('subagent:') ? channel.slice('subagent:'.length) : '');
}

export function raiseSideSubCount(item: SideItem, count = 0): void {
  item.subCount = Math.max(item.subCount ?? 0, count);
}

export function takePage(list: PagedList, page: SessionPage, reset: boolean): void {
  const held = new Set(list.items.map(({ id }) => id));
  list.items = reset ? page.items : [...list.items, ...page.items.filter(({ id }) => !held.has(id))];
  list.total = page.total;
  list.hasMore = page.hasMore;
}

/** Puts copies of those sessions that the list lacks in their places by time. */
export function insertItems(list: PagedList, items: readonly SideItem[]): void {
  const held = new Set(list.items.map(({ id }) => id));
  const added = items.filter(({ id }) => !held.has(id)).map((item) => ({ ...item }));
  if (added.length === 0) return;
  list.items = [...list.items, ...added].sort(newestFirst);
  list.total += added.length;
}

/** Takes a session out of the root list and out of every folder's. */
export function spliceSideLists(side: SideState, sid: string): void {
  for (const list of [side, ...side.folderData.values()]) {
    const at = list.items.findIndex(({ id }) => id === sid);
    if (at < 0) continue;
    list.items.splice(at, 1);
    list.total = Math.max(0, list.total - 1);
  }
}

/** Counts a session in or out for its plugin and its app. These counts leave out what the user has filed. */
export function bumpCounts(side: SideState, item: SideItem, delta: 1 | -1): void {
  if (sessionPluginName(item.channel)) bumpChannelCount(side, item.channel, delta);
  if (item.appId) bumpAppCount(side, item, delta);
}

function bumpChannelCount({ channelCounts }: SideState, channel: string, delta: number): void {
  for (const key of [channelCategory(channel), channel]) {
    channelCounts[key] = Math.max(0, (channelCounts[key] ?? 0) + delta);
  }
}

function bumpAppCount({ appCounts }: SideState, { appId, appTitle, lastTime }: SideItem, delta: number): void {
  const app = appCounts[appId] ?? { title: appId, count: 0, lastTime: '' };
  const count = app.count + delta;
  const latest = delta > 0 && lastTime > app.lastTime ? lastTime : app.lastTime;
  if (count > 0) appCounts[appId] = { title: appTitle || app.title, count, lastTime: latest };
  else delete appCounts[appId];
}

/** Forgets a deleted session. Doing so twice changes nothing. */
export function dropSession(side: SideState, sid: string): void {
  const item = findSideItem(side, sid);
  if (item && !side.membership[sid]) bumpCounts(side, item, -1);
  side.stubs.delete(sid);
  side.subs.delete(sid);
  spliceSideLists(side, sid);
  for (const children of side.subs.values()) children.items = children.items.filter(({ id }) => id !== sid);

  const parent = item && findSideItem(side, sideParentSid(item));
  if (parent?.subCount) parent.subCount--;
}

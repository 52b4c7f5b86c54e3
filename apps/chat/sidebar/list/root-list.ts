import type { SessionQuery } from '../../../../src/common/protocol/payloads/session.ts';
import { createTimer } from '../../../../web/widgets/lifetime.ts';
import { enabledPluginNameSet, pluginChannel } from '../folders/placement.ts';
import { REQUERY_MS, SIDE_MEMBER_PAGE, SIDE_PAGE, sideFlat, type SideState, subState } from '../state.ts';
import { takePage } from './edits.ts';
import type { QuerySessions } from './query.ts';

export type RootList = ReturnType<typeof createRootList>;

/** Loads the sessions that stand in no folder, and the sub-agents that unfold under any session. */
export function createRootList(side: SideState, query: QuerySessions, scheduleOpenFolders: () => void) {
  const timer = createTimer(REQUERY_MS);
  let sideSeq = 0;
  /** Sessions changed while a load ran, so its answer may be old already. */
  let sideDirty = false;

  function rootQueryExtras(): SessionQuery {
    // Results list sub-agents and filed sessions like any other, or those could never be found.
    if (sideFlat(side)) return { roots: false };
    return {
      roots: true,
      excludeChannels: [...enabledPluginNameSet(side.plugins)].map(pluginChannel),
      excludeIds: Object.keys(side.membership),
      excludeHasApp: true,
    };
  }

  /** The first page again, or else the next one. */
  async function loadSessions(reset: boolean): Promise<void> {
    const seq = ++sideSeq;
    side.loading = true;
    const page = await query({
      q: side.q.trim(),
      channels: [...side.channels],
      ...rootQueryExtras(),
      offset: reset ? 0 : side.items.length,
      limit: SIDE_PAGE,
    });
    if (seq !== sideSeq) return;

    if (page) {
      side.channelCounts = page.channelCounts;
      side.appCounts = page.appCounts;
      takePage(side, page, reset);
      if (reset) scheduleOpenFolders();
    }
    side.failed = !page;
    side.loading = false;
    side.ready = true;
    if (sideDirty && side.open && side.items.length <= SIDE_PAGE) scheduleSessions();
    sideDirty = false;
  }

  function scheduleSessions(): void {
    timer.restart(() => void loadSessions(true));
  }

  function requery(): void {
    scheduleSessions();
    scheduleOpenFolders();
  }

  /** Catches up with a change on the server, unless that would take further pages away from under the reader. */
  function refreshSessions(): void {
    if (!side.open) return;
    if (side.loading) sideDirty = true;
    if (side.loading || side.items.length > SIDE_PAGE) return;
    requery();
    for (const [sid, { open }] of side.subs) if (open) void loadSubs(sid);
  }

  async function loadSubs(parentSid: string): Promise<void> {
    const children = subState(side, parentSid);
    children.loading = true;
    children.items = (await query({ parentSid, offset: 0, limit: SIDE_MEMBER_PAGE }))?.items ?? [];
    children.loading = false;
  }

  function toggleSubs(sid: string): void {
    const children = subState(side, sid);
    children.open = !children.open;
    if (children.open && children.items.length === 0) void loadSubs(sid);
  }

  return { loadSessions, requery, refreshSessions, toggleSubs };
}

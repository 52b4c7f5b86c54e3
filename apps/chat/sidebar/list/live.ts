/*
 * Applies session events from the bus to the rows already held, writing to each copy that copiesOf
 * finds. Pushed lists go through mergeLiveSessions, while reloads and removals are left to the
 * caller's reactions. The subscriptions end with the Vue scope that followSessions was called in.
 */
import { onScopeDispose } from 'vue';
import { subagentRunning } from '../../../../web/chat/view/runs.ts';
import type { Os } from '../../../../web/shell/api/app-api.ts';
import { copiesOf, type SideState } from '../state.ts';
import { mergeLiveSessions } from './merge.ts';

interface TitleEvent {
  sid?: string;
  title: string;
  displayTitle: string;
}

interface Reactions {
  refreshSessions(): void;
  removeSideItem(sid: string): void;
}

function applySideTitle(side: SideState, { sid, title, displayTitle }: TitleEvent): void {
  const shown = displayTitle || title;
  if (sid && shown) for (const item of copiesOf(side, sid)) item.displayTitle = shown;
}

/** Keeps the rows current between loads. The bus carries the answers to other windows' requests as well. */
export function followSessions({ bus, state }: Os, side: SideState, reactions: Reactions): void {
  // Sessions known at the start are not new, so their first push leaves the counts alone.
  const announced = new Set(state.sessions.map(({ id }) => id));
  const onTitle = (event: TitleEvent) => applySideTitle(side, event);

  const subscriptions = [
    bus.on('ev:sessions', ({ items }) => {
      // The merge must come before the ids are recorded, or no session would pass as new. Ids
      // pushed before the side is ready are recorded all the same.
      if (side.ready) mergeLiveSessions(side, items, (sid) => !announced.has(sid));
      for (const { id } of items) announced.add(id);
      reactions.refreshSessions();
    }),
    bus.on('ev:session_deleted', ({ sid }) => reactions.removeSideItem(sid)),
    bus.on('ev:session_title', onTitle),
    bus.on('ev:session_titled', onTitle),
    bus.on('ev:session_autotitled', onTitle),

    bus.on('ev:session_state', ({ sid, busy, awaiting, model }) => {
      side.sideAwaiting.set(sid, awaiting);
      // An event with an empty model keeps the row's present one.
      for (const item of copiesOf(side, sid)) Object.assign(item, { busy, awaiting, model: model || item.model });
    }),
    // A sub-agent has no state events of its own; only its parent's turn tells whether it runs.
    bus.on('ev:subagent_progress', ({ sid, phase }) => {
      for (const item of copiesOf(side, sid)) item.busy = subagentRunning(phase);
    }),
  ];
  onScopeDispose(() => subscriptions.forEach((end) => end()));
}

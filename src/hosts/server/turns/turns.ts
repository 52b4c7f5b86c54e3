import type { Core } from '../core.ts';
import type { Sessions } from '../sessions/sessions.ts';
import { type ChatRoad, createChatRoad } from './chat.ts';
import type { GetChannels } from './im-channels.ts';
import { createTurnRunner, type RequestAppPerm, type TurnRunner } from './runner.ts';
import { createWakes, type Wakes } from './wakes.ts';

/** Every way of running a turn in an open session. */
export interface Turns extends TurnRunner, ChatRoad, Wakes {}

interface TurnDeps {
  requestAppPerm: RequestAppPerm;
  refreshApps: () => unknown;
  getChannels: GetChannels;
}

export function createTurns(
  core: Core,
  sessions: Sessions,
  { requestAppPerm, refreshApps, getChannels }: TurnDeps,
): Turns {
  const { slots } = sessions;
  const runner = createTurnRunner(core, sessions, requestAppPerm);
  const chat = createChatRoad(core, {
    slots,
    runner,
    afterTurn() {
      // The turn may have built or changed an app.
      core.lifetime.background(refreshApps);
    },
  });
  const wakes = createWakes(core, { slots, runner, chat, getChannels });
  slots.onOccupation((slot) => {
    // A turn may have edited the configuration.
    if (!slot.busy) core.settings.maybeReloadServerConfig();
    wakes.drainWakes(slot);
  });
  return { ...runner, ...chat, ...wakes };
}

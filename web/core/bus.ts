import type { EventFrame, EventName } from '../../src/common/protocol/frames.ts';
import type { WindowOptions } from './records/window.ts';

type ServerEvents = { [Name in EventName as `ev:${Name}`]: EventFrame<Name> };

/** Everything said on the bus, name to payload. "ev:" and an event's name carries every frame of that event. */
export interface BusEvents extends ServerEvents {
  /** Every server frame about that session. */
  [session: `session:${string}`]: EventFrame;
  'ws:open': void;
  'ws:close': void;
  /** An open window was reused; `options` holds only the new options. */
  'app:reopen': { appId: string; winId: string; options: WindowOptions };
  /** The theme, the accent or another part of the look has changed, and the tokens are set. */
  'appearance:changed': void;
  'chat:compose': {
    winId: string;
    replace: boolean;
    composeFiles: unknown[];
    composeText: string;
    composeHint: string;
    multiLead: boolean;
  };
  'chat:fillInput': { winId: string; text: string; replace: boolean };
  /** The stored chat folders were changed, from that window. */
  'chat:foldersSaved': { winId: string };
  'chat:switchSession': { winId: string; sid: string; readonly: boolean };
  'files:changed': { path: string };
  /** The user has renamed or moved a file, or a folder with all that lies in it. */
  'files:moved': { from: string; to: string };
}

type Payload<Name extends keyof BusEvents> = BusEvents[Name] extends void ? [] : [payload: BusEvents[Name]];

export interface Bus {
  /** Returns the function that removes the listener again. */
  on<Name extends keyof BusEvents>(event: Name, listener: (payload: BusEvents[Name]) => void): () => void;
  /** Calls the listeners at once, in the order in which they were added. One that throws stops nobody. */
  emit<Name extends keyof BusEvents>(event: Name, ...payload: Payload<Name>): void;
}

const listeners = new Map<string, Set<(payload: never) => void>>();

export const isHeard = (event: keyof BusEvents): boolean => listeners.has(event);

export const bus: Bus = {
  on(event, listener) {
    const group = listeners.get(event) ?? new Set();
    listeners.set(event, group.add(listener));
    return () => {
      // Every session has an event of its own, so empty groups must not pile up.
      if (group.delete(listener) && group.size === 0) listeners.delete(event);
    };
  },

  emit(event, ...[payload]) {
    for (const listener of listeners.get(event) ?? []) {
      try {
        listener(payload as never);
      } catch (error) {
        console.error('[bus]', event, error);
      }
    }
  },
};

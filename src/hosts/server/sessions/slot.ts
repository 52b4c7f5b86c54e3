import type { PartialReply, SessionSnapshot } from '../../../common/protocol/payloads/session.ts';
import type { Awaiting, ContextFigures } from '../../../common/protocol/payloads/turn.ts';
import type { SubagentSnapshot } from '../../../common/subagent.ts';
import type { JobEvent } from '../../../features/exec/jobs.ts';
import type { TurnEventBridge } from '../../../platform/foundation/turn/bridge.ts';
import { waitAtMost } from '../../../platform/foundation/waiting.ts';
import type { AgentHarness } from '../../../runtime/harness/contract.ts';
import type { Connection } from '../bus/bus.ts';
import type { OpRequest } from '../bus/dispatch.ts';
import type { ImChat } from '../turns/im-channels.ts';

export interface WakeResult {
  ok: boolean;
  summary: string;
  sid: string;
  /** It was stopped, or dropped with its session. */
  aborted?: boolean;
}

/** A reason to run a turn in a session although nobody has typed anything. */
export type WakeItem =
  | ({ kind: 'job' } & JobEvent)
  | { kind: 'subagent'; snap: SubagentSnapshot }
  | { kind: 'message'; text: string }
  | { kind: 'hook'; hookId: string; hookName: string; text: string; done: (result: WakeResult) => void };

/** One open session. */
export interface SessionSlot {
  readonly sid: string;
  readonly harness: AgentHarness;
  /** What the slot was opened for; events and lists report `slotChannel`. */
  readonly channel: string;
  /** The watchers, in the order they came. */
  readonly clients: Set<Connection>;
  /** The turn or compaction that is running: settles at its end, and never fails. Set by `Slots.occupy` alone. */
  running?: Promise<void>;
  readonly busy: boolean;
  abort?: AbortController;
  bridge?: TurnEventBridge;
  /** The names of the browser folders mounted into the session. */
  readonly mounts: Set<string>;
  lastActive: number;
  readonly pendingWakes: WakeItem[];
  /** The chats that asked for its sub-agents, by the ids of those. */
  readonly subagentAskers: Map<string, ImChat>;
  readonly pendingChats: { conn: Connection; msg: OpRequest<'chat'> }[];
  /** The ids of the questions that have been taken, stored yet or not. */
  readonly questionIds: Set<string>;
  /** The last question is being edited, and nothing else may start until this settles. Set by `Slots.hold` alone. */
  held?: Promise<void>;
  lastWakeAt: number;
  /** The last turn was stopped before its end. */
  stopped: boolean;
  /** What has been streamed of the answer that is being written. */
  partial?: PartialReply;
  pendingChatReqId?: string;
  lastChatDone?: SessionSnapshot['lastChatDone'];
  /** The hook whose continuation is running. */
  hookTurn?: string;
  /** The model has been told that an app is asking. */
  appPrimed: boolean;
  /** Count the requests of their kind, so that the answer to a superseded one grants nothing. */
  workspaceRequestRevision: number;
  accessRequestRevision: number;
}

export function createSlot(harness: AgentHarness, channel: string): SessionSlot {
  return {
    sid: harness.session.id,
    harness,
    channel,
    clients: new Set(),
    get busy() {
      return this.running !== undefined;
    },
    mounts: new Set(),
    lastActive: Date.now(),
    pendingWakes: [],
    subagentAskers: new Map(),
    pendingChats: [],
    questionIds: new Set(),
    lastWakeAt: 0,
    stopped: false,
    appPrimed: false,
    workspaceRequestRevision: 0,
    accessRequestRevision: 0,
  };
}

/** The stored channel wins, so that watching a session never changes where it is said to come from. */
export function slotChannel({ harness, channel }: SessionSlot): string {
  return harness.session.channel || channel;
}

export function slotAwaiting({ bridge }: SessionSlot): Awaiting {
  if (bridge?.pendingConfirms.size) return 'confirm';
  return bridge?.pendingClarifies.size ? 'clarify' : '';
}

export function sessionContextUsage({ harness }: SessionSlot): ContextFigures {
  return {
    contextPct: harness.contextPct,
    contextTokens: harness.session.usedContextTokens(),
    contextWindow: harness.resolveContextWindow(),
  };
}

/** Whether a turn has to wait before it may start. */
export function isOccupied({ running, held }: SessionSlot): boolean {
  return running !== undefined || held !== undefined;
}

export function hasRunningChild({ harness }: SessionSlot): boolean {
  return harness.supervisor.list().some(({ status }) => status === 'running');
}

/** Ends the running turn, also one that waits for a sub-agent or for an answer. The turn then frees the slot itself. */
export function interruptSlot({ harness, abort, bridge }: SessionSlot): void {
  // Waiting for them keeps the news of their end from waking the agent that has just been stopped.
  void harness.supervisor.awaitChildren();
  harness.supervisor.dispose();
  abort?.abort();
  bridge?.dispose();
}

/** Waits until the slot is no longer busy, or the time is up. */
export async function turnEnded({ running }: SessionSlot, timeoutMs: number): Promise<void> {
  if (running) await waitAtMost(running, timeoutMs);
}

/** Waits until what occupies the slot has ended, or the time is up. Something else may have begun by then. */
export async function slotReleased({ held, running }: SessionSlot, timeoutMs: number): Promise<void> {
  await waitAtMost(held ?? running ?? Promise.resolve(), timeoutMs);
}

/** Empties the wake queue, telling each hook that waits for its continuation why there will be none. */
export function rejectPendingWakes({ sid, pendingWakes }: SessionSlot, summary: string): void {
  for (const item of pendingWakes.splice(0))
    if (item.kind === 'hook') item.done({ ok: false, summary, sid, aborted: true });
}

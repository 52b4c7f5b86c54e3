import type { WS_EVENTS, WS_OPS } from './names.ts';
import type { AppEvents, AppOps } from './payloads/app.ts';
import type { AsrEvents, AsrOps } from './payloads/asr.ts';
import type { ConfigEvents, ConfigOps } from './payloads/config.ts';
import type { DesktopEvents, DesktopOps } from './payloads/desktop.ts';
import type { HookEvents } from './payloads/hook.ts';
import type { InvokeEvents, InvokeOps } from './payloads/invoke.ts';
import type { KnowledgeEvents, KnowledgeOps } from './payloads/knowledge.ts';
import type { LiveEvents, LiveOps } from './payloads/live.ts';
import type { MarketEvents, MarketOps } from './payloads/market.ts';
import type { McpEvents, McpOps } from './payloads/mcp.ts';
import type { MemoryEvents } from './payloads/memory.ts';
import type { ModelEvents, ModelOps } from './payloads/model.ts';
import type { MountEvents, MountOps } from './payloads/mount.ts';
import type { ServiceEvents, ServiceOps } from './payloads/service.ts';
import type { SessionEvents, SessionOps } from './payloads/session.ts';
import type { SubagentEvents } from './payloads/subagent.ts';
import type { SystemEvents, SystemOps } from './payloads/system.ts';
import type { TaskEvents, TaskOps } from './payloads/task.ts';
import type { TurnEvents, TurnOps } from './payloads/turn.ts';

type Groups = typeof WS_EVENTS;

export type OpName = (typeof WS_OPS)[keyof typeof WS_OPS];
export type EventName = { [G in keyof Groups]: Groups[G][keyof Groups[G]] }[keyof Groups];

/** Op name to payload. A name of `WS_OPS` that is missing here fails to compile in `OpFrame`. */
export interface OpPayloads
  extends
    TurnOps,
    SessionOps,
    InvokeOps,
    KnowledgeOps,
    DesktopOps,
    AppOps,
    TaskOps,
    LiveOps,
    AsrOps,
    MountOps,
    ModelOps,
    ConfigOps,
    MarketOps,
    McpOps,
    SystemOps,
    ServiceOps {}

/** Event name to payload. A name of `WS_EVENTS` that is missing here fails to compile in `EventFrame`. */
interface EventPayloads
  extends
    TurnEvents,
    SessionEvents,
    InvokeEvents,
    MemoryEvents,
    KnowledgeEvents,
    DesktopEvents,
    AppEvents,
    TaskEvents,
    HookEvents,
    LiveEvents,
    AsrEvents,
    MountEvents,
    ModelEvents,
    ConfigEvents,
    MarketEvents,
    McpEvents,
    SystemEvents,
    SubagentEvents,
    ServiceEvents {}

/** What any frame may carry beside its payload. A payload that needs one of these makes it required. */
interface Envelope {
  /** Chosen by the client and repeated on the answer. */
  reqId?: string;
  /** The session that the frame is about. */
  sid?: string;
}

/** A frame from client to server; without an argument, the union of all of them, told apart by `op`. */
export type OpFrame<Name extends OpName = OpName> = { [N in Name]: { op: N } & Envelope & OpPayloads[N] }[Name];

/** A frame from server to client; without an argument, the union of all of them, told apart by `e`. */
export type EventFrame<Name extends EventName = EventName> = {
  [N in Name]: { e: N } & Envelope & EventPayloads[N];
}[Name];

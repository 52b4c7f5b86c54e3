import type { JsonObject } from '../../common/json.ts';
import type { ToolResult } from './result.ts';

/** A "safe" call runs unasked, and may run beside others; a "confirm" call is put to the approval gate. */
export type DangerLevel = 'safe' | 'confirm';

interface PendingCall {
  name: string;
  args: JsonObject;
  danger: DangerLevel;
  sessionId: string;
  channel: string;
}

interface Verdict {
  allow?: boolean;
  /** What the model is told when the call is refused. */
  reason?: string;
  /** Replaces the arguments. They are not checked against the schema again. */
  args?: JsonObject;
}

interface FinishedCall {
  name: string;
  args: JsonObject;
  result: ToolResult;
  ms: number;
  isError: boolean;
}

type HookAnswer<T> = T | void | Promise<T | void>;

/** An embedding host's hooks around every call. */
export interface ToolAudit {
  /** Runs before the approval gate. A call whose hook throws does not run. */
  beforeToolCall?(call: PendingCall): HookAnswer<Verdict>;
  /** What it answers is laid over the result. Its failures are ignored. */
  afterToolCall?(call: FinishedCall): HookAnswer<Partial<ToolResult>>;
}

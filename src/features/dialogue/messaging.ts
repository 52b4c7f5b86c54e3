import type { DeliveredFile } from '../../common/message/record.ts';
import type { ToolContext } from '../../agent/tools/context.ts';

export interface DeliveryRequest {
  target: 'im' | 'session';
  text: string;
  files: DeliveredFile[];
  /** These three are empty when not given. */
  plugin: string;
  peer: string;
  sessionId: string;
  wake: boolean;
  from: Pick<ToolContext, 'sessionId' | 'channel'>;
}

export type DeliveryResult =
  | { ok: true; kind: 'im'; plugin: string; sent: number; total: number }
  | { ok: true; kind: 'wake'; sid: string }
  | { ok: true; kind: 'session'; sid: string; pushedIm: boolean }
  | { ok: false; error: string; vars?: Record<string, string> };

/** A host's way of delivering to chat contacts and to other sessions. */
export interface Messaging {
  send(request: DeliveryRequest): Promise<DeliveryResult>;
}

declare module '../../agent/tools/context.ts' {
  interface ToolContext {
    /** Absent on channels that cannot deliver. */
    messaging?: Messaging;
  }
}

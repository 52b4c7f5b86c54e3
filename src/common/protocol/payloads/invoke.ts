import type { DeliveredFile } from '../../message/record.ts';
import type { PlanUpdate } from '../../plan.ts';

export type PermDecision = 'once' | 'always' | 'deny';

/** Something that the server will do only with the user's consent. */
export interface PermRequest {
  /** A tool outside the apps' allow list, a tool's own question, a change of workspace, or full access. */
  kind: 'allowlist' | 'confirm' | 'config' | 'access';
  name?: string;
  app?: string;
  /** The call's arguments, one a line. */
  args?: string;
  text?: string;
  sid?: string;
  workspace?: string;
}

export type InvokeResult =
  | { ok: true; result: string; data?: unknown; file?: DeliveredFile; plan?: PlanUpdate }
  /** `denied`: the user was asked and did not allow it. */
  | { ok: false; error: string; denied?: boolean };

export interface InvokeOps {
  invoke: { name: string; args?: Record<string, unknown>; app?: string; stream?: boolean };
  /** An answer that names an app is refused: only the shell may answer. */
  app_perm: { id: string; decision: PermDecision; app?: never; appId?: never };
}

export interface InvokeEvents {
  invoke_delta: { name: string; text: string; kind: string };
  invoke_result: { name: string } & InvokeResult;
  app_perm: { id: string } & PermRequest;
}

import type { Config } from '../../common/config.ts';
import { createI18n, type I18n, type Translate } from '../../platform/foundation/i18n/i18n.ts';
import type { Logger } from '../../platform/foundation/log/logger.ts';
import type { Paths } from '../../platform/foundation/paths.ts';
import type { Confirm, DeltaMeta, TurnHandlers } from '../../platform/foundation/turn/handlers.ts';
import type { LLMClient } from '../../platform/llm/client.ts';
import type { KnowledgePrint } from '../../platform/security/knowledge-copy.ts';
import type { SecurityPolicy } from '../../platform/security/security-policy.ts';
import type { ToolAudit } from './audit.ts';

/**
 * Everything a tool may touch of the running system. A feature that needs more declares an optional member beside
 * its own code, and whoever builds the context can then pass it:
 *
 *     declare module '../../agent/tools/context.ts' {
 *       interface ToolContext {
 *         jobs?: JobManager;
 *       }
 *     }
 */
export interface ToolContext {
  security: SecurityPolicy;
  logger?: Logger;
  signal?: AbortSignal;
  confirm: Confirm;
  /** Absent on channels that cannot put questions to the user. */
  clarify?: TurnHandlers['clarify'];
  i18n: I18n;
  t: Translate;
  llm?: LLMClient;
  /** Call it at each use: the configuration may be reloaded during a turn. */
  getConfig?: () => Config;
  getPaths?: () => Paths;
  /** Asks the channel for a file it can still supply, as from a folder mounted in the browser. True once it is there. */
  resolveMissingPath?: (abs: string) => Promise<boolean>;
  sessionId: string;
  channel: string;
  /** The caller is an app, which wants a result's `data` beside its text. */
  structuredOutput: boolean;
  audit: ToolAudit | null;
  /** The knowledge excerpts shown to the model in this turn: one list, shared by every call's copy. */
  kbPrints?: KnowledgePrint[];
  /** The names of the tools that this turn's model is not offered, because there are too many. */
  omittedTools?: readonly string[];

  // The pipeline sets the rest on each call's own copy of the context.
  toolCallId?: string;
  /** Streams partial output; absent when nobody listens. */
  emitDelta?: (text: string, meta: DeltaMeta) => void;
  /** The user approved one write outside the writable places: to `grantedWrite`, as it was in the snapshot. */
  outsideWriteGranted?: boolean;
  grantedWrite?: string;
  grantedWriteSnapshot?: string;
}

export type ToolContextOptions = Pick<ToolContext, 'security'> & Partial<Omit<ToolContext, 't'>>;

const ENGLISH = createI18n('en');

/** A context from whatever the caller has. Without `confirm`, every question is refused. */
export function createToolContext({
  confirm = () => false,
  i18n = ENGLISH,
  sessionId = '',
  channel = '',
  structuredOutput = false,
  audit = null,
  ...services
}: ToolContextOptions): ToolContext {
  return { ...services, confirm, i18n, t: i18n.t, sessionId, channel, structuredOutput, audit };
}

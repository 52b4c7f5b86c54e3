import type { MemoryProvider } from '../../agent/memory/store.ts';
import type { SubagentBrief } from '../../agent/subagents/records.ts';
import type { ToolContext } from '../../agent/tools/context.ts';
import type { Tool } from '../../agent/tools/tool.ts';
import type { TurnAudit, TurnLifecycle } from '../../agent/turn/contract.ts';
import type { KnowledgeCitation } from '../../common/citation.ts';
import type { Config } from '../../common/config.ts';
import type { JsonObject } from '../../common/json.ts';
import type { BaseLine } from '../../common/knowledge/base.ts';
import type { PluginSetupAction, PluginSetupView, PluginSummary } from '../../common/plugin.ts';
import type { SubagentEvent } from '../../common/protocol/payloads/turn.ts';
import type { SubagentSnapshot } from '../../common/subagent.ts';
import type { Messaging } from '../../features/dialogue/messaging.ts';
import type { SessionApi } from '../../features/dialogue/session-api.ts';
import type { McpSource } from '../../features/mcp/shared.ts';
import type { KnowledgeLifecycle } from '../../features/knowledge/kernel-api.ts';
import type { Logger } from '../../platform/foundation/log/logger.ts';
import type { Paths } from '../../platform/foundation/paths.ts';
import type { RestartAnswer, RestartStatus } from '../../platform/foundation/restart/restarter.ts';
import type { CatalogRefreshResult } from '../../platform/llm/catalog/refresh.ts';

/** What a host can do for the agent. Where a hook is missing, the tool that needs it says so. */
export interface HarnessHooks {
  resolveMissingPath?: ToolContext['resolveMissingPath'];
  messaging?: Messaging;
  onSessionTitle?: (change: { id: string; title: string; displayTitle: string }) => void;
  onSessionCompact?: (session: { id: string }) => void;
  enrichSessionListItem?: SessionApi['enrichListItem'];
  /** Task names by id. */
  getTaskNames?: () => Record<string, string>;
  reloadServerConfig?: () => void;
  onModelCatalogRefreshed?: (result: CatalogRefreshResult) => void;
  onSubagentEvent?: (event: SubagentEvent) => void;
  onSubagentSettled?: (child: SubagentSnapshot, meta: { awaited: boolean }) => void;
  onKnowledgeEvent?: (name: string, payload: JsonObject) => void;
  appVerify?: (app: string, options: JsonObject) => Promise<JsonObject | null>;
  /** Gives the number of desktops that were told. */
  appControl?: (action: string, app: string) => number;
  requestRestart?: (request: { force: boolean; reason: string }) => RestartAnswer;
  restartStatus?: () => RestartStatus;
  /** Null when the plugin has had no wizard in this process. */
  pluginSetup?: (name: string, action: PluginSetupAction) => PluginSetupView | null | Promise<PluginSetupView | null>;
  pluginList?: () => readonly PluginSummary[] | Promise<readonly PluginSummary[]>;
}

interface HarnessLifecycle extends TurnLifecycle, KnowledgeLifecycle {
  onSessionCreate?(session: { id: string }): unknown;
  onSessionSwitch?(session: { id: string }): unknown;
  onDispose?(session: { id: string }): unknown;
}

/** As much of a knowledge kernel as the harness uses. */
export interface KnowledgeProvider {
  tool?: Tool;
  promptSection?(scope: { bound: string[] }): string;
  /** Changes when bases come or go, but not with their entries. */
  promptKey?(): string;
  /** The citations gathered for a session since the last call. */
  takeCitations?(sessionId: string): KnowledgeCitation[] | Promise<KnowledgeCitation[]>;
  listKbs?(): readonly BaseLine[] | Promise<readonly BaseLine[]>;
  hasKb?(id: string): boolean;
  runtime?(id: string): unknown;
  /** Waits until all that was written can be found. */
  flushWrites?(): Promise<unknown>;
  close?(): unknown;
}

export type PromptSection = 'skills' | 'memory' | 'agents_md' | 'knowledge' | 'apps' | 'plugins';

export interface HarnessOptions {
  config: Config;
  paths: Paths;
  logger: Logger;
  /** "cli" unless given. */
  channel?: string;
  /** The session to open. When it is missing or locked a new one starts, so compare the ids. */
  sessionId?: string;
  /** Without `sessionId`: open the latest session of the default workspace. */
  restoreLatest?: boolean;
  /** Open `sessionId` even though another owner holds its lock. */
  stealLock?: boolean;
  /** A session that is no conversation: it never becomes the latest one. */
  transient?: boolean;
  hooks?: HarnessHooks | null;
  lifecycle?: HarnessLifecycle | null;
  audit?: TurnAudit | null;

  /** Which of our own tools the agent gets; all of them unless given. */
  builtinTools?: 'all' | 'none' | readonly string[];
  /** Registered last, so they replace tools of the same name. */
  extraTools?: readonly Tool[] | null;
  promptExtra?: { persona?: string; disableSections?: readonly PromptSection[] } | null;
  skillDirsOverride?: readonly string[] | null;
  /** The caller's MCP connections; the harness then opens and closes none. */
  externalMcp?: McpSource | null;
  memoryProvider?: MemoryProvider | null;
  /** Stays the caller's to close. */
  knowledgeProvider?: KnowledgeProvider | null;

  /** Turns neither reload the configuration file nor refresh the model catalogue. */
  frozenConfig?: boolean;
  catalogRefresh?: boolean;
  /** Applied to every configuration that a reload reads, and never written back. */
  configOverlay?: ((config: Config) => Config) | null;

  subagentDepth?: number;
  /** Marks the harness of a sub-agent. */
  subagentBrief?: SubagentBrief | null;
}

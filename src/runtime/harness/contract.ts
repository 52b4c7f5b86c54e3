import type { CompactOutcome } from '../../agent/context/compaction.ts';
import type { MemoryProvider } from '../../agent/memory/store.ts';
import type { Session } from '../../agent/sessions/session.ts';
import type { Supervisor } from '../../agent/subagents/supervisor.ts';
import type { ToolRegistry } from '../../agent/tools/registry.ts';
import type { TurnResult } from '../../agent/turn/contract.ts';
import type { Config } from '../../common/config.ts';
import type { BreakdownEntry } from '../../common/context-breakdown.ts';
import type { Language } from '../../common/language.ts';
import type { MessageMeta, UserMessage } from '../../common/message/record.ts';
import type { SkillRecord } from '../../common/skill.ts';
import type { McpManager } from '../../features/mcp/manager.ts';
import type { I18n } from '../../platform/foundation/i18n/i18n.ts';
import type { Logger } from '../../platform/foundation/log/logger.ts';
import type { Paths } from '../../platform/foundation/paths.ts';
import type { TurnHandlers } from '../../platform/foundation/turn/handlers.ts';
import type { LLMClient } from '../../platform/llm/client.ts';
import type { AccessMode, SandboxKind, SecurityPolicy } from '../../platform/security/security-policy.ts';
import type { KnowledgeProvider } from './options.ts';

export interface TurnOptions {
  /** The session already ends with this turn's question, as after an edit. */
  reuseLastUser?: boolean;
  /** The id under which the question is stored; by default a new one. */
  messageId?: string;
  userMeta?: Partial<MessageMeta>;
  onUserMessage?: (message: UserMessage) => void;
  /** What the model reads, when that differs from what people are shown. */
  modelPrompt?: string;
}

export type ReloadResult =
  | { reloaded: true; model: string; config: Config; i18n: I18n; error?: undefined }
  | { reloaded: false; reason: 'unchanged'; error?: undefined }
  | { reloaded: false; error: string; issues: string[] };

/** Why access changed, for the security log. */
export interface AccessCause {
  rule?: string;
  reason?: string;
}

/** The one object through which every channel drives the agent. Each member reads the state of that moment. */
export interface AgentHarness {
  /** Rejects while another turn runs. The user's message is in the session by the time the call returns. */
  runTurn(userText: string, handlers?: TurnHandlers, signal?: AbortSignal, options?: TurnOptions): Promise<TurnResult>;
  /** Puts a message into the history without running a turn; null for a blank text. */
  injectMessage(text: string, from?: { channel?: string }): UserMessage | null;
  newSession(): Session;
  switchSession(id: string, options?: { force?: boolean }): Session;
  /** An empty `dir` returns to the default workspace. Not during a turn. */
  setWorkspace(dir: string): { workspaceRoot: string; workspaceOverride: string };
  /** Asks nobody: the channel obtains the user's consent first. */
  setAccessMode(mode: string, cause?: AccessCause): AccessMode;
  /** Binds knowledge bases to the session. Not during a turn. */
  setKnowledge(ids: readonly string[]): string[];
  setModel(model: string): string;
  setDefaultModel(model: string): { model: string; defaultModel: string };
  setLanguage(setting: string): I18n;
  compactNow(signal?: AbortSignal): Promise<CompactOutcome>;
  /** Lets go of the session: saves it, releases its lock and closes what the harness opened. */
  saveState(): Promise<void>;
  /** Drops the harness without waiting. The session stays locked. */
  dispose(): void;
  reloadConfig(options?: { force?: boolean }): ReloadResult;
  reloadSkills(): readonly SkillRecord[];
  buildSystemPrompt(): string;
  buildEnvironmentContext(): string;
  contextBreakdown(): BreakdownEntry[];
  /** The current model's window in tokens, and how much of it is in use, in whole percent. */
  resolveContextWindow(): number;
  readonly contextPct: number;
  readonly lastSkillsMs: number;
  readonly supervisor: Supervisor;
  readonly model: string;
  readonly phase: 'idle' | 'turn';
  readonly session: Session;
  readonly sessionRestored: boolean;
  readonly memory: MemoryProvider;
  readonly knowledge: KnowledgeProvider | null;
  readonly knowledgeBound: string[];
  readonly skills: readonly SkillRecord[];
  readonly registry: ToolRegistry;
  readonly mcp: McpManager | null;
  /** Settles when the MCP servers have connected or failed, and their tools are in the registry. */
  mcpReady(): Promise<void>;
  /** One object for the harness's whole life, which always acts on the policy in force. */
  readonly security: SecurityPolicy;
  readonly workspaceRoot: string;
  readonly workspaceOverride: string;
  readonly access: AccessMode;
  readonly sandboxKind: SandboxKind;
  readonly i18n: I18n;
  readonly language: Language;
  readonly llm: LLMClient;
  readonly config: Config;
  readonly paths: Paths;
  readonly logger: Logger;
}

// The shape of the configuration. It stands here because the settings screens edit what the back end reads.
import type { JsonObject } from './json.ts';
import type { Language, LanguageSetting } from './language.ts';

export const API_TYPES = ['openai', 'openai-responses', 'anthropic'] as const;
export type ApiType = (typeof API_TYPES)[number];

export const APPROVAL_MODES = ['ask', 'auto', 'deny'] as const;
export type ApprovalMode = (typeof APPROVAL_MODES)[number];

export const LINUX_SANDBOX_MODES = ['container', 'bwrap'] as const;
export type LinuxSandboxMode = (typeof LINUX_SANDBOX_MODES)[number];

export const MCP_TRANSPORTS = ['stdio', 'http', 'sse'] as const;
type McpTransport = (typeof MCP_TRANSPORTS)[number];

/**
 * The defaults overlaid with `config.json`. Loading guarantees that each section is an object and that no key is
 * missing; a value that someone mistyped in the file is reported by `validateConfig`, not repaired.
 */
export interface Config {
  llm: LlmConfig;
  /** `version` records the edition of the prompt texts; setting it changes nothing. */
  prompt: { version: string };
  agent: AgentConfig;
  memory: MemoryConfig;
  knowledge: KnowledgeConfig;
  security: SecurityConfig;
  session: SessionConfig;
  skills: SkillsConfig;
  logging: LoggingConfig;
  ui: UiConfig;
  mcp: { enabled: boolean; timeoutMs: number; servers: Record<string, McpServerDef> };
  fetch: { maxRequests: number; cacheTtlMs: number };
  webSearch: WebSearchConfig;
  browser: BrowserConfig;
  desktop: DesktopConfig;
  /** An empty address falls back to the installer's, then to the gateway's. `channel` has no effect any more. */
  desktopClient: { feedbackURL: string; updateBaseURL: string; channel: '' | 'stable' | 'beta' | 'alpha' };
  asr: AsrConfig;
  /** Proxy and `OSTREL_` variables that are put into the environment at start. */
  runtime: { env: Record<string, string | number | boolean | null> };
  /** Channel plugins, by the name of their directory. */
  plugins: Record<string, PluginConfig>;
  web: WebConfig;
}

/** Says that the file is damaged, and whether "memory" or a snapshot (by its id) was used in its place. */
export interface ConfigRecovery {
  damaged: true;
  source: string;
}

export interface ConfigHistoryEntry {
  id: string;
  createdAt: number;
  /** The size of the snapshot file; 0 when the snapshot is not valid. */
  size: number;
  valid: boolean;
}

/** Which of the gateway's environment overrides are set. Never holds the key itself. */
export interface KessamEnvStatus {
  active: boolean;
  apiKey: boolean;
  baseURL: boolean;
  baseURLValue: string;
}

export interface ProviderConfig {
  /** "openai" when absent. */
  type?: ApiType;
  baseURL?: string;
  apiKey?: string;
  /** The provider's chat model ids, as last listed. */
  models?: string[];
}

export interface LlmConfig {
  /** `provider/modelId`, split at the first slash; empty until one is chosen. */
  defaultModel: string;
  providers: Record<string, ProviderConfig>;
  /** Models tried in turn when a call fails before any output. */
  fallback: string[];
  /** Overrides the provider's `type` for single models, by full model id. */
  modelApis?: Record<string, ApiType>;
}

interface AgentConfig {
  /** Model rounds in one turn. */
  maxIterations: number;
  thinking: 'on' | 'off';
  /** The reasoning effort, by full model id. */
  thinkingEffort: Record<string, string>;
  /** In tokens, for a model whose listing gives none. */
  contextWindow: number;
  planning: boolean;
  clarify: boolean;
  parallelTools: boolean;
  maxParallelTools: number;
  subagent: {
    enabled: boolean;
    /** "inherit" asks through the parent; "auto" allows what stays within the workspace. */
    approval: 'inherit' | 'auto' | 'deny';
    maxParallel: number;
    maxDepth: number;
    maxIterations: number;
  };
  /** Whether the workspace's instruction files are appended to the system prompt. */
  agentsMd: boolean;
  agentsMdMaxBytes: number;
}

export interface MemoryConfig {
  memoryMaxChars: number;
  userMaxChars: number;
  /** The fraction of its budget at which a memory file is flagged and a conversation is compacted. */
  compactThreshold: number;
  /** Beyond this many characters the prompt carries only the index of the principles. */
  principlesIndexThreshold: number;
  /** The fraction of the context window that a compaction keeps word for word. */
  keepRecentRatio: number;
}

/** A pluggable part of the knowledge layer; its other members depend on its type. */
export interface KnowledgeProviderSpec extends JsonObject {
  type: string;
  enabled?: boolean;
}

export interface KnowledgeConfig {
  enabled: boolean;
  /** The base created when there is none: "auto" generates its id, the empty text creates nothing. */
  defaultKb: string;
  /** Empty turns semantic search off. */
  embeddingModel: string;
  chunkChars: number;
  /** A fraction of a chunk. */
  chunkOverlap: number;
  snapshotMaxChars: number;
  searchTopN: number;
  snippetChars: number;
  /** After this idle time a base's connections are closed; 0 keeps them. */
  runtimeIdleMs: number;
  embed: { batchSize: number };
  history: { keep: number; maxAgeDays: number };
  /** 0 never empties the bin. */
  trash: { retentionDays: number };
  stats: { queryLogMax: number };
  enrich: { model: string; maxBatch: number };
  related: { enabled: boolean; topN: number; minScore: number; via: string[] };
  providers: { store?: KnowledgeProviderSpec; retrievers?: KnowledgeProviderSpec[]; embedder?: KnowledgeProviderSpec };
  connectors: (KnowledgeProviderSpec & { kb: string })[];
  extractors: KnowledgeProviderSpec[];
  plugins: { enabled: boolean; allow: string[] };
  ingest: {
    maxFileBytes: number;
    visionModel: string;
    asrModel: string;
    /** Whether system programs such as `pdftotext` may be started to extract text. */
    externalTools: boolean;
    commandTimeoutMs: number;
    pdfOcr: 'off' | 'tesseract';
    pdfOcrMaxPages: number;
    pdfOcrDpi: number;
    pdfOcrLang: string;
  };
  /** Whether the kernel runs in a process of its own. */
  service: { enabled: boolean };
}

export interface SecurityConfig {
  approval: ApprovalMode;
  confirmTimeoutSec: number;
  autoAllowReadOnly: boolean;
  /** Command patterns that run without asking, unless `denylist` refuses them. */
  allowlist: string[];
  denylist: string[];
  /** Linux only; `OSTREL_SANDBOX` takes precedence. */
  sandbox: LinuxSandboxMode;
  /** Hosts that may be fetched although they are local or private. */
  fetchAllowHosts: string[];
  inputGuard: 'off' | 'log' | 'block';
  outputRedact: boolean;
  knowledgeSearchPerMinute: number;
  alertWebhook: string;
  /** Whether a static file that changed after start is refused, and not only reported. */
  tamperBlock: boolean;
  /** When set, the only default model that is accepted. */
  modelPin: string;
  /** The tools that may be called at all; "mcp" stands for every MCP tool. */
  actionAllowlist: string[];
  /** Absolute once loaded. */
  workspaceRoot: string;
  allowOstrelHome: boolean;
  allowSendOutsideWorkspace: boolean;
  extraWritable: string[];
  /** Paths that may not even be read; `<vh>` stands for the data root. */
  denyRead: string[];
  /** The shared data root and what stays readable in it. Set by the desktop host at run time, never stored. */
  hostOstrelRoot?: string;
  hostReadable?: string[];
}

interface SessionConfig {
  restore: 'last' | 'none';
  /** When a terminal chat starts a new session by itself. */
  reset: { idleMinutes: number; daily: boolean };
  /** Whether direct messages share their channel's main session or get one for each contact. */
  dmScope: 'main' | 'peer';
  crossSessionMessaging: boolean;
  persist: 'sync' | 'async';
}

export interface SkillsConfig {
  disabled: string[];
  /** Skills to use from sources that are off by default. */
  enabled: string[];
  maxInPrompt: number;
  /** Whether reusable procedures are saved as skills. */
  evolve: 'ask' | 'auto' | 'off';
  reload: 'always' | 'turn' | 'manual';
  scanCursorClaude: boolean;
  /** Replaces the built-in skill directories. */
  dirs: string[] | null;
}

export interface LoggingConfig {
  level: 'debug' | 'info' | 'warn' | 'error';
  retentionDays: number;
  llmTrace: boolean;
  llmTraceRedact: boolean;
  toolTrace: boolean;
  toolTraceRedact: boolean;
  toolPreviewMax: number;
  toolDetailMax: number;
  fetchTrace: boolean;
  fetchTraceRedact: boolean;
}

interface UiConfig {
  color: boolean;
  stream: boolean;
  showThinking: boolean;
  language: LanguageSetting;
  /** The system's language. Set by the desktop host at run time, never stored. */
  autoLanguage?: Language;
}

export interface McpServerDef {
  /** Follows from `url` when absent. */
  transport?: McpTransport;
  command?: string;
  args?: string[];
  env?: Record<string, string>;
  cwd?: string;
  url?: string;
  headers?: Record<string, string>;
  enabled?: boolean;
  /** All tools, or the named ones, run without asking. */
  autoApprove?: boolean | string[];
  timeoutMs?: number;
  /** False starts a stdio server outside the command sandbox. */
  sandbox?: boolean;
}

export interface WebSearchConfig {
  enabled: boolean;
  /** Empty chooses the engines from the query. */
  defaultEngines: string[];
  timeoutMs: number;
  maxResults: number;
  useBrowser: boolean;
  browserIdleMs: number;
}

export interface BrowserConfig {
  enabled: boolean;
  executablePath: string;
  headless: boolean;
  maximize: boolean;
  /** "ostrel" for a profile of our own, "system" for the user's, or a path. */
  profile: string;
  profileDirectory: string;
  /** Overrides the directory that follows from `profile`. */
  userDataDir: string;
  idleTimeoutMs: number;
  maxTabs: number;
  rendererProcessLimit: number;
  defaultTimeoutMs: number;
  /** Relative to the workspace. */
  artifactDir: string;
  defaultObserve: boolean;
  /** The debugging port of a running browser to try first; 0 for none. */
  attachPort: number;
}

interface DesktopConfig {
  enabled: boolean;
  /** Relative to the workspace. */
  artifactDir: string;
  defaultObserve: boolean;
  maxNodes: number;
  maxDepth: number;
  idleTimeoutMs: number;
  /** How long to keep looking for the effect of an action. */
  settleMs: number;
}

export interface AsrConfig {
  /** Whether the gateway's speech service is used in place of `model` and `provider`. */
  kessam: boolean;
  /** "browser" uses the browser's own recognition. */
  model: string;
  provider: string;
  language: string;
  enableSpeakerInfo: boolean;
  /** The key held down to talk. */
  hotkey: '' | 'Control' | 'Alt' | 'Shift' | 'Meta';
}

/** The settings that all channel plugins share; each adds its own. Only the bundled ones have defaults. */
export interface PluginConfig extends JsonObject {
  enabled?: boolean;
  /** "ask" puts the question to the person in the chat. */
  approval?: 'deny' | 'ask' | 'allow';
  /** Peers that need no pairing code. */
  allowFrom?: string[];
  pushNotify?: boolean;
  askTimeoutSec?: number;
  model?: string;
}

export interface AppearanceConfig {
  theme: '' | 'dark' | 'light' | 'auto';
  accent: string;
  wallpaper: string;
  windowStyle: '' | 'auto' | 'macos' | 'windows';
  glass: '' | 'auto' | 'on' | 'off';
  fontScale: string | number;
  mermaidCurve: '' | 'elk' | 'stepAfter' | 'stepBefore' | 'step' | 'linear' | 'basis';
}

interface WebConfig {
  host: string;
  port: number;
  /** Generated when empty. */
  token: string;
  open: boolean;
  autoReloadApps: boolean;
  restoreWindows: boolean;
  /** Whether apps are verified in a headless browser or in the open desktop tabs. */
  appVerifyMode: 'cdp' | 'desktop';
  sessionIdleMinutes: number;
  /** Whether the browser is on another machine; "auto" judges by the address it used. */
  remote: 'auto' | boolean;
  /** The tools that apps may call; a trailing `*` matches a prefix. */
  appTools: string[];
  allowedOrigins: string[];
  disabledApps: string[];
  maxUploadMb: number;
  uploadChunkMb: number;
  appearance: AppearanceConfig;
  preview: { trustHtml: boolean };
  /** The server that draws PlantUML diagrams, and so gets their text. Without one they are shown as text. */
  plantumlServer: string;
  market: { enabled: boolean; baseURL: string };
}

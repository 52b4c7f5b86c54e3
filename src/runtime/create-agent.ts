import { resolve } from 'node:path';
import { trustEmbedTools } from '../agent/tools/allowlist.ts';
import type { Tool } from '../agent/tools/tool.ts';
import type { Config, KnowledgeConfig } from '../common/config.ts';
import { deepMerge, type DeepPartial } from '../common/json.ts';
import { withDefaults } from '../platform/foundation/config/defaults.ts';
import { type Logger, NullLogger } from '../platform/foundation/log/logger.ts';
import { ensurePaths, expandHome, getPaths, type Paths } from '../platform/foundation/paths.ts';
import type { AgentHarness } from './harness/contract.ts';
import { createHarness } from './harness/harness.ts';
import type { HarnessOptions, PromptSection } from './harness/options.ts';

type PassedOn = 'memoryProvider' | 'knowledgeProvider' | 'audit' | 'lifecycle' | 'hooks' | 'externalMcp' | 'sessionId';

export interface AgentOptions extends Pick<HarnessOptions, PassedOn> {
  /** The data root: sessions, memory, caches, skills and logs all live under it. */
  home: string;
  /** Another cache directory, so that several agents can share one model catalogue. */
  cacheRoot?: string;
  /** Merged over the built-in defaults, and never written to a file. */
  config?: DeepPartial<Config>;
  /** Merged into the configuration's `knowledge` section. No base is created unless this names a `defaultKb`. */
  knowledge?: DeepPartial<KnowledgeConfig>;
  /** The application's own tools. One that has the name of a built-in tool replaces it. */
  tools?: readonly Tool[];
  /** By default, those that neither change the system itself nor schedule, stream, search the web or drive programs. */
  builtinTools?: HarnessOptions['builtinTools'];
  persona?: string;
  disableSections?: readonly PromptSection[];
  /** Nothing is logged without one. */
  logger?: Logger;
  /** Refreshes the model catalogue daily. Off by default. */
  catalogRefresh?: boolean;
  /** In place of `<home>/skills`. */
  skillDirs?: readonly string[];
  /** Resumes the workspace's latest session. Off by default. */
  restoreLatest?: boolean;
  /** On by default; with false, each turn reloads `<home>/config.json`. */
  frozenConfig?: boolean;
  /** "embed" by default. */
  channel?: string;
}

const EMBED_TOOLS = [
  'read_file',
  'write_file',
  'edit_file',
  'list_dir',
  'grep',
  'fetch',
  'fetch_links',
  'send_file',
  'llm',
  'exec',
  'memory',
  'knowledge',
  'skills',
  'session',
  'message',
  'clarify',
  'plan',
  'reflect',
  'mcp',
  'subagent',
];

function embeddedConfig({ config: given = {}, knowledge, skillDirs }: AgentOptions, paths: Paths): Config {
  const quiet = { session: { persist: 'async' }, skills: { reload: 'turn' } };
  const bases = { knowledge: { ...knowledge, defaultKb: knowledge?.defaultKb ?? '' } };
  const config = withDefaults(deepMerge(deepMerge(quiet, given), bases));
  if (!Array.isArray(config.skills.dirs) && !skillDirs) config.skills.dirs = [paths.skills];
  config.security.workspaceRoot = resolve(expandHome(config.security.workspaceRoot));
  return config;
}

/** An agent for an application of one's own, with everything it keeps under `home`. */
export function createAgent(options: AgentOptions): AgentHarness {
  if (typeof options?.home !== 'string' || !options.home) {
    throw new Error('createAgent: home is required (data root directory; do not use ~/.ostrel)');
  }
  const {
    home,
    cacheRoot,
    tools = [],
    persona = '',
    disableSections = [],
    memoryProvider,
    knowledgeProvider,
  } = options;
  const paths = { ...getPaths(home), ...(cacheRoot && { cache: cacheRoot }) };
  ensurePaths(paths);
  trustEmbedTools([...tools, memoryProvider?.tool, knowledgeProvider?.tool]);

  return createHarness({
    config: embeddedConfig(options, paths),
    paths,
    logger: options.logger ?? new NullLogger(),
    channel: options.channel ?? 'embed',
    sessionId: options.sessionId,
    restoreLatest: options.restoreLatest === true,
    externalMcp: options.externalMcp,
    hooks: options.hooks,
    extraTools: tools,
    builtinTools: options.builtinTools ?? EMBED_TOOLS,
    frozenConfig: options.frozenConfig !== false,
    promptExtra: { persona, disableSections },
    memoryProvider,
    knowledgeProvider,
    audit: options.audit,
    lifecycle: options.lifecycle,
    catalogRefresh: options.catalogRefresh === true,
    skillDirsOverride: Array.isArray(options.skillDirs) ? options.skillDirs : null,
  });
}

/*
 * Describes the server's state in two nested sizes. `RuntimeBlock` holds what changes while the
 * server runs, and `SystemOverview` extends it with facts about the installation, so a field added
 * to the block appears in the overview too. The row types are private and are reached only through
 * these two.
 */
import type { AppListEntry } from '../../app-list.ts';
import type { MemoryTarget } from '../../memory.ts';
import type { McpServerStatus } from '../../mcp.ts';
import type { PluginListItem } from '../../plugin.ts';
import type { ProcessView } from '../../process-view.ts';
import type { SubagentSnapshot } from '../../subagent.ts';
import type { ContextFigures } from './turn.ts';

interface JobRow {
  id: string;
  command: string;
  cwd: string;
  pid: number | null;
  status: 'running' | 'exited' | 'killed';
  code: number | null;
  /**
   * Missing values are null in this row except for `endAt`, so test that one against 0.
   */
  signal: string | null;
  startAt: number;
  /** 0 while it runs. */
  endAt: number;
  sessionId: string;
  channel: string;
  outputBytes: number;
}

/**
 * The context figures are inherited, so each open session reports how full its window is.
 */
interface OpenSessionRow extends ContextFigures {
  sid: string;
  displayTitle: string;
  busy: boolean;
  channel: string;
  model: string;
  /** The number of its watchers. */
  clients: number;
}

/** What the server is doing right now. */
export interface RuntimeBlock {
  memory: { rss: number; heapUsed: number };
  jobs: JobRow[];
  services: { name: string; pid: number | null; channels: number; stopping: boolean }[];
  /**
   * The `result` is left out of each snapshot, and `parentSid` is added to tie the sub-agent to
   * the session it belongs to.
   */
  subagents: (Omit<SubagentSnapshot, 'result'> & { parentSid: string })[];
  processes: ProcessView[];
  sessionsDetail: OpenSessionRow[];
  sessions: { open: number; busy: number };
  restart: { pending: boolean; executing: boolean; queuedMs: number; idle: boolean; supported: boolean };
  serverTime: string;
  uptimeMs: number;
}

interface Tally {
  total: number;
  enabled: number;
}

/** The runtime block, with the installation around it. */
export interface SystemOverview extends RuntimeBlock {
  version: string;
  node: string;
  platform: string;
  timezone: string;
  /** Positive east of Greenwich. */
  timezoneOffsetMin: number;
  workspaceRoot: string;
  ostrelHome: string;
  /**
   * Narrows the inherited field rather than replacing it: `open` and `busy` must stay, or the
   * interface would no longer extend `RuntimeBlock`.
   */
  sessions: RuntimeBlock['sessions'] & { history: number };
  memStore: Record<MemoryTarget, { count: number; secondary: number; used: number; limit: number; pct: number }>;
  tasks: Tally & { running: string | null };
  skills: Tally & { maxInPrompt: number; items: { name: string; sourceDir: string; enabled: boolean }[] };
  apps: Tally & {
    /**
     * `bundled` is not part of the picked list entry, so whoever builds these items has to add it.
     */
    items: (Pick<AppListEntry, 'name' | 'title' | 'icon' | 'enabled' | 'window'> & { bundled: boolean })[];
  };
  plugins: PluginListItem[];
  pluginsSummary: Tally & { running: number };
  mcp: McpServerStatus[];
  mcpSummary: { total: number; connected: number; error: number };
  /** The diagnostic report: facts about the installation, and what should be mended. */
  header: string[];
  issues: string[];
}

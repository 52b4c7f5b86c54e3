/*
 * Collects what is shown about the running system, in two sizes. The runtime block is a small
 * snapshot of memory, jobs, sub-agents, processes and sessions; the full payload starts from that
 * block and adds stored memory, skills, apps, plugins and the doctor's report. The figures are
 * read at the moment of the call, mostly from the core and the sources handed in, while the job
 * list is a shared import. `broadcastRuntime` sends the small block to everybody.
 */
import { createMemory } from '../../../agent/memory/store.ts';
import { ostrelOwnRoots, resolveSkillDirs } from '../../../agent/skills/dirs.ts';
import { isOstrelApp, isSkillEnabled, loadSkills } from '../../../agent/skills/loader.ts';
import type { AppListEntry } from '../../../common/app-list.ts';
import type { MemoryListing } from '../../../common/memory.ts';
import type { RuntimeBlock, SystemOverview } from '../../../common/protocol/payloads/system-info.ts';
import type { SkillListItem } from '../../../common/protocol/payloads/system.ts';
import { clip } from '../../../common/shorten.ts';
import { nowIso } from '../../../common/time.ts';
import { sharedJobs } from '../../../features/exec/jobs.ts';
import type { WebRestarter } from '../../../platform/foundation/restart/restarter.ts';
import { isInside } from '../../../platform/security/canonical-path.ts';
import { doctorReport } from '../../../runtime/doctor.ts';
import { maxSkillsInPrompt } from '../../../runtime/harness/skill-shelf.ts';
import type { Tasks } from '../automation/tasks.ts';
import type { Core } from '../core.ts';
import type { Sessions } from '../sessions/sessions.ts';
import { sessionContextUsage, slotChannel } from '../sessions/slot.ts';
import type { Processes } from './processes.ts';

export interface SystemInfo {
  /** Reads next to nothing from disk, so it may be polled. */
  buildRuntimeBlock(): RuntimeBlock;
  buildSystemInfoPayload(): SystemOverview;
  broadcastRuntime(): void;
}

export interface SystemSources {
  sessions: Sessions;
  tasks: Tasks;
  processes: Processes;
  restarter: WebRestarter | undefined;
  getApps: () => AppListEntry[];
  listServices: () => RuntimeBlock['services'];
  listPlugins: () => SystemOverview['plugins'];
  mcpStatusList: () => SystemOverview['mcp'];
}

/**
 * Sent when there is no restarter; `supported` being false tells the client that a restart cannot
 * be asked for.
 */
const NO_RESTART = { pending: false, executing: false, queuedMs: 0, idle: true, supported: false };

const count = <T>(items: readonly T[], test: (item: T) => boolean) => items.filter(test).length;
/**
 * Three items of which one is disabled give `{ total: 3, enabled: 2 }`.
 */
const tally = (items: readonly { enabled: boolean }[]) => ({
  total: items.length,
  enabled: count(items, ({ enabled }) => enabled),
});

export function createSystemInfo(core: Core, sources: SystemSources): SystemInfo {
  const { paths, settings, endpoint, bus, lifetime } = core;
  const { sessions, tasks, processes, restarter } = sources;

  function buildRuntimeBlock(): RuntimeBlock {
    const { rss, heapUsed } = process.memoryUsage();
    // One copy serves the sub-agents, the details and the counts below, so they describe the same
    // set of sessions.
    const open = [...sessions.slots.table.values()];
    // A sub-agent's result is dropped and its error clipped to 160 characters, which keeps down
    // the size of a block that may be sent often. Listing the processes also brings their registry
    // up to date, so building this block has a side effect.
    return {
      memory: { rss, heapUsed },
      jobs: jobRows(),
      services: sources.listServices(),
      subagents: open.flatMap(({ sid, harness }) =>
        harness.supervisor
          .list()
          .map(({ result, error, ...child }) => ({ ...child, parentSid: sid, error: clip(error, 160) })),
      ),
      processes: processes.syncRegisteredProcesses(),
      sessionsDetail: open.map((slot) => ({
        sid: slot.sid,
        displayTitle: sessions.views.displayTitle(slot),
        busy: slot.busy,
        channel: slotChannel(slot),
        model: slot.harness.model,
        ...sessionContextUsage(slot),
        clients: slot.clients.size,
      })),
      sessions: { open: open.length, busy: count(open, ({ busy }) => busy) },
      restart: restarter ? { ...restarter.status(), supported: true } : NO_RESTART,
      serverTime: nowIso(),
      uptimeMs: Date.now() - endpoint.startedAt,
    };
  }

  function buildSystemInfoPayload(): SystemOverview {
    const { config, i18n, workspaceRoot } = settings;
    const runtime = buildRuntimeBlock();
    const { memory, user } = createMemory(paths, config).dump();
    // An app counts as bundled when its directory lies outside `paths.apps`. The directory itself
    // is not passed on.
    const apps = sources.getApps().map(({ name, title, icon, enabled, window, dir }) => ({
      name,
      title,
      icon,
      enabled,
      window,
      bundled: !isInside(dir, paths.apps),
    }));
    const plugins = sources.listPlugins();
    const mcp = sources.mcpStatusList();
    // The order of the spreads matters: `sessions` comes after the runtime block, whose `sessions`
    // it replaces with the same counts plus `history`, and a field of the doctor's report would
    // win over an equal one above it. The offset is negated because `getTimezoneOffset` counts
    // westwards: for UTC+2 it returns -120, and 120 is sent.
    return {
      version: endpoint.version,
      node: process.version,
      platform: `${process.platform} ${process.arch}`,
      timezone: Intl.DateTimeFormat().resolvedOptions().timeZone || process.env.TZ || 'UTC',
      timezoneOffsetMin: -new Date().getTimezoneOffset(),
      workspaceRoot,
      ostrelHome: paths.root,
      ...runtime,
      sessions: { ...runtime.sessions, history: sessions.listing.allRows().length },
      memStore: { memory: memoryUse(memory), user: memoryUse(user) },
      tasks: { ...tally(tasks.store.list()), running: tasks.runningId },
      skills: skillsOverview(core),
      apps: { ...tally(apps), items: apps },
      plugins,
      pluginsSummary: { ...tally(plugins), running: count(plugins, ({ running }) => running) },
      mcp,
      mcpSummary: {
        total: mcp.length,
        connected: count(mcp, ({ status }) => status === 'connected'),
        error: count(mcp, ({ status }) => status === 'error'),
      },
      ...doctorReport({ config, paths, i18n, mcpStatus: mcp }),
    };
  }

  return {
    buildRuntimeBlock,
    buildSystemInfoPayload,
    broadcastRuntime() {
      // Nothing is gathered or sent once the server is closing.
      if (!lifetime.closing) bus.broadcastAll({ e: 'system_runtime', ...buildRuntimeBlock() });
    },
  };
}

/**
 * Passes on the size of a job's output but not the output. A child without a process id is given
 * as null.
 */
function jobRows(): RuntimeBlock['jobs'] {
  return sharedJobs
    .list()
    .map(({ id, command, cwd, child, status, code, signal, startAt, endAt, sessionId, channel, buf }) => ({
      id,
      command: clip(command, 120),
      cwd,
      pid: child.pid ?? null,
      status,
      code,
      signal,
      startAt,
      endAt,
      sessionId,
      channel,
      outputBytes: buf.totalLen,
    }));
}

/**
 * Without a listing each figure is 0, so the client needs no special case for it.
 */
function memoryUse(listing: MemoryListing | undefined): SystemOverview['memStore']['memory'] {
  const { entries = [], secondary = [], used = 0, limit = 0, pct = 0 } = listing ?? {};
  return { count: entries.length, secondary: secondary.length, used, limit, pct };
}

/** The skills on disk, without those that are apps. */
export function listSkills({ paths, settings: { config, workspaceRoot } }: Core): SkillListItem[] {
  const ownRoots = ostrelOwnRoots(paths, workspaceRoot);
  return loadSkills(resolveSkillDirs(paths, workspaceRoot, config.skills))
    .filter((skill) => !isOstrelApp(skill, ownRoots))
    .map(({ name, description, sourceDir, category }) => {
      // The switch is looked up by name and directory together, not by name alone.
      return { name, description, sourceDir, category, enabled: isSkillEnabled({ name, sourceDir }, config.skills) };
    });
}

function skillsOverview(core: Core): SystemOverview['skills'] {
  // The second `map` drops the description and category and makes a new array, so sorting in place
  // disturbs nobody.
  const items = listSkills(core)
    .map(({ name, sourceDir, enabled }) => ({ name, sourceDir, enabled }))
    .sort((a, b) => a.name.localeCompare(b.name));
  return { ...tally(items), maxInPrompt: maxSkillsInPrompt(core.settings.config.skills), items };
}

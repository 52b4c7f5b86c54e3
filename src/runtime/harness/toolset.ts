/*
 * Decides which tools the agent gets and puts them into a fresh registry. `ownTools` lists the
 * candidates, with false or undefined where one is switched off; `buildRegistry` drops those gaps,
 * applies the `builtinTools` allowance and adds the host's extra tools. Building also reaches
 * beyond the registry: when a feature is off, the shared search browser, browser or desktop driver
 * is told to close.
 */
import { createSkillsTool } from '../../agent/skills/tool.ts';
import { ToolRegistry } from '../../agent/tools/registry.ts';
import type { Tool } from '../../agent/tools/tool.ts';
import { sharedBrowserSessions } from '../../features/browser/sessions.ts';
import { createBrowserTool } from '../../features/browser/tool.ts';
import { createDesktopTool } from '../../features/computer/desktop-tool.ts';
import { desktopPlatformSupported, sharedDesktopSessions } from '../../features/computer/platform.ts';
import { createClarifyTool } from '../../features/dialogue/clarify-tool.ts';
import { createMessageTool } from '../../features/dialogue/message-tool.ts';
import { createPlanTool, createReflectTool } from '../../features/dialogue/plan-tools.ts';
import { createSessionTool } from '../../features/dialogue/session-tool.ts';
import { createSubagentTool } from '../../features/dialogue/subagent-tool.ts';
import { createHooksTool } from '../../features/automation/hooks-tool.ts';
import { createTasksTool } from '../../features/automation/tasks-tool.ts';
import { createMcpTool } from '../../features/mcp/tool.ts';
import { createLiveTool } from '../../features/media/live-tool.ts';
import { closeSearchBrowser } from '../../features/search/search-browser.ts';
import { createWebSearchTool, isWebSearchEnabled } from '../../features/search/search-tool.ts';
import { builtinTools } from '../builtin-tools.ts';
import { subagentCapable } from './children.ts';
import { createOstrelTool } from '../ostrel/tool.ts';
import type { AgentHarness } from './contract.ts';
import type { HarnessOptions } from './options.ts';
import { buildSessionApi } from './session-api.ts';

/** A new registry for the harness's current configuration. */
export function buildRegistry(harness: AgentHarness, options: HarnessOptions): ToolRegistry {
  const allowed = options.builtinTools ?? 'all';
  // A list allows the tools it names, an unset option allows all, and any string other than `all`
  // allows none.
  const isAllowed = ({ name }: Tool) => (typeof allowed === 'string' ? allowed === 'all' : allowed.includes(name));
  // Not awaited, because the registry is built synchronously.
  if (!isWebSearchEnabled(harness.config)) void closeSearchBrowser();
  // The gaps have to go before `isAllowed` runs, since it destructures its argument and would
  // throw on undefined.
  const own = ownTools(harness, options).filter((tool) => !!tool);
  // Extra tools do not pass through `isAllowed`, so an empty `builtinTools` list still leaves them
  // in.
  return new ToolRegistry().registerAll(own.filter(isAllowed)).registerAll(options.extraTools ?? []);
}

/** Tools read the harness when they are called, so they act on its current state even from an older registry. */
function ownTools(harness: AgentHarness, options: HarnessOptions): (Tool | false | undefined)[] {
  // `config` and `i18n` are fixed at this point and decide which tools exist. What a tool needs at
  // call time goes through a getter such as `getI18n`; a plain value in its place would go stale
  // after a reload.
  const { paths, logger, i18n, config } = harness;
  const getI18n = () => harness.i18n;
  const getApi = () => buildSessionApi(harness, options.hooks);
  return [
    ...builtinTools(i18n),
    harness.memory.tool,
    knowledgeTool(harness, options),
    createSkillsTool(paths, logger, {
      // The module is imported when an edit first runs, not when the registry is built.
      runEditFile: async (...args) => (await import('../../features/workspace/edit-file.ts')).runEditFile(...args),
      getSkills: () => harness.skills,
      reloadSkills: harness.reloadSkills,
      getI18n,
      getDisabled: () => harness.config.skills.disabled,
      getEnabled: () => harness.config.skills.enabled,
      getSecurity: () => harness.security,
    }),
    createOstrelTool({ harness, hooks: options.hooks ?? {}, getMcp: () => harness.mcp }),
    createTasksTool(paths, { getI18n }),
    createHooksTool(paths, { getI18n }),
    createSessionTool({ getI18n, getApi }),
    createMessageTool({ getI18n }),
    createLiveTool({ getI18n, getMcp: () => harness.mcp }),
    isWebSearchEnabled(config) && createWebSearchTool({ getI18n, getConfig: () => harness.config }),
    config.agent.clarify !== false && createClarifyTool({ getI18n }),
    config.agent.planning !== false && createPlanTool({ getI18n, getApi }),
    config.agent.planning !== false && createReflectTool({ getI18n, getApi }),
    browserTool(harness),
    desktopTool(harness),
    createMcpTool({
      getManager: () => harness.mcp,
      getI18n,
      configPath: paths.config,
      reloadConfig: harness.reloadConfig,
    }),
    subagentCapable(config, options) && createSubagentTool({ getI18n, getSupervisor: () => harness.supervisor }),
  ];
}

/** A reload closes a kernel that the host did not supply, so a turn that is under way goes on with the new one. */
function knowledgeTool(harness: AgentHarness, { knowledgeProvider, subagentBrief }: HarnessOptions): Tool | undefined {
  const tool = harness.knowledge?.tool;
  // A tool from the host's provider is returned as it is, except in a sub-agent, where it gets the
  // same wrapper as the harness's own.
  if (!tool || (knowledgeProvider && !subagentBrief)) return tool;
  // Only the handler is looked up at call time; the name, description and parameters stay those of
  // the build. If a reload has switched knowledge off, the call falls back to the tool captured
  // above.
  return { ...tool, handler: (args, ctx) => (harness.knowledge?.tool ?? tool).handler(args, ctx) };
}

/** The process has one browser, which follows the settings of the session that starts it. */
function browserTool(harness: AgentHarness): Tool | undefined {
  const getConfig = () => harness.config.browser;
  // Only an explicit false switches the browser off; an unset value leaves it on.
  if (getConfig().enabled !== false) return createBrowserTool({ getI18n: () => harness.i18n, getConfig });
  void sharedBrowserSessions.closeBrowser();
  return undefined;
}

/** Its one desktop driver follows the harness that was built last. */
function desktopTool(harness: AgentHarness): Tool | undefined {
  const getConfig = () => harness.config.desktop;
  // Set before the check below, so the shared sessions read this harness's settings even when it
  // gets no desktop tool.
  sharedDesktopSessions.setGetConfig(getConfig);
  if (getConfig().enabled !== false && desktopPlatformSupported()) {
    return createDesktopTool({ getI18n: () => harness.i18n, getConfig });
  }
  // Reached when the desktop is switched off and also when the platform has no support for it.
  void sharedDesktopSessions.closeDriver();
  return undefined;
}

import { createMemory } from '../../../agent/memory/store.ts';
import { createToolContext, type ToolContext } from '../../../agent/tools/context.ts';
import type { ToolRegistry } from '../../../agent/tools/registry.ts';
import type { Tool } from '../../../agent/tools/tool.ts';
import { errorMessage } from '../../../common/errors.ts';
import { asTexts } from '../../../common/json.ts';
import { createWebSearchTool, isWebSearchEnabled } from '../../../features/search/search-tool.ts';
import { APP_TOOLS } from '../../../platform/foundation/config/default-lists.ts';
import { setConfigValue } from '../../../platform/foundation/config/store.ts';
import { createLLM } from '../../../platform/llm/client.ts';
import { defaultRegistry } from '../../../runtime/builtin-tools.ts';
import type { Core } from '../core.ts';

/** What the calls of all apps share. Each call works on a copy of `context`. */
interface AppRuntime {
  registry: ToolRegistry;
  context: ToolContext;
}

/** A service that lends apps its tools, as the hook engine, the MCP manager and the knowledge bases do. */
interface AppToolSource {
  /** Asked whenever the runtime is built. `release` runs when that runtime is discarded and its last call has ended. */
  lend(context: ToolContext): { tools: readonly Tool[]; release?: () => unknown };
  /** For tools that appear some time after the start: how their names begin, and when they are all there. */
  late?: { prefix: string; ready(): Promise<unknown> };
}

/** The tools that apps call directly, without a model's turn. */
export interface AppTools {
  appToolAllowed(this: void, name: string): boolean;
  /** Adds the tool to the allow list for good. */
  grantAppTool(name: string): void;
  /** Runs `work` on a runtime that has the tool, if anything has. The runtime stays whole until the work ends. */
  withAppRuntime<T>(this: void, name: string, work: (runtime: AppRuntime) => Promise<T>): Promise<T>;
  /** The next call builds a new runtime. */
  discardAppRuntime(): void;
  addSource(source: AppToolSource): void;
}

/** Control of the computer is never an app's: it runs only through a chat turn's own approval. */
export function isBarredToApps(name: string): boolean {
  return name === 'desktop' || name.startsWith('desktop.');
}

export function createAppTools({ settings, paths, logger, lifetime }: Core): AppTools {
  const sources: AppToolSource[] = [];
  let current: ReturnType<typeof build> | undefined;

  function allowList(): readonly string[] {
    const { appTools } = settings.config.web;
    return Array.isArray(appTools) ? asTexts(appTools) : APP_TOOLS;
  }

  function build() {
    const { config, i18n } = settings;
    const context = createToolContext({
      security: settings.createSecurity(),
      logger,
      i18n,
      llm: createLLM(config, logger, { paths }),
      getConfig: () => settings.config,
      getPaths: () => paths,
      channel: 'web',
      structuredOutput: true,
    });
    const loans = sources.map((source) => source.lend(context));
    const registry = defaultRegistry(i18n)
      .register(createMemory(paths, config, logger).tool)
      .registerAll(loans.flatMap(({ tools }) => tools));
    if (isWebSearchEnabled(config)) {
      registry.register(createWebSearchTool({ getI18n: () => i18n, getConfig: () => settings.config }));
    }
    return { registry, context, loans, calls: new Set<Promise<unknown>>() };
  }

  function getAppRuntime() {
    return (current ??= build());
  }

  function discardAppRuntime(): void {
    if (!current) return;
    const { loans, calls } = current;
    current = undefined;
    for (const { release } of loans) if (release) lifetime.background(() => Promise.allSettled(calls).then(release));
  }

  settings.onReload(discardAppRuntime);
  lifetime.onClose(discardAppRuntime);

  return {
    appToolAllowed: (name) =>
      !isBarredToApps(name) &&
      allowList().some((entry) => (entry.endsWith('*') ? name.startsWith(entry.slice(0, -1)) : entry === name)),
    grantAppTool(name) {
      // A name that ends in a star would be read back as a pattern, which is more than the user was asked.
      if (allowList().includes(name) || name.endsWith('*')) return;
      try {
        setConfigValue(paths.config, 'web.appTools', [...allowList(), name]);
        settings.reloadServerConfig();
      } catch (error) {
        logger.warn('app_perm grant failed', { name, error: errorMessage(error) });
      }
    },
    async withAppRuntime(name, work) {
      const late = sources.find((source) => source.late && name.startsWith(source.late.prefix))?.late;
      if (late) {
        await late.ready();
        if (!current?.registry.has(name)) discardAppRuntime();
      }
      const runtime = getAppRuntime();
      const call = work(runtime);
      runtime.calls.add(call);
      return call.finally(() => runtime.calls.delete(call));
    },
    discardAppRuntime,
    addSource(source) {
      sources.push(source);
      discardAppRuntime();
    },
  };
}

import type { ToolRegistry } from '../../agent/tools/registry.ts';
import { errorMessage } from '../../common/errors.ts';
import { createSharedMcp } from '../../features/mcp/shared.ts';
import { EVENTS } from '../../platform/foundation/log/events.ts';
import type { AgentHarness } from './contract.ts';
import type { HarnessOptions } from './options.ts';

/** A harness's MCP servers: those of its host, or else its own. Their tools join the registry as they connect. */
export function linkMcp({ externalMcp, logger, paths }: HarnessOptions) {
  const own = createSharedMcp({ logger, ostrelHome: paths.root });
  const source = externalMcp ?? own;
  let registered = Promise.resolve();

  function rebuildMcp(harness: AgentHarness): void {
    const { registry, config } = harness;
    const register = (into: ToolRegistry) =>
      into.registerAll(source.getManager()?.agentTools(() => harness.i18n) ?? []);
    void own.close();
    registered = (async () => {
      void source.reload(config);
      // A turn fixes its tools right after its reload, and must not lose those of servers that stay connected.
      register(registry);
      await source.ready();
      if (harness.registry === registry) register(registry);
    })().catch((error: unknown) => logger.warn(EVENTS.tool.error, { name: 'mcp', error: errorMessage(error) }));
  }

  return { rebuildMcp, getManager: source.getManager, ready: () => registered, close: own.close };
}

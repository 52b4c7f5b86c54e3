/*
 * Wraps one shared MCP manager for the server: its status goes out over the bus, its tools are
 * lent to the app tools, and its stdio servers are listed as processes. The manager is looked up
 * anew at each use, and while there is none the lists are simply empty. A stop or restart from the
 * process list ends in `announce`, which discards the app runtime before it broadcasts the new
 * status.
 */
import type { McpServerStatus } from '../../../common/mcp.ts';
import { MCP_TOOL_PREFIX } from '../../../features/mcp/server-tools.ts';
import { createSharedMcp } from '../../../features/mcp/shared.ts';
import type { AppTools } from '../apps/app-tools.ts';
import type { Core } from '../core.ts';
import type { ProcessSource } from '../system/processes.ts';

export type ServerMcp = ReturnType<typeof createServerMcp>;

/** The one set of MCP connections that all sessions and apps share. */
export function createServerMcp({ logger, paths, bus }: Core, appTools: AppTools) {
  const shared = createSharedMcp({ logger, ostrelHome: paths.root, onReload: announce });
  const mcpStatusList = (): McpServerStatus[] => shared.getManager()?.status() ?? [];
  const mcpEvent = () => ({ e: 'mcp', servers: mcpStatusList() }) as const;

  /** After connections have come or gone. */
  function announce(): void {
    appTools.discardAppRuntime();
    bus.broadcastAll(mcpEvent());
  }

  async function reconnect(name?: string): Promise<void> {
    // Without a manager the optional call below does nothing, so the shared set-up is awaited
    // first.
    await shared.ready();
    await shared.getManager()?.reconnect(name);
  }

  const processes: ProcessSource = (t) =>
    mcpStatusList()
      .filter(({ transport, status }) => transport === 'stdio' && ['connected', 'connecting', 'error'].includes(status))
      .map(({ name, status, pid }) => ({
        id: `mcp:${name}`,
        kind: 'mcp',
        title: t('web.proc.mcp', { name }),
        role: t('web.proc.mcpRole'),
        pid: pid || null,
        status: status === 'error' ? 'error' : 'running',
        canStop: status !== 'error',
        // With no client the chain yields undefined, and nothing is announced.
        stop: () => shared.getManager()?.getServer(name)?.client?.close().then(announce),
        canRestart: true,
        restart: () => reconnect(name).then(announce),
      }));

  appTools.addSource({
    lend: ({ i18n }) => ({ tools: shared.getManager()?.agentTools(() => i18n) ?? [] }),
    late: { prefix: MCP_TOOL_PREFIX, ready: shared.ready },
  });

  return { ...shared, mcpStatusList, mcpEvent, reconnect, announce, processes };
}

/*
 * Keeps one entry per configured MCP server and connects, lists, calls and closes through it.
 * Connecting puts a fresh client into the entry before anything is awaited, then fills in the
 * tools it lists; a call looks the entry up again and so reaches whichever client is current.
 * Overlapping reconnects are told apart by comparing the client in the entry with their own. Once
 * closeAll has run, no server is connected again.
 */
import type { Tool } from '../../agent/tools/tool.ts';
import type { Config, McpServerDef } from '../../common/config.ts';
import { errorMessage } from '../../common/errors.ts';
import type { JsonObject } from '../../common/json.ts';
import type { McpServerStatus } from '../../common/mcp.ts';
import { resolveMcpTransport } from '../../platform/foundation/config/mcp-transport.ts';
import type { Logger } from '../../platform/foundation/log/logger.ts';
import { createSecurity } from '../../platform/security/policy.ts';
import { createMcpClient, type McpCallResult, type McpClient } from './client.ts';
import { describeTool, type GetI18n, type McpToolInfo, toAgentTool, withOwnNames } from './server-tools.ts';
import type { McpSandbox } from './transports/stdio.ts';

interface McpServerEntry {
  readonly name: string;
  readonly def: McpServerDef;
  client?: McpClient;
  /** As of the last listing. */
  tools: McpToolInfo[];
  /** Of the last attempt to connect and list. */
  error: string;
}

/** The configured servers of one configuration. Another configuration means another manager. */
export interface McpManager {
  readonly enabled: boolean;
  /** Connects all enabled servers at once. One that fails only marks its own entry. */
  start(): Promise<McpServerStatus[]>;
  /** Closes and connects again the named server, or every enabled one. */
  reconnect(name?: string): Promise<McpServerStatus[]>;
  status(): McpServerStatus[];
  getServer(name: string): McpServerEntry | null;
  listTools(name?: string): McpToolInfo[];
  /** Fails when the server is unknown or not connected. */
  callTool(server: string, tool: string, args?: JsonObject): Promise<McpCallResult>;
  /** They look their server up at each call, so they outlast a reconnect. */
  agentTools(getI18n?: GetI18n): Tool[];
  closeAll(): Promise<void>;
}

export interface McpManagerOptions {
  config: Pick<Config, 'mcp' | 'security'> & { ostrelHome?: string };
  logger?: Logger;
  version?: string;
}

export function createMcpManager({ config, logger, version }: McpManagerOptions): McpManager {
  const enabled = config.mcp.enabled !== false;
  // The order of the configuration carries over to statuses, tools and reconnects. A null
  // definition becomes an empty one.
  const entries = Object.entries(config.mcp.servers ?? {}).map(([name, def]): McpServerEntry => ({
    name,
    def: def ?? {},
    tools: [],
    error: '',
  }));
  const entryEnabled = ({ def }: McpServerEntry) => enabled && def.enabled !== false;
  const getServer = (name: string) => entries.find((entry) => entry.name === name) ?? null;
  let closed = false;

  function knownServer(name: string): McpServerEntry {
    const entry = getServer(name);
    if (!entry) throw new Error(`unknown MCP server: ${name}`);
    return entry;
  }

  function sandbox(): McpSandbox {
    const { denyRead, denyWrite } = createSecurity(config).sandboxRoots();
    const workspace = config.security.workspaceRoot || process.cwd();
    return { workspace, denyReads: denyRead, denyWrites: denyWrite, logsDir: logger?.dir };
  }

  async function connectServer(entry: McpServerEntry): Promise<void> {
    // Everything up to storing the client runs without an await, so closeAll either stops this
    // call here or finds its client in the entry.
    if (closed) return;
    const { name: server, def } = entry;
    const options = { logger, timeoutMs: config.mcp.timeoutMs, clientVersion: version, sandbox: sandbox() };
    const client = createMcpClient(server, def, options);
    // Closed in the same step in which it is replaced, so that overlapping reconnects leave no process behind.
    void entry.client?.close();
    Object.assign(entry, { client, tools: [], error: '' });
    try {
      // Without a connection entry.error stays empty, and status() takes the message from the
      // client if that is in error.
      if (!(await client.connect())) return;
      const listed = await client.listTools();
      // A reconnect has replaced this client while it was listing; its tools must not overwrite
      // those of the successor.
      if (entry.client !== client) return;
      entry.tools = withOwnNames(listed.map((tool) => describeTool(server, tool)));
      logger?.info('mcp.tools', { server, count: listed.length });
    } catch (error) {
      // Closing a client can make its pending connect or listing fail. That error must not land in
      // the entry, which may already belong to a successor.
      if (client.status === 'closed') return;
      entry.error = errorMessage(error);
      logger?.warn('mcp.error', { server, error: entry.error });
    }
  }

  function status(): McpServerStatus[] {
    return entries.map((entry) => {
      const { name, def, client, error, tools } = entry;
      return {
        name,
        transport: resolveMcpTransport(def),
        enabled: entryEnabled(entry),
        status: entryEnabled(entry) ? (client?.status ?? 'idle') : 'disabled',
        error: error || (client?.status === 'error' ? client.lastError : ''),
        toolCount: tools.length,
        pid: client?.pid ?? 0,
      };
    });
  }

  async function callTool(server: string, tool: string, args?: JsonObject): Promise<McpCallResult> {
    const { client, error } = knownServer(server);
    if (client?.status === 'connected') return client.callTool(tool, args);
    throw new Error(`MCP server "${server}" is not connected${error && `: ${error}`}`);
  }

  return {
    enabled,
    status,
    getServer,
    callTool,
    async start() {
      await Promise.all(entries.filter(entryEnabled).map(connectServer));
      return status();
    },
    async reconnect(name) {
      // An unknown name throws before any connection is touched. An empty name means every enabled
      // server, one after another; a named server that is disabled is skipped.
      for (const entry of (name ? [knownServer(name)] : entries).filter(entryEnabled)) await connectServer(entry);
      return status();
    },
    // Tools stay listed after their server has died, until the next attempt to connect empties the
    // list.
    listTools: (name) => entries.filter((entry) => !name || entry.name === name).flatMap(({ tools }) => tools),
    agentTools: (getI18n) =>
      entries.flatMap(({ def, tools }) => tools.map((tool) => toAgentTool(tool, def, callTool, getI18n))),
    async closeAll() {
      // Set before the clients close, so a reconnect that is still working through its list starts
      // no further server.
      closed = true;
      await Promise.allSettled(entries.map(async ({ client }) => client?.close()));
    },
  };
}

/*
 * Speaks JSON-RPC with one MCP server over stdio, streamable HTTP or the older SSE transport. Each
 * request gets a number and waits in `pending` until the transport hands back a message with that
 * id, the time runs out, or the connection fails or closes. connect() has to succeed before tools
 * are listed or called, as it makes the transport and performs the handshake. `status` is shared
 * by all of this, and once it is 'closed' it never changes again.
 */
import type { McpServerDef } from '../../common/config.ts';
import { errorMessage } from '../../common/errors.ts';
import { asList, asRecord, asText, isRecord, type JsonObject } from '../../common/json.ts';
import type { McpClientStatus } from '../../common/mcp.ts';
import type { ImagePart } from '../../common/message/record.ts';
import { resolveMcpTransport } from '../../platform/foundation/config/mcp-transport.ts';
import type { Logger } from '../../platform/foundation/log/logger.ts';
import { flattenMcpContent } from './flatten.ts';
import { legacySseTransport, streamableHttpTransport } from './transports/http.ts';
import { type McpSandbox, stdioTransport } from './transports/stdio.ts';
import type { Transport, TransportOwner } from './transports/transport.ts';

export const MCP_PROTOCOL_VERSION = '2025-06-18';

const DEFAULT_TIMEOUT_MS = 30_000;
/**
 * Bounds listTools() against a server that returns a next cursor for ever.
 */
const MAX_TOOL_PAGES = 100;
const METHOD_NOT_FOUND = -32601;

export interface McpClientOptions {
  logger?: Logger;
  /** For each request, unless the definition has its own. */
  timeoutMs?: number;
  clientVersion?: string;
  sandbox?: McpSandbox;
}

export interface McpCallResult {
  content: string;
  isError: boolean;
  media?: ImagePart[];
}

/** A tool as its server describes it. */
export type McpToolDefinition = JsonObject & { name: string };

export type McpClient = ReturnType<typeof createMcpClient>;

interface Pending extends PromiseWithResolvers<unknown> {
  timer: NodeJS.Timeout;
}

/** One connection to one server. Nothing restarts by itself, and a closed client is not used again. */
export function createMcpClient(name: string, def: McpServerDef, options: McpClientOptions = {}) {
  const { logger, clientVersion = '0.0.0', sandbox } = options;
  // Zero counts as not set and falls through to the next value.
  const timeoutMs = def.timeoutMs || options.timeoutMs || DEFAULT_TIMEOUT_MS;
  const transport = resolveMcpTransport(def);
  const pending = new Map<unknown, Pending>();
  const isClosed = () => status === 'closed';
  let status: McpClientStatus = 'idle';
  let lastError = '';
  let serverInfo: JsonObject | null = null;
  // Offered at first, then replaced by the version the server answers with. A later attempt offers
  // the replaced one.
  let protocolVersion = MCP_PROTOCOL_VERSION;
  let lastId = 0;
  let wire: Transport | undefined;

  function createTransport(): Transport {
    // The version is passed as a function because it can change after the transport is made.
    const owner: TransportOwner = { timeoutMs, protocolVersion: () => protocolVersion, handleMessage, fail };
    if (transport === 'stdio') return stdioTransport(def, owner, { name, logger, sandbox });
    if (transport === 'http') return streamableHttpTransport(def, owner);
    if (transport === 'sse') return legacySseTransport(def, owner);
    throw new Error(`unknown transport: ${transport}`);
  }

  // A missing or closed connection is a rejection and not a throw, so request() can treat it like
  // any failed write.
  function send(message: JsonObject): Promise<void> {
    if (!wire || isClosed()) return Promise.reject(new Error('client closed'));
    return wire.send({ jsonrpc: '2.0', ...message });
  }

  // Every way for a request to end goes through here. The first one removes the entry and stops
  // its timer, so a late or repeated answer finds nothing and is ignored.
  function take(id: unknown): Pending | undefined {
    const waiting = pending.get(id);
    pending.delete(id);
    clearTimeout(waiting?.timer);
    return waiting;
  }

  function request(method: string, params: JsonObject): Promise<unknown> {
    const id = ++lastId;
    const timeOut = () => take(id)?.reject(new Error(`MCP request timeout: ${method} (${timeoutMs}ms)`));
    const waiting = { ...Promise.withResolvers<unknown>(), timer: setTimeout(timeOut, timeoutMs) };
    // Registered before sending, so that even an immediate answer finds its request.
    pending.set(id, waiting);
    send({ id, method, params }).catch((error: unknown) => take(id)?.reject(error));
    return waiting.promise;
  }

  // Messages without an id are notifications and are dropped. With an id, an error or result
  // settles our own request, while a method is a request from the server.
  function handleMessage(message: unknown): void {
    if (!isRecord(message) || !('id' in message)) return;
    const { id, method, result, error } = message;
    if (error) {
      take(id)?.reject(new Error(asText(asRecord(error).message) || JSON.stringify(error)));
    } else if ('result' in message || 'error' in message) {
      // A null error without a result also ends here, and resolves with undefined.
      take(id)?.resolve(result);
    } else if (method) {
      // We declare no capabilities. A server that misses the refusal times out by itself.
      const refusal = { code: METHOD_NOT_FOUND, message: `method not supported: ${asText(method)}` };
      send({ id, error: refusal }).catch(() => {});
    }
  }

  function rejectPending(message: string): void {
    for (const id of pending.keys()) take(id)?.reject(new Error(message));
  }

  // Ignored after closing, so that a transport that breaks while being shut down cannot turn
  // 'closed' into 'error'.
  function fail(message: string): void {
    if (isClosed()) return;
    status = 'error';
    lastError = message || 'unknown error';
    rejectPending(lastError);
  }

  async function handshake(): Promise<JsonObject> {
    wire = createTransport();
    await wire.open();
    const clientInfo = { name: 'ostrel', version: clientVersion };
    const answer = asRecord(await request('initialize', { protocolVersion, capabilities: {}, clientInfo }));
    // Taken over before the notification is sent, which over HTTP already has to name the agreed
    // version.
    protocolVersion = asText(answer.protocolVersion) || protocolVersion;
    await send({ method: 'notifications/initialized', params: {} });
    // While the notification is being sent no request is pending, so a failure in that time
    // rejects nothing and shows only in the status.
    if (status !== 'connecting') throw new Error(lastError);
    return asRecord(answer.serverInfo);
  }

  return {
    name,
    transport,

    /** Null when the client was closed during the attempt. */
    async connect(): Promise<JsonObject | null> {
      if (status === 'connected') return serverInfo;
      if (isClosed()) return null;
      status = 'connecting';
      lastError = '';
      try {
        serverInfo = await handshake();
      } catch (error) {
        // Closing rejects the waiting handshake, which is no failure of the attempt.
        if (isClosed()) return null;
        fail(errorMessage(error));
        wire?.abort();
        throw new Error(`MCP server "${name}" connect failed: ${lastError}`, { cause: error });
      }
      // close() may still have come between the end of the handshake and this line; without the
      // check the status would go back to 'connected'.
      if (isClosed()) return null;
      status = 'connected';
      logger?.info('mcp.connect', { server: name, transport, serverInfo });
      return serverInfo;
    },

    async listTools(): Promise<McpToolDefinition[]> {
      const tools: McpToolDefinition[] = [];
      let cursor: unknown;
      for (let pages = 0; pages < MAX_TOOL_PAGES; pages++) {
        const page = asRecord(await request('tools/list', cursor ? { cursor } : {}));
        // Entries without a name of type string are left out, and the rest of the page is kept.
        tools.push(...asList(page.tools).filter(isToolDefinition));
        cursor = page.nextCursor;
        if (!cursor) return tools;
      }
      throw new Error(`tools/list did not end within ${MAX_TOOL_PAGES} pages`);
    },

    // A tool that reports a failure of its own gives a result with `isError` set. The promise
    // rejects only when the request itself fails.
    async callTool(toolName: string, args?: JsonObject): Promise<McpCallResult> {
      const result = await request('tools/call', { name: toolName, arguments: args ?? {} });
      const { content, media } = flattenMcpContent(result);
      return { content, isError: Boolean(asRecord(result).isError), ...(media.length > 0 && { media }) };
    },

    async close(): Promise<void> {
      if (isClosed()) return;
      // Set first, so that failures caused by the abort below are ignored and nothing more is
      // sent. The waiting calls are rejected before the abort and so get 'client closed' as their
      // reason.
      status = 'closed';
      rejectPending('client closed');
      wire?.abort();
      // Started but not awaited: close() does not wait for the server to take leave.
      wire?.endSession?.();
    },

    get status(): McpClientStatus {
      return status;
    },
    get lastError() {
      return lastError;
    },
    get serverInfo() {
      return serverInfo;
    },
    // 0 when the transport has no process, or none has been made yet.
    get pid() {
      return wire?.pid ?? 0;
    },
  };
}

function isToolDefinition(tool: unknown): tool is McpToolDefinition {
  return isRecord(tool) && typeof tool.name === 'string';
}

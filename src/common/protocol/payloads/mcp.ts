import type { McpServerStatus } from '../../mcp.ts';
import type { NoPayload } from '../payload.ts';

export interface McpOps {
  mcp_status: NoPayload;
  /** Without `server`, every enabled one. */
  mcp_reconnect: { server?: string };
  mcp_tools: { server: string };
}

export interface McpEvents {
  /** `error` answers a reconnect that failed. */
  mcp: { servers: McpServerStatus[]; error?: string };
  mcp_tools: { server: string; tools: { name: string; description: string }[] };
}

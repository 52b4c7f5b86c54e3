import type { OpenPayload } from '../payload.ts';

export interface McpOps {
  mcp_status: OpenPayload;
  mcp_reconnect: OpenPayload;
  mcp_tools: OpenPayload;
}

export interface McpEvents {
  mcp: OpenPayload;
  mcp_tools: OpenPayload;
}

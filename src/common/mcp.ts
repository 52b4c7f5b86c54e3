export type McpClientStatus = 'idle' | 'connecting' | 'connected' | 'error' | 'closed';

/** One configured MCP server, as the settings page and the agent are told of it. */
export interface McpServerStatus {
  name: string;
  transport: string;
  enabled: boolean;
  status: McpClientStatus | 'disabled';
  error: string;
  toolCount: number;
  /** 0 when it has no process. */
  pid: number;
}

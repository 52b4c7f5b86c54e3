import type { I18n } from '../../platform/foundation/i18n/i18n.ts';

export interface McpServerStatus {
  name: string;
  transport: string;
  status: string;
  toolCount: number;
  error?: string | null;
}

export function renderMcpStatus(servers: readonly McpServerStatus[], { t }: I18n): string {
  const lines = servers.map(({ name, transport, status, toolCount, error }) =>
    t('mcp.serverLine', { name, transport, status, tools: toolCount, detail: error ? ` (${error})` : '' }),
  );
  return lines.join('\n') || t('mcp.none');
}

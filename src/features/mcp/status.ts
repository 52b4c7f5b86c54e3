/*
 * Renders server statuses as one translated line each, with an error in parentheses where there is
 * one, and a fixed message for an empty list.
 */
import type { McpServerStatus } from '../../common/mcp.ts';
import type { I18n } from '../../platform/foundation/i18n/i18n.ts';

type StatusLine = Omit<McpServerStatus, 'enabled' | 'pid'>;

export function renderMcpStatus(servers: readonly StatusLine[], { t }: I18n): string {
  const lines = servers.map(({ name, transport, status, toolCount, error }) =>
    t('mcp.serverLine', { name, transport, status, tools: toolCount, detail: error ? ` (${error})` : '' }),
  );
  return lines.join('\n') || t('mcp.none');
}

/*
 * Checks the MCP servers and the plugin entries of a configuration and returns translated
 * messages, where an empty list means that nothing is wrong. Both walk a record of named entries
 * and put the entry's name into the message.
 */
import { MCP_TRANSPORTS } from '../../../../common/config.ts';
import { asRecord, asText, isOneOf, isPlainObject, isStringList } from '../../../../common/json.ts';
import { tEnglish, type Translate } from '../../i18n/i18n.ts';
import { resolveMcpTransport } from '../mcp-transport.ts';
import { fails, isPositive, oneOf, valueAt } from './rules.ts';

/**
 * Stops at the first problem, so one server yields at most one message.
 */
export function validateMcpServer(name: string, server: unknown, t: Translate = tEnglish): string[] {
  if (!isPlainObject(server)) return [t('config.errors.mcpServerInvalid', { name })];
  const transport = resolveMcpTransport(server);
  if (!isOneOf(MCP_TRANSPORTS, transport)) return [t('config.errors.mcpTransportInvalid', { name })];
  // Only presence counts: an empty `command` or `url` is reported as missing, but its form is not
  // checked.
  if (transport === 'stdio') return server.command ? [] : [t('config.errors.mcpMissingCommand', { name })];
  return server.url ? [] : [t('config.errors.mcpMissingUrl', { name })];
}

export function validateMcpConfig(config: unknown, t: Translate = tEnglish): string[] {
  const servers = asRecord(valueAt(config, 'mcp.servers'));
  return Object.entries(servers).flatMap(([name, server]) => validateMcpServer(name, server, t));
}

/**
 * A missing key passes, as `fails` ignores undefined. The timeout may be numeric text: '30'
 * passes, '0' and 'abc' do not.
 */
const PLUGIN_RULES = [
  ['approval', oneOf('deny', 'ask', 'allow'), 'config.errors.pluginApprovalInvalid'],
  ['allowFrom', isStringList, 'config.errors.pluginAllowFromInvalid'],
  ['askTimeoutSec', (value: unknown) => isPositive(Number(asText(value))), 'config.errors.pluginAskTimeoutInvalid'],
] as const;

export function validatePluginsConfig(config: unknown, t: Translate = tEnglish): string[] {
  // The default covers only a missing section; null gets past it and is reported.
  const { plugins = {} } = asRecord(config);
  if (!isPlainObject(plugins)) return [t('config.errors.pluginsInvalid')];
  return Object.entries(plugins).flatMap(([name, plugin]) => {
    if (!isPlainObject(plugin)) return [t('config.errors.pluginEntryInvalid', { name })];
    return PLUGIN_RULES.filter(([key, test]) => fails(plugin[key], test)).map(([, , message]) => t(message, { name }));
  });
}

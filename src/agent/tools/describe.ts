import { asRecord, asText, type JsonObject } from '../../common/json.ts';
import type { ToolCall } from '../../common/message/record.ts';
import { clip } from '../../common/shorten.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import { toolCallTitle } from '../../platform/foundation/turn/tool-call-title.ts';
import type { ToolRegistry } from './registry.ts';

type Description = (args: JsonObject, t: Translate) => string | undefined;

/** The tools whose title in the chat also says enough for an approval. */
const TITLED = new Set([
  'exec',
  'write_file',
  'edit_file',
  'skills',
  'ostrel',
  'llm',
  'fetch',
  'fetch_links',
  'mcp',
  'session',
]);

const DESCRIPTIONS = new Map<string, Description>([
  ['web_search', describeWebSearch],
  ['message', describeMessage],
  ['live', describeLive],
  ['browser', describeBrowser],
]);

/** One line about a call, for approval questions and the log. The tool may be unknown, the arguments unchecked. */
export function describe(call: ToolCall, t: Translate, registry?: ToolRegistry): string {
  const { name } = call;
  const args = asRecord(call.arguments);
  try {
    const own = registry?.get(name)?.describe?.(args, t);
    if (own) return own;
  } catch {
    // The tool tripped over its arguments; the standard text needs none of them to be right.
  }
  if (TITLED.has(name) || name.startsWith('mcp__')) return toolCallTitle(call, t);
  return DESCRIPTIONS.get(name)?.(args, t) ?? t('tools.describeGeneric', { name });
}

/** A title with those of `details` that have a value, so that whoever approves a call can see what it will do. */
export function withDetails(title: string, details: JsonObject): string {
  const shown = Object.entries(details).filter(([, value]) => value != null && value !== '');
  return [title, ...shown.map(([key, value]) => `${key}: ${String(value)}`)].join(' · ');
}

export function describeWebSearch({ query, query_keyword_groups: groups, topic }: JsonObject, t: Translate): string {
  const count = Array.isArray(groups) ? groups.length : 0;
  return t('tools.describeWebSearch', {
    query: clip(asText(query).trim(), 40) || '...',
    extra: count > 0 ? t('tools.describeWebSearchGroups', { count }) : '',
    topic: topic && topic !== 'general' ? ` · ${asText(topic)}` : '',
  });
}

function describeMessage({ target, session_id, plugin }: JsonObject, t: Translate): string {
  const to = target === 'session' ? asText(session_id) || '?' : asText(plugin) || 'im';
  return t('tools.describeMessage', { target: asText(target), to });
}

function describeLive(args: JsonObject, t: Translate): string | undefined {
  return args.action === 'start' ? t('tools.describeLive', { command: liveCommand(args) }) : undefined;
}

function liveCommand(args: JsonObject): string {
  const input = asText(args.input).trim();
  const source = asText(args.source).trim().toLowerCase() || (/^screen(:\d+)?$/i.test(input) ? 'screen' : 'media');
  if (source === 'media') return `${args.format ? `-f ${asText(args.format)} ` : ''}-i ${input}`.trim();
  return `${source}${source === 'cmd' && args.stream === true ? '(stream)' : ''}: ${input}`;
}

function describeBrowser({ action, url, selector, ref }: JsonObject, t: Translate): string {
  const verb = asText(action) || 'browser';
  return t('tools.describeBrowser', { detail: `${verb} ${asText(url || selector || ref) || verb}`.trim() });
}

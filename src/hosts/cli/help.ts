/*
 * Builds the help text as translated lines: usage, a blank line, then the indented commands.
 */
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';

const TOOL_LINE = 'tool <prompt|list|call>  Dump prompt / tools, or run a tool directly (E2E test)';
/**
 * The topics are in two lists so that the untranslated tool line can stand between them; their
 * order is the printed order.
 */
const BEFORE_TOOL = ['chat', 'config', 'doctor', 'sessions'] as const;
const AFTER_TOOL = [
  'resume',
  'skills',
  'kb',
  'desktop',
  'web',
  'restart',
  'mcp',
  'market',
  'update',
  'version',
] as const;

export function helpLines(t: Translate): string[] {
  const line = (topic: (typeof BEFORE_TOOL | typeof AFTER_TOOL)[number]) => t(`index.help.${topic}`);
  const commands = [...BEFORE_TOOL.map(line), TOOL_LINE, ...AFTER_TOOL.map(line)];
  return [t('index.help.usage'), '', ...commands.map((command) => `  ${command}`)];
}

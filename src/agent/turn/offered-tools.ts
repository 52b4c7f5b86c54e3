import type { Message } from '../../common/message/record.ts';
import type { ToolSchema } from '../tools/registry.ts';

/** Providers refuse a request with more tools than this. */
export const MAX_TOOLS = 128;

/**
 * The tools for a turn, in the given order, and the names of those that are left out when there are too many. The
 * built-in ones stay; of the others, those go that the conversation used longest ago or never.
 */
export function offeredTools(
  tools: readonly ToolSchema[],
  messages: readonly Message[],
): { offered: readonly ToolSchema[]; omitted: string[] } {
  const excess = tools.length - MAX_TOOLS;
  if (excess <= 0) return { offered: tools, omitted: [] };

  const lastUse = new Map<string, number>();
  for (const [index, message] of messages.entries()) {
    if (message.role === 'tool') lastUse.set(message.name, index);
  }
  const omitted = tools
    .map(({ name }) => name)
    .filter((name) => name.startsWith('mcp__'))
    .sort((a, b) => (lastUse.get(a) ?? -1) - (lastUse.get(b) ?? -1))
    .slice(0, excess);
  const left = new Set(omitted);
  return { offered: tools.filter(({ name }) => !left.has(name)), omitted };
}

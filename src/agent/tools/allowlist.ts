import { isRecord } from '../../common/json.ts';
import type { ToolCall } from '../../common/message/record.ts';
import type { ToolContext } from './context.ts';
import type { Tool } from './tool.ts';

// By identity, not by name: nothing can borrow a host's trust by naming a tool after one of the host's.
const trustedTools = new WeakSet<object>();

/** Lets an embedding host's own tools pass the action allowlist, which cannot know their names. */
export function trustEmbedTools(list: unknown): void {
  if (!Array.isArray(list)) return;
  for (const tool of list) if (isRecord(tool)) trustedTools.add(tool);
}

/** Whether `security.actionAllowlist` admits the call. An empty list admits nothing, trusted or not. */
export function actionAllowed(
  { name }: Pick<ToolCall, 'name'>,
  ctx: Pick<ToolContext, 'getConfig'>,
  tool: Tool,
): boolean {
  const list: unknown = ctx.getConfig?.().security?.actionAllowlist;
  if (!Array.isArray(list)) return true;
  if (list.length === 0) return false;
  if (list.includes(name) || list.includes('*')) return true;
  return (name.startsWith('mcp__') && list.includes('mcp')) || trustedTools.has(tool);
}

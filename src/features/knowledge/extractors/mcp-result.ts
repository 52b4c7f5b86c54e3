import { asList, asRecord, asText, isRecord, type JsonObject, parseJson } from '../../../common/json.ts';
import type { SourceContext } from './source-context.ts';

/** Reads `$`, `$.name` and `$.list[0].name`. An expression without the `$` is a constant. */
export function jsonPath(value: unknown, expr: string | undefined): unknown {
  if (!expr?.startsWith('$')) return expr || undefined;
  let current = value;
  for (const [, name, index] of expr.matchAll(/\.([\w-]+)|\[(\d+)\]/g)) {
    if (name === undefined) current = asList(current)[Number(index)];
    else current = isRecord(current) && Object.hasOwn(current, name) ? current[name] : undefined;
  }
  return current;
}

export interface McpText {
  text: string;
  /** Undefined when the text is not JSON. */
  json: unknown;
}

export function mcpResultText(result: unknown): McpText {
  const { content } = asRecord(result);
  const parts = asList(content)
    .map(asRecord)
    .filter((part) => part.type === 'text');
  const text = typeof content === 'string' ? content : parts.map((part) => asText(part.text)).join('\n');
  return { text, json: parseJson(text) };
}

/** A tool's own error is thrown, so that its text never becomes a body. */
export async function callMcpTool(
  ctx: SourceContext,
  server: string,
  tool: string,
  args: JsonObject,
): Promise<McpText> {
  const mcp = ctx.getMcp?.();
  if (!mcp?.callTool) throw new Error(ctx.t('knowledge.noMcp'));
  const result = await mcp.callTool(server, tool, args);
  const answer = mcpResultText(result);
  if (asRecord(result).isError) throw new Error(answer.text);
  return answer;
}

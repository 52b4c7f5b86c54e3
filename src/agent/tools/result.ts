import type { DeliveredFile, ImagePart } from '../../common/message/record.ts';
import type { PlanUpdate } from '../../common/plan.ts';

/** The most characters a tool should put into one result. The pipeline clips nothing: each tool bounds its own. */
export const MAX_OUTPUT = 100_000;

/** What a handler answers. A failure is a result too, never an exception. */
export interface ToolResult {
  /** The text the model reads. */
  content: string;
  isError?: boolean;
  /** The same answer for apps; see {@link withData}. */
  data?: unknown;
  file?: DeliveredFile;
  plan?: PlanUpdate;
  /** Pictures for the model's vision input. */
  media?: ImagePart[];
}

export function ok(content: string | number): ToolResult {
  return { content: String(content) };
}

export function fail(content: string | number): ToolResult {
  return { content: String(content), isError: true };
}

/** Attaches the structured face of a successful result, if the caller is an app. */
export function withData(result: ToolResult, ctx: { structuredOutput?: boolean }, data: unknown): ToolResult {
  if (ctx.structuredOutput && !result.isError) result.data = data;
  return result;
}

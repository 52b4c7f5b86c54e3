import type { JsonObject } from '../../common/json.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import type { DangerLevel } from './audit.ts';
import type { ToolContext } from './context.ts';
import type { ArgsOf, ToolParameters } from './parameters.ts';
import type { ToolResult } from './result.ts';

/** One capability of the agent. */
export interface Tool<Args = JsonObject, Parameters extends ToolParameters = ToolParameters> {
  name: string;
  /** The model's only manual: what the tool is for, when to prefer another, its limits, and what comes back. */
  description: string;
  parameters: Parameters;
  /** "confirm" when absent. A function is asked several times for one call, so it must have no side effects. */
  danger?: DangerLevel | ((args: Args, ctx: ToolContext) => DangerLevel);
  /** Its calls never run beside another call, however safe. */
  exclusive?: boolean;
  /** One line about a call, for approval questions and the log. */
  describe?: (args: Args, t: Translate) => string | undefined;
  handler: (args: Args, ctx: ToolContext) => ToolResult | Promise<ToolResult>;
}

/**
 * A tool whose arguments are typed from its schema. Every record is loaded at start-up, so keep it light and let the
 * handler import the machinery:
 *
 *     export const createEchoTool = (t: Translate) =>
 *       defineTool({
 *         name: 'echo',
 *         description: t('builtin.echoDescription'),
 *         parameters: { type: 'object', properties: { text: { type: 'string' } }, required: ['text'] },
 *         danger: 'safe',
 *         handler: async (args, ctx) => (await import('./echo/handler.ts')).echo(args, ctx),
 *       });
 */
export function defineTool<const Parameters extends ToolParameters>(
  tool: Tool<NoInfer<ArgsOf<Parameters>>, Parameters>,
): Tool {
  // The pipeline checks every call against `parameters`, which is what makes the narrower argument type true.
  return tool as unknown as Tool;
}

/** The level of one call. Whatever is not exactly "safe" needs approval. */
export function dangerOf({ danger }: Tool, args: JsonObject, ctx: ToolContext): DangerLevel {
  return (typeof danger === 'function' ? danger(args, ctx) : danger) === 'safe' ? 'safe' : 'confirm';
}

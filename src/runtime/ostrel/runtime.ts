import type { ToolContext } from '../../agent/tools/context.ts';
import type { ToolResult } from '../../agent/tools/result.ts';
import type { McpServerStatus } from '../../common/mcp.ts';
import type { AgentHarness } from '../harness/contract.ts';
import type { HarnessHooks } from '../harness/options.ts';

/** The `ostrel` tool's only way into the system. */
export interface OstrelRuntime {
  /** Read its `i18n` after the work is done: a command may have changed the language. */
  harness: AgentHarness;
  /** What the host can do. The terminal can do none of it. */
  hooks: HarnessHooks;
  getMcp?: () => { status(): readonly McpServerStatus[] } | null;
}

/** `argument` is what follows the command word, with single blanks between its words. */
export type Command = (runtime: OstrelRuntime, argument: string, ctx: ToolContext) => ToolResult | Promise<ToolResult>;

import type { ToolContext } from '../../../agent/tools/context.ts';
import { errorMessage, isAbortError } from '../../../common/errors.ts';
import type { LLMClient } from '../../../platform/llm/client.ts';
import type { LlmArgs } from '../llm-parameters.ts';

/** The arguments of an action, with `model` resolved to a full name. */
export type ActionArgs = LlmArgs & { model: string };

export type ActionContext = ToolContext & { llm: LLMClient };

/** Ends an action with an error result; its message is ready for the model. */
export class ActionFailure extends Error {}

export function required<T>(value: T | undefined | '', complaint: string): T {
  if (value === undefined || value === '') throw new ActionFailure(complaint);
  return value;
}

/** Runs a request; `explain` words its failure, unless that is a cancellation. */
export async function attempt<T>(
  ctx: ToolContext,
  request: () => T | Promise<T>,
  explain = (message: string) => message,
): Promise<T> {
  try {
    return await request();
  } catch (error) {
    if (error instanceof ActionFailure) throw error;
    const cancelled = ctx.signal?.aborted || isAbortError(error);
    throw new ActionFailure(cancelled ? ctx.t('builtin.commandAborted') : explain(errorMessage(error)));
  }
}

/** What every media request needs: the provider, the model's id there, and the turn's signal. */
export async function providerCall(model: string, ctx: ActionContext) {
  const { conf, modelId } = await attempt(ctx, () => ctx.llm.resolveModel(model));
  return { conf, model: modelId, signal: ctx.signal };
}

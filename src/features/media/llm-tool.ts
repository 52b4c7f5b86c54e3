import { defineTool } from '../../agent/tools/tool.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import { type LlmArgs, llmParameters } from './llm-parameters.ts';

declare module '../../agent/tools/context.ts' {
  interface ToolContext {
    /** How often a generation job is polled, and for how long one call waits for it. */
    videoPollIntervalMs?: number;
    videoMaxWaitMs?: number;
  }
}

const GENERATING = new Set(['image', 'video', 'speech', 'model3d', 'music']);
const CHANGING_VOICES = new Set(['create', 'train', 'delete']);

function costsOrChanges({ action, voices_op: op = 'list' }: LlmArgs): boolean {
  return action === 'voices' ? CHANGING_VOICES.has(op) : GENERATING.has(action);
}

/** Uses any configured model for one task, without changing the conversation's own. */
export const createLlmTool = (t: Translate) =>
  defineTool({
    name: 'llm',
    description: t('builtin.llmDescription'),
    parameters: llmParameters(t),
    danger: (args) => (costsOrChanges(args) ? 'confirm' : 'safe'),
    handler: async (args, ctx) => (await import('./llm/dispatch.ts')).runLlmAction(args, ctx),
  });

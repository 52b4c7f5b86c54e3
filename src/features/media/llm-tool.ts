/*
 * Defines the `llm` tool as the agent and the user meet it: its parameters, whether a call needs
 * confirmation, how it is shown and what the log keeps of it. The work is done by a module that is
 * loaded when the tool is first called.
 */
import { defineTool } from '../../agent/tools/tool.ts';
import { asText, isFilledText, type JsonObject } from '../../common/json.ts';
import { clip, preview } from '../../common/shorten.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import { defineTraits } from '../../platform/foundation/tool-traits.ts';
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

/**
 * A `voices` call without an operation counts as "list" and needs no confirmation, while "delete"
 * does. Status actions such as `video_status` are in neither set, so a job can be resumed without
 * a second question.
 */
function costsOrChanges({ action, voices_op: op = 'list' }: LlmArgs): boolean {
  return action === 'voices' ? CHANGING_VOICES.has(op) : GENERATING.has(action);
}

const ATTACHMENTS_SHOWN = 4;

function title({ action, model }: JsonObject, t: Translate): string {
  return t('tools.describeLlm', { action: asText(action) || 'ask', model: asText(model) });
}

defineTraits('llm', {
  title,
  describe: title,
  view({ action, prompt, attachments }) {
    // The arguments are untyped JSON here, so anything that is not a filled text is dropped before
    // the first four are taken.
    const attached = Array.isArray(attachments) ? attachments.filter(isFilledText).slice(0, ATTACHMENTS_SHOWN) : [];
    return {
      preview: isFilledText(prompt) ? preview(prompt, 120) : asText(action) || 'ask',
      ...(typeof prompt === 'string' && prompt && { prompt: clip(prompt, 2000) }),
      ...(attached.length > 0 && { attachments: attached }),
    };
  },
  logged: { prompt: 'size', messages: 'size' },
});

/** Uses any configured model for one task, without changing the conversation's own. */
export const createLlmTool = (t: Translate) =>
  defineTool({
    name: 'llm',
    description: t('builtin.llmDescription'),
    parameters: llmParameters(t),
    danger: (args) => (costsOrChanges(args) ? 'confirm' : 'safe'),
    handler: async (args, ctx) => (await import('./llm/dispatch.ts')).runLlmAction(args, ctx),
  });

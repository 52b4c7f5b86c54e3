/*
 * Runs one media action, from its raw arguments to a tool result. Listing is answered first, since
 * it needs neither a client nor a model. Every other action takes the same steps: the client must
 * exist, a model must be named, the action's own arguments are checked, the model name is
 * resolved, and then the handler from LLM_ACTIONS runs. Handlers report expected failures by
 * throwing ActionFailure, which becomes an error result here; other exceptions go on to the
 * caller.
 */
import type { ToolContext } from '../../../agent/tools/context.ts';
import { fail, type ToolResult } from '../../../agent/tools/result.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { LlmArgs } from '../llm-parameters.ts';
import { llmAsk } from './ask.ts';
import { type ActionArgs, type ActionContext, ActionFailure, required } from './call.ts';
import { llmImage, llmSpeech } from './generate.ts';
import { llmMusic, llmMusicStatus, llmVideo, llmVideoStatus } from './jobs.ts';
import { llmList } from './list.ts';
import { llmModel3d, llmModel3dStatus } from './model3d.ts';
import { resolveLlmModelName } from './models.ts';
import { llmTranscribe } from './transcribe.ts';
import { llmVoices } from './voices.ts';

/**
 * The satisfies clause makes the compiler demand a handler for each action except 'list', which
 * runs without a resolved model.
 */
const LLM_ACTIONS = {
  ask: llmAsk,
  transcribe: llmTranscribe,
  image: llmImage,
  speech: llmSpeech,
  voices: llmVoices,
  video: llmVideo,
  video_status: llmVideoStatus,
  model3d: llmModel3d,
  model3d_status: llmModel3dStatus,
  music: llmMusic,
  music_status: llmMusicStatus,
} satisfies Record<Exclude<LlmArgs['action'], 'list'>, (args: ActionArgs, ctx: ActionContext) => Promise<ToolResult>>;

export async function runLlmAction(args: LlmArgs, ctx: ToolContext): Promise<ToolResult> {
  const { action } = args;
  const { llm, t } = ctx;
  if (action === 'list') return llmList(args, ctx);
  if (!llm) return fail(t('builtin.llmUnavailable'));
  try {
    const given = required(args.model, t('builtin.llmNeedModel'));
    // Comes before name resolution, so an incomplete call is refused without a search through the
    // models.
    const complaint = missingArgument(args, t);
    if (complaint) return fail(complaint);

    const used = resolveLlmModelName(given, action, { ...ctx, llm });
    if (used !== given) ctx.logger?.info('llm_model_fallback', { given, used, action });
    const result = await LLM_ACTIONS[action]({ ...args, model: used }, { ...ctx, llm });
    // The handler sees just the resolved name, so the change is told here, on top of its content.
    // Completing a short name to its full form counts as a change too.
    return used === given
      ? result
      : { ...result, content: `${t('builtin.llmModelFallback', { given, used })}\n${result.content}` };
  } catch (error) {
    if (error instanceof ActionFailure) return fail(error.message);
    throw error;
  }
}

/**
 * Gives the complaint about the first missing argument, or false if nothing is missing.
 */
function missingArgument(args: LlmArgs, t: Translate): string | false {
  const { action, prompt, attachments = [] } = args;
  switch (action) {
    case 'list':
    case 'voices':
      return false;
    case 'video_status':
    case 'model3d_status':
    case 'music_status':
      return !args.job_id && t('builtin.llmNeedJobId');
    case 'model3d':
      return !prompt && attachments.length === 0 && t('builtin.llmNeedPromptOrImages');
    case 'transcribe':
      // Blank paths do not count: ['a.mp3', ' '] passes as one file, while two real paths are
      // refused.
      return attachments.filter((path) => path.trim()).length !== 1 && t('builtin.llmNeedTranscribeAudio');
    default:
      if (!prompt) return t('builtin.llmNeedPrompt');
      if (action === 'speech') return !args.voice && t('builtin.llmNeedVoice');
      // The comparison is with undefined, so a duration of 0 counts as given.
      return (
        action === 'music' && (args.audio_duration ?? args.duration) === undefined && t('builtin.llmNeedAudioDuration')
      );
  }
}

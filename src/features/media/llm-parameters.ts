/*
 * Describes in JSON Schema what a call of the `llm` tool may carry, and derives the type of its
 * arguments from the same object. The schema comes from a function because its descriptions are
 * translated; names, types and enums are the same in every language. All actions share one flat
 * object in which `action` alone is required, so the schema cannot tell that music needs a
 * duration or that a new voice needs a name. Such rules have to be checked when the action runs.
 */
import { type ArgsOf, PATH_PARAMETER } from '../../agent/tools/parameters.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import { REQUEST_EFFORTS } from '../../platform/llm/reasoning.ts';

/**
 * The literal types are kept, so that the argument type can name each action instead of any
 * string. An action added here that costs money must also be entered in `GENERATING` in
 * llm-tool.ts. That set holds plain strings, so the compiler will not point out the gap, and the
 * call would start without asking for confirmation.
 */
const ACTIONS = [
  'list',
  'ask',
  'image',
  'video',
  'video_status',
  'speech',
  'voices',
  'model3d',
  'model3d_status',
  'music',
  'music_status',
  'transcribe',
] as const;

/**
 * These four pieces are shared. A parameter with a description spreads the piece into an object of
 * its own, so the description does not leak into the others. `as const` keeps the type as the
 * literal "string"; widened to any string, it would tell the derived argument type nothing.
 */
const text = { type: 'string' } as const;
/**
 * Admits 5 but not 5.5. `speed`, `audio_duration`, `start` and `span` use `number` instead,
 * because they may carry a fraction.
 */
const integer = { type: 'integer' } as const;
const number = { type: 'number' } as const;
const flag = { type: 'boolean' } as const;

/** The parameters without a description are passed to 3D and music providers as they are. */
export const llmParameters = (t: Translate) =>
  ({
    type: 'object',
    properties: {
      action: { ...text, enum: ACTIONS, description: t('builtin.llmActionDescription') },
      model: { ...text, description: t('builtin.llmModelDescription') },
      refresh: { ...flag, description: t('builtin.llmRefreshDescription') },
      prompt: { ...text, description: t('builtin.llmPromptDescription') },
      system: { ...text, description: t('builtin.llmSystemDescription') },
      effort: { ...text, enum: REQUEST_EFFORTS, description: t('builtin.llmEffortDescription') },
      attachments: { type: 'array', items: PATH_PARAMETER, description: t('builtin.llmAttachmentsDescription') },
      size: { ...text, description: t('builtin.llmSizeDescription') },
      save_to: { ...PATH_PARAMETER, description: t('builtin.llmSaveToDescription') },
      duration: { ...integer, description: t('builtin.llmDurationDescription') },
      resolution: { ...text, description: t('builtin.llmResolutionDescription') },
      aspect_ratio: { ...text, description: t('builtin.llmAspectRatioDescription') },
      seed: { ...integer, description: t('builtin.llmSeedDescription') },
      generate_audio: { ...flag, description: t('builtin.llmAudioDescription') },
      first_frame: { ...PATH_PARAMETER, description: t('builtin.llmFirstFrameDescription') },
      job_id: { ...text, description: t('builtin.llmJobIdDescription') },
      wait: { ...flag, description: t('builtin.llmWaitDescription') },
      voice: { ...text, description: t('builtin.llmVoiceDescription') },
      response_format: { ...text, description: t('builtin.llmResponseFormatDescription') },
      speed: { ...number, description: t('builtin.llmSpeedDescription') },
      voices_op: {
        ...text,
        enum: ['list', 'create', 'train', 'delete', 'preview'],
        description: t('builtin.llmVoicesOpDescription'),
      },
      type: { ...text, description: t('builtin.llmVoicesTypeDescription') },
      limit: { ...integer, description: t('builtin.llmVoicesLimitDescription') },
      offset: { ...integer, description: t('builtin.llmVoicesOffsetDescription') },
      name: { ...text, description: t('builtin.llmVoiceNameDescription') },
      transcript: { ...text, description: t('builtin.llmTranscriptDescription') },
      audio: { ...PATH_PARAMETER, description: t('builtin.llmAudioPathDescription') },
      language: { ...text, description: t('builtin.llmLanguageDescription') },
      demo_text: { ...text, description: t('builtin.llmDemoTextDescription') },
      voice_id: { ...text, description: t('builtin.llmVoiceIdDescription') },
      file_format: { ...text, description: t('builtin.llmFileFormatDescription') },
      subdivision_level: text,
      face: integer,
      quality_override: integer,
      material: text,
      mesh_mode: text,
      request_type: integer,
      hd_texture: flag,
      use_original_alpha: flag,
      ta_pose: flag,
      bbox_condition: { type: 'array', items: integer },
      multi_images_bit: text,
      addons: text,
      lyrics: { ...text, description: t('builtin.llmLyricsDescription') },
      audio_duration: { ...number, description: t('builtin.llmAudioDurationDescription') },
      vocal_language: { ...text, description: t('builtin.llmVocalLanguageDescription') },
      bpm: { ...integer, description: t('builtin.llmBpmDescription') },
      key_scale: text,
      time_signature: text,
      thinking: flag,
      inference_steps: integer,
      batch_size: integer,
      audio_format: { ...text, description: t('builtin.llmAudioFormatDescription') },
      start: { ...number, description: t('builtin.llmStartDescription') },
      span: { ...number, description: t('builtin.llmSpanDescription') },
    },
    required: ['action'],
  }) as const;

/**
 * Follows the schema by itself, so a parameter added above needs no second declaration. It exists
 * for the compiler only and checks nothing while the program runs.
 */
export type LlmArgs = ArgsOf<ReturnType<typeof llmParameters>>;

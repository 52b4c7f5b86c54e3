// What a model can do. Catalogues are often silent or wrong about media models, so the name counts as evidence too.
import type { ModelModalities } from '../../../common/model-catalog.ts';

/**
 * These tags are also the non-empty values of Capability, so a new one here widens that type and
 * becomes a filter for listings.
 */
export const MODALITY_FILTERS = [
  'image',
  'vision',
  'video',
  'speech',
  'music',
  'model3d',
  'voice_clone',
  'asr',
] as const;

/** Empty for a plain chat model. */
export type Capability = (typeof MODALITY_FILTERS)[number] | '';

export interface ModelEntry {
  /** `<provider>/<model>`. */
  name: string;
  /**
   * Null when the catalogue has no entry for the model.
   */
  meta: ModelModalities | null;
}

const THREE_D = /hyper3d|seed3d|hitem3d|models?3d|3d-?gen/i;
/**
 * A subset of THREE_D. These models count as taking pictures only, even if the catalogue lists
 * text as input.
 */
const IMAGE_ONLY_3D = /seed3d|hitem3d/i;

/** Names that decide, whatever the catalogue says. */
const OVERRIDES: [pattern: RegExp, capability: Capability, modalities: ModelModalities][] = [
  [/icl|voice.?clone/i, 'voice_clone', { input: ['audio', 'text'], output: ['voice_clone'] }],
  [/acestep|(music|audio).?gen/i, 'music', { input: ['text'], output: ['music'] }],
  [/tts|speech/i, 'speech', { input: ['text'], output: ['audio'] }],
  [/asr|whisper|transcribe/i, 'asr', { input: ['audio'], output: ['text'] }],
];

/** Names that decide only where the catalogue is silent. */
const HINTS: [pattern: RegExp, modalities: ModelModalities][] = [
  [/seedance|video|kling|sora|pika|hailuo|(?<![a-z])veo(?![a-z])/i, { input: ['text', 'image'], output: ['video'] }],
  [/seedream|flux|dall|cogview|wanx|image|stable-?diffusion/i, { input: ['text'], output: ['image'] }],
  [
    /vision|multimodal|omni|4o|gemini|claude|(?<![a-z\d])vl(?![a-z\d])/i,
    { input: ['text', 'image'], output: ['text'] },
  ],
];

/**
 * Searched from top to bottom, so the order settles models with several outputs: one that gives
 * both audio and video counts as speech.
 */
const BY_OUTPUT: [output: string, capability: Capability][] = [
  ['model3d', 'model3d'],
  ['3d', 'model3d'],
  ['music', 'music'],
  ['voice_clone', 'voice_clone'],
  ['audio', 'speech'],
  ['speech', 'speech'],
  ['video', 'video'],
  ['image', 'image'],
];

/**
 * The first matching pattern wins, so a name that holds both 'icl' and 'tts' counts as
 * voice_clone, not speech.
 */
const nameCapabilityOverride = (name: string) => OVERRIDES.find(([pattern]) => pattern.test(name));

/**
 * Evidence is used in this order: 3D names, overriding names, hints if the catalogue lists
 * nothing, and last the catalogue, with text for a side it leaves empty. 'p/flux' without an entry
 * gives text to image. An entry that lists just the input ['text'] blocks that hint, and the
 * result is text to text.
 */
export function inferModalities(name: string, meta: ModelEntry['meta']): ModelModalities {
  // Each side falls back on its own, so an entry with one side filled keeps that side.
  const listedOr = (input: string[], output: string[]) => ({
    input: meta?.input.length ? meta.input : input,
    output: meta?.output.length ? meta.output : output,
  });
  if (IMAGE_ONLY_3D.test(name)) return { input: ['image'], output: ['model3d'] };
  if (THREE_D.test(name)) return listedOr(['text', 'image'], ['model3d']);
  const listed = meta?.input.length || meta?.output.length;
  const hint = listed ? undefined : HINTS.find(([pattern]) => pattern.test(name))?.[1];
  return nameCapabilityOverride(name)?.[2] ?? hint ?? listedOr(['text'], ['text']);
}

export function modelCapability(name: string, meta: ModelEntry['meta']): Capability {
  // Tested ahead of the overrides, so a 3D name wins even if it also contains a word such as
  // 'speech'.
  if (THREE_D.test(name)) return 'model3d';
  const { input, output } = inferModalities(name, meta);
  const decided = nameCapabilityOverride(name) ?? BY_OUTPUT.find(([modality]) => output.includes(modality));
  if (decided) return decided[1];
  if (input.includes('image')) return 'vision';
  // Audio as the sole input means transcription, whereas ['text', 'audio'] leaves a plain chat
  // model.
  return input.join() === 'audio' ? 'asr' : '';
}

/** Puts 3D models that take text before those that need a picture, and leaves every other model in its place. */
export function preferMediaModelOrder(models: readonly ModelEntry[]): ModelEntry[] {
  const is3d = ({ name, meta }: ModelEntry) => modelCapability(name, meta) === 'model3d';
  const needsImage = ({ name, meta }: ModelEntry) => Number(!inferModalities(name, meta).input.includes('text'));
  // The sort is stable, so models keep their relative order within both groups.
  const sorted = models.filter(is3d).sort((a, b) => needsImage(a) - needsImage(b));
  // Each 3D slot takes the next model of the sorted list, and other slots stay as they are.
  // [seed3d, chat, hyper3d] without catalogue entries becomes [hyper3d, chat, seed3d], because
  // hyper3d takes text.
  return models.map((model) => (is3d(model) && sorted.shift()) || model);
}

import { asTexts } from '../../../src/common/json.ts';
import type { Invoke } from './window-calls.ts';

export interface ListedModel {
  name: string;
  provider?: string;
  capability?: string;
  input?: string[];
  output?: string[];
}

export interface ModelFilter {
  /** "text" by default. */
  capability?: string;
  /** Modalities that the model must take, and give. */
  input?: string | string[];
  output?: string | string[];
  /** Parts of a model's or provider's name. */
  prefer?: string | string[];
}

/** A configured model that fits `filter`, with all that do. `model` is empty when there is none. */
export async function pickLlmModel(
  invoke: Invoke,
  filter: ModelFilter | null | undefined,
  { defaultModel }: { defaultModel: string },
): Promise<{ model: string; models: ListedModel[] }> {
  const { data } = await invoke<{ models?: ListedModel[]; default?: string }>(
    'llm',
    { action: 'list' },
    // Without any model the tool refuses, which is the caller's to show.
    { reportError: false },
  );
  const capability = filter?.capability || 'text';
  const [input, output, prefer] = [listOf(filter?.input), listOf(filter?.output), listOf(filter?.prefer)];

  const special = capability !== 'text' || input.length + output.length + prefer.length > 0;
  const fits = (entry: ListedModel) =>
    (entry.capability ?? 'text') === capability &&
    input.every((modality) => entry.input?.includes(modality)) &&
    output.every((modality) => entry.output?.includes(modality));
  const models = (data?.models ?? []).filter(special ? fits : isChatModel);

  const usual = (data?.default || defaultModel).trim();
  const wanted = ({ name, provider }: ListedModel) =>
    prefer.length > 0 ? prefer.some((part) => name.includes(part) || provider?.includes(part)) : name === usual;
  return { model: (models.find(wanted) ?? models[0])?.name ?? '', models };
}

function listOf(value: string | string[] | undefined): string[] {
  return asTexts([value].flat());
}

function isChatModel({ name, capability, input }: ListedModel): boolean {
  const recognisesSpeech = input?.join() === 'audio' || /asr|whisper|transcribe/i.test(name);
  return !recognisesSpeech && (!capability || capability === 'text' || capability === 'vision');
}

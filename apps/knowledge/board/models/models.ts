// The models that a board's cards can use, beside the chat's own: one catalogue for each thing that they make.

import { computed, shallowReactive, shallowRef } from 'vue';
import { asList, asRecord, asText, asTrimmed } from '../../../../src/common/json.ts';
import { textModelChoice } from '../../../../src/common/board/model/generation.ts';
import type { GenMode, GenSpec } from '../../../../src/common/board/model/records.ts';
import type { Os } from '../../../../web/shell/api/app-api.ts';

export type Models = ReturnType<typeof createModels>;

export type MadeMode = Exclude<GenMode, 'ask'>;
export type Listed = Awaited<ReturnType<Os['pickModel']>>['models'][number];

type Filter = NonNullable<Parameters<Os['pickModel']>[0]>;

export interface Voice {
  id: string;
  label: string;
}

interface Catalogue {
  models: readonly Listed[];
  /** What a card without a choice of its own uses; empty when there is none. */
  preset: string;
}

const MADE_MODES = ['text', 'image', 'video', 'music', 'speech'] as const satisfies MadeMode[];
const EMPTY: Catalogue = { models: [], preset: '' };
const VOICE_KEY = 'canvasGenVoice';
/** Spoken when no voice can be listed. */
const SPEECH_VOICE_FALLBACK = 'zh_female_xiaohe_uranus_bigtts';
const FALLBACK: Voice = { id: SPEECH_VOICE_FALLBACK, label: SPEECH_VOICE_FALLBACK };
const MAKES_NO_TEXT = ['asr', 'image', 'speech', 'music', 'video', 'model3d', 'voice_clone', 'embedding'];

export function isChatModel({ capability = '', output = [] }: Listed): boolean {
  if (MAKES_NO_TEXT.includes(capability)) return false;
  return capability === 'chat' || capability === 'text' || output.includes('text');
}

export function isVisionModel({ capability, input = [], output = [] }: Listed): boolean {
  return capability === 'vision' || (capability !== 'image' && input.includes('image') && output.includes('text'));
}

/** Calls that the user did not ask for, or whose failure shows on a card, mark no window. */
const QUIET = { reportError: false };

export function createModels(os: Pick<Os, 'invoke' | 'pickModel' | 'storage' | 'state'>) {
  const catalogues = shallowReactive(
    new Map<MadeMode | 'recognition', Catalogue>([...MADE_MODES, 'recognition' as const].map((mode) => [mode, EMPTY])),
  );
  const all = shallowRef<readonly Listed[]>([]);
  /** The voices of one speech model, and the one that every card speaks with. */
  const speech = shallowRef({ model: '', voices: [] as readonly Voice[], voice: FALLBACK });

  const catalogue = (kind: MadeMode | 'recognition') => catalogues.get(kind) ?? EMPTY;

  /** All configured models. Without any, the tool refuses, and is asked again the next time. */
  async function list(): Promise<readonly Listed[]> {
    if (all.value.length === 0) {
      const { data } = await os
        .invoke<{ models?: Listed[] }>('llm', { action: 'list' }, QUIET)
        .catch(() => ({ data: null }));
      all.value = data?.models ?? [];
    }
    return all.value;
  }

  /** The later filters are for when the earlier ones find nothing. */
  async function loadCatalogue(kind: MadeMode | 'recognition', ...filters: Filter[]): Promise<void> {
    let found = { model: '', models: [] as Listed[] };
    for (const filter of filters) {
      if (!found.model) found = await os.pickModel(filter).catch(() => found);
    }
    const { preset } = catalogue(kind);
    const isOffered = found.models.some(({ name }) => name === preset);
    catalogues.set(kind, { models: found.models, preset: isOffered ? preset : found.model });
  }

  async function loadVoices(model = catalogue('speech').preset): Promise<void> {
    const listing = { action: 'voices', voices_op: 'list', model, type: 'official' };
    const { data } = model ? await os.invoke('llm', listing, QUIET).catch(() => ({ data: null })) : { data: null };
    const voices = asList(asRecord(data).voices).flatMap(usableVoice);
    const stored = asTrimmed(await os.storage.get(VOICE_KEY).catch(() => ''));
    speech.value = { model, voices, voice: voices.find(({ id }) => id === stored) ?? voices[0] ?? FALLBACK };
  }

  const textModels = computed(() => [
    ...new Set(
      [...os.state.models, ...catalogue('text').models.map(({ name }) => name)].map(asTrimmed).filter(Boolean),
    ),
  ]);

  const isLoaded = shallowRef(false);

  return {
    list,
    /** Until then nothing can be said of what is missing. */
    isLoaded,
    speech,
    loadVoices,
    hasChat: computed(() => all.value.some(isChatModel)),
    hasVision: computed(() => all.value.some(isVisionModel)),
    /** Those that turn speech into text. */
    recognition: computed(() => catalogue('recognition')),

    /** Brings everything up to date. What was chosen stays as long as it is offered. */
    async load(): Promise<void> {
      await Promise.all([
        list(),
        ...MADE_MODES.map((mode) => loadCatalogue(mode, { capability: mode })),
        loadCatalogue('recognition', { capability: 'asr' }, { input: 'audio' }),
      ]);
      isLoaded.value = true;
      await loadVoices();
    },

    /** The names that a card can choose from. */
    offered: (mode: MadeMode): readonly string[] =>
      mode === 'text'
        ? textModels.value
        : catalogue(mode)
            .models.map(({ name }) => name)
            .filter(Boolean),

    /** The model that a card uses; empty when there is none for what it makes. */
    modelFor({ mode, model }: Pick<GenSpec, 'mode' | 'model'>): string {
      if (mode === 'ask') return '';
      const { models, preset } = catalogue(mode);
      if (mode === 'text') return textModelChoice(model || preset, textModels.value, os.state.defaultModel || preset);
      return models.some(({ name }) => name === model) ? (model ?? '') : preset || (models[0]?.name ?? '');
    },

    async setVoice(voice: Voice): Promise<void> {
      speech.value = { ...speech.value, voice };
      await os.storage.set(VOICE_KEY, voice.id);
    },

    /** One answer of the first model that can chat. Empty when there is none, and when it gives none. */
    async ask(prompt: string): Promise<string> {
      const model = (await list()).find(isChatModel)?.name;
      return model ? answerOf(os, { model, prompt }) : '';
    },

    /** The same about a picture, by the first model that sees. */
    async describe(prompt: string, picture: string): Promise<string> {
      const model = (await list()).find(isVisionModel)?.name;
      return model ? answerOf(os, { model, prompt, attachments: [picture] }) : '';
    },
  };
}

async function answerOf(os: Pick<Os, 'invoke'>, question: object): Promise<string> {
  const { data } = await os.invoke('llm', { action: 'ask', ...question }, QUIET).catch(() => ({ data: null }));
  return asTrimmed(asRecord(data).text);
}

function usableVoice(listed: unknown): Voice[] {
  const { id, status, name } = asRecord(listed);
  if (!asText(id) || status === 'processing' || status === 'failed') return [];
  return [{ id: asText(id), label: asTrimmed(name) || asText(id) }];
}

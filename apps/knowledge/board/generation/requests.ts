// One call of a model for each thing that a card makes.

import { canvasId } from '../../../../src/common/board/model/ids.ts';
import type { GenSpec } from '../../../../src/common/board/model/records.ts';
import { asRecord, asText, asTrimmed } from '../../../../src/common/json.ts';
import type { Os } from '../../../../web/shell/api/app-api.ts';
import type { TextKey, Tr } from '../../texts/dictionary.ts';
import type { MadeMode, Models } from '../models/models.ts';
import type { CardPlace } from '../session/card-place.ts';
import type { Orders } from './orders.ts';
import type { RunControl } from './runs.ts';
import { friendlyStamp } from './stamp.ts';

/** What a call has given: a text, a file of the workspace, or a job that goes on at the provider. */
export type Made = { text: string } | { path: string } | { job: NonNullable<GenSpec['job']> };

export interface Wish {
  /** The card that it is for. */
  place: CardPlace;
  mode: MadeMode;
  model: string;
  prompt: string;
}

interface Request {
  name: Extract<TextKey, `canvas${string}Name`>;
  extension: string;
  options?: object;
}

const REQUESTS: Readonly<Record<Exclude<MadeMode, 'text'>, Request>> = {
  image: { name: 'canvasImageName', extension: 'png' },
  speech: { name: 'canvasGenSpeechName', extension: 'mp3', options: { response_format: 'mp3' } },
  // These take minutes. The job's id comes at once, so that no lost connection can lose what was paid for.
  video: { name: 'canvasGenVideoName', extension: 'mp4', options: { wait: false } },
  music: {
    name: 'canvasGenMusicName',
    extension: 'mp3',
    options: { wait: false, audio_duration: 45, audio_format: 'mp3' },
  },
};

interface Context {
  os: Pick<Os, 'invoke'>;
  tr: Tr;
  models: Pick<Models, 'speech' | 'loadVoices'>;
  orders: Pick<Orders, 'place'>;
}

export function createMaker({ os, tr, models, orders }: Context) {
  async function write({ model, prompt }: Wish, { showText }: RunControl): Promise<Made> {
    let text = '';
    const { data } = await os.invoke(
      'llm',
      { action: 'ask', model, prompt },
      {
        reportError: false,
        onDelta(delta) {
          if (delta.kind !== 'text') return;
          text += delta.text;
          showText(text);
        },
      },
    );
    const answer = asTrimmed(asRecord(data).text) || text.trim();
    if (!answer) throw new Error(tr('canvasGenFail'));
    return { text: answer };
  }

  async function voiceFor(model: string): Promise<string> {
    if (models.speech.value.model !== model) await models.loadVoices(model);
    return models.speech.value.voice.id;
  }

  /** Calls the model. The server asks the user first where the settings say so, and a refusal is a failure. */
  return async function make(wish: Wish, control: RunControl): Promise<Made> {
    const { place, mode, model, prompt } = wish;
    control.tell({ phase: 'run', text: '' });
    if (mode === 'text') return write(wish, control);

    const { name, extension, options } = REQUESTS[mode];
    // The tool replaces a file of the same name, and two cards may begin within a second.
    const path = `generated/${tr(name)} ${friendlyStamp()} ${canvasId().slice(2, 6)}.${extension}`;
    const voice = mode === 'speech' && { voice: await voiceFor(model) };
    const call = { action: mode, model, prompt, save_to: path, ...options, ...voice };
    const ask = async () => outcomeOf(await os.invoke('llm', call, { reportError: false }));
    const failure = () => new Error(tr('canvasGenFail'));
    if (mode === 'image' || mode === 'speech') {
      const made = await orders.place(place, path, async () => (await ask()).path);
      if (!made) throw failure();
      return { path: made };
    }
    const made = await ask();
    if (made.path) return { path: made.path };
    if (!made.jobId) throw failure();
    return { job: { action: mode, model, id: made.jobId } };
  };
}

/** What the tool says of a file, or of a job that isn't done yet. */
export function outcomeOf({ data, file }: Awaited<ReturnType<Os['invoke']>>) {
  const { path, jobId, status } = asRecord(data);
  return { path: asText(path) || (file?.path ?? ''), jobId: asText(jobId), status: asText(status) };
}

/*
 * Turns text into speech and manages the provider's voices. Each operation builds its path and
 * body and goes through `exchange`, which sends the call and reads the answer. Required texts are
 * checked while the arguments are put together, so a missing one fails before anything is sent.
 * Synthesis also examines the audio that comes back.
 */
import { discardBody } from '../../net/response-body.ts';
import { withDeadline } from '../deadline.ts';
import { jsonPost, pathSegment, readMedia, requestProvider } from '../http.ts';
import type { MediaBytes, TimedProviderCall } from '../http.ts';
import { asRecord, type JsonObject } from '../../../common/json.ts';
import { mimeForFormat } from './mime.ts';

export interface SpeechRequest extends TimedProviderCall {
  model: string;
  input: string;
  voice: string;
  response_format?: string;
  speed?: number | string;
}

export interface VoiceQuery extends TimedProviderCall {
  model?: string;
  /** The provider's category: all, official or custom. */
  type?: string;
  limit?: number;
  offset?: number;
}

/** A recording from which a voice is learnt. */
export interface VoiceSample {
  /** What is said in the recording. */
  transcript: string;
  input_audio: { data: string; format: string };
  language?: string;
  /** What the voice says in its preview. */
  demo_text?: string;
}

export interface VoiceLookup extends TimedProviderCall {
  voiceId: string;
}

const VOICES = '/audio/voices';

/**
 * Sends one call and reads its answer under a single deadline, two minutes unless the call sets
 * its own. `read` runs inside the deadline because a body can stall after the headers have come.
 * The request gets the deadline's signal in place of the caller's, which goes to `withDeadline`.
 */
async function exchange<T>(
  call: TimedProviderCall,
  path: string,
  outgoing: Parameters<typeof requestProvider>[2],
  read: (response: Response) => Promise<T>,
): Promise<T> {
  return withDeadline(call.timeoutMs ?? 120_000, call.signal, async (signal) =>
    read(await requestProvider({ ...call, signal }, path, outgoing)),
  );
}

const readObject = async (response: Response): Promise<JsonObject> => asRecord(await response.json());

/**
 * Blank counts as missing. The keys become the names in the error, so `{ voiceId: ' ' }` throws
 * `voiceId is required`.
 */
function requireTexts(values: Record<string, string | undefined>): void {
  for (const [name, value] of Object.entries(values)) {
    if (!value?.trim()) throw new Error(`${name} is required`);
  }
}

function voicePath(voiceId: string): string {
  // An empty id would leave `/audio/voices/`, the path of the collection instead of one voice,
  // which must not happen on a delete.
  requireTexts({ voiceId });
  return `${VOICES}/${pathSegment(voiceId)}`;
}

function sampleMembers({ transcript, input_audio, language, demo_text }: VoiceSample): JsonObject {
  requireTexts({ transcript, input_audio: input_audio.data });
  // An empty optional text becomes undefined, and JSON leaves out undefined members, so no blank
  // value is sent.
  return { transcript, input_audio, language: language || undefined, demo_text: demo_text || undefined };
}

/** Some providers report a failure with status 200 and a JSON body, which must not be saved as audio. */
export function isSpeechAudioBuffer(buffer: Buffer, mimeType = ''): boolean {
  const type = mimeType.toLowerCase();
  if (buffer.length === 0 || type.includes('json') || type.startsWith('text/')) return false;
  // Catches JSON that arrives under an audio type, by its first character.
  return !'{['.includes(buffer.toString('latin1', 0, 1));
}

export async function synthesizeSpeech(request: SpeechRequest): Promise<MediaBytes> {
  const { model, input, voice, response_format: format, speed } = request;
  requireTexts({ input, voice });
  // Only an empty string counts as an unset speed; a 0 is passed on.
  const body = { model, input, voice, response_format: format || undefined, speed: speed === '' ? undefined : speed };
  const audio = await exchange(request, '/audio/speech', jsonPost(body), (response) =>
    readMedia(response, mimeForFormat(format)),
  );
  if (!isSpeechAudioBuffer(audio.buffer, audio.mimeType)) throw new Error('speech returned JSON or empty audio');
  return audio;
}

/** The provider's own answer: the voices in `data`, with `has_more` and `next_offset` for paging. */
export function listVoices(query: VoiceQuery): Promise<JsonObject> {
  const { model, type, limit, offset } = query;
  const search = new URLSearchParams();
  // The default turns undefined into an empty string, which is then skipped. A zero survives: `{
  // limit: 20, offset: 0 }` gives `limit=20&offset=0`.
  for (const [name, value = ''] of Object.entries({ model, type, limit, offset })) {
    if (value !== '') search.set(name, String(value));
  }
  return exchange(query, search.size > 0 ? `${VOICES}?${search.toString()}` : VOICES, {}, readObject);
}

/** The provider's voice object, whose `status` tells whether training still runs. */
export async function createVoice(
  request: TimedProviderCall & VoiceSample & { name: string; model: string },
): Promise<JsonObject> {
  const { name, model } = request;
  requireTexts({ name, model });
  return exchange(request, VOICES, jsonPost({ name, model, ...sampleMembers(request) }), readObject);
}

/** Trains an existing voice again from a new recording. */
export async function trainVoice(request: VoiceLookup & VoiceSample): Promise<JsonObject> {
  return exchange(request, `${voicePath(request.voiceId)}/train`, jsonPost(sampleMembers(request)), readObject);
}

export async function deleteVoice(lookup: VoiceLookup): Promise<{ ok: true; id: string }> {
  // The answer's content plays no part in the result: `ok` means that the exchange did not throw,
  // and `id` is the id as given.
  await exchange(lookup, voicePath(lookup.voiceId), { method: 'DELETE' }, discardBody);
  return { ok: true, id: lookup.voiceId };
}

export async function previewVoice(lookup: VoiceLookup): Promise<MediaBytes> {
  return exchange(lookup, `${voicePath(lookup.voiceId)}/preview`, {}, (response) => readMedia(response, 'audio/mpeg'));
}

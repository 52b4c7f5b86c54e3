/*
 * Sends one recording to a provider and gives back the text heard in it. The base URL decides
 * between two shapes of request, JSON for the gateway and a multipart form for the rest; both go
 * to the same path under one deadline. The audio format is worked out for the JSON shape only,
 * while the form passes on the file name and MIME type.
 */
import { isKessamApiBaseURL } from '../../foundation/gateway-preset.ts';
import { withDeadline } from '../deadline.ts';
import { jsonPost, requestProvider, type ProviderEndpoint, type TimedProviderCall } from '../http.ts';
import { asRecord, asText } from '../../../common/json.ts';
import { buildMultipart } from './multipart.ts';

export interface TranscriptionRequest {
  model: string;
  data: Uint8Array;
  filename?: string;
  mimeType?: string;
  language?: string;
  prompt?: string;
  signal?: AbortSignal;
}

export interface Transcription {
  text: string;
  /** As the provider gives them. */
  segments?: unknown[];
  language?: string;
}

const AUDIO_FORMATS = ['wav', 'mp3', 'flac', 'm4a', 'ogg', 'webm', 'opus', 'aac', 'pcm', 'amr'] as const;

export type AudioFormat = (typeof AUDIO_FORMATS)[number];

const FORMAT_OF_EXTENSION = new Map<string, AudioFormat>([
  ...AUDIO_FORMATS.map((format) => [format, format] as const),
  ['weba', 'webm'],
  ['mpeg', 'mp3'],
  ['mp4', 'm4a'],
]);

/** Containers come before codecs: "audio/ogg; codecs=opus" is ogg. */
const FORMAT_OF_TYPE = [
  [/webm/i, 'webm'],
  [/wav/i, 'wav'],
  [/mpeg|mp3/i, 'mp3'],
  [/mp4|m4a|aac/i, 'm4a'],
  [/ogg/i, 'ogg'],
  [/flac/i, 'flac'],
  [/opus/i, 'opus'],
  [/pcm/i, 'pcm'],
] as const;

/** By the extension, else by the MIME type, else what browsers record. */
export function audioInputFormat(filename = '', mimeType = ''): AudioFormat {
  // Without a dot `lastIndexOf` gives -1, so the slice starts at 0 and the whole name is looked
  // up: "wav" counts as wav, "voice" finds nothing.
  const extension = filename.slice(filename.lastIndexOf('.') + 1).toLowerCase();
  return FORMAT_OF_EXTENSION.get(extension) ?? FORMAT_OF_TYPE.find(([type]) => type.test(mimeType))?.[1] ?? 'webm';
}

/** The gateway takes audio only as Base64 inside JSON; everyone else takes a multipart form. */
export function kessamJsonTranscription({ baseURL = '' }: ProviderEndpoint): boolean {
  // `URL.parse` gives null for an empty or malformed address instead of throwing, and that counts
  // as not the gateway.
  return isKessamApiBaseURL(baseURL) || Boolean(URL.parse(baseURL)?.host.includes('kessam'));
}

export async function transcribeAudio(call: TranscriptionRequest & TimedProviderCall): Promise<Transcription> {
  // Both checks come before anything is sent, and reach the caller as a rejection.
  if (!call.model.trim()) throw new Error('transcription model is required');
  if (call.data.length === 0) throw new Error('audio data is empty');
  const request = kessamJsonTranscription(call.conf) ? gatewayRequest(call) : formRequest(call);

  // Five minutes unless the call says otherwise. The answer's body is read inside the callback
  // too, so a reply that stalls halfway is also under the deadline.
  return withDeadline(call.timeoutMs ?? 300_000, call.signal, async (signal) => {
    const response = await requestProvider({ ...call, signal }, '/audio/transcriptions', request);
    // Some answer in plain text despite the format asked for; the whole body is then the
    // transcript.
    if (!response.headers.get('content-type')?.includes('json')) return { text: await response.text() };
    const { text, segments, language } = asRecord(await response.json());
    return {
      text: asText(text),
      segments: Array.isArray(segments) ? segments : undefined,
      language: asText(language) || undefined,
    };
  });
}

function gatewayRequest({ model, data, filename, mimeType, language, prompt }: TranscriptionRequest) {
  return jsonPost({
    model,
    input_audio: { data: Buffer.from(data).toString('base64'), format: audioInputFormat(filename, mimeType) },
    ...(language && { language }),
    ...(prompt && { prompt }),
    // The gateway tells speakers apart in Chinese only, and refuses the request for any other language.
    ...((!language || /^zh/i.test(language)) && { enable_speaker_info: true }),
  });
}

function formRequest({ model, data, filename, mimeType, language, prompt }: TranscriptionRequest) {
  // `buildMultipart` leaves out an empty or undefined language or prompt. The verbose format is
  // what brings segments and language along with the text.
  const fields = { model, language, prompt, response_format: 'verbose_json' };
  return { method: 'POST' as const, ...buildMultipart(fields, { filename, mimeType, data }) };
}

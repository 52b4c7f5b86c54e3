/*
 * Gets one picture from a provider, through its images endpoint or, where that is missing, through
 * chat. Both ways end in the same result: base64 data with a type, taken from the answer itself or
 * downloaded from a link in it. The signal made by the deadline is handed to each request in turn,
 * so one time limit covers the whole chain.
 */
import { discardBody } from '../../net/response-body.ts';
import { withDeadline } from '../deadline.ts';
import {
  ensureOk,
  jsonPost,
  readMedia,
  requestProvider,
  sendToProvider,
  type ProviderCall,
  type TimedProviderCall,
} from '../http.ts';
import { asList, asRecord, asText } from '../../../common/json.ts';
import { dataUrl } from './mime.ts';

interface ReferenceImage {
  mimeType?: string;
  base64: string;
}

export interface ImageRequest extends TimedProviderCall {
  model: string;
  prompt: string;
  size?: string;
  images?: readonly ReferenceImage[];
}

export interface GeneratedImage {
  base64: string;
  mimeType: string;
  /** The prompt as the provider rewrote it. */
  revisedPrompt?: string;
}

const DEFAULT_TYPE = 'image/png';
const NO_IMAGES_ENDPOINT = new Set([404, 405, 501]);

/** Generates one image. A provider without an images endpoint is asked through chat completions instead. */
export function generateImage(request: ImageRequest): Promise<GeneratedImage> {
  const { model, prompt, size, images = [], timeoutMs = 120_000 } = request;
  const references = images.map(({ mimeType, base64 }) => dataUrl(mimeType || DEFAULT_TYPE, base64));
  // JSON.stringify drops undefined members, so an absent size or image is not sent at all. One
  // reference goes as a plain string, several as an array.
  const body = {
    model,
    prompt,
    n: 1,
    response_format: 'b64_json',
    size: size || undefined,
    image: references.length > 1 ? references : references[0],
  };
  return withDeadline(timeoutMs, request.signal, async (signal) => {
    const call = { ...request, signal };
    const response = await sendToProvider(call, '/images/generations', jsonPost(body));
    // This has to come before ensureOk, which would turn a 404, 405 or 501 into an error and cut
    // off the way through chat.
    if (!NO_IMAGES_ENDPOINT.has(response.status)) return readGeneration(call, await ensureOk(response));
    await discardBody(response);
    return generateInChat(call, references);
  });
}

async function readGeneration(call: ProviderCall, response: Response): Promise<GeneratedImage> {
  const [first] = asList(asRecord(await response.json()).data);
  if (!first) throw new Error('empty image response');
  const item = asRecord(first);
  const revisedPrompt = asText(item.revised_prompt) || undefined;
  // No type is read for inline data, so it is taken for PNG.
  if (item.b64_json) return { base64: asText(item.b64_json), mimeType: DEFAULT_TYPE, revisedPrompt };
  if (item.url) return { ...(await download(call, asText(item.url))), revisedPrompt };
  throw new Error('image response has neither b64_json nor url');
}

async function generateInChat(request: ImageRequest, references: string[]): Promise<GeneratedImage> {
  const { model, prompt } = request;
  const pictures = references.map((url) => ({ type: 'image_url', image_url: { url } }));
  const content = pictures.length > 0 ? [...pictures, { type: 'text', text: prompt }] : prompt;
  const body = { model, messages: [{ role: 'user', content }], modalities: ['image', 'text'] };
  const response = await requestProvider(request, '/chat/completions', jsonPost(body));

  const [choice] = asList(asRecord(await response.json()).choices);
  const message = asRecord(asRecord(choice).message);
  const [image] = asList(message.images);
  const url = asText(asRecord(asRecord(image).image_url).url);
  if (!url) {
    // A refusal in words is passed on in the error, cut to 200 characters.
    const said = asText(message.content).slice(0, 200);
    throw new Error(`model returned no image${said && `: ${said}`}`);
  }
  // For data:;base64,QUJD the match is everything up to the comma, with an empty type, which
  // leaves QUJD as the data and PNG as the type. An address that does not match is downloaded.
  const inline = /^data:([^;,]*)(?:;base64)?,/.exec(url);
  return inline ? { base64: url.slice(inline[0].length), mimeType: inline[1] || DEFAULT_TYPE } : download(request, url);
}

/** The picture may lie on any host, so the provider's key stays out of this request. */
async function download({ signal, fetchImpl = fetch }: ProviderCall, url: string): Promise<GeneratedImage> {
  const response = await fetchImpl(url, { signal });
  if (!response.ok) {
    await discardBody(response);
    throw new Error(`image download HTTP ${response.status}`);
  }
  const { buffer, mimeType } = await readMedia(response, DEFAULT_TYPE);
  return { base64: buffer.toString('base64'), mimeType };
}

import { readMessage } from '../net/response-body.ts';

/** Identifies the application on every request to a model provider or the gateway. */
export const LLM_APP_HEADERS = Object.freeze({ 'X-Title': 'Ostrel' });

/** Where a provider is reached and with which key (plain, or `env:NAME`). */
export interface ProviderEndpoint {
  baseURL?: string;
  apiKey?: string;
}

/** What every direct request to a provider takes. */
export interface ProviderCall {
  conf: ProviderEndpoint;
  signal?: AbortSignal;
  fetchImpl?: typeof fetch;
}

/** A provider call with a time limit on the whole exchange, the body included. */
export interface TimedProviderCall extends ProviderCall {
  timeoutMs?: number;
}

export interface MediaBytes {
  buffer: Buffer;
  mimeType: string;
}

/** The key itself; "" for none, and for a reference to a variable that is not set. */
export function resolveApiKey(apiKey: string | null | undefined): string {
  const key = String(apiKey ?? '');
  return key.startsWith('env:') ? (process.env[key.slice('env:'.length)] ?? '') : key;
}

export function withoutTrailingSlash(url = ''): string {
  return url.endsWith('/') ? url.slice(0, -1) : url;
}

export function providerBase({ baseURL }: ProviderEndpoint): string {
  const base = withoutTrailingSlash(baseURL);
  if (!base) throw new Error('provider has no baseURL');
  return base;
}

/** An id as one segment of a URL path. Encoding leaves "." and ".." alone, and they would name another endpoint. */
export function pathSegment(id: string): string {
  if (id === '.' || id === '..') throw new Error(`invalid id: ${id}`);
  return encodeURIComponent(id);
}

interface Outgoing {
  method?: 'GET' | 'POST' | 'DELETE';
  body?: string | Buffer<ArrayBuffer>;
  contentType?: string;
}

export function jsonPost(body: object): Outgoing {
  return { method: 'POST', body: JSON.stringify(body), contentType: 'application/json' };
}

/** Sends a request to `path` below the provider's base URL; the answer may have any status. */
export async function sendToProvider(
  { conf, signal, fetchImpl = fetch }: ProviderCall,
  path: string,
  { method = 'GET', body, contentType }: Outgoing = {},
): Promise<Response> {
  const headers = {
    ...LLM_APP_HEADERS,
    ...(contentType && { 'Content-Type': contentType }),
    Authorization: `Bearer ${resolveApiKey(conf.apiKey)}`,
  };
  return fetchImpl(providerBase(conf) + path, { method, headers, body, signal });
}

/** As `sendToProvider`, but an answer outside 2xx is an error. */
export async function requestProvider(call: ProviderCall, path: string, outgoing?: Outgoing): Promise<Response> {
  return ensureOk(await sendToProvider(call, path, outgoing));
}

export async function ensureOk(response: Response, excerptLength = 300): Promise<Response> {
  if (response.ok) return response;
  throw new Error(`HTTP ${response.status}: ${(await failureBody(response)).slice(0, excerptLength)}`);
}

/** The body of a failed answer. The status already tells the story, so one that cannot be read counts as empty. */
export function failureBody(response: Response): Promise<string> {
  return readMessage(response).catch(() => '');
}

/** A content type without its parameters. */
export function bareMimeType(contentType: string | null | undefined): string {
  return contentType?.split(';', 1)[0]?.trim() ?? '';
}

export async function readMedia(response: Response, defaultType: string): Promise<MediaBytes> {
  return {
    buffer: Buffer.from(await response.arrayBuffer()),
    mimeType: bareMimeType(response.headers.get('content-type')) || defaultType,
  };
}

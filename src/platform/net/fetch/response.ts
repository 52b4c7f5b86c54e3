import type { IncomingMessage } from 'node:http';
import { addAbortSignal, Duplex, pipeline, type Readable } from 'node:stream';
import { createBrotliDecompress, createGunzip, createInflate, createInflateRaw } from 'node:zlib';

/** Like the platform's `Response`, which cannot carry the statuses beyond 599 that some servers send. */
export interface FetchResponse {
  status: number;
  ok: boolean;
  statusText: string;
  headers: Headers;
  /** The address that answered: the last hop. */
  url: string;
  /** Decoded as it is read, so the caller can stop at a limit of its own. It has to be read or cancelled. */
  body: ReadableStream<Uint8Array> | null;
  /** The whole body, however large. */
  bytes(): Promise<Uint8Array>;
  /** The whole body as UTF-8, however large. */
  text(): Promise<string>;
}

const BODILESS = new Set([204, 205, 304]);
/** The low half of the first byte of data that has the wrapper, which many servers leave out. */
const ZLIB_METHOD = 8;

async function* inflate(source: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array> {
  const chunks = source[Symbol.asyncIterator]();
  const first = await chunks.next();
  if (first.done) return;
  const isWrapped = ((first.value[0] ?? 0) & 0xf) === ZLIB_METHOD;
  async function* whole(): AsyncGenerator<Uint8Array> {
    yield first.value;
    yield* { [Symbol.asyncIterator]: () => chunks };
  }
  yield* pipeline(whole, isWrapped ? createInflate() : createInflateRaw(), () => {});
}

const DECODERS = new Map<string, () => Duplex>([
  ['gzip', createGunzip],
  ['x-gzip', createGunzip],
  ['br', createBrotliDecompress],
  ['deflate', () => Duplex.from(inflate)],
]);

export function assembleResponse(
  message: IncomingMessage,
  { url, method, signal }: { url: string; method: string; signal?: AbortSignal },
): FetchResponse {
  const status = message.statusCode ?? 0;
  const headers = new Headers();
  for (const [name, values = []] of Object.entries(message.headers)) {
    for (const value of [values].flat()) headers.append(name, value);
  }
  // Some servers name their coding on an empty body too, which no decoder accepts.
  const codings = headers.get('content-length') === '0' ? null : headers.get('content-encoding');
  const decoders = fetchBodyDecoders(codings ?? '');
  if (decoders.length > 0) {
    headers.delete('content-encoding');
    headers.delete('content-length');
  }

  let body: ReadableStream<Uint8Array> | null = null;
  if (method === 'HEAD' || BODILESS.has(status)) {
    message.resume();
  } else {
    // A failure in any stage destroys the last one with it, and so reaches whoever reads the body.
    const decoded = decoders.reduce<Readable>((source, create) => pipeline(source, create(), () => {}), message);
    body = webStreamOf(signal ? addAbortSignal(signal, decoded) : decoded);
  }

  const bytes = async () => Buffer.concat(body ? await Array.fromAsync(body) : []);
  const text = async () => new TextDecoder().decode(await bytes());
  const ok = status >= 200 && status <= 299;
  return { status, ok, statusText: message.statusMessage ?? '', headers, url, body, bytes, text };
}

/** The decoders that undo the listed codings, in the order to apply them; none if any coding is unknown. */
function fetchBodyDecoders(contentEncoding: string): (() => Duplex)[] {
  const decoders = contentEncoding
    .split(',')
    .map((coding) => coding.trim().toLowerCase())
    .filter((coding) => coding !== '' && coding !== 'identity')
    .map((coding) => DECODERS.get(coding));
  return decoders.every((decoder) => decoder !== undefined) ? decoders.reverse() : [];
}

/** Reads only when asked, so that nothing is inflated ahead of the reader. */
function webStreamOf(source: Readable): ReadableStream<Uint8Array> {
  const chunks: AsyncIterator<Uint8Array> = source[Symbol.asyncIterator]();
  // An error that comes before the first read is kept by the stream and thrown by that read.
  source.on('error', () => {});
  return new ReadableStream(
    {
      async pull(controller) {
        const next = await chunks.next();
        if (next.done) controller.close();
        else controller.enqueue(next.value);
      },
      cancel: () => void source.destroy(),
    },
    { highWaterMark: 0 },
  );
}

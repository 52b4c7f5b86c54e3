import { fetchServer, jsonRecord, responseError } from '../failed-response.ts';

/** Enough of a file's beginning to tell text from binary data. */
export const SAMPLE_BYTES = 8192;

const declaredSize = (response: Response) => Number(response.headers.get('Content-Length'));

/** A source's size by its headers alone; nothing when the server will not say. */
export async function measureSource(url: string, signal: AbortSignal): Promise<number | undefined> {
  // The element that loads the file next reports a source that cannot be reached.
  const response = await fetch(url, { method: 'HEAD', signal }).catch(() => undefined);
  const size = response?.ok ? declaredSize(response) : NaN;
  return size >= 0 ? size : undefined;
}

/**
 * Downloads a source of at most `limit` bytes. Of a larger one only the beginning comes, with the size as far as known.
 * The version tells this content from any later one, where the server knows.
 */
export async function downloadSource(
  url: string,
  limit: number,
  signal: AbortSignal,
): Promise<{ body: Blob; size: number; version: string }> {
  const response = await fetchServer(url, { signal });
  if (!response.ok) throw await responseError(response);
  const declared = declaredSize(response);
  const enough = declared > limit ? SAMPLE_BYTES : limit;
  const reader = response.body?.getReader();
  const chunks: Uint8Array<ArrayBuffer>[] = [];
  let received = 0;
  while (reader && received <= enough) {
    const { done, value } = await reader.read();
    if (done) break;
    chunks.push(value);
    received += value.length;
  }
  await reader?.cancel();
  const version = response.headers.get('ETag') ?? '';
  return { body: new Blob(chunks), size: declared > limit ? declared : received, version };
}

/** The full path of the file behind one of our own file addresses, whichever workspace that was resolved in. */
export async function fullPathOf(fileUrl: string, signal: AbortSignal): Promise<string> {
  const response = await fetchServer(`${fileUrl}&op=stat`, { signal });
  const { path, abs } = await jsonRecord(response.clone());
  if (!response.ok || typeof path !== 'string' || typeof abs !== 'string') throw await responseError(response);
  // An attachment is known by its place in its base, not by where its content is stored.
  return path.startsWith('~') ? path : abs;
}

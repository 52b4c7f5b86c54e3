import { constants } from 'node:buffer';
import { percentDecode } from '../../common/urls.ts';

/** The platform's response, or the guarded fetcher's. */
interface WithBody {
  body: ReadableStream<Uint8Array> | null;
}

/** The whole body; undefined as soon as it turns out to be larger than the limit. */
export async function readBodyUpTo({ body }: WithBody, maxBytes: number): Promise<Buffer | undefined> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of body ?? []) {
    size += chunk.length;
    if (size > maxBytes) return undefined;
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}

/**
 * The whole body as text. One that is too long for a text is given up there and then, while `Response.text()` would first
 * take in all of it, which may have no end.
 */
export async function readText(response: WithBody): Promise<string> {
  const bytes = await readBodyUpTo(response, constants.MAX_STRING_LENGTH);
  if (!bytes) throw new Error('the answer is too large');
  return new TextDecoder().decode(bytes);
}

const LONGEST_MESSAGE = 2 ** 20;

/** What a failed answer says. More than a message is not read. */
export async function readMessage({ body }: WithBody): Promise<string> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of body ?? []) {
    chunks.push(chunk);
    size += chunk.length;
    if (size > LONGEST_MESSAGE) break;
  }
  return new TextDecoder().decode(Buffer.concat(chunks));
}

/** The name that a download gives itself; the empty text without one. */
export function attachmentName({ headers }: Pick<Response, 'headers'>): string {
  const disposition = headers.get('content-disposition') ?? '';
  const encoded = /filename\*=UTF-8''([^;\s]+)/i.exec(disposition)?.[1];
  const [, quoted, bare] = /filename=(?:"([^"]*)"|([^;]+))/i.exec(disposition) ?? [];
  // Header bytes are read as Latin-1, whatever they were.
  const name = encoded ?? Buffer.from(quoted ?? bare ?? '', 'latin1').toString();
  // A plain name such as "100%.glb" is no reason to lose the file.
  return percentDecode(name) ?? name;
}

/** Frees the connection of an answer that nobody will read any further. */
export async function discardBody({ body }: WithBody): Promise<void> {
  // Cancelling fails only for a body that has failed already.
  await body?.cancel().catch(() => {});
}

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

/** Frees the connection of an answer that nobody will read any further. */
export async function discardBody({ body }: WithBody): Promise<void> {
  // Cancelling fails only for a body that has failed already.
  await body?.cancel().catch(() => {});
}

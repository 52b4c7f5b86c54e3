const LINE_BREAK = /\r\n|\n|\r/;

/** Reads server-sent events until the body ends. An event that is unfinished by then is dropped. */
export async function readEventStream(
  body: AsyncIterable<Uint8Array>,
  onEvent: (name: string, data: string) => void,
): Promise<void> {
  const decoder = new TextDecoder();
  let unfinished = '';
  let afterCarriageReturn = false;
  let name = '';
  let data: string[] = [];

  function readLine(line: string): void {
    if (line.startsWith('event:')) name = line.slice('event:'.length).trim();
    else if (line.startsWith('data:')) data.push(line.slice('data:'.length).trim());
    else if (line === '') {
      if (data.length > 0) onEvent(name || 'message', data.join('\n'));
      name = '';
      data = [];
    }
  }

  for await (const chunk of body) {
    const text = decoder.decode(chunk, { stream: true });
    if (!text) continue;
    // The two halves of a CRLF may arrive apart.
    const [first = '', ...others] = text.slice(afterCarriageReturn && text.startsWith('\n') ? 1 : 0).split(LINE_BREAK);
    afterCarriageReturn = text.endsWith('\r');
    unfinished += first;
    for (const next of others) {
      readLine(unfinished);
      unfinished = next;
    }
  }
}

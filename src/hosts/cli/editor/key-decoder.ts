const ESC = '\x1b';
const PASTE_START = '\x1b[200~';
const PASTE_END = '\x1b[201~';

interface KeyListener {
  /** One code point, or a whole chunk that begins with an escape. */
  onKey(key: string): void;
  onPaste(text: string): void;
}

/** Cuts the terminal's input into keys and bracketed pastes, whose markers may arrive in pieces. */
export function createKeyDecoder(listener: KeyListener): (chunk: string) => void {
  /** The beginning of a sequence, waiting for its rest. */
  let held = '';
  let pasted: string | null = null;

  function receivePaste(chunk: string, before: string): void {
    const end = chunk.indexOf(PASTE_END);
    if (end < 0) {
      const lastEscape = chunk.slice(Math.max(0, chunk.lastIndexOf(ESC)));
      held = PASTE_END.startsWith(lastEscape) ? lastEscape : '';
      pasted = before + chunk.slice(0, chunk.length - held.length);
      return;
    }
    pasted = null;
    listener.onPaste(before + chunk.slice(0, end));
    decode(chunk.slice(end + PASTE_END.length));
  }

  function decode(input: string): void {
    if (!input) return;
    const chunk = held + input;
    held = '';
    if (pasted !== null) return receivePaste(chunk, pasted);

    const start = chunk.indexOf(PASTE_START);
    if (start >= 0) {
      decode(chunk.slice(0, start));
      held = '';
      receivePaste(chunk.slice(start + PASTE_START.length), '');
    } else if (PASTE_START.startsWith(chunk)) held = chunk;
    else if (chunk.startsWith(ESC) || Array.from(chunk).length === 1) listener.onKey(chunk);
    else for (const char of chunk) decode(char);
  }

  return decode;
}

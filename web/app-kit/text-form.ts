// Text as it stands in a file: the encoding and the line ends that a save has to keep.

/** How the bytes of a file are made from its text. */
export interface TextForm {
  bom: boolean;
  newline: '\n' | '\r\n' | '\r';
  /** The text as it was read from a file that has several kinds of line ends. */
  mixed?: string;
}

export interface DecodedText {
  /** Every line ends in "\n". */
  text: string;
  /** Null when the file is not in UTF-8, so that nothing can be written back to it. */
  form: TextForm | null;
}

const BOM = '\uFEFF';
const LINE_END = /\r\n|\r|\n/g;

export function decodeText(bytes: Uint8Array): DecodedText {
  const utf8 = foreignEncoding(bytes) ? undefined : decodeStrictly(bytes, 'utf-8');
  if (utf8 === undefined) return { text: decodeForeign(bytes).replace(LINE_END, '\n'), form: null };

  const bom = utf8.startsWith(BOM);
  const raw = bom ? utf8.slice(BOM.length) : utf8;
  const [newline = '\n', ...others] = new Set(raw.match(LINE_END)) as Set<TextForm['newline']>;
  return {
    text: raw.replace(LINE_END, '\n'),
    form: { bom, newline, ...(others.length > 0 && { mixed: raw }) },
  };
}

export function encodeText(text: string, { bom, newline, mixed }: TextForm): string {
  const lines = mixed === undefined ? text.replaceAll('\n', newline) : withKnownEnds(text, mixed, newline);
  return (bom ? BOM : '') + lines;
}

/** Lines above and below the edited ones keep the ends that they had. */
function withKnownEnds(text: string, before: string, newline: string): string {
  const ends = before.match(LINE_END) ?? [];
  const old = before.split(LINE_END);
  const lines = text.split('\n');
  const shorter = Math.min(old.length, lines.length);
  let above = 0;
  while (above < shorter && old[above] === lines[above]) above++;
  let below = 0;
  while (below < shorter - above && old.at(-1 - below) === lines.at(-1 - below)) below++;

  const endAfter = (line: number) => {
    if (line < above) return ends[line];
    return line >= lines.length - 1 - below ? ends[line + old.length - lines.length] : newline;
  };
  return lines.map((line, at) => (at < lines.length - 1 ? line + (endAfter(at) ?? newline) : line)).join('');
}

/** UTF-16, by its mark or by the zeros that it has beside Latin letters. They would pass as UTF-8. */
function foreignEncoding(bytes: Uint8Array): string | undefined {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return 'utf-16le';
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return 'utf-16be';
  const start = bytes.subarray(0, 1000);
  const zeros = [0, 0];
  for (const [at, byte] of start.entries()) if (byte === 0) zeros[at % 2]! += 1;
  const [even = 0, odd = 0] = zeros;
  if (start.length < 4 || Math.max(even, odd) < start.length / 4 || Math.min(even, odd) > start.length / 50) {
    return undefined;
  }
  return odd > even ? 'utf-16le' : 'utf-16be';
}

function decodeForeign(bytes: Uint8Array): string {
  const encoding = foreignEncoding(bytes);
  if (encoding) return new TextDecoder(encoding).decode(bytes);
  return decodeStrictly(bytes, 'gb18030') ?? new TextDecoder('windows-1252').decode(bytes);
}

function decodeStrictly(bytes: Uint8Array, encoding: string): string | undefined {
  try {
    return new TextDecoder(encoding, { fatal: true, ignoreBOM: true }).decode(bytes);
  } catch {
    // The bytes are text in another encoding.
    return undefined;
  }
}

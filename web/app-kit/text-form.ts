// Text as it stands in a file: the encoding and the line ends that a save has to keep.
import { decodeUnlabelled, guessEncoding } from '../../src/common/text-encoding.ts';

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
  const utf8 = guessEncoding(bytes) === 'utf-8' ? decodeStrictly(bytes) : undefined;
  if (utf8 === undefined) return { text: decodeUnlabelled(bytes).replace(LINE_END, '\n'), form: null };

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

function decodeStrictly(bytes: Uint8Array): string | undefined {
  try {
    return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes);
  } catch {
    // Some of it is damaged.
    return undefined;
  }
}

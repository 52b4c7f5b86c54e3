export interface NormalizedCommand {
  /** The whole segment as it was written, in lower case. */
  written: string;
  /** The program, in lower case and without its directory or `.exe`. */
  bin: string;
  /** The arguments without their quotes, cut anew at each call: a long line's words are never held all at once. */
  raw: () => IteratorObject<string, undefined>;
  /** `bin` and the arguments in lower case, joined by blanks. */
  text: string;
}

export const ASSIGNMENT = /^[A-Za-z_]\w*=/;

const WORD = /"[^"\n]*"|'[^'\n]*'|\S+/g;
const WRAPPERS = new Set(['env', 'command', 'exec', 'nohup', 'time', 'xargs', 'nice', 'timeout', 'stdbuf']);

/** The program that a segment really runs, and its arguments, with assignments and wrappers such as `env` peeled. */
export function normalizedCommand(segment: string): NormalizedCommand {
  let end = 0;
  const words = segment.matchAll(WORD).map(({ 0: word, index }) => {
    end = index + word.length;
    return stripQuotes(word);
  });
  const take = () => words.next().value;
  let word = take();
  while (word && ASSIGNMENT.test(word)) word = take();
  let bin = programName(word ?? '');
  while (WRAPPERS.has(bin) && (word = take()) !== undefined) {
    while (word && (word.startsWith('-') || ASSIGNMENT.test(word))) word = take();
    if (bin === 'timeout' && /^\d/.test(word ?? '')) word = take();
    bin = programName(word ?? '');
  }
  const rest = segment.slice(end);
  const raw = () => rest.matchAll(WORD).map(([arg]) => stripQuotes(arg));
  const text = raw().reduce((joined, arg) => `${joined} ${arg.toLowerCase()}`, bin);
  return { written: segment.toLowerCase(), bin, raw, text };
}

function stripQuotes(word: string): string {
  const quoted = word.length > 1 && (word[0] === '"' || word[0] === "'") && word.at(-1) === word[0];
  return quoted ? word.slice(1, -1) : word;
}

function programName(word: string): string {
  const start = Math.max(word.lastIndexOf('/'), word.lastIndexOf('\\')) + 1;
  return word
    .slice(start)
    .toLowerCase()
    .replace(/\.exe$/, '');
}

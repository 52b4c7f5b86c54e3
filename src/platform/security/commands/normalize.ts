export interface NormalizedCommand {
  /** The whole segment as it was written, in lower case. */
  written: string;
  /** The program, in lower case and without its directory or `.exe`. */
  bin: string;
  /** The arguments without their quotes. */
  raw: string[];
  /** The same in lower case. */
  args: string[];
  /** `bin` and `args`, joined by blanks. */
  text: string;
}

export const ASSIGNMENT = /^[A-Za-z_]\w*=/;

const WORD = /"[^"\n]*"|'[^'\n]*'|\S+/g;
const WRAPPERS = new Set(['env', 'command', 'exec', 'nohup', 'time', 'xargs', 'nice', 'timeout', 'stdbuf']);

/** The program that a segment really runs, and its arguments, with assignments and wrappers such as `env` peeled. */
export function normalizedCommand(segment: string): NormalizedCommand {
  const words = (segment.match(WORD) ?? []).map(stripQuotes);
  let at = 0;
  const current = () => words[at] ?? '';
  while (ASSIGNMENT.test(current())) at++;
  while (at + 1 < words.length && WRAPPERS.has(programName(current()))) {
    const wrapper = programName(current());
    at++;
    while (current().startsWith('-') || ASSIGNMENT.test(current())) at++;
    if (wrapper === 'timeout' && /^\d/.test(current())) at++;
  }
  const bin = programName(current());
  const raw = words.slice(at + 1);
  const args = raw.map((word) => word.toLowerCase());
  return { written: segment.toLowerCase(), bin, raw, args, text: args.length > 0 ? `${bin} ${args.join(' ')}` : bin };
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

import { type NormalizedCommand, normalizedCommand } from './normalize.ts';

const SCRIPT_SHELLS = new Set(['sh', 'bash', 'zsh', 'dash', 'ksh']);
const SCRIPT_LANGS = new Set(['python', 'python3', 'perl', 'ruby', 'node']);
const MAX_DEPTH = 3;

/** A quoted stretch, which an unclosed quote extends to the end of the line, or a separator. */
const QUOTE_OR_SEPARATOR = /"[^"]*"?|'[^']*'?|([;&|\r\n])/g;

/** The parts of a line between its unquoted separators. */
export function* commandSegments(command: string): Generator<string> {
  let start = 0;
  for (const { 1: separator, index } of command.matchAll(QUOTE_OR_SEPARATOR)) {
    if (!separator) continue;
    const segment = command.slice(start, index).trim();
    if (segment) yield segment;
    start = index + 1;
  }
  const last = command.slice(start).trim();
  if (last) yield last;
}

/**
 * The segments of a line and of the commands embedded in them, in their commonest written forms. This is no shell
 * parser: for joined strings, variables and encoded commands the sandbox is the backstop.
 */
export function* expandedSegments(command: string, depth = 0): Generator<NormalizedCommand> {
  for (const segment of commandSegments(command)) {
    const normalized = normalizedCommand(segment);
    yield normalized;
    if (depth === MAX_DEPTH) continue;
    for (const inner of [...substitutions(segment), ...scripts(normalized)]) yield* expandedSegments(inner, depth + 1);
  }
}

function substitutions(segment: string): string[] {
  const inParentheses = segment.match(/\$\([^()]*\)/g) ?? [];
  const inBackticks = segment.match(/`[^`]*`/g) ?? [];
  return [...inParentheses.map((form) => form.slice(2, -1)), ...inBackticks.map((form) => form.slice(1, -1))];
}

/** What a shell or `eval` is told to run, or the strings that a one-line program might hand to a shell. */
function scripts({ bin, raw }: NormalizedCommand): string[] {
  if (bin === 'eval') return [[...raw()].join(' ')];
  if (!SCRIPT_SHELLS.has(bin) && !SCRIPT_LANGS.has(bin)) return [];
  const args = [...raw()];
  const option = args.findIndex((word) => word === '-c' || word === '-e');
  const script = option < 0 ? undefined : args[option + 1];
  if (script === undefined) return [];
  if (SCRIPT_LANGS.has(bin)) return stringLiterals(script);
  return args[option] === '-c' ? [script] : [];
}

function stringLiterals(source: string): string[] {
  const literals: string[] = [];
  // A quote that found no partner once will find none later, and looking again would make the scan quadratic.
  const quotes = new Set(['"', "'"]);
  for (let start = 0; start < source.length; start++) {
    const quote = source.charAt(start);
    if (!quotes.has(quote)) continue;
    let end = start + 1;
    while (end < source.length && source[end] !== quote) end += source[end] === '\\' ? 2 : 1;
    if (end < source.length) {
      literals.push(source.slice(start + 1, end));
      start = end;
    } else {
      quotes.delete(quote);
    }
  }
  return literals;
}

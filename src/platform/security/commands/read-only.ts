import { UNSAFE_ENV } from '../env-names.ts';
import { ASSIGNMENT } from './normalize.ts';
import { READ_ONLY_BINS, READ_ONLY_SUBCOMMANDS, SIDE_EFFECTS, type SideEffects } from './read-only-programs.ts';
import { type ShellWord, shellWords, UNKNOWN_WORDS, type ValueOf } from './shell-words.ts';

/** A redirection, a substitution, or the escape character or a variable of the Windows shell; quoted or not. */
const NEVER_READ_ONLY = /[<>`^]|\$\(|%[^%\s]+%/;
const SEPARATOR = /(&&|\|\||[;&|\r\n])/;
const SYSTEM_BIN = /^(?:(?:\/usr(?:\/local)?|\/opt\/homebrew)?\/s?bin\/)?([^/]+)$/;
/**
 * Variables that choose which program runs, or which configuration, modules and helpers it loads. Some readers are
 * scripts (`shasum` is Perl, one `yq` is Python), and git asks for passwords through `SSH_ASKPASS`.
 */
const STEERING_ENV =
  /^(?:(?:GCONV_)?PATH|HOME|(?:XDG_|GIT_|SSH_|OPENSSL_|PERL|PYTHON|LESS|RIPGREP_).*|(?:OLD)?PWD|CDPATH|IFS|MAGIC|.*PAGER)$/i;
const HARMLESS_ENV_OPTION = /^(?:-[i0v]*|--|--ignore-environment|--null|--unset=\w+|-u\w+)$/;

interface Invocation {
  program: string;
  rest: Iterable<ShellWord>;
}

/** What is known of the shell that will run a line. */
export interface Shell {
  variable?: ValueOf;
  /** The words that the shell makes of one that it expands. */
  expand?(word: ShellWord): ShellWord[];
}

/** One command of a line that changes nothing. */
export interface Reader {
  program: string;
  args: ShellWord[];
  /** The separator that follows, if one does. */
  separator?: string;
}

/** Whether a command line changes nothing. What it reads is another question. */
export function isReadOnlyCommand(command: string): boolean {
  return readersIn(command).every((reader) => reader !== undefined);
}

/**
 * The commands of a line, one by one, as long as they do nothing but read; then `undefined`. Whatever cannot be told by
 * looking counts as not read-only. That includes a separator in quotes, since shells differ on what quotes.
 */
export function* readersIn(
  command: string,
  { variable, expand }: Shell = {},
): Generator<Reader | undefined, undefined> {
  if (NEVER_READ_ONLY.test(command)) {
    yield undefined;
    return;
  }
  // A backslash that ends the last word, as in `dir C:\`, has nothing to escape.
  const pieces = command
    .trim()
    .replace(/(?<=[^\s\\])\\$/, '')
    .split(SEPARATOR);
  for (let at = 0; at < pieces.length; at += 2) {
    const invocation = peelWrappers(shellWords(pieces[at] ?? '', variable));
    const args = invocation && readingArgs(invocation, expand);
    yield args && { program: invocation.program, args, separator: pieces[at + 1] };
    if (!args) return;
  }
}

/** The real program and its arguments; nothing if an assignment or a wrapper could change what that program does. */
function peelWrappers(words: Generator<ShellWord, undefined>): Invocation | undefined {
  const take = () => words.next().value;
  let word = take();
  for (; word && ASSIGNMENT.test(word.source); word = take()) if (steersProgram(word)) return undefined;
  for (;;) {
    const program = programOf(word);
    if (program !== 'env' && program !== 'command') return { program, rest: words };
    word = take();
    const onlyLooksUp = program === 'command' && /^-[vV]$/.test(word?.text ?? '');
    if (onlyLooksUp) return { program, rest: words };
    const options: ShellWord[] = [];
    for (; word; word = take()) {
      if (word.expands) return undefined;
      if (program === 'command') {
        if (!word.text.startsWith('-')) break;
      } else if (ASSIGNMENT.test(word.text)) {
        if (steersProgram(word)) return undefined;
      } else if (word.text === '-u') {
        word = take() ?? word;
        if (word.expands) return undefined;
      } else if (!HARMLESS_ENV_OPTION.test(word.text)) {
        break;
      }
      options.push(word);
    }
    if (!word) return { program, rest: options };
  }
}

function steersProgram({ text }: ShellWord): boolean {
  const name = text.slice(0, text.indexOf('='));
  return STEERING_ENV.test(name) || UNSAFE_ENV.test(name);
}

/** The program's name, if the word can only mean the system's program of that name. */
function programOf(word: ShellWord | undefined): string {
  if (!word || word.source.includes('\\')) return '';
  return SYSTEM_BIN.exec(word.text)?.[1] ?? '';
}

/** The arguments, if the program with them does nothing but read. */
function readingArgs({ program, rest }: Invocation, expand: Shell['expand']): ShellWord[] | undefined {
  const subcommands = READ_ONLY_SUBCOMMANDS.get(program);
  if (!subcommands && !READ_ONLY_BINS.has(program)) return undefined;
  const args = [...rest].flatMap((word) => (word.expands && expand ? expand(word) : [word]));
  if (args.some((arg) => arg === UNKNOWN_WORDS || arg.text.startsWith('--output'))) return undefined;
  if (subcommands) {
    const subcommand = args[0]?.text ?? '';
    const effects = SIDE_EFFECTS.get(`${program} ${subcommand}`) ?? {};
    return subcommands.has(subcommand) && !hasSideEffects(args.slice(1), effects) ? args : undefined;
  }
  const effects = SIDE_EFFECTS.get(program);
  return effects && hasSideEffects(args, effects) ? undefined : args;
}

function hasSideEffects(args: ShellWord[], effects: SideEffects): boolean {
  const { argument, maxOperands } = effects;
  // A variable can hold any option, and a wildcard matches a file that is named like one, or several operands.
  const unknowable = ({ expands, text }: ShellWord) =>
    expands === 'anything' || (expands === 'names' && (maxOperands !== undefined || /^[-+*?[]/.test(text)));
  const texts = args.map(({ text }) => text);
  return (
    args.some(unknowable) ||
    texts.some((text) => argument?.test(text) || isEffectOption(text, effects)) ||
    (maxOperands !== undefined && countOperands(texts, effects) > maxOperands)
  );
}

function isEffectOption(word: string, { short = '', long = [], valued }: SideEffects): boolean {
  if (word.startsWith('--')) {
    const [name = ''] = word.slice(2).split('=', 1);
    return name !== '' && long.some((option) => option.startsWith(name));
  }
  if (!word.startsWith('-')) return false;
  for (const letter of word.slice(1)) {
    if (short.includes(letter)) return true;
    if (valued?.test(`-${letter}`)) break;
  }
  return false;
}

/** Some systems stop reading options at the first operand, so every word from there on counts. */
function countOperands(words: string[], { valued }: SideEffects): number {
  for (let at = 0; at < words.length; at++) {
    const word = words[at] ?? '';
    if (word === '--') return words.length - at - 1;
    if (word === '-' || !word.startsWith('-')) return words.length - at;
    if (valued?.exec(word)?.[0] === word) at++;
  }
  return 0;
}

import { UNSAFE_ENV } from '../env-names.ts';
import { ASSIGNMENT } from './normalize.ts';
import { READ_ONLY_BINS, READ_ONLY_SUBCOMMANDS, SIDE_EFFECTS, type SideEffects } from './read-only-programs.ts';
import { type ShellWord, shellWords } from './shell-words.ts';

/** A redirection, a substitution, or the escape character or a variable of the Windows shell; quoted or not. */
const NEVER_READ_ONLY = /[<>`^]|\$\(|%[^%\s]+%/;
const SEPARATOR = /&&|\|\||[;&|\r\n]/;
const SYSTEM_BIN = /^(?:(?:\/usr(?:\/local)?|\/opt\/homebrew)?\/s?bin\/)?([^/]+)$/;
/**
 * Variables that choose which program runs, or which configuration, modules and helpers it loads. Some readers are
 * scripts (`shasum` is Perl, one `yq` is Python), and git asks for passwords through `SSH_ASKPASS`.
 */
const STEERING_ENV = /^(?:(?:GCONV_)?PATH|HOME|(?:XDG_|GIT_|SSH_|OPENSSL_|PERL|PYTHON|LESS|RIPGREP_).*|.*PAGER)$/i;
const HARMLESS_ENV_OPTION = /^(?:-[i0v]*|--|--ignore-environment|--null|--unset=\w+|-u\w+)$/;

/**
 * Whether a command line does nothing but read, so that it may run without asking. Whatever cannot be told by
 * looking counts as not read-only. That includes a separator in quotes, since shells differ on what quotes.
 */
export function isReadOnlyCommand(command: string): boolean {
  if (NEVER_READ_ONLY.test(command)) return false;
  // A backslash that ends the last word, as in `dir C:\`, has nothing to escape.
  const pieces = command
    .trim()
    .replace(/(?<=[^\s\\])\\$/, '')
    .split(SEPARATOR);
  return pieces.every((piece) => {
    const words = shellWords(piece);
    const invocation = words && peelWrappers(words);
    return invocation !== undefined && onlyReads(invocation);
  });
}

/** The words from the real program on; nothing if an assignment or a wrapper could change what that program does. */
function peelWrappers(words: ShellWord[]): ShellWord[] | undefined {
  let start = 0;
  while (ASSIGNMENT.test(words[start]?.source ?? '')) start++;
  if (words.slice(0, start).some(steersProgram)) return undefined;
  for (;;) {
    const wrapper = programOf(words[start]);
    const onlyLooksUp = wrapper === 'command' && /^-[vV]$/.test(words[start + 1]?.text ?? '');
    if (onlyLooksUp || (wrapper !== 'env' && wrapper !== 'command')) return words.slice(start);
    let next = start + 1;
    for (let word = words[next]; word; word = words[++next]) {
      if (word.expands) return undefined;
      if (wrapper === 'command') {
        if (!word.text.startsWith('-')) break;
      } else if (ASSIGNMENT.test(word.text)) {
        if (steersProgram(word)) return undefined;
      } else if (word.text === '-u' && !words[next + 1]?.expands) {
        next++;
      } else if (!HARMLESS_ENV_OPTION.test(word.text)) {
        break;
      }
    }
    if (next >= words.length) return words.slice(start);
    start = next;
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

function onlyReads([first, ...args]: ShellWord[]): boolean {
  const program = programOf(first);
  if (args.some(({ text }) => text.startsWith('--output'))) return false;
  const subcommands = READ_ONLY_SUBCOMMANDS.get(program);
  if (subcommands) {
    const subcommand = args[0]?.text ?? '';
    return (
      subcommands.has(subcommand) && !hasSideEffects(args.slice(1), SIDE_EFFECTS.get(`${program} ${subcommand}`) ?? {})
    );
  }
  const effects = SIDE_EFFECTS.get(program);
  return READ_ONLY_BINS.has(program) && !(effects && hasSideEffects(args, effects));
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

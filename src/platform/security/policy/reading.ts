import { expandHome } from '../../foundation/paths.ts';
import { canonicalFrom, canonicalizePath, isInside } from '../canonical-path.ts';
import { expandFileNames } from '../commands/file-names.ts';
import { type Reader, readersIn } from '../commands/read-only.ts';
import type { ShellWord } from '../commands/shell-words.ts';
import { isReplaceable } from '../replaceable.ts';
import type { Boundaries } from './boundaries.ts';
import { runsNothing } from './git-repository.ts';
import { hasOutwardLink } from './outward-links.ts';

/** Whether a line only reads what anyone may see; "blocked" when it names a path that may not be read. */
export type Reading = 'harmless' | 'blocked' | 'unsure';

/** These open no file that an argument names, so a variable may hold what it will. */
const PRINTERS = new Set([
  'echo',
  'printf',
  'true',
  'false',
  'sleep',
  'test',
  'type',
  'which',
  'whereis',
  'command',
  'basename',
  'dirname',
]);
const PROCESSES = '/proc';
/** Where a path through these leads depends on who opens it, and that will be another process than this one. */
const OWN_PROCESS = ['self', 'thread-self', 'fd'];
/** A longer line is not judged by looking. */
const MAX_WORDS = 5000;
/** `grep` options that take no value, or hold it. With any other one, the operands cannot be told apart. */
const PLAIN_GREP_OPTION = /^-(?:[EFGHILPRTUZabchilnoqrsvwxz]+|[ABCm]\d+|-[\w-]+=.*|-(?:color|recursive|ignore-case))$/;

/**
 * Judges lines of which every command only reads, for a shell that no sandbox confines: each word must be what it
 * seems. Variables, `cd` and file name patterns are followed; what stays uncertain is for the user to decide.
 */
export function createReadingRules({ readBlocker, holdsBlocked, writableRoots }: Boundaries) {
  return (command: string, cwd: string): Reading => {
    const isBlocked = readBlocker();
    const places = createPlaces(cwd);
    let words = 0;

    // A long line repeats itself, and each answer costs a look at the disk.
    const inPlace = remembered((dir, text) =>
      [text, expandHome(text)].some((path) => isBlocked(canonicalFrom(dir, path))),
    );
    const replaceable = remembered((dir, program) => isReplaceable(program, dir, writableRoots()));
    const plainGit = remembered(runsNothing);
    const leadsOut = remembered(hasOutwardLink);
    const expand = remembered((dir, _source, word: ShellWord) => expandFileNames(word, dir));
    const opensBlocked = (text: string) => places.here.some((dir) => inPlace(dir, text));

    function judge(reader: Reader): Reading {
      const { program, args } = reader;
      words += args.length + 1;
      if (words > MAX_WORDS) return 'unsure';
      if (args.some(({ text, expands, matched }) => !expands && !matched && opensBlocked(text))) return 'blocked';
      const searched = searchedPlaces(reader, places.here);
      const isUnsure =
        (!PRINTERS.has(program) && args.some(mayNameAnything)) ||
        args.some(({ text }) => leavesOwnProcess(text)) ||
        places.here.some((dir) => isInside(dir, PROCESSES)) ||
        args.some(({ text, matched }) => (matched && opensBlocked(text)) || joinedValues(text).some(opensBlocked)) ||
        searched.some(holdsBlocked) ||
        (followsLinks(reader) && searched.some((dir) => leadsOut(dir))) ||
        places.here.some((dir) => replaceable(dir, program) || (program === 'git' && !plainGit(dir)));
      return isUnsure ? 'unsure' : 'harmless';
    }

    function variable(name: string): string | undefined {
      if (name === 'HOME') return expandHome('~');
      return name === 'PWD' && places.here.length === 1 ? places.here[0] : undefined;
    }

    const shell = {
      variable,
      expand: (word: ShellWord) => places.here.flatMap((dir) => expand(dir, word.source, word)),
    };
    for (const reader of readersIn(command, shell)) {
      if (!reader) return 'unsure';
      const reading = judge(reader);
      if (reading !== 'harmless') return reading;
      if (!places.follow(reader)) return 'unsure';
    }
    return 'harmless';
  };
}

/** Asks once for each directory and text; what else is passed follows from those two. */
function remembered<T, Rest extends unknown[]>(ask: (dir: string, text: string, ...rest: Rest) => T) {
  const answers = new Map<string, { answer: T }>();
  return (dir: string, text = '', ...rest: Rest): T => {
    const key = `${dir}\0${text}`;
    const known = answers.get(key) ?? { answer: ask(dir, text, ...rest) };
    answers.set(key, known);
    return known.answer;
  };
}

/** Where the commands of a line may find themselves: a `cd` can fail, and one in a pipe moves nobody else. */
function createPlaces(cwd: string) {
  let here = [canonicalizePath(cwd)];
  let left: string[] = [];
  return {
    get here(): readonly string[] {
      return here;
    },
    /** False when nobody can say where a `cd` leads. */
    follow({ program, args, separator }: Reader): boolean {
      if (program === 'cd') {
        const [target, ...more] = args.filter(({ text }) => !/^-[-LPe]+$/.test(text));
        if (more.length > 0 || target?.expands || target?.text === '-') return false;
        left.push(...here);
        here = here.map((dir) => canonicalFrom(dir, expandHome(target?.text ?? '~')));
      }
      if (separator !== '&&') {
        here = [...new Set([...here, ...left])];
        left = [];
      }
      return here.length <= 8;
    },
  };
}

/** A variable, or the home directory of somebody else. */
function mayNameAnything({ source, expands }: ShellWord): boolean {
  return expands === 'anything' || /^~[^/]/.test(source);
}

function leavesOwnProcess(path: string): boolean {
  const names = path.split('/');
  const start = names.findIndex((name) => OWN_PROCESS.includes(name));
  return start >= 0 && names.slice(start).some((name) => name === 'cwd' || name === '..');
}

/** What may be the value of an option in the same word, as in `--file=x` or `-nfx`, or one of a list of paths. */
function joinedValues(word: string): string[] {
  const values = word.includes('=') ? [word.slice(word.indexOf('=') + 1)] : [];
  if (word.includes(':')) values.push(...word.split(/[:=]/), ...word.replace(/^-[a-zA-Z]/, '').split(':'));
  const [cluster = ''] = /^-[a-zA-Z\d]{1,8}/.exec(word) ?? [];
  for (let at = 2; at <= cluster.length; at++) values.push(word.slice(at));
  return values.filter(Boolean);
}

/** The directories whose files a command searches, all the way down. Those that list mere names don't count. */
function searchedPlaces({ program, args }: Reader, here: readonly string[]): string[] {
  const texts = args.map(({ text }) => text);
  const has = (short: RegExp, ...long: string[]) =>
    texts.some((text) => short.test(text) || long.some((name) => text.length > 3 && name.startsWith(text)));
  const isGrep = /^[ef]?grep$/.test(program);
  const searches =
    program === 'rg' ||
    program === 'ag' ||
    (isGrep && has(/^-[^-]*[rRd]|^--directories/, '--recursive', '--dereference-recursive')) ||
    (program === 'diff' && has(/^-[^-]*r/, '--recursive')) ||
    (program === 'git' && has(/^$/, '--no-index', '--untracked'));
  if (!searches) return [];
  const operands = texts.filter((text) => !text.startsWith('-'));
  const namesPlace =
    program === 'diff' ||
    (isGrep && operands.length > 1 && texts.every((text) => /^[^-]/.test(text) || PLAIN_GREP_OPTION.test(text)));
  const places = program === 'diff' ? [...operands, ...texts.flatMap(joinedValues)] : operands;
  const named = here.flatMap((dir) => places.map((text) => canonicalFrom(dir, expandHome(text))));
  return namesPlace ? named : [...named, ...here];
}

/** Whether a search reads what the links below its places lead to. */
function followsLinks({ program, args }: Reader): boolean {
  const has = (option: RegExp) => args.some(({ text }) => option.test(text));
  if (program === 'diff') return !has(/^--no-d/);
  return has(program === 'rg' ? /^-[^-]*L|^--fol/ : program === 'ag' ? /^-[^-]*f|^--fol/ : /^-[^-]*R|^--der/);
}

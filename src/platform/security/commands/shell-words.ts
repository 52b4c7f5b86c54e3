export interface ShellWord {
  /** As it was written. */
  source: string;
  /** As the program receives it, if the shell expands nothing more. */
  text: string;
  /** What the shell would still do with it: put in a variable or a brace list, or match file names. */
  expands?: 'anything' | 'names';
  /** It is one of the names that a pattern matched. */
  matched?: true;
}

/** The value of a variable, where it is known. */
export type ValueOf = (name: string) => string | undefined;

/** Blanks, a single-quoted stretch, a double-quoted one, an escaped character, or plain characters. */
const PIECE = /([ \t]+)|'([^']*)'|"([^"\\]*(?:\\.[^"\\]*)*)"|\\(.)|([^ \t'"\\]+)/gsy;
/** `${…}` with more than a name in it, and `$[…]`: both can assign, and both can run commands. */
const ACTIVE_EXPANSION = /\$(?:\{(?!\w+\})|\[)/;
const VARIABLE = /\$[\w{@*#?!$-]/;
/** Within double quotes: an escaped character, or a variable that is merely read. */
const REFERENCE = /\\(.)|\$(?:(\w+)|\{(\w+)\})/gs;
/** Any other value, put into a word without quotes, might be split or match file names. */
const STAYS_WHOLE = /^[\w/.@%+,:-]*$/;

/** Stands for the rest of a command whose words cannot be known by looking. It names no program. */
export const UNKNOWN_WORDS: ShellWord = { source: '', text: '', expands: 'anything' };

/**
 * Cuts one simple command into words as a POSIX shell does. Ends with `UNKNOWN_WORDS` at an open quote, a parenthesis,
 * `$'…'`, or an expansion that does more than read a variable.
 */
export function* shellWords(command: string, valueOf: ValueOf = () => undefined): Generator<ShellWord, undefined> {
  let word: ShellWord | undefined;
  let end = 0;
  for (const [source, blanks, single, double, escaped, plain = ''] of command.matchAll(PIECE)) {
    end += source.length;
    if (blanks) {
      if (word) yield word;
      word = undefined;
      continue;
    }
    const { text, live } = double === undefined ? readPlain(plain, valueOf) : readQuoted(double, valueOf);
    const opensDollarQuote = plain.endsWith('$') && /['"]/.test(command.charAt(end));
    if (opensDollarQuote || ACTIVE_EXPANSION.test(live) || /[()]/.test(plain)) {
      yield UNKNOWN_WORDS;
      return;
    }
    word ??= { source: '', text: '' };
    word.source += source;
    word.text += single ?? escaped ?? text;
    // Braces that hold one plain word, as in git's `HEAD@{1}`, are no list.
    if (VARIABLE.test(live) || (plain && /\$|\{(?!\w*\})/.test(live))) word.expands = 'anything';
    else if (/[*?[]/.test(plain)) word.expands ??= 'names';
  }
  if (end < command.length) yield UNKNOWN_WORDS;
  else if (word) yield word;
}

/** The text that the shell makes of a quoted stretch, and what is left in it for the shell to expand. */
function readQuoted(source: string, valueOf: ValueOf) {
  if (!/[\\$]/.test(source)) return { text: source, live: source };
  const replaced = (put: (value: string) => string, unescape: (char: string, whole: string) => string) =>
    source.replace(REFERENCE, (whole, char?: string, name?: string, braced = '') => {
      if (char !== undefined) return unescape(char, whole);
      const value = valueOf(name ?? braced);
      return value === undefined ? whole : put(value);
    });
  return {
    text: replaced(String, (char, whole) => ('$`"\\'.includes(char) ? char : whole)),
    live: replaced(
      () => '_',
      () => ' ',
    ),
  };
}

function readPlain(source: string, valueOf: ValueOf) {
  return readQuoted(source, (name) => {
    const value = valueOf(name);
    return value !== undefined && STAYS_WHOLE.test(value) ? value : undefined;
  });
}

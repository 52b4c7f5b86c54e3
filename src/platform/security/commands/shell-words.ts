export interface ShellWord {
  /** As it was written. */
  source: string;
  /** As the program receives it, if the shell expands nothing. */
  text: string;
  /** What the shell would still do with it: put in a variable or a brace list, or match file names. */
  expands?: 'anything' | 'names';
}

/** Blanks, a single-quoted stretch, a double-quoted one, an escaped character, or plain characters. */
const PIECE = /([ \t]+)|'([^']*)'|"([^"\\]*(?:\\.[^"\\]*)*)"|\\(.)|([^ \t'"\\]+)/gsy;
/** `${…}` with more than a name in it, and `$[…]`: both can assign, and both can run commands. */
const ACTIVE_EXPANSION = /\$(?:\{(?!\w+\})|\[)/;
const VARIABLE = /\$[\w{@*#?!$-]/;

/** Stands for the rest of a command whose words cannot be known by looking. It names no program. */
export const UNKNOWN_WORDS: ShellWord = { source: '', text: '', expands: 'anything' };

/**
 * Cuts one simple command into words as a POSIX shell does. Ends with `UNKNOWN_WORDS` at an open quote, a parenthesis,
 * `$'…'`, or an expansion that does more than read a variable.
 */
export function* shellWords(command: string): Generator<ShellWord, undefined> {
  let word: ShellWord | undefined;
  let end = 0;
  for (const [source, blanks, single, double, escaped, plain = ''] of command.matchAll(PIECE)) {
    end += source.length;
    if (blanks) {
      if (word) yield word;
      word = undefined;
      continue;
    }
    const live = double?.replace(/\\./gs, ' ') ?? plain;
    const opensDollarQuote = plain.endsWith('$') && /['"]/.test(command.charAt(end));
    if (opensDollarQuote || ACTIVE_EXPANSION.test(live) || /[()]/.test(plain)) {
      yield UNKNOWN_WORDS;
      return;
    }
    word ??= { source: '', text: '' };
    word.source += source;
    word.text += single ?? double?.replace(/\\([$`"\\])/g, '$1') ?? escaped ?? plain;
    // Braces that hold one plain word, as in git's `HEAD@{1}`, are no list.
    if (VARIABLE.test(live) || /\$|\{(?!\w*\})/.test(plain)) word.expands = 'anything';
    else if (/[*?[]/.test(plain)) word.expands ??= 'names';
  }
  if (end < command.length) yield UNKNOWN_WORDS;
  else if (word) yield word;
}

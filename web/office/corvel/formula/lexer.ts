import { FormulaError } from './syntax.ts';

export type TokenKind = 'number' | 'text' | 'word' | 'sheet' | 'error' | 'operator' | 'bracket' | 'space' | 'end';

export interface Token {
  kind: TokenKind;
  text: string;
  at: number;
}

const ERROR = /#(?:NULL!|DIV\/0!|VALUE!|REF!|NAME\?|NUM!|N\/A|GETTING_DATA|SPILL!|CALC!)/iy;
const NUMBER = /(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?/iy;
const OPERATOR = /<=|>=|<>|[-+*/^&=<>:,;%#@(){}!]/y;
/** Letters of any language, digits, and what names may hold. "$" belongs to references, and a backslash may begin a name. */
const WORD = /[\p{L}\p{M}_\\$][\p{L}\p{M}\p{N}_.\\?$]*|\$?\d+(?=:\$?\d)|(?<=:)\$?\d+/uy;
/** Without a sheet behind it, what stands before a colon is a column of a table. */
const BOOK = /\[[^\][]*\](?:[\p{L}\p{M}\p{N}_.]+(?=!|:)|(?=!))/uy;

/** Cuts a formula into its words and signs. */
export function tokens(text: string): Token[] {
  const found: Token[] = [];
  let at = 0;

  function take(pattern: RegExp): string | undefined {
    pattern.lastIndex = at;
    return pattern.exec(text)?.[0];
  }
  function push(kind: TokenKind, value: string, length = value.length): void {
    found.push({ kind, text: value, at });
    at += length;
  }

  /** A text in quotes, which stand doubled inside it. */
  function quoted(quote: string): [value: string, length: number] {
    let end = at + 1;
    for (;;) {
      end = text.indexOf(quote, end);
      if (end < 0) throw new FormulaError(`A ${quote} is missing`, at);
      if (text[end + 1] !== quote) break;
      end += 2;
    }
    return [text.slice(at + 1, end).replaceAll(quote + quote, quote), end + 1 - at];
  }

  /** What stands in square brackets after a table's name, brackets within included. */
  function bracketed(): string {
    let depth = 0;
    for (let end = at; end < text.length; end++) {
      if (text[end] === "'") end++;
      else if (text[end] === '[') depth++;
      else if (text[end] === ']' && --depth === 0) return text.slice(at, end + 1);
    }
    throw new FormulaError('A ] is missing', at);
  }

  while (at < text.length) {
    const char = text[at] ?? '';
    if (/\s/.test(char)) {
      push('space', ' ', take(/\s+/y)?.length ?? 1);
      continue;
    }
    if (char === '"') {
      push('text', ...quoted('"'));
      continue;
    }
    if (char === "'") {
      push('sheet', ...quoted("'"));
      continue;
    }
    if (char === '[') {
      const book = take(BOOK);
      if (book) push('sheet', book);
      else push('bracket', bracketed());
      continue;
    }
    const error = char === '#' ? take(ERROR) : undefined;
    if (error) {
      push('error', error.toUpperCase(), error.length);
      continue;
    }
    const word = take(WORD);
    if (word) {
      push('word', word);
      continue;
    }
    const number = take(NUMBER);
    if (number) {
      push('number', number);
      continue;
    }
    const operator = take(OPERATOR);
    if (!operator) throw new FormulaError(`"${char}" has no meaning here`, at);
    push('operator', operator);
  }
  found.push({ kind: 'end', text: '', at });
  return found;
}

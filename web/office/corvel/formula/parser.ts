/*
 * Turns the text of a formula into a tree by recursive descent over the tokens of the lexer. All
 * inner functions share `next`, the index of the token to read, and move it forward as they accept
 * something. Control goes from `expression` through `binary`, `unary`, `intersected` and `postfix`
 * down to `primary`, each level binding tighter than the one before. Spaces stay in the list
 * because one between two references is an operator, so each function has to decide whether to
 * skip them. Anything that doesn't fit throws a `FormulaError` with its place.
 */
import { columnNumber, LAST_COLUMN, LAST_ROW } from '../model/ranges.ts';
import { type Token, tokens } from './lexer.ts';
import { newerMark } from './newer-functions.ts';
import {
  type BinaryOperator,
  type Corner,
  FormulaError,
  type Node,
  type SheetNames,
  type TableItem,
} from './syntax.ts';

const CELL = /^(\$?)([A-Za-z]{1,3})(\$?)(\d{1,7})$/;
const COLUMN = /^(\$?)([A-Za-z]{1,3})$/;
const ROW = /^(\$?)(\d{1,7})$/;
/**
 * Keyed in lower case, while the value keeps the spelling that the tree uses.
 */
const TABLE_ITEMS = new Map(
  ['#All', '#Data', '#Headers', '#Totals', '#This Row'].map((item) => [item.toLowerCase(), item as TableItem]),
);

/** Higher binds tighter. */
const STRENGTH: Partial<Record<string, number>> = {
  '=': 1,
  '<>': 1,
  '<': 1,
  '<=': 1,
  '>': 1,
  '>=': 1,
  '&': 2,
  '+': 3,
  '-': 3,
  '*': 4,
  '/': 4,
  '^': 5,
};

/** Prefixes by which files mark functions that are newer than the format. */
const NEWER = /^_xl(?:fn|ws|udf)\.(?:_xl(?:fn|ws)\.)?/i;

/** Reads a formula, without its "=", as the cell in row `r` and column `c` holds it. */
export function parseFormula(text: string, r = 0, c = 0): Node {
  const list = tokens(text);
  let next = 0;

  // Beyond the list this gives the last token, which is the end mark, so looking ahead needs no
  // check.
  const peek = (offset = 0): Token => list[next + offset] ?? (list.at(-1) as Token);
  const isOperator = (token: Token, ...signs: string[]) => token.kind === 'operator' && signs.includes(token.text);

  function skipSpace(): void {
    while (peek().kind === 'space') next++;
  }
  function accept(sign: string): boolean {
    skipSpace();
    if (!isOperator(peek(), sign)) return false;
    next++;
    return true;
  }
  function expect(sign: string): void {
    if (!accept(sign)) throw new FormulaError(`A "${sign}" is missing`, peek().at);
  }

  function corner(word: string, kinds: 'cell' | 'any'): Corner | null {
    const cell = CELL.exec(word);
    if (cell) {
      const [, absC, column = '', absR, row] = cell;
      const [cr, cc] = [Number(row) - 1, columnNumber(column)];
      // The pattern lets through rows and columns that no sheet has; such a word isn't a reference
      // and may still be a name.
      if (cr < 0 || cr > LAST_ROW || cc > LAST_COLUMN) return null;
      // Parts without "$" are kept as distances from the formula's cell: "A1" read in C3 is row -2
      // and column -2, "$A$1" is 0 and 0.
      return { r: absR ? cr : cr - r, c: absC ? cc : cc - c, absR: absR === '$', absC: absC === '$' };
    }
    if (kinds === 'cell') return null;
    const column = COLUMN.exec(word);
    if (column) {
      const cc = columnNumber(column[2] ?? '');
      // A whole column has no `r`, and a whole row no `c`. `reference` compares this, so that
      // "A:5" doesn't pass as a range.
      return cc > LAST_COLUMN ? null : { c: column[1] ? cc : cc - c, absR: true, absC: column[1] === '$' };
    }
    const row = ROW.exec(word);
    if (!row) return null;
    const cr = Number(row[2]) - 1;
    return cr < 0 || cr > LAST_ROW ? null : { r: row[1] ? cr : cr - r, absR: row[1] === '$', absC: true };
  }

  /** A reference whose corners are written out, as "A1", "A1:B2", "A:A" or "1:3". */
  function reference(sheets?: SheetNames): Node | null {
    const first = peek();
    if (first.kind !== 'word' && first.kind !== 'number') return null;
    const isRange = isOperator(peek(1), ':') && (peek(2).kind === 'word' || peek(2).kind === 'number');
    // In "A1:INDEX(" the second word is a function, so only "A1" is taken here and `postfix` joins
    // the two.
    if (isRange && !isOperator(peek(3), '(')) {
      const [from, to] = [corner(first.text, 'any'), corner(peek(2).text, 'any')];
      const alike =
        from &&
        to &&
        (from.r === undefined) === (to.r === undefined) &&
        (from.c === undefined) === (to.c === undefined);
      if (alike) {
        next += 3;
        return { k: 'ref', sheets, from, to };
      }
    }
    // "LOG10" reads as a cell too; the bracket behind it makes it a function.
    const cell = isOperator(peek(1), '(') ? null : corner(first.text, 'cell');
    if (!cell) return null;
    next++;
    return { k: 'ref', sheets, from: cell };
  }

  /** "Sheet1!" or "'My sheet:Last'!", if that is what follows. */
  function sheetNames(): SheetNames | undefined {
    const start = next;
    const named: string[] = [];
    for (;;) {
      const token = peek();
      if (token.kind !== 'word' && token.kind !== 'sheet' && token.kind !== 'number') break;
      named.push(token.text);
      next++;
      if (isOperator(peek(), '!')) {
        next++;
        // Quoted names arrive as one token, so "[Book]A:C" has to be taken apart here, whereas
        // unquoted ones come as two words.
        const [, book, first = ''] = /^(\[[^\]]*\])?([^]*)$/.exec(named[0] ?? '') ?? [];
        const [one = '', two] = named.length > 1 ? [first, named[1]] : first.split(':');
        return { first: one, ...(two && { last: two }), ...(book && { book }) };
      }
      if (named.length > 1 || !isOperator(peek(), ':')) break;
      next++;
    }
    // Without a "!" nothing was a sheet, as in "A1:B2", and the words go back to be read as a
    // reference.
    next = start;
    return undefined;
  }

  function callArguments(): Node[] {
    expect('(');
    const args: Node[] = [];
    if (accept(')')) return args;
    do {
      skipSpace();
      // A gap between commas is kept as an argument of its own: "IF(A1,,2)" has three.
      args.push(isOperator(peek(), ',', ')') ? { k: 'missing' } : expression());
    } while (accept(','));
    expect(')');
    return args;
  }

  function call(name: string): Node {
    const args = callArguments();
    const plain = name.replace(NEWER, '').toUpperCase();
    const [of, more] = args;
    // The function forms of "@" and "#" give the same nodes as the signs do.
    if (plain === 'SINGLE' && of && !more) return { k: 'unary', op: '@', of };
    if (plain === 'ANCHORARRAY' && of && !more) return { k: 'postfix', op: '#', of };
    // The mark of a function that nobody here knows has to stay.
    return { k: 'call', name: newerMark(plain) || plain === name.toUpperCase() ? plain : name, args };
  }

  function arrayConstant(): Node {
    const rows: Node[][] = [[]];
    do {
      skipSpace();
      const negative = accept('-');
      if (!negative) accept('+');
      const value = primary();
      if (value.k !== 'value') throw new FormulaError('An array holds only values', peek().at);
      rows.at(-1)?.push(negative && typeof value.v === 'number' ? { k: 'value', v: -value.v } : value);
      skipSpace();
      if (accept(';')) {
        rows.push([]);
        // This goes to the condition at the bottom of the loop, so "{1;" ends there and reports
        // the missing brace.
        continue;
      }
      if (accept(',')) continue;
      expect('}');
      return { k: 'array', rows };
    } while (peek().kind !== 'end');
    throw new FormulaError('A "}" is missing', peek().at);
  }

  function primary(): Node {
    skipSpace();
    const token = peek();
    if (accept('(')) {
      const of = expression(true);
      expect(')');
      return { k: 'group', of };
    }
    if (accept('{')) return arrayConstant();
    if (token.kind === 'text') {
      next++;
      return { k: 'value', v: token.text };
    }
    if (token.kind === 'error') {
      next++;
      return { k: 'value', v: { e: token.text } };
    }
    const sheets = sheetNames();
    // A reference to a lost place, as "Sheet1!#REF!", is an error value whatever the sheet.
    if (sheets && peek().kind === 'error') {
      next++;
      return { k: 'value', v: { e: '#REF!' } };
    }
    // References are tried before numbers and names; otherwise "1:3" would be the number 1, and
    // "A1" a name.
    const range = reference(sheets);
    if (range) return range;
    const word = peek();
    if (word.kind === 'number') {
      next++;
      return { k: 'value', v: Number(word.text) };
    }
    if (word.kind === 'bracket') {
      next++;
      return tableReference('', word);
    }
    if (word.kind !== 'word') throw new FormulaError('Something is missing here', word.at);
    next++;
    if (isOperator(peek(), '(')) return call(word.text);
    if (peek().kind === 'bracket') return tableReference(word.text, list[next++] as Token);
    // "TRUE(" has already left as a call, and behind a sheet the word is a name.
    if (!sheets && /^(?:true|false)$/i.test(word.text)) return { k: 'value', v: word.text.toLowerCase() === 'true' };
    return { k: 'name', name: word.text, ...(sheets && { sheets }) };
  }

  function postfix(): Node {
    let node = primary();
    for (;;) {
      if (node.k === 'call' && node.name === 'LAMBDA' && isOperator(peek(), '(')) {
        node = { k: 'apply', of: node, args: callArguments() };
        continue;
      }
      if (isOperator(peek(), '#')) node = { k: 'postfix', op: '#', of: node };
      else if (isOperator(peek(), ':')) {
        next++;
        node = { k: 'binary', op: ':', a: node, b: primary() };
        continue;
      } else break;
      next++;
    }
    return node;
  }

  /** Two references with only a space between them. */
  function intersected(): Node {
    let node = postfix();
    // A space counts as an operator only after a reference and before something that may begin
    // another. In "A1 +B1" the loop stops and leaves the space to be skipped.
    while (peek().kind === 'space' && isReference(node)) {
      const ahead = list.slice(next).find(({ kind }) => kind !== 'space');
      if (!ahead || !(ahead.kind === 'word' || ahead.kind === 'sheet' || isOperator(ahead, '('))) break;
      node = { k: 'binary', op: ' ', a: node, b: postfix() };
    }
    return node;
  }

  function unary(): Node {
    skipSpace();
    // Signs bind tighter than "^", so "-2^2" is (-2)^2 = 4, while "%" binds tighter still.
    for (const op of ['-', '+', '@'] as const) if (accept(op)) return { k: 'unary', op, of: unary() };
    let node = intersected();
    while (accept('%')) node = { k: 'postfix', op: '%', of: node };
    return node;
  }

  function binary(least: number): Node {
    let a = unary();
    for (;;) {
      skipSpace();
      const token = peek();
      const strength = token.kind === 'operator' ? STRENGTH[token.text] : undefined;
      if (strength === undefined || strength < least) return a;
      next++;
      // Asking for one more on the right makes equal operators group from the left: "2^3^2" is
      // (2^3)^2 = 64, and in "8-3-2" the right side of the first minus is only 3.
      a = { k: 'binary', op: token.text as BinaryOperator, a, b: binary(strength + 1) };
    }
  }

  /** Within brackets of their own, commas join references. */
  function expression(joins = false): Node {
    let node = binary(1);
    // Elsewhere a comma separates arguments, so only brackets ask for this.
    while (joins && accept(',')) node = { k: 'binary', op: ',', a: node, b: binary(1) };
    return node;
  }

  let whole = expression();
  // Several ranges, as print areas may be, need no brackets around them.
  while (isReference(whole) && accept(',')) whole = { k: 'binary', op: ',', a: whole, b: binary(1) };
  skipSpace();
  if (peek().kind !== 'end') throw new FormulaError('Nothing more is expected here', peek().at);
  return whole;
}

/**
 * Decides whether a space or a comma after the node may join it to another reference; a group
 * counts as what it holds.
 */
function isReference(node: Node): boolean {
  if (node.k === 'group') return isReference(node.of);
  return (
    node.k === 'ref' || node.k === 'name' || node.k === 'table' || (node.k === 'binary' && ' :,'.includes(node.op))
  );
}

/** Reads "[Column]", "[@Column]" or "[[#Headers],[First]:[Last]]". */
function tableReference(table: string, { text, at }: Token): Node {
  const inner = text.slice(1, -1).trim();
  const items: TableItem[] = [];
  const columns: string[] = [];
  // An apostrophe makes the next character literal, as in "a'[b" for "a[b".
  const plain = (part: string) => part.replace(/'(.)/g, '$1');
  const add = (part: string) => {
    // Looked up before apostrophes are removed, so that "'#All" stays a column named "#All".
    const item = TABLE_ITEMS.get(part.toLowerCase());
    if (item) items.push(item);
    else if (part) columns.push(plain(part));
  };
  const body = inner.startsWith('@') ? inner.slice(1).trim() : inner;
  // "[@]" gives this item alone, since an empty part adds no column.
  if (inner.startsWith('@')) items.push('#This Row');
  // "[#Headers],[First]:[Last]" gives three parts, one item and two columns. Without inner
  // brackets the whole body is one part.
  const parts = Array.from(body.matchAll(/\[((?:[^'\]]|'.)*)\]/g), ([, part = '']) => part);
  if (parts.length > 0) parts.forEach(add);
  else add(body);
  if (columns.length > 2) throw new FormulaError('A table has one range of columns here', at);
  const [first, last] = columns;
  return { k: 'table', table, items, ...(first !== undefined && { first }), ...(last !== undefined && { last }) };
}

/** Format codes such as `#,##0.00;[Red]-#,##0.00`, taken apart into sections and tokens. */

export type Token =
  | { t: 'lit'; s: string }
  /** A blank as wide as the character. */
  | { t: 'pad'; ch: string }
  /** The character repeated over the free width. */
  | { t: 'fill'; ch: string }
  /** Elapsed hours, minutes or seconds. */
  | { t: 'el'; u: 'h' | 'm' | 's'; len: number }
  | { t: 'gen' }
  | { t: 'ampm'; s: string }
  /** A date or time part; `min` marks an m that means minutes. */
  | { t: 'dt'; s: string; min?: boolean }
  | { t: 'exp'; sign: string; upper: boolean }
  /** A digit placeholder: 0, # or ?. */
  | { t: 'd'; ch: string }
  /** Fractions of a second. */
  | { t: 'sub'; len: number }
  /** A comma that shows nothing. */
  | { t: '.' | ',' | '%' | '/' | '@' | 'skip' };

export type SectionKind = 'general' | 'num' | 'date' | 'text' | 'lit';

export interface Condition {
  op: '<' | '>' | '=' | '<=' | '>=' | '<>';
  v: number;
}

/** A fraction's tokens, cut where its parts meet. */
export interface FractionLayout {
  integer: Token[];
  numerator: Token[];
  beforeSlash: Token[];
  afterSlash: Token[];
  denominator: Token[];
  rest: Token[];
}

/**
 * One semicolon-separated part of a code, ready for writing. The flags tell what tokenising met,
 * and kind is settled from them. The positions are indexes into toks, so the two must stay in
 * step.
 */
export interface Section {
  src: string;
  toks: Token[];
  kind: SectionKind;
  color: string | null;
  cond: Condition | null;
  /** The locale of a `[$...-locale]`, in upper case. */
  lcid: string | null;
  elapsed: boolean;
  date: boolean;
  text: boolean;
  general: boolean;
  num: boolean;
  fill: boolean;
  /** The following tell of number sections. */
  pct: number;
  /**
   * Null when the section is no fraction. When it is set, the plain-number layout below holds only
   * its neutral values.
   */
  frac: FractionLayout | null;
  /** A denominator that the code writes out. */
  fixedDen: number | null;
  /** Thousands separators. */
  group: boolean;
  /** How often the value is divided by 1,000. */
  scale: number;
  /** Where the integer part ends, the decimal point and the exponent stand; -1 when absent. */
  intEnd: number;
  decAt: number;
  expAt: number;
  /**
   * These three count the digit placeholders in the integer part, after the decimal point and
   * after the exponent.
   */
  intD: number;
  decD: number;
  expD: number;
}

export interface ParsedFormat {
  code: string;
  secs: Section[];
  /**
   * Judged by the first section alone; isText also demands that there be no other section.
   */
  isDate: boolean;
  isText: boolean;
  hasCond: boolean;
}

const COLORS: Readonly<Record<string, string>> = {
  black: '#000000',
  blue: '#0000FF',
  cyan: '#00FFFF',
  green: '#00FF00',
  magenta: '#FF00FF',
  red: '#FF0000',
  white: '#FFFFFF',
  yellow: '#FFFF00',
};

/**
 * [ColorN] counts from 1 into this list, so the order matters.
 */
export const PALETTE: readonly string[] = (
  '000000 FFFFFF FF0000 00FF00 0000FF FFFF00 FF00FF 00FFFF 800000 008000 000080 808000 800080 008080 C0C0C0 808080 ' +
  '9999FF 993366 FFFFCC CCFFFF 660066 FF8080 0066CC CCCCFF 000080 FF00FF FFFF00 00FFFF 800080 800000 008080 0000FF ' +
  '00CCFF CCFFFF CCFFCC FFFF99 99CCFF FF99CC CC99FF FFCC99 3366FF 33CCCC 99CC00 FFCC00 FF9900 FF6600 666699 969696 ' +
  '003366 339966 003300 333300 993300 993366 333399 333333'
)
  .split(' ')
  .map((digits) => `#${digits}`);

/** Where a character of a code counts as such: outside quotes and brackets, and not carried by the one before it. */
export function* plainCharacters(code: string): Generator<{ char: string; at: number }> {
  for (let at = 0; at < code.length; at++) {
    const char = code[at]!;
    if (char === '"' || char === '[') {
      const close = code.indexOf(char === '"' ? '"' : ']', at + 1);
      // An unclosed quote or bracket swallows the rest of the code, so a semicolon after it
      // separates nothing.
      if (close < 0) return;
      at = close;
    } else if (char === '\\' || char === '_' || char === '*') {
      // Skips the character that this one carries, so that "\;" does not end a section.
      at++;
    } else {
      yield { char, at };
    }
  }
}

export function splitSections(code: string): string[] {
  const cuts = Array.from(plainCharacters(code))
    .filter(({ char }) => char === ';')
    .map(({ at }) => at);
  // The -1 stands for a cut before the first character: "0;-0" is cut at 1 and gives "0" and "-0".
  // Empty sections are kept, and an empty code gives one empty section.
  return [-1, ...cuts].map((cut, index) => code.slice(cut + 1, cuts[index] ?? code.length));
}

/* --------------------------------------------------------------- tokenising */

const DATE_PART = /yyyy|yyy|yy|y|m{1,5}|dddd|ddd|dd|d|aaaa|aaa|hh|h|ss|s|ee|e|bbbb|bb|b|gggg|ggg|gg|g/iy;
const HALF_DAY = /AM\/PM|A\/P|上午\/下午/iy;
const CONDITION = /^(<=|>=|<>|<|>|=)\s*(-?\d+(?:\.\d*)?(?:e[+-]?\d+)?)$/i;

/**
 * The part of a section that tokenising fills in. The readers below change it in place.
 */
type Draft = Pick<
  Section,
  'toks' | 'color' | 'cond' | 'lcid' | 'elapsed' | 'date' | 'text' | 'general' | 'num' | 'fill'
>;

/**
 * Needs a sticky pattern, which matches exactly at the position or not at all. The patterns are
 * shared, so lastIndex is set before each use.
 */
function matchAt(pattern: RegExp, text: string, at: number): string | undefined {
  pattern.lastIndex = at;
  return pattern.exec(text)?.[0];
}

/**
 * Joins neighbouring literals into one token, which fractionOf relies on: in ?/8" in" the
 * denominator and the unit arrive as the single literal "8 in".
 */
function addLiteral({ toks }: Draft, s: string): void {
  const last = toks.at(-1);
  if (last?.t === 'lit') last.s += s;
  else if (s) toks.push({ t: 'lit', s });
}

/** What stands in brackets. Anything unknown is ignored. */
function readBracket(draft: Draft, content: string): void {
  const lower = content.toLowerCase();
  const numbered = /^color\s*(\d+)$/.exec(lower);
  const condition = CONDITION.exec(lower);
  // An own-property test, so that a word such as "constructor" does not find something inherited.
  if (Object.hasOwn(COLORS, lower)) {
    draft.color = COLORS[lower] ?? null;
  } else if (numbered) {
    // Numbers past the end of the palette wrap round: with 56 colours, Color57 is the first again.
    // Color0 gives index -1 and so no colour.
    draft.color = PALETTE[(Number(numbered[1]) - 1) % PALETTE.length] ?? null;
  } else if (condition) {
    draft.cond = { op: condition[1] as Condition['op'], v: Number(condition[2]) };
  } else if (/^(?:h+|m+|s+)$/.test(lower)) {
    draft.toks.push({ t: 'el', u: lower[0] as 'h' | 'm' | 's', len: lower.length });
    draft.elapsed = true;
    draft.date = true;
  } else if (content.startsWith('$')) {
    // "[$€-407]" adds the literal "€" and sets the locale "407"; "[$-F800]" adds no text. Without
    // a dash, everything after the "$" is text and the locale is empty.
    const dash = content.indexOf('-');
    addLiteral(draft, content.slice(1, dash < 0 ? undefined : dash));
    draft.lcid = dash < 0 ? '' : content.slice(dash + 1).toUpperCase();
  }
}

/** Reads one token and gives the position after it. */
function readToken(draft: Draft, text: string, at: number): number {
  // The order of the tests matters, because many letters could begin several tokens. Every branch
  // returns a position beyond the one given, and tokenise depends on that to finish.
  const char = text[at]!;
  if (char === '"' || char === '[') {
    const close = text.indexOf(char === '"' ? '"' : ']', at + 1);
    // An unclosed quote or bracket runs to the end of the text.
    const end = close < 0 ? text.length : close;
    const content = text.slice(at + 1, end);
    if (char === '"') addLiteral(draft, content);
    else readBracket(draft, content);
    return end + 1;
  }
  if (char === '\\') {
    addLiteral(draft, text[at + 1] ?? '');
    return at + 2;
  }
  if (char === '_' || char === '*') {
    const ch = text[at + 1] ?? ' ';
    draft.toks.push(char === '_' ? { t: 'pad', ch } : { t: 'fill', ch });
    if (char === '*') draft.fill = true;
    return at + 2;
  }
  // Must come before the date parts, which would take the "g" and "e" of "General" for an era and
  // a year.
  if (/^general/i.test(text.slice(at, at + 7))) {
    draft.toks.push({ t: 'gen' });
    draft.general = true;
    return at + 7;
  }
  // Tested before the date parts, or the "M" of "AM/PM" would be read as a month.
  const halfDay = matchAt(HALF_DAY, text, at);
  if (halfDay) {
    draft.toks.push({ t: 'ampm', s: halfDay });
    draft.date = true;
    return at + halfDay.length;
  }
  const next = text[at + 1];
  // An "e" is an exponent only when a sign follows. Otherwise it falls through to the date parts,
  // where it is a year.
  if ((char === 'e' || char === 'E') && (next === '+' || next === '-')) {
    draft.toks.push({ t: 'exp', sign: next, upper: char === 'E' });
    draft.num = true;
    return at + 2;
  }
  const part = matchAt(DATE_PART, text, at);
  if (part) {
    draft.toks.push({ t: 'dt', s: part.toLowerCase() });
    draft.date = true;
    return at + part.length;
  }
  return readSign(draft, text, at, char);
}

function readSign(draft: Draft, text: string, at: number, char: string): number {
  switch (char) {
    case '0':
    case '#':
    case '?':
      draft.toks.push({ t: 'd', ch: char });
      draft.num = true;
      return at + 1;
    case '.': {
      // Only after a date or time token are the zeros fractions of a second, so "ss.00" gives a
      // sub token of length 2, while "0.00" keeps its point. Taking the zeros here also stops them
      // from being read as digit placeholders, which would turn the section into a number.
      const zeros = draft.date ? (matchAt(/0+/y, text, at + 1)?.length ?? 0) : 0;
      draft.toks.push(zeros > 0 ? { t: 'sub', len: zeros } : { t: '.' });
      return at + 1 + zeros;
    }
    case '%':
      draft.num = true;
      draft.toks.push({ t: '%' });
      return at + 1;
    case '@':
      draft.text = true;
      draft.toks.push({ t: '@' });
      return at + 1;
    case ',':
      draft.toks.push({ t: ',' });
      return at + 1;
    case '/': {
      draft.toks.push({ t: '/' });
      // A denominator such as 100 is one number, although its zeros look like placeholders.
      const denominator = matchAt(/[1-9]\d*/y, text, at + 1) ?? '';
      addLiteral(draft, denominator);
      return at + 1 + denominator.length;
    }
    default:
      addLiteral(draft, char);
      return at + 1;
  }
}

/* ---------------------------------------------------------------- analysing */

type TimeToken = Extract<Token, { t: 'dt' | 'el' | 'ampm' }>;

const unitOf = (token: TimeToken | undefined): string =>
  token?.t === 'el' ? token.u : token?.t === 'dt' ? token.s.charAt(0) : '';

/** An m beside hours or seconds means minutes; and a unit that is shown as elapsed is so wherever it stands. */
function settleTimes(section: Draft): void {
  // Literals are left out, so the colon in "h:mm" does not separate the m from its hour. An AM/PM
  // token stays in and does separate them.
  const times = section.toks.filter(
    (token): token is TimeToken => token.t === 'dt' || token.t === 'el' || token.t === 'ampm',
  );
  times.forEach((token, at) => {
    if (token.t !== 'dt' || (token.s !== 'm' && token.s !== 'mm')) return;
    // In "m/d/yyyy h:mm" the first m has only a day after it and stays a month, while the last
    // follows an hour and becomes minutes.
    const before = unitOf(times[at - 1]);
    if (before === 'h' || before === 's' || unitOf(times[at + 1]) === 's') token.min = true;
  });
  if (!section.elapsed) return;
  // With "[h]:mm h" the second h becomes elapsed too. This runs after the minutes are marked,
  // because an m that means a month must stay as it is.
  const elapsed = new Set(times.filter(({ t }) => t === 'el').map(unitOf));
  section.toks = section.toks.map((token) => {
    if (token.t !== 'dt' || !elapsed.has(unitOf(token)) || (unitOf(token) === 'm' && !token.min)) return token;
    return { t: 'el', u: unitOf(token) as 'h' | 'm' | 's', len: token.s.length };
  });
}

const isDigit = (token: Token | undefined): boolean => token?.t === 'd';

/** Null when the section is no fraction. */
function fractionOf(toks: Token[]): Pick<Section, 'frac' | 'fixedDen'> | null {
  const slash = toks.findIndex(({ t }) => t === '/');
  // Without a slash this is empty, so no numerator is found and the result is null.
  const before = toks.slice(0, Math.max(0, slash));
  const numeratorEnd = before.findLastIndex(isDigit) + 1;
  let denominatorAt = slash + 1;
  // Passes over blanks and text between the slash and the denominator, but stops at a literal that
  // begins with a digit, as that is a written-out denominator.
  while (['lit', 'pad'].includes(toks[denominatorAt]?.t ?? '') && !/^\d/.test(literalAt(toks, denominatorAt))) {
    denominatorAt++;
  }
  const written = /^\d+/.exec(literalAt(toks, denominatorAt))?.[0];
  if (slash < 0 || numeratorEnd === 0 || (!isDigit(toks[denominatorAt]) && !written)) return null;

  // Walks back over the placeholders next to the slash. In "# ??/??" it stops at the blank, so "#
  // " is the integer part and "??" the numerator.
  let numeratorAt = numeratorEnd;
  while (isDigit(before[numeratorAt - 1]) || before[numeratorAt - 1]?.t === ',') numeratorAt--;
  const fixedDen = Number(written) || null;
  let denominatorEnd = denominatorAt;
  while (isDigit(toks[denominatorEnd])) denominatorEnd++;
  const rest = toks.slice(denominatorEnd);
  // Only the digits belong to the denominator: "8 in" leaves " in" to be shown after it. A new
  // token replaces the old one in the copy, so toks keeps its literal.
  if (written) rest[0] = { t: 'lit', s: literalAt(toks, denominatorAt).slice(written.length) };
  return {
    fixedDen,
    frac: {
      integer: toks.slice(0, numeratorAt),
      numerator: toks.slice(numeratorAt, numeratorEnd),
      beforeSlash: toks.slice(numeratorEnd, slash),
      afterSlash: toks.slice(slash + 1, denominatorAt),
      denominator: toks.slice(denominatorAt, denominatorEnd),
      rest,
    },
  };
}

/**
 * Gives an empty text for other tokens and for positions past the end, so callers may probe
 * freely.
 */
function literalAt(toks: readonly Token[], at: number): string {
  const token = toks[at];
  return token?.t === 'lit' ? token.s : '';
}

type NumberLayout = Pick<Section, 'group' | 'scale' | 'intEnd' | 'decAt' | 'expAt' | 'intD' | 'decD' | 'expD'>;

const NO_LAYOUT: NumberLayout = {
  group: false,
  scale: 0,
  intEnd: 0,
  decAt: -1,
  expAt: -1,
  intD: 0,
  decD: 0,
  expD: 0,
};

/** Finds the parts of a plain number, and what each comma is for. */
function numberLayout(toks: Token[]): NumberLayout & { toks: Token[] } {
  const expAt = toks.findIndex(({ t }) => t === 'exp');
  const end = expAt < 0 ? toks.length : expAt;
  // The point is looked for only before the exponent, so one after it is not taken for the decimal
  // point.
  const decAt = toks.slice(0, end).findIndex(({ t }) => t === '.');
  const intEnd = decAt < 0 ? end : decAt;
  const count = (from: number, to: number) => toks.slice(from, to).filter(isDigit).length;
  const firstDigit = toks.findIndex(isDigit);
  const lastDigit = toks.slice(0, intEnd).findLastIndex(isDigit);
  const literal: Token = expAt < 0 ? { t: 'lit', s: ',' } : { t: 'skip' };
  // readComma sets both of these while toks is mapped. That is why toks comes first in the
  // returned object: listed earlier, group and scale would still hold their starting values.
  let group = false;
  let scale = 0;

  // Decides by position. In "#,##0" the comma lies between integer placeholders and means
  // grouping. In "0,," both commas directly follow the last one, so scale becomes 2 and 5,000,000
  // shows as 5. In "0.0,0" a digit still follows, so the comma is not a divisor.
  function readComma(at: number): Token {
    if (at > end) return { t: 'skip' };
    if (at < intEnd && (lastDigit < 0 || at < firstDigit)) return literal;
    if (at < lastDigit) {
      group = true;
      return { t: 'skip' };
    }
    const endsNumber = at < intEnd ? toks.slice(lastDigit + 1, at).every(({ t }) => t === ',') : count(at, end) === 0;
    if (!endsNumber) return literal;
    scale++;
    return { t: 'skip' };
  }

  return {
    toks: toks.map((token, at) => (token.t === ',' ? readComma(at) : token)),
    group,
    scale,
    intEnd,
    decAt,
    expAt,
    intD: count(0, intEnd),
    decD: decAt < 0 ? 0 : count(decAt, end),
    expD: expAt < 0 ? 0 : count(expAt, toks.length),
  };
}

/**
 * The first match wins. A digit placeholder beside a date part makes the section a number, and "@"
 * counts only when nothing stronger is present.
 */
function kindOf({ date, num, general, text }: Draft): SectionKind {
  if (date && !num) return 'date';
  if (general) return 'general';
  if (num) return 'num';
  return text ? 'text' : 'lit';
}

/** The system's own long date and time, which a workbook can ask for whatever its code says. */
const SYSTEM_CODES: Readonly<Record<string, string>> = { F800: 'dddd, mmmm d, yyyy', F400: 'h:mm:ss AM/PM' };

function tokenise(src: string): Draft {
  const draft: Draft = {
    toks: [],
    color: null,
    cond: null,
    lcid: null,
    elapsed: false,
    date: false,
    text: false,
    general: false,
    num: false,
    fill: false,
  };
  // There is no step in the loop header, since readToken returns the next position.
  for (let at = 0; at < src.length;) at = readToken(draft, src, at);
  return draft;
}

function parseSection(src: string): Section {
  const draft = tokenise(src);
  const kind = kindOf(draft);
  const systemCode = kind === 'date' ? SYSTEM_CODES[draft.lcid ?? ''] : undefined;
  // Only the tokens are replaced; colour, condition and flags stay those of the written code. It
  // must happen before settleTimes, which marks the minutes in "h:mm:ss".
  if (systemCode) draft.toks = tokenise(systemCode).toks;
  settleTimes(draft);
  const fraction = kind === 'num' ? fractionOf(draft.toks) : null;
  return {
    src,
    kind,
    ...draft,
    pct: draft.toks.filter(({ t }) => t === '%').length,
    ...(fraction ?? { frac: null, fixedDen: null }),
    ...(kind === 'num' && !fraction ? numberLayout(draft.toks) : NO_LAYOUT),
  };
}

const MOST_CODES = 5000;
/**
 * Keyed by the whole code, exactly as given.
 */
const parsed = new Map<string, ParsedFormat>();

/** The result is shared and must not be changed. */
export function parse(code: string | null | undefined = 'General'): ParsedFormat {
  // The default covers undefined and this covers null. An empty code is kept as it is and parses
  // to one section without tokens.
  const wanted = code ?? 'General';
  const known = parsed.get(wanted);
  if (known) return known;
  const secs = splitSections(wanted).map(parseSection);
  const format = {
    code: wanted,
    secs,
    isDate: secs[0]?.kind === 'date',
    isText: secs.length === 1 && secs[0]?.kind === 'text',
    hasCond: secs.some(({ cond }) => cond !== null),
  };
  // The whole cache is dropped once it has outgrown the limit. Formats handed out earlier stay
  // usable, but the same code may later give a different object, so compare codes and not
  // identities.
  if (parsed.size > MOST_CODES) parsed.clear();
  parsed.set(wanted, format);
  return format;
}

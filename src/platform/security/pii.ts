export type Sensitivity = 'public' | 'internal' | 'secret';

interface Rule {
  pattern: RegExp;
  accept?: (match: string) => boolean;
  mask: (match: string) => string;
  level: Exclude<Sensitivity, 'public'>;
  /** Of two findings that overlap, the higher one is masked. */
  priority: number;
}

interface Span extends Pick<Rule, 'level' | 'priority'> {
  start: number;
  end: number;
  masked: string;
}

/** Accounts that people share with a machine, as in `git@github.com:owner/repository` and `ssh root@example.com`. */
const MACHINE_ACCOUNT =
  /^(?:git|hg|svn|root|ubuntu|debian|centos|fedora|ec2-user|azureuser|opc|pi|deploy|www-data|postgres)@/i;

const wholeToken = (body: RegExp) => new RegExp(`(?<![A-Za-z0-9])${body.source}(?![A-Za-z0-9])`, 'g');
const card = {
  accept: (match: string) => luhnOk(digitsOf(match)),
  mask: maskBank,
  level: 'secret',
  priority: 20,
} as const;

// `holdStart` in pii-stream.ts knows which characters these patterns can span: change the two together.
const RULES: readonly Rule[] = [
  { pattern: /(?<![a-z0-9])[spr]k-[\w-]{8,}/gi, mask: maskKey, level: 'secret', priority: 50 },
  {
    pattern: /(?<![\w.%+-])[\w.%+-]+@[a-z0-9.-]+\.[a-z]{2,}(?![a-z0-9.-])/gi,
    accept: (match) => !MACHINE_ACCOUNT.test(match),
    mask: maskEmail,
    level: 'internal',
    priority: 40,
  },
  {
    pattern: wholeToken(/[1-9]\d{5}(?:19|20)\d\d(?:0[1-9]|1[0-2])(?:0[1-9]|[12]\d|3[01])\d{3}[\dXx]/),
    accept: idOk,
    mask: maskId,
    level: 'secret',
    priority: 30,
  },
  { pattern: wholeToken(/[2-6]\d{15,18}/), ...card },
  { pattern: wholeToken(/[2-6]\d{3}(?:[\s-]\d{4}){3}(?:[\s-]\d{1,3})?/), ...card },
  {
    pattern: wholeToken(/(?:\+?86[\s-]?)?1[3-9]\d[\s-]?\d{4}[\s-]?\d{4}/),
    mask: maskPhone,
    level: 'internal',
    priority: 10,
  },
];

/** Every rule needs one of these, and most pieces of a streamed answer have none. */
const WORTH_SCANNING = /\d{4}|@|k-/i;

/**
 * Masks API keys, e-mail addresses, mainland-China identity and mobile numbers, and bank cards, but for those that
 * `isKnown` accepts.
 */
export function maskPii(text: string, isKnown: (found: string) => boolean = () => false): string {
  let masked = '';
  let from = 0;
  for (const span of findSpans(text)) {
    const found = text.slice(span.start, span.end);
    masked += text.slice(from, span.start) + (isKnown(found) ? found : span.masked);
    from = span.end;
  }
  return masked + text.slice(from);
}

/** The most sensitive kind of data that the text holds. */
export function classifyText(text: string): Sensitivity {
  const spans = findSpans(text);
  if (spans.some(({ level }) => level === 'secret')) return 'secret';
  return spans.length > 0 ? 'internal' : 'public';
}

function findSpans(text: string): Span[] {
  if (!WORTH_SCANNING.test(text)) return [];
  const ranked = RULES.flatMap((rule) => collect(text, rule)).sort(
    (a, b) => b.priority - a.priority || b.end - b.start - (a.end - a.start) || a.start - b.start,
  );
  const covered = new Uint8Array(text.length);
  const taken: Span[] = [];
  for (const span of ranked) {
    if (covered.subarray(span.start, span.end).includes(1)) continue;
    covered.fill(1, span.start, span.end);
    taken.push(span);
  }
  return taken.sort((a, b) => a.start - b.start);
}

function collect(text: string, { pattern, accept, mask, level, priority }: Rule): Span[] {
  return [...text.matchAll(pattern)]
    .filter(([match]) => accept?.(match) ?? true)
    .map(({ 0: match, index }) => ({ start: index, end: index + match.length, priority, level, masked: mask(match) }));
}

function luhnOk(digits: string): boolean {
  let sum = 0;
  for (let place = 0; place < digits.length; place++) {
    const value = Number(digits.at(-1 - place)) * (place % 2 ? 2 : 1);
    sum += value > 9 ? value - 9 : value;
  }
  return sum % 10 === 0;
}

const ID_WEIGHTS = [7, 9, 10, 5, 8, 4, 2, 1, 6, 3, 7, 9, 10, 5, 8, 4, 2];

/** A real date of birth, and the check character of GB 11643-1999. */
function idOk(raw: string): boolean {
  const day = Number(raw.slice(12, 14));
  const birth = new Date(Date.UTC(Number(raw.slice(6, 10)), Number(raw.slice(10, 12)) - 1, day));
  const sum = ID_WEIGHTS.reduce((total, weight, index) => total + weight * Number(raw[index]), 0);
  return birth.getUTCDate() === day && '10X98765432'[sum % 11] === raw.slice(17).toUpperCase();
}

function digitsOf(text: string): string {
  return text.replace(/\D/g, '');
}

/** Stars out everything but the first `head` and the last `tail` characters. */
function starMiddle(text: string, head: number, tail: number): string {
  return text.slice(0, head).padEnd(text.length - tail, '*') + text.slice(text.length - tail);
}

function maskKey(key: string): string {
  return starMiddle(key, key.indexOf('-') + 1, 0);
}

function maskEmail(address: string): string {
  const at = address.indexOf('@');
  return starMiddle(address, at > 1 ? 1 : 0, address.length - at);
}

function maskId(id: string): string {
  return starMiddle(id, 3, 4);
}

function maskBank(number: string): string {
  const masked = starMiddle(digitsOf(number), 4, 4);
  if (masked.length === number.length) return masked;
  return masked.replace(/.{4}(?=.)/g, number.includes('-') ? '$&-' : '$& ');
}

function maskPhone(number: string): string {
  const digits = digitsOf(number);
  return (digits.length > 11 ? '+86 ' : '') + starMiddle(digits.slice(-11), 3, 4);
}

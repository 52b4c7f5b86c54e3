// The subset of YAML in which an entry's metadata travels at the top of a Markdown file. What is written reads back.
import { isRecord, type JsonObject, parseJson } from '../../../common/json.ts';
import { leadingMdH1, stripMatchingLeadingH1 } from '../../../common/knowledge/headings.ts';

export interface Frontmatter {
  meta: JsonObject;
  body: string;
  hasFrontmatter: boolean;
}

/**
 * Anchored at the first character, so a blank line before the opening `---` means there is no
 * front matter. The lazy group stops at the first closing `---` that fills a line.
 */
const BLOCK = /^---\r?\n([\s\S]*?)\r?\n---(?:\r?\n|$)/;
/**
 * The `s` flag lets a value hold a line separator such as U+2028, which the writer leaves bare and
 * `.` alone would not cross.
 */
const FIELD = /^([\u4e00-\u9fff\w-]+):(.*)$/s;
const ITEM = /^\s+-\s?(.*)$/s;
const NUMBER = /^-?\d+(?:\.\d+)?$/;
const KEYWORDS = new Map<string, unknown>(Object.entries({ null: null, '~': null, true: true, false: false }));

/** Cuts an inline list at the commas outside quotes. */
export function splitInline(text: string): string[] {
  const items: string[] = [];
  let start = 0;
  let quote = '';
  for (let at = 0; at < text.length; at++) {
    const char = text.charAt(at);
    // A backslash inside double quotes hides the next character, so `\"` does not end the quotes.
    // The doubled `''` of single quotes needs no case: it closes and reopens at once.
    if (quote === '"' && char === '\\') at++;
    else if (quote) quote = char === quote ? '' : quote;
    else if (char === '"' || char === "'") quote = char;
    else if (char === ',') {
      items.push(text.slice(start, at));
      start = at + 1;
    }
  }
  return [...items, text.slice(start)].map((item) => item.trim()).filter(Boolean);
}

/** Deeper than any list that is written by hand, and far from the end of the stack. */
const MAX_LIST_DEPTH = 32;

export function parseScalar(raw: string, depth = 0): unknown {
  const text = raw.trim();
  if (KEYWORDS.has(text)) return KEYWORDS.get(text);
  if (NUMBER.test(text)) return Number(text);
  const inner = text.slice(1, -1);
  switch (text.charAt(0) + text.slice(-1)) {
    case '""':
      return parseJson(text) ?? inner;
    case "''":
      return inner.replaceAll("''", "'");
    case '[]':
      // Each nested list adds one to `depth`; at 32 the brackets stay as text, which bounds the
      // recursion.
      return depth < MAX_LIST_DEPTH ? splitInline(inner).map((item) => parseScalar(item, depth + 1)) : text;
    case '{}':
      return parseJson(text) ?? text;
    default:
      return text;
  }
}

/**
 * `next` is the one cursor of the outer loop and both readers. A reader leaves it on the first
 * line it did not take. Past the end `line` gives an empty string, so the patterns fail to match.
 */
function parseFields(lines: string[]): JsonObject {
  let next = 0;
  const line = () => lines[next] ?? '';

  // The item's own line is already consumed and supplies the first field. Further fields need at
  // least three blanks of indent; a line that is no field ends the record and stays for the
  // caller.
  function readRecord(firstKey: string, firstValue: string): JsonObject {
    const fields = [[firstKey, parseScalar(firstValue)]];
    for (; /^\s{3}/.test(line()) && !ITEM.test(line()); next++) {
      const [, key, value = ''] = FIELD.exec(line().trimStart()) ?? [];
      if (!key) break;
      fields.push([key, parseScalar(value)]);
    }
    return Object.fromEntries(fields);
  }

  function readList(): unknown[] {
    const items: unknown[] = [];
    while (next < lines.length) {
      const item = ITEM.exec(line())?.[1];
      if (item === undefined && line().trim()) break;
      next++;
      if (item === undefined) continue;
      const [, key, value = ''] = FIELD.exec(item) ?? [];
      items.push(key ? readRecord(key, value) : parseScalar(item));
    }
    return items;
  }

  const meta = new Map<string, unknown>();
  while (next < lines.length) {
    const [, key, value = ''] = FIELD.exec(line()) ?? [];
    next++;
    // `b:` with nothing after it reads the items that follow, and gives an empty list when there
    // are none. Lines without a key, such as `# note`, are dropped.
    if (key) meta.set(key, value.trim() ? parseScalar(value) : readList());
  }
  return Object.fromEntries(meta);
}

export function parseFrontmatter(text = ''): Frontmatter {
  const [block, inner = ''] = BLOCK.exec(text) ?? [];
  if (!block) return { meta: {}, body: text, hasFrontmatter: false };
  return { meta: parseFields(inner.split(/\r?\n/)), body: text.slice(block.length), hasFrontmatter: true };
}

/** Whether the bare text would read back as something else. */
export function needsQuote(text: string): boolean {
  // Covers what `parseScalar` would trim or convert and what the line patterns or `splitInline`
  // would cut: bare `007` would return as 7, and `a: b` as a list item would begin a record.
  return text === '' || /^[\s\-?&*!|>%@`]|\s$|[:#[\]{}",'\n\r\t]/.test(text) || KEYWORDS.has(text) || NUMBER.test(text);
}

export function fmtScalar(value: unknown): string {
  if (value == null) return 'null';
  if (typeof value === 'boolean') return String(value);
  // Never with an exponent, which the reader would take for text.
  if (typeof value === 'number')
    return value.toLocaleString('en', { useGrouping: false, maximumSignificantDigits: 21 });
  const text = String(value);
  return needsQuote(text) ? JSON.stringify(text) : text;
}

const presentFields = (record: object) => Object.entries(record).filter(([, value]) => value !== undefined);

function itemLines(item: unknown): string[] {
  if (!isRecord(item)) return [`  - ${fmtScalar(item)}`];
  return presentFields(item).map(([key, value], at) => `${at === 0 ? '  - ' : '    '}${key}: ${fmtScalar(value)}`);
}

function fieldLines([key, value]: [string, unknown]): string[] {
  if (!Array.isArray(value)) return [`${key}: ${isRecord(value) ? JSON.stringify(value) : fmtScalar(value)}`];
  // `typeof null` is 'object', so null is let through by name. An empty array gives `[]`, and a
  // single record among the items moves the whole list to lines below the key.
  const inline = value.every((item) => item === null || typeof item !== 'object');
  return inline ? [`${key}: [${value.map(fmtScalar).join(', ')}]`] : [`${key}:`, ...value.flatMap(itemLines)];
}

export function serializeFrontmatter(meta: object, body = ''): string {
  const block = ['---', ...presentFields(meta).flatMap(fieldLines), '---'].join('\n');
  return `${block}\n${body}${body && !body.endsWith('\n') ? '\n' : ''}`;
}

/** The title of an imported text: the given one, else its first heading, else the fallback. The body won't repeat it. */
export function takeMarkdownTitle(
  raw = '',
  { title = '', fallback = '' } = {},
): { title: string; body: string; h1: string } {
  const { body } = parseFrontmatter(raw);
  // The parsed body is a suffix of `raw`, so the difference in length is exactly the front matter,
  // which goes back before the body unchanged.
  const block = raw.slice(0, raw.length - body.length);
  const h1 = leadingMdH1(body);
  const chosen = title.trim() || h1;
  return { title: chosen || fallback.trim(), body: block + stripMatchingLeadingH1(body, chosen), h1 };
}

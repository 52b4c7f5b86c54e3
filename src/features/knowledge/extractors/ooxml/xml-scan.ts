// Just enough XML for office packages: elements by local name, in time linear in the text.
const XML_ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };

export interface Element {
  attrs: string;
  body: string;
  start: number;
  end: number;
}

export function decodeXml(text: string): string {
  return text.replace(
    /&(?:(amp|lt|gt|quot|apos)|#(\d+)|#[xX]([\da-fA-F]+));/g,
    (_, name?: string, dec?: string, hex = '') => {
      if (name) return XML_ENTITIES[name] ?? '';
      const code = dec ? Number(dec) : Number.parseInt(hex, 16);
      return code > 0x10ffff || (code >= 0xd800 && code <= 0xdfff) ? '' : String.fromCodePoint(code);
    },
  );
}

/** The position of the `>` that ends a start tag, passing over quoted values; -1 without one. */
function tagEnd(text: string, from: number): number {
  for (let at = from; at < text.length; at++) {
    const char = text.charAt(at);
    if (char === '>') return at;
    if (char === '"' || char === "'") at = text.indexOf(char, at + 1);
    if (at < 0) break;
  }
  return -1;
}

const patterns = new Map<string, { open: RegExp; close: RegExp }>();

function patternsFor(name: string) {
  const known = patterns.get(name) ?? {
    open: new RegExp(`<(?:\\w+:)?${name}(?=[\\s>/])`, 'g'),
    close: new RegExp(`</(?:\\w+:)?${name}\\s*>`, 'g'),
  };
  patterns.set(name, known);
  return known;
}

/** The end of the next match at or after `from`, and its start. */
function find(pattern: RegExp, text: string, from: number): [start: number, end: number] | undefined {
  pattern.lastIndex = from;
  const match = pattern.exec(text);
  return match ? [match.index, pattern.lastIndex] : undefined;
}

/** The elements with this name under any prefix. They must not nest. */
export function* tags(text: string, name: string): Generator<Element, undefined> {
  const { open, close } = patternsFor(name);
  for (let end = 0, opening; (opening = find(open, text, end));) {
    const [start, nameEnd] = opening;
    const head = tagEnd(text, nameEnd);
    if (head < 0) return;
    const empty = text[head - 1] === '/';
    const closing = empty ? ([head + 1, head + 1] as const) : find(close, text, head);
    if (!closing) return;
    end = closing[1];
    yield {
      attrs: text.slice(nameEnd, empty ? head - 1 : head).trim(),
      body: text.slice(head + 1, closing[0]),
      start,
      end,
    };
  }
}

export function attr(attrs: string, name: string): string {
  const key = `${name}="`;
  let at = attrs.indexOf(key);
  while (at > 0 && !/\s/.test(attrs.charAt(at - 1))) at = attrs.indexOf(key, at + 1);
  const end = at < 0 ? -1 : attrs.indexOf('"', at + key.length);
  return end < 0 ? '' : decodeXml(attrs.slice(at + key.length, end));
}

/** The text runs joined, without the phonetic ones. */
export function textOf(xml: string): string {
  let [spoken, from] = ['', 0];
  for (const { start, end } of tags(xml, 'rPh')) [spoken, from] = [spoken + xml.slice(from, start), end];
  return Array.from(tags(spoken + xml.slice(from), 't'), ({ body }) => decodeXml(body)).join('');
}

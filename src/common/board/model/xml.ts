// Just enough XML for the formats that a board reads and writes, so that it needs neither a DOM nor a parser.

const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };
const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };

/** Safe as character data and inside double quotes. Control characters, which XML cannot hold, are dropped. */
export function escapeXml(text: string): string {
  return text.replace(/[&<>"\0-\x08\v\f\x0e-\x1f]/g, (char) => ESCAPES[char] ?? '');
}

/** A reference that names no character stays as it is. */
export function decodeXml(text: string): string {
  return text.replace(
    /&(?:(amp|lt|gt|quot|apos)|#(\d{1,7}|x[\da-fA-F]{1,6}));/g,
    (reference, name?: string, digits?: string) => {
      if (name) return ENTITIES[name] ?? reference;
      const code = Number(`0${digits}`);
      return code <= 0x10ffff ? String.fromCodePoint(code) : reference;
    },
  );
}

export interface Tag {
  /** In lower case. */
  name: string;
  closing: boolean;
  selfClosing: boolean;
  /** The whole tag, which `attr` reads. */
  text: string;
  start: number;
  end: number;
}

/** The opening and closing tags of the named elements, in text order. */
export function* tagsOf(xml: string, ...names: string[]): Generator<Tag> {
  const opening = new RegExp(`<(/?)(${names.join('|')})(?!\\w)`, 'gi');
  for (let match = opening.exec(xml); match; match = opening.exec(xml)) {
    const end = xml.indexOf('>', match.index) + 1;
    if (end === 0) return;
    opening.lastIndex = end;
    const text = xml.slice(match.index, end);
    const [, slash, name = ''] = match;
    yield {
      name: name.toLowerCase(),
      closing: slash === '/',
      selfClosing: text.endsWith('/>'),
      text,
      start: match.index,
      end,
    };
  }
}

/** The decoded value of a tag's attribute, in any letter case; empty when it has none. */
export function attr(tag: string, name: string): string {
  for (const [, key = '', doubled, single] of tag.matchAll(/\s([\w:.-]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g)) {
    if (key.toLowerCase() === name.toLowerCase()) return decodeXml(doubled ?? single ?? '');
  }
  return '';
}

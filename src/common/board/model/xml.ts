import { decodeXml } from '../../xml.ts';

// Just enough XML for the formats that a board reads and writes, so that it needs neither a DOM nor a parser.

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

import { decodeXml } from '../../../../src/common/xml.ts';
import { parse } from '../../suite/package/source-text.ts';
import type { XmlElement } from '../../suite/package/xml-tree.ts';
import type { SharedText } from '../model/cell.ts';
import { fontOf } from './fonts.ts';

/** Text of a file, in which "_x000D_" stands for a character that XML can't hold. */
export function unescaped(text: string): string {
  const decoded = text.includes('&') ? decodeXml(text) : text;
  if (!decoded.includes('_x')) return decoded;
  return decoded.replace(/_x([\da-f]{4})_/gi, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16)));
}

/** Texts that are one string in the file's own form, which most are. */
const PLAIN = /^<(?:[\w.-]+:)?(?:si|is)>\s*<(?:[\w.-]+:)?t(?: xml:space="preserve")?>([^<]*)<\/[^>]*>\s*<\/[^>]*>$/;

/** A text from the markup of its element. */
export function textItem(markup: string): SharedText {
  const [, plain] = PLAIN.exec(markup) ?? [];
  return plain === undefined ? itemOf(parse(markup)) : { text: unescaped(plain), rich: null };
}

/** Readings are no part of the text. */
function itemOf(element: XmlElement): SharedText {
  const textsOf = (holder: XmlElement) =>
    holder.children
      .filter(({ localName }) => localName === 't')
      .map(({ textContent }) => unescaped(textContent))
      .join('');
  const runs = element.children
    .filter(({ localName }) => localName === 'r')
    .map((run) => {
      const properties = run.children.find(({ localName }) => localName === 'rPr');
      return { text: textsOf(run), ...(properties && { font: fontOf(properties) }) };
    });
  const text = textsOf(element) + runs.map((run) => run.text).join('');
  return { text, rich: runs.some(({ font }) => font) ? { runs } : null };
}

/** The texts that cells share, by their numbers. */
export function sharedTexts(part: string | null): SharedText[] {
  if (part === null) return [];
  const [, prefix = ''] = /<([\w.-]+:)?sst[\s>]/.exec(part) ?? [];
  const [open, close] = [`<${prefix}si`, `</${prefix}si>`];
  const texts: SharedText[] = [];
  for (let at = part.indexOf(open); at >= 0;) {
    const tagEnd = part.indexOf('>', at);
    const isEmpty = part[tagEnd - 1] === '/';
    const end = isEmpty ? tagEnd + 1 : part.indexOf(close, at) + close.length;
    if (!isEmpty && end < close.length) break;
    texts.push(isEmpty ? { text: '', rich: null } : textItem(part.slice(at, end)));
    at = part.indexOf(open, end);
  }
  return texts;
}

import { decodeDecimalReferences, decodeHexReferences, flattenMarkup } from '../../../platform/net/markup-scan.ts';
import { decodePage } from '../../../platform/net/page-charset.ts';
import type { FetchFormat } from '../fetch-parameters.ts';
import { isHtmlContentType } from './content-type.ts';

/** Decodes numeric references and the five named ones that markup cannot do without; other names stay. */
export function decodeHtmlEntities(text: string): string {
  if (!text.includes('&')) return text;
  const named = text
    .replace(/&nbsp;/gi, ' ')
    .replace(/&amp;/gi, '&')
    .replace(/&lt;/gi, '<')
    .replace(/&gt;/gi, '>')
    .replace(/&quot;/gi, '"');
  return decodeHexReferences(decodeDecimalReferences(named));
}

/** All that stands between tags, on one line. */
export function textBetweenTags(html: string): string {
  return flattenMarkup(html, { decode: decodeHtmlEntities });
}

/** A page as one line of text, without its scripts, styles and comments. */
export function htmlToText(html: string): string {
  return flattenMarkup(html, { decode: decodeHtmlEntities, drop: ['script', 'style', 'comment'] });
}

/** A body as the model asked to see it. */
export function decodeBody(bytes: Buffer, contentType: string, format: FetchFormat): string {
  const text = decodePage(bytes, contentType);
  return format === 'text' && isHtmlContentType(contentType) ? htmlToText(text) : text;
}

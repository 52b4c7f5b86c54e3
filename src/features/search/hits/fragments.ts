import { decodeDecimalReferences, decodeHexReferences, flattenMarkup } from '../../../platform/net/markup-scan.ts';

export const TITLE_MAX = 120;
export const SNIPPET_MAX = 200;

function decodeNamed(text: string): string {
  return text.replaceAll('&amp;', '&').replaceAll('&lt;', '<').replaceAll('&gt;', '>').replaceAll('&quot;', '"');
}

/** The plain text of a piece of markup, cut to `max` characters. */
function stripTags(html: string, max: number): string {
  const decode = (reference: string) => decodeDecimalReferences(decodeNamed(reference.replace(/&nbsp;/i, ' ')));
  return flattenMarkup(html, { decode, drop: ['script', 'style'], spaced: true })
    .slice(0, max)
    .toWellFormed();
}

export const clipTitle = (html: string) => stripTags(html, TITLE_MAX);
export const clipSnippet = (html: string) => stripTags(html, SNIPPET_MAX);

/** For attribute values, in which tags mean nothing. */
export function decodeEntities(text: string): string {
  return decodeDecimalReferences(decodeHexReferences(decodeNamed(text)));
}

/** The first `max` code points: a surrogate pair is never split. */
export function clipCodePoints(text: string, max: number): string {
  return Array.from(text.slice(0, max * 2))
    .slice(0, max)
    .join('');
}

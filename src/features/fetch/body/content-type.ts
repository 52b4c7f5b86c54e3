import { bareMimeType } from '../../../platform/llm/http.ts';

const TEXT_SUBTYPE = /json|xml|javascript|xhtml|yaml|ld\+|rss|atom|problem|sql|graphql/;

/** The media type in lower case; empty for an absent header. */
export function mimeBase(contentType: string): string {
  return bareMimeType(contentType).toLowerCase();
}

export function isHtmlContentType(contentType: string): boolean {
  return ['text/html', 'application/xhtml+xml'].includes(mimeBase(contentType));
}

/** A body without a type counts as text. */
export function isTextContentType(contentType: string): boolean {
  const mime = mimeBase(contentType);
  if (mime === '' || mime.startsWith('text/')) return true;
  // Office documents have "xml" in their type and are archives all the same.
  if (mime.startsWith('application/vnd.')) return /\+(?:xml|json)$/.test(mime);
  return mime.startsWith('application/') && TEXT_SUBTYPE.test(mime);
}

// What can be looked for in a document that is on screen, to find the passage that a citation names.

import { citeLineSpan } from '../../../src/common/knowledge/search.ts';
import { isWebUrl } from '../../../src/common/urls.ts';
import type { AnyEntry } from '../entries/any-entry.ts';
import { fileGlyph } from '../entries/glyphs.ts';
import type { Passage } from '../window/browse-port.ts';

/** A passage, and what is known of the entry that it stands in. */
export type CitedPassage = Place & Pick<AnyEntry, 'source' | 'attachments' | 'modality'>;
type Place = Omit<Passage, 'whole'> & { whole?: boolean };

const ANCHOR_LENGTH = 16;
const SEARCH_LENGTH = 40;

const IMAGES = /!\[[^\]]*\]\([^)]+\)/g;
const LINKS = /\[([^\]]+)\]\([^)]+\)/g;

const isPlace = (offset: unknown): offset is number => Number.isFinite(offset) && Number(offset) >= 0;
const isLength = (length: unknown): length is number => Number.isFinite(length) && Number(length) > 0;
const oneLine = (text: string) => text.replaceAll(/\s+/g, ' ').trim();

const withoutMarks = (text: string) =>
  text
    .replaceAll(/^#+\s*/gm, '')
    .replaceAll(IMAGES, '')
    .replaceAll(LINKS, '$1')
    .replaceAll('`', '');

/** The heading of a passage, and its first line. */
export function citeNeedle(body: string, cite: Place): { heading: string; text: string } {
  const { heading = '', offset, length } = cite;
  if (!isPlace(offset)) return { heading: heading.trim(), text: '' };
  const size = isLength(length) ? Math.min(Math.max(length, 24), 120) : 80;
  const lines = withoutMarks(body.slice(offset, offset + size))
    .trim()
    .split('\n')
    .map((line) => line.replace(/^\s*[-*+]\s+/, '').trim());
  return { heading: heading.trim(), text: lines.find(Boolean) ?? '' };
}

/** What a reader sees of a Markdown text, without its blanks. */
const visibleIn = (markdown: string) =>
  markdown
    .replaceAll(IMAGES, '')
    .replaceAll(/\[\^([^\]\s]+)\]/g, '$1')
    .replaceAll(LINKS, '$1')
    .replaceAll(/^[ \t]*(?:#{1,6}[ \t]|>[ \t]?|[-*+][ \t]|\d+[.)][ \t])/gm, '')
    .replaceAll(/\*+|`+|_{2,}|\|/g, '')
    .replaceAll(/[\s\u200B]+/g, '');

/** About where a passage stands in what is visible of the whole text. */
export function citeExtent(body: string, { offset = 0, length = 0 }: Place): { at: number; length: number } {
  return { at: visibleIn(body.slice(0, offset)).length, length: visibleIn(body.slice(offset, offset + length)).length };
}

/** The beginning and the end of what is visible of a passage. */
export function citeAnchors(body: string, cite: Place): { start: string; end: string } | null {
  const { offset, length, whole } = cite;
  if (whole || !isPlace(offset) || !isLength(length)) return null;
  const visible = visibleIn(body.slice(offset, offset + length));
  if (!visible) return null;
  if (visible.length < 2 * ANCHOR_LENGTH) return { start: visible, end: '' };
  return { start: visible.slice(0, ANCHOR_LENGTH), end: visible.slice(-ANCHOR_LENGTH) };
}

/** The citation points at a picture, which has no lines. */
export function citeBadgeIsImage({ source = '', attachments = [], modality }: CitedPassage): boolean {
  if (isWebUrl(source)) return false;
  const isImage = (path: string) => fileGlyph(path.split('/').at(-1) ?? '').icon === 'fileImage';
  return isImage(source) || isImage(attachments[0] ?? '') || modality === 'image';
}

/** Such as "L3~L7"; empty for a whole document. */
export function citeLineBadgeText(body: string, cite: CitedPassage): string {
  if (citeBadgeIsImage(cite)) return '';
  const { lineStart = 0, lineEnd = 0, offset = Number.NaN, length = Number.NaN } = cite;
  if (lineStart > 0 && lineEnd > 0) return `L${lineStart}~L${lineEnd}`;
  const span = citeLineSpan(body, offset, length);
  return span && 'lineStart' in span ? `L${span.lineStart}~L${span.lineEnd}` : '';
}

/** No more than is worth looking for, and no half words. Chinese has few spaces, and may end anywhere. */
function clipped(text: string): string {
  const start = text.slice(0, SEARCH_LENGTH);
  const space = text.length > SEARCH_LENGTH ? start.search(/\s\S*$/) : -1;
  return (space > SEARCH_LENGTH / 2 ? start.slice(0, space) : start).trim();
}

/** The first words of a passage that tell it from others in an Office file, where marks and cells part the text. */
export function officeSearchText(body: string, { offset, length, whole }: Place): string {
  if (whole || !isPlace(offset)) return '';
  const pieces = body
    .slice(offset, offset + (isLength(length) ? length : 400))
    .replaceAll(/^#.*$/gm, '')
    .split(/[\n\t|*`[\]\\]+/)
    .map((piece) => piece.replace(/^\s*(?:[-+>]|\d+\.)\s+/, '').trim())
    .filter((piece) => /[\p{L}\d]/u.test(piece));
  const telling = pieces.find((piece) => piece.length >= 8) ?? pieces.toSorted((a, b) => b.length - a.length)[0] ?? '';
  return clipped(telling);
}

// The text of a PDF was extracted with its layout's blanks, which the pages themselves don't have. So the longest clean
// phrase of the passage is looked for, and not the passage as it is written.

const PAGE_MARKER = 'page[-_ ]?\\d+';
const PDF_PAGE_RE = new RegExp(`\\b${PAGE_MARKER}\\b|ZX-\\d+`, 'gi');
const PAGE_NOISE = `(?:第\\s*\\d+\\s*页|页|${PAGE_MARKER}\\b|ZX-\\d+)`;
const SEPARATORS = '[\\s,;:.、]*';
const NOISE_AT_START = new RegExp(`^(?:${PAGE_NOISE}${SEPARATORS})+`, 'i');
const NOISE_AT_END = new RegExp(`(?:${SEPARATORS}${PAGE_NOISE})+$`, 'i');
const CJK_RUN = /[\u3400-\u9FFF]{4,}/g;
const PHRASE = /[A-Za-z0-9][\w'\u2019-]*(?:\s+[A-Za-z0-9][\w'\u2019-]*)+/g;
const ONLY_SIGNS = /^[\d\s.,;:()\-–—]*$/;

const stripPdfPage = (text: string) => oneLine(text.replaceAll(PDF_PAGE_RE, ' '));
const cleanPdfCandidate = (text: string) => text.replace(NOISE_AT_START, '').replace(NOISE_AT_END, '').trim();

function pdfCiteRaw(body: string, { offset, length }: Place): string {
  if (!isPlace(offset)) return '';
  const size = isLength(length) ? Math.min(Math.max(length, 400), 4000) : 1200;
  return withoutMarks(body.slice(offset, offset + size));
}

/** The text to look for in a PDF; empty when there is nothing worth it. */
export function pdfSearchText(body: string, cite: Place): string {
  const raw = cite.whole ? '' : pdfCiteRaw(body, cite);
  if (!raw.trim()) return '';
  const texts: string[] = [];
  const pages: string[] = [];
  for (const column of raw.replaceAll('\u00A0', ' ').split(/\n+|\s{2,}/)) {
    const compact = oneLine(column.replaceAll(/(?<=[\u3400-\u9FFF])\s+(?=[\u3400-\u9FFF])/g, ''));
    texts.push(...(compact.match(CJK_RUN) ?? []));
    for (const phrase of compact.match(PHRASE) ?? []) {
      if (phrase.length < 6) continue;
      const stripped = stripPdfPage(phrase);
      if (stripped === phrase || stripped.length >= 6) texts.push(stripped);
      else pages.push(phrase);
    }
    pages.push(...(compact.match(new RegExp(`\\b${PAGE_MARKER}\\b`, 'gi')) ?? []));
  }
  const isWorthIt = (text: string) => text.length >= 4 && !ONLY_SIGNS.test(text);
  const longest = (found: string[]) => found.filter(isWorthIt).toSorted((a, b) => b.length - a.length)[0];
  const whole = oneLine(raw);
  const rest = whole.length >= 6 && !ONLY_SIGNS.test(whole) ? whole : '';
  const best = longest(texts.map(cleanPdfCandidate)) ?? longest(pages.map((page) => page.trim())) ?? rest;
  return clipped(best);
}

/** The page that the passage begins on; 0 when neither page breaks nor its own words tell. */
export function pdfPageOf(body: string, cite: Place): number {
  const { offset } = cite;
  if (isPlace(offset) && body.includes('\f')) {
    const blanks = body.slice(offset).search(/\S/);
    return body.slice(0, offset + Math.max(0, blanks)).split('\f').length;
  }
  const raw = pdfCiteRaw(body, cite);
  const page = /\bpage[-_ ]?(\d+)\b/i.exec(raw) ?? /第\s*(\d+)\s*页/.exec(raw);
  return Number(page?.[1] ?? 0);
}

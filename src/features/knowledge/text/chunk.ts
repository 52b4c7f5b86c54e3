import { parseHeading } from '../../../common/knowledge/headings.ts';

export interface Chunk {
  idx: number;
  /** The headings above the chunk, outermost first. */
  heading: string;
  offset: number;
  length: number;
  /** Exactly that slice of the body. */
  text: string;
}

interface Span {
  start: number;
  end: number;
}

export const DEFAULT_CHUNK_CHARS = 800;
export const DEFAULT_CHUNK_OVERLAP = 0.12;
const MIN_CHUNK_CHARS = 120;

function* sections(body: string): Generator<Span & { heading: string }> {
  let stack: { level: number; text: string }[] = [];
  const path = () => stack.map(({ text }) => text).join(' › ');
  let start = 0;
  let lineStart = 0;
  let fenced = false;
  // One by one, as a text of blank lines has more of them than an index worker has memory for.
  while (lineStart <= body.length) {
    const lineEnd = body.indexOf('\n', lineStart);
    const line = body.slice(lineStart, lineEnd < 0 ? undefined : lineEnd);
    if (/^\s*(?:```|~~~)/.test(line)) fenced = !fenced;
    const heading = fenced ? undefined : parseHeading(line);
    if (heading) {
      yield { start, end: lineStart, heading: path() };
      stack = [...stack.filter(({ level }) => level < heading.level), heading];
      start = lineStart;
    }
    lineStart += line.length + 1;
  }
  yield { start, end: body.length, heading: path() };
}

function* paragraphs(text: string): Generator<Span> {
  let start = 0;
  for (const gap of text.matchAll(/\n\s*\n/g)) {
    if (gap.index > start) yield { start, end: gap.index };
    start = gap.index + gap[0].length;
  }
  if (start < text.length) yield { start, end: text.length };
}

/** Packs whole paragraphs into spans of at most `max`, and cuts those that are longer. */
function* pack(text: string, max: number, overlap: number): Generator<Span> {
  if (text.length <= max) return yield { start: 0, end: text.length };
  let start = -1;
  let end = 0;
  for (const paragraph of paragraphs(text)) {
    if (start < 0) {
      start = paragraph.start;
    } else if (end - start + paragraph.end - paragraph.start > max) {
      yield { start, end };
      // After a short span the overlap would repeat most of it.
      start = paragraph.start - (end - start >= 2 * overlap ? overlap : 0);
    }
    end = paragraph.end;
    for (; end - start > max; start += max - overlap) yield { start, end: start + max };
  }
  yield { start, end };
}

/** Cuts a body into the passages that are indexed and cited: at headings first, then between paragraphs. */
export function chunkMarkdown(
  body: string,
  { maxChars = DEFAULT_CHUNK_CHARS, overlap = DEFAULT_CHUNK_OVERLAP } = {},
): Chunk[] {
  const max = Math.max(MIN_CHUNK_CHARS, Math.floor(maxChars) || DEFAULT_CHUNK_CHARS);
  const overlapChars = Math.max(0, Math.floor(max * Math.min(0.5, overlap || 0)));
  const chunks: Chunk[] = [];
  for (const { start: base, end: sectionEnd, heading } of sections(body)) {
    const section = body.slice(base, sectionEnd);
    if (!section.trim()) continue;
    for (const { start, end } of pack(section, max, overlapChars)) {
      const text = section.slice(start, end);
      chunks.push({ idx: chunks.length, heading, offset: base + start, length: text.length, text });
    }
  }
  return chunks;
}

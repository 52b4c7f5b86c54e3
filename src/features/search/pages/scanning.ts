// Result pages are read by forward searches and bounded windows, so no page can make the reading explode.
import { escapeRegExp } from '../../../common/glob.ts';
import { searchFrom } from '../../../platform/net/markup-scan.ts';
import { clipSnippet, clipTitle, decodeEntities } from '../hits/fragments.ts';

export const MAX_HITS = 30;
const CLASS_CHUNKS_MAX = MAX_HITS + 8;
/** No real page has anything like as many places that look like a result. */
const MARKS_MAX = 500;
/** How far from a mark its surroundings are looked for. */
const WINDOW = 5000;

/** Where the first spelling occurs, and after its last occurrence, the next. */
export function* marksOf(html: string, ...spellings: string[]): Generator<number> {
  let [from, count] = [0, 0];
  for (const spelling of spellings) {
    // A pattern skips near misses much faster than `indexOf` does.
    const pattern = new RegExp(escapeRegExp(spelling), 'g');
    for (let at; count < MARKS_MAX && (at = searchFrom(html, pattern, from)) >= 0; count++) {
      yield at;
      from = at + spelling.length;
    }
  }
}

/** The last `needle` shortly before `at`. */
export function lastBefore(html: string, needle: string, at: number): number | undefined {
  const start = Math.max(0, at - WINDOW);
  const found = html.slice(start, at).lastIndexOf(needle);
  return found < 0 ? undefined : start + found;
}

/** The text from `from` to the next `end`, or `otherwise` characters of it when none follows. */
export function upTo(text: string, from: number, end: string, otherwise: number): string {
  const found = text.indexOf(end, from);
  return text.slice(from, found < 0 ? from + otherwise : found);
}

/** The decoded value of a quoted attribute; empty when the tag has none. */
export function takeAttr(tag: string, name: string): string {
  const [, double, single] = new RegExp(`\\b${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)')`, 'i').exec(tag) ?? [];
  return decodeEntities(double ?? single ?? '');
}

/** The list items whose class attribute begins with the name. */
export function* chunkByClass(html: string, className: string): Generator<string> {
  const marks = marksOf(html, `class="${className}`, `class='${className}`);
  let closed = true;
  for (const mark of marks.take(CLASS_CHUNKS_MAX)) {
    const end: number = closed ? searchFrom(html, /<\/li>/g, mark) : -1;
    closed = end >= 0;
    yield html.slice(lastBefore(html, '<', mark) ?? mark, closed ? end + '</li>'.length : mark + 4000);
  }
}

export interface Anchor {
  /** The opening tag. */
  tag: string;
  href: string;
  text: string;
}

function anchorAt(fragment: string, start: number, unclosedLength: number): Anchor {
  const tag = upTo(fragment, start, '>', unclosedLength);
  const after = start + tag.length + 1;
  const inner = upTo(fragment, after, '</a>', 200) || fragment.slice(after, after + 200);
  return { tag, href: takeAttr(tag, 'href'), text: clipTitle(inner) };
}

/** The fragment's first link; with `prefer`, the first after that mark if there is one. */
export function firstHref(fragment: string, { prefer }: { prefer?: string } = {}): Anchor | undefined {
  function firstFrom(from: number) {
    const start = from < 0 ? -1 : fragment.indexOf('<a ', from);
    return start < 0 ? undefined : anchorAt(fragment, start, 300);
  }
  const preferred = prefer ? firstFrom(fragment.indexOf(prefer)) : undefined;
  return preferred?.href ? preferred : firstFrom(0);
}

/** The link whose opening tag holds the mark. */
export function anchorWith(fragment: string, mark: string): Anchor | undefined {
  const at = fragment.indexOf(mark);
  const start = at < 0 ? -1 : fragment.lastIndexOf('<a', at);
  return start < 0 ? undefined : anchorAt(fragment, start, 400);
}

export function snippetNear(fragment: string): string {
  const start = fragment.indexOf('<p');
  return start < 0 ? '' : clipSnippet(upTo(fragment, start, '</p>', 400));
}

export function titleFromChunk(chunk: string): string {
  const heading = chunk.indexOf('<h3');
  return firstHref(chunk)?.text || (heading < 0 ? '' : upTo(chunk, heading, '</h3>', 200));
}

/** Whether a span says nothing but one of the words. */
export function hasAdLabel(chunk: string, words = ['广告']): boolean {
  return new RegExp(`<span\\b[^<>]*>\\s*(?:${words.join('|')})\\s*</span>`, 'i').test(chunk);
}

import { escapeHtml } from '../../../src/common/escape-html.ts';

export interface MathSegment {
  /** The formula without its delimiters. */
  tex: string;
  display: boolean;
  /** The formula as it was written. */
  src: string;
}

/** A fenced block, which runs to the end when it is never closed, or an inline code span. */
const CODE = /(?<=^|\n)[^\S\n]*(([`~])\2{2,}).*?(?:\n[^\S\n]*\1\2*[ \t]*(?=\r?\n|$)|$)|`[^`\n]+`/gs;

const OPENER = /\$\$?|\\[[(]/g;
const PAIRS: Record<string, { closer: string; display: boolean }> = {
  $$: { closer: '$$', display: true },
  '\\[': { closer: '\\]', display: true },
  '\\(': { closer: '\\)', display: false },
};

/** Stays on one line and hugs its content, so that "$5 and $6" is money. */
const SINGLE_DOLLAR = /(?<![\w\\$])\$(?!\s)((?:\\[^\n]|[^\n$\\])+?)(?<![\s\\])\$(?!\d)/y;

// A placeholder is a segment's number between two private-use characters.
const PLACEHOLDER = /\uE000(\d+)\uE001/g;
const PLACEHOLDER_IN_URL = /%EE%80%80(\d+)%EE%80%81/g;
const TAG_OR_PLACEHOLDER = /<[^>]*>|\uE000(\d+)\uE001/g;

/** Hides the formulas outside code from the Markdown syntax, and appends them to `sink`. */
export function protectMath(markdown: string, sink: MathSegment[]): string {
  let result = '';
  let end = 0;
  for (const { 0: code, index } of markdown.matchAll(CODE)) {
    result += extractMathSegs(markdown.slice(end, index), sink) + code;
    end = index + code.length;
  }
  return result + extractMathSegs(markdown.slice(end), sink);
}

/** Replaces every formula of `text` by a placeholder, in time proportional to the text. */
export function extractMathSegs(text: string, sink: MathSegment[]): string {
  // A closer that is missing after one opener is missing after all later ones.
  const missingClosers = new Set<string>();

  const formulaAt = (start: number, opener: string): MathSegment | undefined => {
    const pair = PAIRS[opener];
    if (!pair) {
      SINGLE_DOLLAR.lastIndex = start;
      const [src, tex = ''] = SINGLE_DOLLAR.exec(text) ?? [];
      return src ? { tex, display: false, src } : undefined;
    }
    if (missingClosers.has(pair.closer)) return undefined;
    const close = text.indexOf(pair.closer, start + opener.length + 1);
    if (close >= 0) {
      const src = text.slice(start, close + pair.closer.length);
      return { tex: text.slice(start + opener.length, close), display: pair.display, src };
    }
    missingClosers.add(pair.closer);
    return undefined;
  };

  let result = '';
  let end = 0;
  OPENER.lastIndex = 0;
  for (let opener = OPENER.exec(text); opener; opener = OPENER.exec(text)) {
    const segment = formulaAt(opener.index, opener[0]);
    if (!segment) continue;
    result += `${text.slice(end, opener.index)}\uE000${sink.push(segment) - 1}\uE001`;
    end = opener.index + segment.src.length;
    OPENER.lastIndex = end;
  }
  return result + text.slice(end);
}

/**
 * Puts the formulas back as elements for the typesetter. Inside a tag an element would break out of
 * its attribute, so there the source text returns instead.
 */
export function restoreMath(html: string, segments: readonly MathSegment[]): string {
  if (segments.length === 0) return html;
  const sourceAs = (encode: (src: string) => string) => (placeholder: string, number: string) => {
    const segment = segments[Number(number)];
    return segment ? escapeHtml(encode(segment.src)) : placeholder;
  };
  return html.replace(TAG_OR_PLACEHOLDER, (found, number: string | undefined) => {
    if (number === undefined) {
      return found.replace(PLACEHOLDER, sourceAs(String)).replace(PLACEHOLDER_IN_URL, sourceAs(encodeURIComponent));
    }
    const segment = segments[Number(number)];
    return segment ? mathElement(segment) : found;
  });
}

function mathElement({ tex, display, src }: MathSegment): string {
  return `<span class="math" data-tex="${escapeHtml(tex)}"${display ? ' data-display="1"' : ''}>${escapeHtml(src)}</span>`;
}

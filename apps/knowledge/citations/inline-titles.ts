import { citeSpans, type InlineCite } from '../../../web/chat/bubbles/citations.ts';

const FENCE = /^\s{0,3}(`{3,}|~{3,})/;
const INLINE_CODE = /(`+)[^`]+?\1/g;
/** All that stands before the blanks in a line that begins with them. */
const LINE_MARKER = /^\s*(?:[-*+]|\d+[.)]|#{1,6}|>)?\s*$/;
const BLANKS_AT_END = /[ \t\u3000]*$/;

/** From and to, the end left out. */
type Range = readonly [number, number];

/** Where the code of a Markdown text stands. */
export function codeRanges(text: string): Range[] {
  const ranges: Range[] = [];
  let fence: { mark: string; start: number } | null = null;
  let start = 0;
  for (const line of text.split('\n')) {
    const end = start + line.length;
    const mark = FENCE.exec(line)?.[1];
    if (!fence && mark) {
      fence = { mark, start };
    } else if (!fence) {
      for (const { index, 0: code } of line.matchAll(INLINE_CODE)) {
        ranges.push([start + index, start + index + code.length]);
      }
    } else if (mark && mark[0] === fence.mark[0] && mark.length >= fence.mark.length) {
      ranges.push([fence.start, end]);
      fence = null;
    }
    start = end + 1;
  }
  return fence ? [...ranges, [fence.start, text.length]] : ranges;
}

/** The title alone out of a chip's text, which may name the folder and the lines as well. */
export function govDocTitle(label: string): string {
  const name = label
    .trim()
    .replace(/：\d+~\d+$/, '')
    .split('/')
    .at(-1);
  if (!name) return '';
  return name.startsWith('《') ? name : `《${name}》`;
}

/**
 * Writes titles in place of the citations outside of code. Where there is no title, the citation goes. What `labelOf`
 * knows no label for at all is no citation, and stays.
 */
export function toInlineCites(
  text: string,
  labelOf: (cite: InlineCite) => string | undefined,
): { body: string; count: number } {
  const code = codeRanges(text);
  let body = '';
  let count = 0;
  let done = 0;
  let titleEnd = -1;
  for (const { index, ...cite } of citeSpans(text)) {
    const label = labelOf(cite);
    if (label === undefined || code.some(([from, to]) => index >= from && index < to)) continue;

    const lineStart = index === 0 ? 0 : text.lastIndexOf('\n', index - 1) + 1;
    const blanks = BLANKS_AT_END.exec(text.slice(Math.max(lineStart, done), index))?.[0].length ?? 0;
    const beginsLine = LINE_MARKER.test(text.slice(lineStart, index - blanks));
    body += text.slice(done, beginsLine ? index : index - blanks);
    done = index + cite.ref.length;

    const title = govDocTitle(label);
    if (!title) continue;
    body += (body.length === titleEnd ? '、' : '') + title;
    titleEnd = body.length;
    count++;
  }
  return { body: body + text.slice(done), count };
}

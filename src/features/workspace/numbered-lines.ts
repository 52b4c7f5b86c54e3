import { clip } from '../../common/shorten.ts';
import { withoutCarriageReturn } from '../../platform/foundation/line-splitter.ts';

/** One line of a minified file may be megabytes. */
export const MAX_LINE_CHARS = 2000;

/** One line of a file as the model sees it. */
export function numberedRow(lineNumber: number, text: string): string {
  return `${String(lineNumber).padStart(6)}|${text}`;
}

/** The numbered lines from `startLine` to `endLine`, with `margin` lines on either side. */
export function contextSnippet(lines: readonly string[], startLine: number, endLine: number, margin = 3): string {
  const first = Math.max(1, startLine - margin);
  return lines
    .slice(first - 1, endLine + margin)
    .map((line, index) => numberedRow(first + index, clip(withoutCarriageReturn(line), MAX_LINE_CHARS)))
    .join('\n');
}

import { trimEndOf } from '../trim.ts';

/** A heading's text without its closing hashes; it keeps at least one character. */
function headingText(rest: string): string {
  const text = rest.trim();
  return trimEndOf(text, '#').trimEnd() || text.slice(0, 1);
}

export function parseHeading(line: string): { level: number; text: string } | undefined {
  const [opening, marks] = /^(#{1,6})\s(?=\s*.)/.exec(line) ?? [];
  return opening && marks ? { level: marks.length, text: headingText(line.slice(opening.length)) } : undefined;
}

const LEADING_H1 = /^\s*#\s+(\S[^\n]*)(?:\s*\n|\s*$)/;

/** The text of the level-1 heading with which the body begins, or the empty text. */
export function leadingMdH1(body = ''): string {
  return headingText(LEADING_H1.exec(body)?.[1] ?? '');
}

/** Drops a leading heading that only repeats the title, and the blank lines after it. */
export function stripMatchingLeadingH1(body: string, title: string): string {
  const heading = leadingMdH1(body);
  return heading && heading === title.trim() ? body.replace(LEADING_H1, '') : body;
}

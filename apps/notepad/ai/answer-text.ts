const FENCE = /^ {0,3}(`{3,})[\w+-]*[ \t]*\r?$/;

/** The longest row of backticks that begins a line. */
function longestFence(text: string): number {
  return Math.max(0, ...(text.match(/^[ \t]*`{3,}/gm) ?? []).map((fence) => fence.trim().length));
}

/** A fence that no code block of the text can end. */
export const fenceFor = (text: string) => '`'.repeat(Math.max(3, longestFence(text) + 1));

/**
 * The text of an answer that is meant for the document: what stands in its code blocks, or all of it without any. A
 * block ends with a fence as long as its own, so that it can hold others. With a `fence`, blocks of shorter ones are part
 * of the talk around it.
 */
export function extractApplyText(answer: string, fence = '```'): string {
  const blocks: { length: number; lines: string[] }[] = [];
  let open: { length: number; lines: string[] } | undefined;
  for (const line of answer.trim().split('\n')) {
    const length = FENCE.exec(line)?.[1]?.length ?? 0;
    if (open && length >= open.length && /^[\s`]*$/.test(line)) {
      blocks.push(open);
      open = undefined;
    } else if (open) {
      open.lines.push(line);
    } else if (length > 0) {
      open = { length, lines: [] };
    }
  }
  const wanted = blocks.filter(({ length }) => length >= fence.length);
  if (wanted.length > 0) return wanted.map(({ lines }) => lines.join('\n')).join('\n\n');
  // Not every model counts its backticks: a block around the whole answer is no part of it either.
  const [, wrapped] = /^```(?:md|markdown|text)?[ \t]*\r?\n([^]*)\n```$/.exec(answer.trim()) ?? [];
  return wrapped ?? answer.trim();
}

/** An answer that takes the place of `old`, between the same blanks and line ends. */
export function inPlaceOf(old: string, answer: string): string {
  const blanks = old.length - old.trimStart().length;
  if (blanks === old.length) return answer;
  const before = /^\s/.test(answer) ? '' : old.slice(0, blanks);
  const after = /\s$/.test(answer) ? '' : old.slice(old.trimEnd().length);
  return before + answer + after;
}

const TAG = /<(\/?)su([bp])\b[^>]*>/g;
const BEGINS_AT_NUMBER =
  /(?:(?<=[\d%](?:<wbr>)?)<sub(?: data-marker="~")?>|(?<=[\w)](?:<wbr>)?)<sup(?: data-marker="\^")?>)(?:<wbr>)?\d+[^\d<]/y;
const ENDS_AT_NUMBER = /<\/su[bp]>(?:<wbr>)?\d/y;
const BEGINS_AT_PATH = /<sub(?: data-marker="~")?>(?:<wbr>)?\//y;
const ENDS_AT_PATH = /<\/sub>(?:<wbr>)?\//y;

/**
 * In "3~5 days, 2~4 people", "x^2 + y^2" and "~/a:~/b" the library takes what stands between the marks for a subscript or
 * a superscript. This puts the marks back.
 */
export function showLoneMarks(html: string): string {
  const open: number[] = [];
  const marks = new Set<number>();
  for (const { 1: slash, index } of html.matchAll(TAG)) {
    if (!slash) {
      open.push(index);
      continue;
    }
    const start = open.pop();
    if (start === undefined) continue;
    const isNumber = matchesAt(BEGINS_AT_NUMBER, html, start) && matchesAt(ENDS_AT_NUMBER, html, index);
    const isPath = matchesAt(BEGINS_AT_PATH, html, start) && matchesAt(ENDS_AT_PATH, html, index);
    if (isNumber || isPath) marks.add(start).add(index);
  }
  if (marks.size === 0) return html;
  return html.replace(TAG, (tag, _, kind: string, at: number) => {
    if (!marks.has(at)) return tag;
    return kind === 'b' ? '~' : '^';
  });
}

function matchesAt(pattern: RegExp, text: string, at: number): boolean {
  pattern.lastIndex = at;
  return pattern.test(text);
}

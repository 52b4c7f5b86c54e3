const TAG = /<(\/?)su([bp])\b[^>]*>/g;

/** How a stretch begins and ends that only seems to be one. */
const LONE = [
  // 3~5 days, 2~4 people
  [/(?<=[\d%](?:<wbr>)?)<sub(?: data-marker="~")?>(?:<wbr>)?\d+[^\d<]/y, /<\/sub>(?:<wbr>)?\d/y],
  // ~/a:~/b
  [/<sub(?: data-marker="~")?>(?:<wbr>)?\//y, /<\/sub>(?:<wbr>)?\//y],
  // 周一~周五，上午~下午
  [/(?<=\p{sc=Han}(?:<wbr>)?)<sub(?: data-marker="~")?>(?:[^<]|<wbr>)*[，、；。]/uy, /<\/sub>/y],
  // x^2+y^2
  [/(?<=[\w)](?:<wbr>)?)<sup(?: data-marker="\^")?>(?:<wbr>)?\d+[^\d<]/y, /<\/sup>(?:<wbr>)?\d/y],
  // a^n + b^n
  [/(?<=[\w)](?:<wbr>)?)<sup(?: data-marker="\^")?>(?:<wbr>)?\w+ /y, /<\/sup>(?:<wbr>)?\w/y],
] as const;

/** Of two ranges, paths or powers the library takes what stands between them for a subscript or superscript. */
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
    if (LONE.some(([begin, end]) => matchesAt(begin, html, start) && matchesAt(end, html, index)))
      marks.add(start).add(index);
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

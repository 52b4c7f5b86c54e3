const TAG = /<sub(?: data-marker="~")?>|<\/sub>/g;
const BEGINS_IN_RANGE = /(?<=[\d%](?:<wbr>)?)<sub[^>]*>(?:<wbr>)?\d+[^\d<]/y;
const ENDS_IN_RANGE = /<\/sub>(?:<wbr>)?\d/y;

/** In "3~5 days, 2~4 people" the library takes what stands between the tildes for a subscript. This puts them back. */
export function showRanges(html: string): string {
  const open: number[] = [];
  const tildes = new Set<number>();
  for (const { 0: tag, index } of html.matchAll(TAG)) {
    if (tag !== '</sub>') {
      open.push(index);
      continue;
    }
    const start = open.pop();
    if (start !== undefined && matchesAt(BEGINS_IN_RANGE, html, start) && matchesAt(ENDS_IN_RANGE, html, index))
      tildes.add(start).add(index);
  }
  return tildes.size > 0 ? html.replace(TAG, (tag, at: number) => (tildes.has(at) ? '~' : tag)) : html;
}

function matchesAt(pattern: RegExp, text: string, at: number): boolean {
  pattern.lastIndex = at;
  return pattern.test(text);
}

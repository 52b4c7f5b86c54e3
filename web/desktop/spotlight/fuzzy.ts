const SUBSTRING_SCORE = 100;

/** -1 for no match. The earlier the text holds the query the better; failing that, the longer its runs of letters. */
export function fuzzyScore(query: string, text = ''): number {
  const wanted = query.toLowerCase();
  const haystack = text.toLowerCase();
  if (!wanted) return 0;
  const position = haystack.indexOf(wanted);
  if (position >= 0) return Math.max(0, SUBSTRING_SCORE - position);

  let [matched, run, score] = [0, 0, 0];
  for (let at = 0; at < haystack.length && matched < wanted.length; at++) {
    run = haystack[at] === wanted[matched] ? run + 1 : 0;
    if (run > 0) matched++;
    score += 2 * run;
  }
  return matched === wanted.length ? score : -1;
}

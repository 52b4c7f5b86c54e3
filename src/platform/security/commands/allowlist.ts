const LINE_END = /[\n\r\u2028\u2029]/;
/** A substitution, or an expansion that can hold one. */
const SUBSTITUTION = /`|\$(?:[([]|\{(?!\w+\}))/y;
/** A separator (the `&` of `2>&1` is none), a subshell, or `$'…'`, whose quoting follows rules of its own. */
const UNQUOTED_BARRIER = /[;|()]|(?<![<>])&|(?<=[\\^][<>])&|\$'/y;

/**
 * Whether one of the allow patterns matches the whole command. A wildcard never spans a separator or a
 * substitution, so `npm test*` does not vouch for `npm test; anything`; a pattern may still spell one out.
 */
export function matchesAllowlist(patterns: readonly string[], command: string, platform = process.platform): boolean {
  if (patterns.length === 0) return false;
  const barriers = findBarriers(command, platform === 'win32');
  return patterns.some((pattern) => matches(pattern, command, barriers));
}

/** The positions at which the shell may start another command. */
function findBarriers(command: string, windows: boolean): Set<number> {
  const [quotes, escape] = windows ? ['"', '^'] : ['"\'', '\\'];
  const barriers = new Set<number>();
  let quote = '';
  let escaped = false;
  for (let at = 0; at < command.length; at++) {
    const char = command.charAt(at);
    SUBSTITUTION.lastIndex = UNQUOTED_BARRIER.lastIndex = at;
    if (LINE_END.test(char)) barriers.add(at);
    if (escaped) escaped = false;
    else if (char === quote) quote = '';
    else if (quote === "'" || (quote && windows)) continue;
    else if (char === escape) escaped = true;
    else if (SUBSTITUTION.test(command) || (!quote && UNQUOTED_BARRIER.test(command))) barriers.add(at);
    else if (!quote && quotes.includes(char)) quote = char;
  }
  return barriers;
}

/** Follows every place in the pattern that the command so far can have reached, so nothing is ever retried. */
function matches(pattern: string, command: string, barriers: ReadonlySet<number>): boolean {
  const reach = (places: Set<number>, place: number) => {
    places.add(place);
    while (pattern[place] === '*') places.add(++place);
    return places;
  };
  let places = reach(new Set(), 0);
  for (let at = 0; at < command.length && places.size > 0; at++) {
    const next = new Set<number>();
    for (const place of places) {
      const wanted = pattern[place];
      const isWildcard = wanted === '*' || wanted === '?';
      if (isWildcard ? !barriers.has(at) : wanted === command[at]) reach(next, wanted === '*' ? place : place + 1);
    }
    places = next;
  }
  return places.has(pattern.length);
}

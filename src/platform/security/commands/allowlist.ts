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

/** Marks the positions at which the shell may start another command. */
function findBarriers(command: string, windows: boolean): Uint8Array {
  const [quotes, escape] = windows ? ['"', '^'] : ['"\'', '\\'];
  const barriers = new Uint8Array(command.length);
  let quote = '';
  let escaped = false;
  for (let at = 0; at < command.length; at++) {
    const char = command.charAt(at);
    SUBSTITUTION.lastIndex = UNQUOTED_BARRIER.lastIndex = at;
    if (LINE_END.test(char)) barriers[at] = 1;
    if (escaped) escaped = false;
    else if (char === quote) quote = '';
    else if (quote === "'" || (quote && windows)) continue;
    else if (char === escape) escaped = true;
    else if (SUBSTITUTION.test(command) || (!quote && UNQUOTED_BARRIER.test(command))) barriers[at] = 1;
    else if (!quote && quotes.includes(char)) quote = char;
  }
  return barriers;
}

/** Follows every place in the pattern that the command so far can have reached, so nothing is ever retried. */
function matches(pattern: string, command: string, barriers: Uint8Array): boolean {
  const reach = (places: Uint8Array, place: number) => {
    places[place] = 1;
    while (pattern[place] === '*') places[++place] = 1;
  };
  let places = new Uint8Array(pattern.length + 1);
  let next = new Uint8Array(pattern.length + 1);
  reach(places, 0);
  for (let at = 0; at < command.length && places.includes(1); at++) {
    for (let place = 0; place < pattern.length; place++) {
      if (!places[place]) continue;
      const wanted = pattern[place];
      const isWildcard = wanted === '*' || wanted === '?';
      if (isWildcard ? !barriers[at] : wanted === command[at]) reach(next, wanted === '*' ? place : place + 1);
    }
    [places, next] = [next, places.fill(0)];
  }
  return places[pattern.length] === 1;
}

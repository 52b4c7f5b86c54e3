export interface Arguments {
  words: string[];
  /** A flag without a value holds true. */
  flags: Map<string, string | true>;
}

/** A flag takes the next word as its value, unless that is a flag too. */
export function parseFlags(argv: readonly string[]): Arguments {
  const parsed: Arguments = { words: [], flags: new Map() };
  let open: string | undefined;
  for (const word of argv) {
    const flag = word.startsWith('--') ? word.slice(2) : undefined;
    if (flag !== undefined) parsed.flags.set(flag, true);
    else if (open !== undefined) parsed.flags.set(open, word);
    else parsed.words.push(word);
    open = flag;
  }
  return parsed;
}

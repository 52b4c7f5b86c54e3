/** Bits for a million terms, of which one in fifty is then taken for one that has been seen more often. */
const BITS = 2 ** 23;
const PROBES = 3;

/** The places that stand for the latest term in a bit set. One list for all, as there are millions of terms. */
const places = new Uint32Array(PROBES);

function place(term: string): void {
  let [first, second] = [0x811c9dc5, 0x9747b28c];
  for (let at = 0; at < term.length; at++) {
    const code = term.charCodeAt(at);
    first = Math.imul(first ^ code, 0x01000193);
    second = Math.imul(second ^ code, 0x5bd1e995) ^ (second >>> 15);
  }
  for (let probe = 0; probe < PROBES; probe++) places[probe] = (first + Math.imul(probe, second | 1)) >>> 9;
}

/** Whether the set has all of the places. */
function holds(set: Uint8Array): boolean {
  return places.every((at) => ((set[at >> 3] ?? 0) & (1 << (at & 7))) !== 0);
}

/**
 * Tells the terms that one chunk holds from those that several do. Most terms of a text are rare, and looking each of them
 * up in the index is the dearest part of an import.
 */
export class TermSieve {
  readonly #once = new Uint8Array(BITS / 8);
  readonly #again = new Uint8Array(BITS / 8);

  /** Counts a chunk that holds the term. */
  add(term: string): void {
    place(term);
    const set = holds(this.#once) ? this.#again : this.#once;
    for (const at of places) set[at >> 3] = (set[at >> 3] ?? 0) | (1 << (at & 7));
  }

  /** How many chunks hold the term; undefined for more than one. */
  count(term: string): 0 | 1 | undefined {
    place(term);
    if (!holds(this.#once)) return 0;
    return holds(this.#again) ? undefined : 1;
  }
}

const HAN_TERM = /^[\u4e00-\u9fa5]{2,4}$/;

/** About 30 MB. */
const PY_MAX_EDGES = 600_000;

/**
 * Which Han character follows which in a base. Chinese text is indexed as overlapping pairs, so each pair in the
 * vocabulary is an edge, and a word that occurs is a path.
 */
export class PinyinGraph {
  /** From a character to those that follow it, each with the number of chunks that hold the pair. */
  readonly next = new Map<string, Map<string, number>>();
  /** The terms of three or four characters, counted likewise. */
  readonly whole = new Map<string, number>();
  edges = 0;
  /** The file's data version when the build began. */
  readonly version: number;

  constructor(version: number) {
    this.version = version;
  }

  /** Sets the term's count or, without one, counts one more chunk. Other terms than Han ones are ignored. */
  addTerm(term: string, count?: number): void {
    if (!HAN_TERM.test(term)) return;
    if (term.length > 2) return void this.whole.set(term, count ?? (this.whole.get(term) ?? 0) + 1);
    const [first, second] = [term.charAt(0), term.charAt(1)];
    const followers = this.next.get(first) ?? new Map<string, number>();
    if (!followers.has(second)) this.edges++;
    this.next.set(first, followers.set(second, count ?? (followers.get(second) ?? 0) + 1));
  }

  /** When there are too many edges, drops those of a single chunk, and then the rarest. */
  trim(maxEdges = PY_MAX_EDGES): void {
    if (this.edges <= maxEdges) return;
    const repeated = [...this.next.values()].flatMap((followers) =>
      [...followers.values()].filter((count) => count > 1),
    );
    const floor = repeated.length > maxEdges ? (Float64Array.from(repeated).sort().at(-maxEdges) ?? 2) - 1 : 1;
    const dropRare = (counts: Map<string, number>) => {
      for (const [key, count] of counts) if (count <= floor) counts.delete(key);
    };
    this.edges = 0;
    for (const [first, followers] of this.next) {
      dropRare(followers);
      if (followers.size === 0) this.next.delete(first);
      this.edges += followers.size;
    }
    dropRare(this.whole);
  }
}

/**
 * Adds up the cheapest slips that turn one word into another, in a table of which only the last
 * two rows are kept. A doubled letter, two swapped letters or a neighbouring key cost less than a
 * full slip: “teh” and “the” are one swap apart, 0.7.
 */
const ROWS = ['qwertyuiop', 'asdfghjkl', 'zxcvbnm'];
const places = new Map(
  ROWS.flatMap((row, y) => Array.from(row, (letter, x) => [letter, { x: x + y / 2, y }] as const)),
);

function areNeighbours(a: string, b: string): boolean {
  const [p, q] = [places.get(a), places.get(b)];
  return p !== undefined && q !== undefined && Math.abs(p.y - q.y) <= 1 && Math.abs(p.x - q.x) <= 1.5;
}

const DOUBLED = 0.6;
const SWAPPED = 0.7;
const SLIPPED = 0.8;

/** How far a typed word is from another one: slips that fingers make count less than others. */
export function distance(a: string, b: string): number {
  const [m, n] = [a.length, b.length];
  let before: number[] = [];
  let above = Array.from({ length: n + 1 }, (_, j) => j);
  for (let i = 1; i <= m; i += 1) {
    const row = [i];
    const x = a.charAt(i - 1);
    for (let j = 1; j <= n; j += 1) {
      const y = b.charAt(j - 1);
      const dropped = (above[j] ?? 0) + (i > 1 && x === a.charAt(i - 2) ? DOUBLED : 1);
      const added = (row[j - 1] ?? 0) + (j > 1 && y === b.charAt(j - 2) ? DOUBLED : 1);
      const changed = (above[j - 1] ?? 0) + (x === y ? 0 : areNeighbours(x, y) ? SLIPPED : 1);
      // A swap uses up two letters of both words, so it goes on from two rows up and two columns
      // back, which is why before is kept.
      const isSwap = i > 1 && j > 1 && x === b.charAt(j - 2) && y === a.charAt(i - 2);
      row.push(Math.min(dropped, added, changed, isSwap ? (before[j - 2] ?? 0) + SWAPPED : Infinity));
    }
    before = above;
    above = row;
  }
  return above[n] ?? 0;
}

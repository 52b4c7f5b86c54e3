/**
 * A benchmark is a script, `NAME.bench.ts`, that measures our code and a plain reference in the same run:
 *
 *     const lines = size(100_000, 100);
 *     await compare('Parse a log', { target: 2, ours: () => parse(lines), reference: () => plainParse(lines) });
 */

/** Set by `npm run bench -- --tiny`, which only proves that the benchmarks still run. */
export const TINY = process.env.BENCH_TINY === '1';

export const size = <T>(full: T, tiny: T): T => (TINY ? tiny : full);

const median = (figures: number[]): number => figures.sort((a, b) => a - b)[figures.length >> 1] ?? Number.NaN;

/**
 * The median figure of each measurement, which are taken in turns: whatever else the machine does meets them alike. A
 * first round warms up.
 */
export async function inTurns<Name extends string>(
  measurements: Record<Name, () => number | Promise<number>>,
  runs = 5,
): Promise<Record<Name, number>> {
  const entries = Object.entries<() => number | Promise<number>>(measurements);
  const figures = new Map(entries.map(([name]) => [name, [] as number[]]));
  for (let run = TINY ? 0 : -1; run < size(runs, 1); run++) {
    for (const [name, measure] of entries) {
      const figure = await measure();
      if (run >= 0) figures.get(name)?.push(figure);
    }
  }
  return Object.fromEntries(Array.from(figures, ([name, all]) => [name, median(all)])) as Record<Name, number>;
}

/** The time of a single run in milliseconds. */
export async function clock(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** The median time of `work` in milliseconds, after one run to warm up. */
export const time = async (work: () => unknown, runs?: number): Promise<number> =>
  (await inTurns({ work: () => clock(work) }, runs)).work;

interface Figures {
  ours: number;
  reference: number;
  /** The largest acceptable ratio of ours to the reference. */
  target: number;
  unit?: string;
}

/** Prints two figures, their ratio and its target. */
export function report(name: string, { ours, reference, target, unit = 'ms' }: Figures): void {
  const ratio = ours / reference;
  const verdict = TINY ? '' : ratio <= target ? '  met' : '  MISSED';
  const figures = `${ours.toFixed(1)} ${unit} against ${reference.toFixed(1)} ${unit}`;
  console.log(`${name}: ${figures}, ratio ${ratio.toFixed(2)}, target ${target}${verdict}`);
}

interface Comparison {
  ours: () => unknown;
  reference: () => unknown;
  target: number;
  runs?: number;
}

/** Times one side after the other, each as the compiler has fitted itself to it, and reports them. */
export async function compare(name: string, { ours, reference, target, runs }: Comparison): Promise<void> {
  report(name, { reference: await time(reference, runs), ours: await time(ours, runs), target });
}

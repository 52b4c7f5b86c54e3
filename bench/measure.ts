/**
 * A benchmark is a script, `NAME.bench.ts`, that measures our code and a plain reference in the same run:
 *
 *     const lines = size(100_000, 100);
 *     await compare('Parse a log', { target: 2, ours: () => parse(lines), reference: () => plainParse(lines) });
 */

/** Set by `npm run bench -- --tiny`, which only proves that the benchmarks still run. */
export const TINY = process.env.BENCH_TINY === '1';

export const size = <T>(full: T, tiny: T): T => (TINY ? tiny : full);

/** The median time of `work` in milliseconds, after one run to warm up. */
export async function time(work: () => unknown, runs = 5): Promise<number> {
  if (!TINY) await work();
  const times: number[] = [];
  for (let run = 0; run < size(runs, 1); run++) {
    const start = performance.now();
    await work();
    times.push(performance.now() - start);
  }
  return times.sort((a, b) => a - b)[times.length >> 1] ?? 0;
}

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

/** Times both sides and reports them. */
export async function compare(name: string, { ours, reference, target, runs }: Comparison): Promise<void> {
  report(name, { reference: await time(reference, runs), ours: await time(ours, runs), target });
}

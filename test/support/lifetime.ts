type Cleanup = () => unknown;

const vitest = process.env.VITEST ? await import('vitest') : undefined;
const pending: Cleanup[] = [];
let running = 0;

async function run(cleanup: Cleanup): Promise<void> {
  running++;
  try {
    await cleanup();
  } finally {
    running--;
  }
}

/** Whether the test is over, and what it started is being taken down. */
export const isCleaningUp = () => running > 0;

/**
 * Runs `cleanup` when the current test ends, the latest first. Outside a test (in `beforeAll`, or in a benchmark)
 * it waits for `cleanUp`, which ends every test file and every benchmark.
 */
export function whenDone(cleanup: Cleanup): void {
  if (vitest?.TestRunner.getCurrentTest()) vitest.onTestFinished(() => run(cleanup));
  else pending.push(cleanup);
}

/** For what the tests of one file share. */
export function whenAllDone(cleanup: Cleanup): void {
  pending.push(cleanup);
}

/** One that fails keeps none of the others from running. */
export async function cleanUp(): Promise<void> {
  const faults: unknown[] = [];
  for (const cleanup of pending.splice(0).reverse()) await run(cleanup).catch((error: unknown) => faults.push(error));
  if (faults.length > 0) throw faults[0];
}

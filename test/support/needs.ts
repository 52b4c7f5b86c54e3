import type { TestContext } from 'vitest';
import { findSystemProgram, SYSTEM_PROGRAMS } from '../../scripts/system-programs.js';

/**
 * Skips the test, saying why, when the machine lacks one of the system programs; under CI that is a failure.
 * For a whole file or group: `beforeEach((context) => needs(context, 'bwrap'))`.
 */
export function needs(context: Pick<TestContext, 'skip'>, ...names: (keyof typeof SYSTEM_PROGRAMS)[]): void {
  const missing = names.filter((name) => !findSystemProgram(name));
  if (missing.length === 0) return;
  const reason = `needs ${missing.flatMap((name) => SYSTEM_PROGRAMS[name].packages).join(', ')}`;
  if (process.env.CI) throw new Error(`This test ${reason}`);
  context.skip(reason);
}

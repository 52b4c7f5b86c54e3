import type { SelfTestCase } from '../../../../src/common/app-verify.ts';
import { codedError, errorMessage } from '../../../../src/common/errors.ts';
import { asRecord } from '../../../../src/common/json.ts';

export type SelfTestAssert = ReturnType<typeof createSelfTestAssert>;

const json = (value: unknown) => JSON.stringify(value);

/** The default text is made only on failure, since not everything that can be compared can be serialised. */
function check(holds: unknown, message: string | undefined, describe: () => string): void {
  if (!holds) throw codedError('ASSERT', message || describe());
}

function checkMatch(value: unknown, re: RegExp | string, wanted: boolean, message: string | undefined): void {
  const text = String(value ?? '');
  // A copy, so that a global pattern carries no position from one assertion to the next.
  const pattern = new RegExp(re);
  check(pattern.test(text) === wanted, message, () => `expected ${text} ${wanted ? 'to' : 'not to'} match ${pattern}`);
}

/** The assertions of a self-test. Named cases are added to `cases`. */
export function createSelfTestAssert(cases: SelfTestCase[]) {
  return {
    ok: (value: unknown, message?: string) => check(value, message, () => `expected truthy, got ${String(value)}`),
    equal: (actual: unknown, expected: unknown, message?: string) =>
      check(actual === expected, message, () => `expected ${json(expected)}, got ${json(actual)}`),
    notEqual: (actual: unknown, unwanted: unknown, message?: string) =>
      check(actual !== unwanted, message, () => `expected anything but ${json(unwanted)}`),
    /** Compares the JSON texts, so the order of keys counts. */
    deepEqual: (actual: unknown, expected: unknown, message?: string) =>
      check(json(actual) === json(expected), message, () => `expected ${json(expected)}, got ${json(actual)}`),
    match: (value: unknown, re: RegExp | string, message?: string) => checkMatch(value, re, true, message),
    doesNotMatch: (value: unknown, re: RegExp | string, message?: string) => checkMatch(value, re, false, message),

    throws(fn: () => unknown, message?: string): void {
      let result: unknown;
      try {
        result = fn();
      } catch {
        return;
      }
      if (typeof asRecord(result).then !== 'function')
        throw codedError('ASSERT', message || 'expected function to throw');
      // Its rejection was expected, and is not to be reported on top of the misuse.
      Promise.resolve(result).catch(() => {});
      throw codedError('ASSERT', 'assert.throws does not support async; use assert.case');
    },

    /** A failure is recorded and thrown on, so a self-test stops at its first failing case. */
    async case(name: string, fn: () => unknown): Promise<void> {
      try {
        await fn();
        cases.push({ name: String(name), ok: true });
      } catch (error) {
        cases.push({ name: String(name), ok: false, message: errorMessage(error) });
        throw error;
      }
    },
  };
}

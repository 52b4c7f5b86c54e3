/*
 * Checks that the sieve's error is one-sided: its bits are set and never cleared, so a count can
 * come out too high, not too low.
 */
import { expect, test } from 'vitest';
import { TermSieve } from './term-sieve.ts';

test('a sieve tells new, single and repeated terms apart, and errs only towards more', () => {
  const sieve = new TermSieve();
  const terms = Array.from({ length: 100_000 }, (_, n) => `词${n}`);
  // Even positions are added once and odd ones twice, giving 50,000 terms of each kind.
  for (const [at, term] of terms.entries()) for (let chunk = 0; chunk <= at % 2; chunk++) sieve.add(term);
  const repeated = terms.filter((_, at) => at % 2 === 1);
  expect(repeated.every((term) => sieve.count(term) === undefined)).toBe(true);
  const single = terms.filter((term, at) => at % 2 === 0 && sieve.count(term) === 1);
  expect(single.length).toBeGreaterThan(49_500);
  expect(terms.filter((term) => sieve.count(`${term}x`) === 0).length).toBeGreaterThan(99_000);
});

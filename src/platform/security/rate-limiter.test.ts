/*
 * Checks the limiter's waiting times on a hand-set clock, and its eviction of keys on the real
 * one.
 */
import { expect, test } from 'vitest';
import { createRateLimiter } from './rate-limiter.ts';

test('a key waits until its oldest request leaves the window, however often it retries', () => {
  let time = 0;
  const rateLimit = createRateLimiter({ max: 2, now: () => time });
  const verdicts = [0, 10_000, 20_500, 59_999, 60_000].map((at) => {
    time = at;
    return rateLimit('a');
  });
  // At 20,500 the request from 0 has 39.5 seconds left, rounded up to 40.
  expect(verdicts.map((verdict) => verdict.ok || verdict.retryAfter)).toEqual([true, true, 40, 1, true]);
  expect(rateLimit('b').ok).toBe(true);
});

test('the least recently used key makes room', () => {
  const rateLimit = createRateLimiter({ max: 1, maxKeys: 2 });
  // Even the refused third call renews `a`, so `c` evicts `b`.
  expect(['a', 'b', 'a', 'c', 'a', 'b'].map((key) => rateLimit(key).ok)).toEqual([
    true,
    true,
    false,
    true,
    false,
    true,
  ]);
});

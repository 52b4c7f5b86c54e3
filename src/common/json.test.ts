/*
 * Pins how `deepMerge` overlays one value on another: table cases that also check the base, and
 * one with prototype keys.
 */
import { expect, test } from 'vitest';
import { deepMerge, parseJson } from './json.ts';

test.each([
  ['objects merge', { a: { x: 1, y: 2 } }, { a: { y: 3 } }, { a: { x: 1, y: 3 } }],
  ['a list replaces', { a: [1, 2] }, { a: [] }, { a: [] }],
  ['a nested null replaces', { a: { x: 1 } }, { a: null }, { a: null }],
  ['an undefined member is absent', { a: 1 }, { a: undefined }, { a: 1 }],
  ['a null override gives the base', { a: 1 }, null, { a: 1 }],
])('deepMerge: %s', (_, base, override, merged) => {
  // Copied before the merge, since a merge in place would otherwise change both sides of the last
  // check.
  const before = structuredClone(base);
  expect(deepMerge(base, override)).toEqual(merged);
  expect(base).toEqual(before);
});

test('deepMerge lets no key reach a prototype', () => {
  // `parseJson` makes `__proto__` an own member, whereas an object literal would set the
  // prototype.
  const merged = deepMerge({ a: {} }, parseJson('{"__proto__":{"x":1},"a":{"constructor":{"prototype":{"x":1}}}}'));
  expect(merged).toStrictEqual({ a: {} });
  expect(Object.getPrototypeOf(merged)).toBe(Object.prototype);
});

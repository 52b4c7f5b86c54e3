/*
 * Checks that the wildcard in an allow pattern covers plain and quoted arguments but never reaches
 * a second command, whichever way the shell could be made to start one.
 */
import { expect, test } from 'vitest';
import { matchesAllowlist } from './allowlist.ts';

test.each([
  ['npm test', true],
  ['npm test -- --grep "a|b; c" \'$(d)\' e\\;f $HOME 2>&1', true],
  ['npm tes', false],
  ['NPM test', false],
  ['npm test; anything', false],
  ['npm test && anything', false],
  ['npm test | sh', false],
  ['npm test\nanything', false],
  ['npm test $(anything)', false],
  ['npm test "`anything`"', false],
  ['npm test <(anything)', false],
  ['npm test \\"; anything \\"', false],
  ['npm test \\>& anything', false],
  ["npm test $'\\''; anything #'", false],
  ['npm test "${x:-"\'"}"; anything #\'', false],
])('"npm test*" on %j is %s', (command, allowed) => {
  expect(matchesAllowlist(['npm test*'], command, 'linux')).toBe(allowed);
});

test('a pattern may spell out a separator', () => {
  expect(matchesAllowlist(['cd * && make ?'], 'cd lib && make a', 'linux')).toBe(true);
  // The `*` would have to run across the `;` to reach the `&&` that the pattern spells out.
  expect(matchesAllowlist(['cd * && make ?'], 'cd lib; x && make a', 'linux')).toBe(false);
});

test.each(["npm test 'a & anything'", 'npm test \\& anything', 'npm test "\\" & anything"'])(
  'on Windows, where only double quotes quote, %s is two commands',
  (command) => {
    // Single quotes and backslashes hide nothing here, so each `&` stays a separator that the
    // wildcard cannot cross.
    expect(matchesAllowlist(['npm test*'], command, 'win32')).toBe(false);
  },
);

/*
 * Runs `normalizeArgv` on whole argument lists: under an alias, `web` and `--open` are added only
 * where they are lacking.
 */
import { expect, test } from 'vitest';
import { normalizeArgv } from './argv.ts';

test.each([
  ['/bin/ostrel.js', 'resume', 'resume'],
  ['/bin/vovazore', 'web --port 9000', 'web --port 9000 --open'],
  ['/bin/oos', '--open', 'web --open'],
  ['OOS.exe', '--port 1', 'web --port 1 --open'],
])('%s %s runs %s', (program, args, expected) => {
  expect(normalizeArgv(['node', program, ...args.split(' ')]).join(' ')).toBe(expected);
});

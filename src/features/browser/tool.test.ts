/*
 * Pins down three decisions with tables of cases: which calls need the user's confirmation, how a
 * key combination is parsed, and which addresses a pattern matches.
 */
import { expect, test } from 'vitest';
import { toolContext } from '../../../test/support/tool-context.ts';
import { dangerOf } from '../../agent/tools/tool.ts';
import { globToRegExp } from './actions/wait.ts';
import { parseKeyCombo } from './input/keys.ts';
import { createBrowserTool } from './tool.ts';

// A missing operation lists tabs and cookies but counts as starting a download. An unknown action
// such as "fly" asks first.
test.each([
  [{ action: 'snapshot' }, 'safe'],
  [{ action: 'tabs' }, 'safe'],
  [{ action: 'tabs', tabs_op: 'NEW' }, 'confirm'],
  [{ action: 'cookies' }, 'safe'],
  [{ action: 'cookies', full: true }, 'confirm'],
  [{ action: 'cookies', op: 'clear' }, 'confirm'],
  [{ action: 'download' }, 'confirm'],
  [{ action: 'download', op: 'wait' }, 'safe'],
  [{ action: 'eval' }, 'confirm'],
  [{ action: 'fly' }, 'confirm'],
])('%j is %s', (args, level) => {
  expect(dangerOf(createBrowserTool(), args, toolContext().ctx)).toBe(level);
});

// Control counts 2 and Shift 8, which makes 10. An unknown modifier adds nothing, and a lone plus
// is a key, not a separator.
test.each([
  ['Control+Shift+A', { modifiers: 10, key: 'A', code: 'KeyA', keyCode: 65, text: 'A' }],
  ['Hyper+f5', { modifiers: 0, key: 'F5', code: 'F5', keyCode: 116 }],
  ['+', { modifiers: 0, key: '+', text: '+' }],
  ['Left', { modifiers: 0, key: 'Left' }],
])('the keys %s', (combo, expected) => {
  expect(parseKeyCombo(combo)).toEqual(expected);
});

// One star stops at a slash, so it cannot cover "docs/(1).pdf". Parentheses are literal, and a
// pattern between slashes is a regular expression with flags.
test.each([
  ['https://a.test/**', true],
  ['https://a.test/*', false],
  ['*.pdf', false],
  ['**/(?).pdf', true],
  ['/\\.PDF$/i', true],
])('the address pattern %s matches: %s', (pattern, matches) => {
  expect(globToRegExp(pattern).test('https://a.test/docs/(1).pdf')).toBe(matches);
});

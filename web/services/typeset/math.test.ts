// @vitest-environment happy-dom
import katex from 'katex';
import { expect, test } from 'vitest';
import { typesetMathIn } from './math.ts';

// The last formula has 4,808 characters, which is under the limit of 5,000, but its `\def` lowers
// `maxExpand` to ceil(20,000 / 4,808) = 5. Its 900 uses exceed that, so KaTeX gives an error
// without `.katex`.
test.each([
  ['a long derivation', true, '\\frac{a}{b} \\ne \\sqrt{x}'.repeat(100)],
  ['a command of its own', true, '\\newcommand{\\half}{\\frac{1}{2}} \\half + \\half'],
  ['an endless row', false, 'x'.repeat(40_000)],
  ['a command that is used again and again', false, `\\def\\x{${'x'.repeat(3000)}}${'\\x'.repeat(900)}`],
])('%s is drawn: %s', (_, drawn, tex) => {
  const root = document.createElement('div');
  root.append(`Formula $$${tex}$$ end`);
  typesetMathIn(root, katex);
  expect(root.querySelector('.katex') !== null).toBe(drawn);
  expect(root.innerHTML.length).toBeLessThan(500_000);
});

/*
 * Checks which pictures ask for far more shapes than they hold: nested parts, nested entities and
 * a picture inside a picture do, plain repetition and self-reference do not.
 */
import { expect, test } from 'vitest';
import { multipliesShapes } from './svg-shapes.ts';

const svg = (content: string) => `<svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`;
const LEVELS = Array.from({ length: 8 }, (_, level) => level);

/** Each part shows the one before ten times. */
const TRAP = svg(LEVELS.map((n) => `<g id="p${n}">${`<use href="#p${n - 1}"/>`.repeat(10)}</g>`).join(''));
/**
 * Written out, e7 would be ten million shapes, so the text passes its length limit first.
 */
const ABBREVIATED = LEVELS.map((n) => `<!ENTITY e${n} "${n > 0 ? `&e${n - 1};`.repeat(10) : '<g/>'}">`).join('');

// The plot comes to about 40,000 shapes, but its 20,002 written elements allow five times as many.
test.each([
  ['a part that shows parts that show parts', TRAP, true],
  ['such a picture in a picture', svg(`<image href="data:image/svg+xml;base64,${btoa(TRAP)}"/>`), true],
  ['abbreviations of abbreviations', `<!DOCTYPE svg [${ABBREVIATED}]>${svg('&e7;')}`, true],
  ['a plot with a mark at each point', svg(`<path id="m"/>${'<use xlink:href="#m"/>'.repeat(20_000)}`), false],
  ['a part that shows itself', svg('<g id="a"><use href="#a"/><use href="#a"/></g>'), false],
  ['an abbreviation of itself', `<!DOCTYPE svg [<!ENTITY a "&a;">]>${svg('&a;')}`, false],
])('of %s it says that the shapes are multiplied: %3$s', (_, text, expected) => {
  expect(multipliesShapes(text)).toBe(expected);
});

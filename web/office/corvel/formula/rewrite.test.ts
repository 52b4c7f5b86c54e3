import { expect, it } from 'vitest';
import { rewriteFormula } from './rewrite.ts';

it('lets references follow the cells that they name', () => {
  // Two rows come in above row 3 of the formula's own sheet.
  const range = (old: { r1: number; c1: number; r2: number; c2: number }, sheets: unknown) =>
    sheets || old.r2 < 2 ? old : { ...old, r1: old.r1 < 2 ? old.r1 : old.r1 + 2, r2: old.r2 + 2 };
  const [from, to] = [
    { r: 4, c: 1 },
    { r: 6, c: 1 },
  ];
  const after = (text: string) => rewriteFormula(text, { from, to, range });
  expect(after('SUM(A1:$A$3)+A5*Other!A5')).toBe('SUM(A1:$A$5)+A7*Other!A5');
  expect(after('SUM($A$4:A1, B:B, 2:3)')).toBe('SUM(A1:$A$6,B:B,2:5)');
  expect(rewriteFormula('A1 + B1', { from, range })).toBe('A1 + B1');
  expect(rewriteFormula('A1+ B9', { from, range: ({ c1, ...rest }) => (c1 === 1 ? null : { c1, ...rest }) })).toBe(
    'A1+#REF!',
  );
});

it('gives sheets, names and tables their new names', () => {
  const from = { r: 0, c: 0 };
  const sheets = (names: { first: string }) =>
    names.first === 'Old' ? { first: "It's new" } : names.first === 'Gone' ? null : names;
  expect(rewriteFormula('Old!A1+Gone!B2+Other!C3', { from, sheets })).toBe("'It''s new'!A1+#REF!+Other!C3");
  const name = (old: string) => (old === 'rate' ? 'tax' : old);
  expect(rewriteFormula('B1*rate', { from, name })).toBe('B1*tax');
});

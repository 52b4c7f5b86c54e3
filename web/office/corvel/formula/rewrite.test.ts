/*
 * Checks that rewritten formulas follow moved cells and renamed sheets, names and tables. Each
 * case passes callbacks to `rewriteFormula` and compares the printed text, including where
 * untouched text must keep its spaces.
 */
import { expect, it } from 'vitest';
import { rewriteFormula, type Target } from './rewrite.ts';

it('lets references follow the cells that they name', () => {
  // Two rows come in above row 3 of the formula's own sheet.
  const target = (old: Target) => {
    const { range, sheets } = old;
    // Returning the same record is what marks a reference as unchanged. Rows count from 0, so `r2
    // < 2` means the range ends above row 3.
    if (sheets || range.r2 < 2) return old;
    return { sheets, range: { ...range, r1: range.r1 < 2 ? range.r1 : range.r1 + 2, r2: range.r2 + 2 } };
  };
  const [from, to] = [
    { r: 4, c: 1 },
    { r: 6, c: 1 },
  ];
  const after = (text: string) => rewriteFormula(text, { from, to, target });
  expect(after('SUM(A1:$A$3)+A5*Other!A5')).toBe('SUM(A1:$A$5)+A7*Other!A5');
  // The corners are put in order first, so `$A$4` becomes the lower end and moves to `$A$6`. `B:B`
  // has no row to print, so its shifted range leaves no trace.
  expect(after('SUM($A$4:A1, B:B, 2:3)')).toBe('SUM(A1:$A$6,B:B,2:5)');
  expect(rewriteFormula('A1 + B1', { from, target })).toBe('A1 + B1');
  const gone = (old: Target) => (old.range.c1 === 1 ? null : old);
  expect(rewriteFormula('A1+ B9', { from, target: gone })).toBe('A1+#REF!');
});

it('gives sheets, names and tables their new names', () => {
  const from = { r: 0, c: 0 };
  const target = (old: Target) => {
    if (old.sheets?.first === 'Gone') return null;
    return old.sheets?.first === 'Old' ? { ...old, sheets: { first: "It's new" } } : old;
  };
  expect(rewriteFormula('Old!A1+Gone!B2+Other!C3', { from, target })).toBe("'It''s new'!A1+#REF!+Other!C3");
  const name = (old: string) => (old === 'rate' ? 'tax' : old);
  expect(rewriteFormula('B1*rate', { from, name })).toBe('B1*tax');
  // A column before a colon is no workbook.
  const table = (old: string) => (old === 'Old' ? 'New' : old);
  const columns = rewriteFormula('SUM(Old[May]:Old[June])+[1]May:June!A1', { from, name: table });
  expect(columns).toBe('SUM(New[May]:New[June])+[1]May:June!A1');
});

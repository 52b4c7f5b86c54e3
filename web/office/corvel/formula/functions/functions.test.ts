/*
 * Checks the formula functions against LibreOffice and against results written down by hand.
 * Before the tests run, the formulas of CASES go into column Z of a generated workbook beside the
 * cells of DATA, LibreOffice converts that workbook, and its results are read back, while the same
 * formulas are calculated here on an equal sheet in memory. Both lists follow the flattened order
 * of CASES, so one position means the same formula in each. The other two tests need no
 * LibreOffice results: one compares with RESULTS, the other with a list of inputs that must be
 * answered without long loops or huge arrays.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import * as XLSX from '@e965/xlsx';
import { beforeAll, expect, it } from 'vitest';
import { convertOffice } from '../../../../../test/support/libreoffice.ts';
import { tempDir } from '../../../../../test/support/home.ts';
import { archive, relationships, XMLNS } from '../../../../../test/support/office-package.ts';
import { escapeXml } from '../../../../../src/common/xml.ts';
import { NS } from '../../../suite/package/namespaces.ts';
import { Cell, type CellValue } from '../../model/cell.ts';
import { cellName } from '../../model/ranges.ts';
import { Sheet, Workbook } from '../../model/workbook.ts';
import { createCalculator } from '../calculator.ts';
import { parseFormula } from '../parser.ts';
import { printFormula } from '../print.ts';
import { isError } from '../values.ts';
import { CASES, DATA, RESULTS } from './functions.cases.ts';

const TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml';
const TYPES = {
  'xl/workbook.xml': `${TYPE}.sheet.main+xml`,
  'xl/worksheets/sheet1.xml': `${TYPE}.worksheet+xml`,
};

/** A workbook without any results. */
async function workbookOf(formulas: readonly string[]): Promise<string> {
  // The longer of the two lists sets the number of rows, so data and formulas may each run past
  // the other.
  const rows = Array.from({ length: Math.max(DATA.length, formulas.length) }, (_, r) => {
    const cells = (DATA[r] ?? []).map((value, c) => {
      const at = cellName(r, c);
      if (typeof value === 'string') return `<c r="${at}" t="str"><v>${escapeXml(value)}</v></c>`;
      return value === null
        ? ''
        : `<c r="${at}"${typeof value === 'boolean' ? ' t="b"' : ''}><v>${Number(value)}</v></c>`;
    });
    // The formula is parsed and printed as standing in row r and column 25, which is Z. The
    // function resultsOf puts it in the same place, so relative references mean the same cells on
    // both sides.
    const formula =
      formulas[r] === undefined ? null : printFormula(parseFormula(formulas[r], r, 25), r, 25, { stored: true });
    // The formula cell has no value element, so LibreOffice finds no stored result there. Z comes
    // last in the row, which is the right order as long as a row of DATA has at most 25 values.
    return `<row r="${r + 1}">${cells.join('')}${formula === null ? '' : `<c r="Z${r + 1}"><f>${escapeXml(formula)}</f></c>`}</row>`;
  });
  const bytes = await archive(
    {
      '_rels/.rels': relationships({ rId1: ['officeDocument', 'xl/workbook.xml'] }),
      'xl/_rels/workbook.xml.rels': relationships({ rId1: ['worksheet', 'worksheets/sheet1.xml'] }),
      'xl/workbook.xml': `<workbook ${XMLNS} xmlns="${NS.s}"><sheets><sheet name="Data" sheetId="1" r:id="rId1"/></sheets></workbook>`,
      'xl/worksheets/sheet1.xml': `<worksheet xmlns="${NS.s}"><sheetData>${rows.join('')}</sheetData></worksheet>`,
    },
    TYPES,
  );
  const file = join(tempDir(), 'formulas.xlsx');
  writeFileSync(file, bytes);
  return file;
}

/** LibreOffice's result of each formula, which stand in column Z. */
let theirs: CellValue[];
/**
 * Our result of each formula, at the same positions as in `theirs`.
 */
let ours: CellValue[];

/**
 * Two equal errors are still two objects, which === would tell apart, so an error is compared by
 * its name.
 */
const plain = (value: CellValue) => (isError(value) ? value.e : value);

beforeAll(async () => {
  const formulas = Object.values(CASES).flat();
  const [converted = ''] = await convertOffice([await workbookOf(formulas)], 'xlsx');
  const sheet = XLSX.read(readFileSync(converted)).Sheets['Data'] ?? {};
  theirs = formulas.map((_, i) => {
    const cell = sheet[`Z${i + 1}`] as { t: string; v: CellValue; w?: string } | undefined;
    // For an error cell the library keeps a number in `v` and the name, such as #N/A, in `w`.
    return cell?.t === 'e' ? { e: cell.w ?? '' } : (cell?.v ?? null);
  });

  ours = await resultsOf(formulas);
});

/** Our own results, as array formulas where asked. */
async function resultsOf(formulas: readonly string[], array = false): Promise<CellValue[]> {
  const wb = new Workbook();
  const sheet = new Sheet(wb, 'Data');
  wb.sheets.push(sheet);
  DATA.forEach((row, r) =>
    row.forEach((value, c) => {
      if (value !== null) sheet.row(r).cells[c] = new Cell(value);
    }),
  );
  formulas.forEach((text, r) => {
    // As an array formula, the record covers just its own cell.
    const record = { text, r, c: 25, ...(array && { array: { r1: r, c1: 25, r2: r, c2: 25 } }) };
    sheet.row(r).cells[25] = new Cell(null, 0, record);
  });
  // The formula cells start out as null, so they may be read only once the calculator has settled.
  await createCalculator(wb).settled();
  return formulas.map((_, r) => sheet.get(r, 25)?.v ?? null);
}

/**
 * Numbers may differ by a billionth of the other result, or by 1e-9 where that result is below 1
 * in size. For 2000 the allowance is 0.000002. Everything else has to be identical.
 */
const agrees = (own: CellValue, other: CellValue) =>
  typeof own === 'number' && typeof other === 'number'
    ? Math.abs(own - other) <= 1e-9 * Math.max(1, Math.abs(other))
    : own === other;

it.each(Object.entries(CASES))('agrees with LibreOffice on %s', (_theme, formulas) => {
  const all = Object.values(CASES).flat();
  const differences = formulas.flatMap((formula) => {
    // A formula that is listed twice is read at its first place in both lists, so the two values
    // still belong together.
    const at = all.indexOf(formula);
    const [own, other] = [plain(ours[at] ?? null), plain(theirs[at] ?? null)];
    // Collecting the mismatches as texts lets a failure show the whole theme, not just its first
    // wrong formula.
    return agrees(own, other) ? [] : [`=${formula}: ${String(own)}, not ${String(other)}`];
  });
  expect(differences).toEqual([]);
});

it('gives the results of the standard where LibreOffice lacks a function', async () => {
  const own = (await resultsOf(Object.keys(RESULTS), true)).map(plain);
  const differences = Object.entries(RESULTS).flatMap(([formula, result], i) =>
    agrees(own[i] ?? null, result) ? [] : [`=${formula}: ${String(own[i])}, not ${String(result)}`],
  );
  expect(differences).toEqual([]);
});

it('gives up at once on what has no result, and would take for ever to count or to compare', async () => {
  const formulas = {
    'COMBIN(1E15,5E14)': '#NUM!',
    'PERMUT(1E15,5E14)': '#NUM!',
    'FACTDOUBLE(1E15)': '#NUM!',
    'NETWORKDAYS(H2,1.7E12)': '#NUM!',
    'WORKDAY(H2,1.7E12)': '#NUM!',
    'SEARCH(REPT("*a",40)&"b",REPT("a",1000))': '#VALUE!',
    'SUM(RANDARRAY(1E5,1E5))': '#NUM!',
    'SUM(RANDARRAY(1E12,0))': '#NUM!',
    'SUM(WRAPROWS({1,2,3},1E9))': '#NUM!',
    'DOLLAR(1,1E6)': '#VALUE!',
    'FIXED(1,1E6)': '#VALUE!',
    'SUM(MAKEARRAY(1E5,1E5,LAMBDA(r,c,1)))': '#NUM!',
    'CUMIPMT(0.1,1E12,1,1,1E12,0)': '#NUM!',
    'VDB(1,0,1E12,0,1E12)': '#NUM!',
    'BESSELJ(1E12,1)': '#NUM!',
    'BESSELY(1,1E12)': '#NUM!',
    'BESSELY(1E12,1E12)': '#NUM!',
    'BESSELK(1000,1)': 0,
    'ODDFPRICE(39764,44256,39736,39873,0.08,0.06,100,1E15)': '#NUM!',
    'AMORDEGRC(1E12,1,2,0,1E12,1E-9)': '#NUM!',
    'BINOM.INV(1E100,0.5,0.5)': '#NUM!',
    'HYPGEOM.DIST(2.5E14,5E14,5E14,1E15,TRUE)': '#NUM!',
    'ROUND(HYPGEOM.DIST(5E8,1E9,1E9,2E9,TRUE),3)': 0.5,
    'HYPGEOM.DIST(4,4,8,20,TRUE)': 1,
    'SEARCH("b*a?*~*","aabcabxa*")': 3,
    'MATCH("*A*b**c",{"ab","cab","xaabbcc"},0)': 3,
  };
  // This comparison is exact, without the allowance of `agrees`, so a result that is not exact has
  // to be rounded within its formula.
  expect((await resultsOf(Object.keys(formulas))).map(plain)).toEqual(Object.values(formulas));
});

/*
 * Checks how withData puts changed chart data into an existing spreadsheet package and what it
 * leaves as it was. A small package of XML strings is set up once as FILES, with BEFORE as the
 * chart whose data it holds. Each test passes a change to edited, which zips the package, runs
 * withData and unpacks the result, so that the raw XML can be checked as well as the references
 * given back. Cells, table, references and chart values describe the same data and have to be
 * changed together.
 */
import { expect, test } from 'vitest';
import { storedZip } from '../../../../../src/common/stored-zip.ts';
import { decode, unpackNow } from '../../package/zip.ts';
import type { ChartRecord } from '../model.ts';
import { withData } from './data-workbook.ts';

const REL = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const MAIN = 'xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"';
/**
 * Ids count up from r0 in the order of the arguments, and the r:id values in xl/workbook.xml rely
 * on that: r0 has to be worksheets/one.xml and r1 worksheets/two.xml.
 */
const links = (...list: [kind: string, target: string][]) =>
  `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${list
    .map(([kind, target], i) => `<Relationship Id="r${i}" Type="${REL}/${kind}" Target="${target}"/>`)
    .join('')}</Relationships>`;

const text = (place: string, words: string) => `<c r="${place}" t="inlineStr"><is><t>${words}</t></is></c>`;
/**
 * Row 4 is left out and B5 holds a note, so column B has room for exactly one more value below the
 * data, while A and C have room for two. B2 and B3 carry s="3" so that a new cell can be seen to
 * take over the format.
 */
const ROWS = [
  `<row r="1" spans="1:3">${text('A1', ' ')}${text('B1', 'Sales')}${text('C1', 'Twice')}</row>`,
  `<row r="2">${text('A2', 'North')}<c r="B2" s="3"><v>10</v></c><c r="C2"><f>B2*2</f><v>20</v></c></row>`,
  `<row r="3">${text('A3', 'South')}<c r="B3" s="3"><v>20</v></c><c r="C3"><f>B3*2</f><v>40</v></c></row>`,
  `<row r="5">${text('B5', 'A note')}</row>`,
];
const TABLE = `<table ${MAIN} id="1" name="T" displayName="T" ref="A1:C3"><autoFilter ref="A1:C3"/><tableColumns count="3"><tableColumn id="1" name=" "/><tableColumn id="2" name="Sales"/><tableColumn id="3" name="Twice"/></tableColumns></table>`;
const FILES = {
  '[Content_Types].xml':
    '<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Override PartName="/xl/calcChain.xml" ContentType="chain"/></Types>',
  '_rels/.rels': links(['officeDocument', 'xl/workbook.xml']),
  'xl/workbook.xml': `<workbook ${MAIN} xmlns:r="${REL}"><sheets><sheet name="My data" sheetId="1" r:id="r0"/><sheet name="Notes" sheetId="2" r:id="r1"/></sheets></workbook>`,
  'xl/_rels/workbook.xml.rels': links(
    ['worksheet', 'worksheets/one.xml'],
    ['worksheet', 'worksheets/two.xml'],
    ['calcChain', 'calcChain.xml'],
  ),
  'xl/worksheets/one.xml': `<worksheet ${MAIN}><sheetData>${ROWS.join('')}</sheetData></worksheet>`,
  'xl/worksheets/_rels/one.xml.rels': links(['table', '../table.xml']),
  'xl/worksheets/two.xml': `<worksheet ${MAIN}><sheetData/></worksheet>`,
  'xl/table.xml': TABLE,
  'xl/calcChain.xml': '<calcChain/>',
};

const refs = (column: string) => ({
  name: `'My data'!$${column}$1`,
  vals: `'My data'!$${column}$2:$${column}$3`,
  cats: `'My data'!$A$2:$A$3`,
});
const BEFORE: ChartRecord = {
  v: 2,
  kind: 'col',
  cats: ['North', 'South'],
  series: [
    { name: 'Sales', vals: [10, 20], refs: refs('B') },
    { name: 'Twice', vals: [20, 40], refs: refs('C') },
  ],
};
/**
 * The index in BEFORE.series becomes `was`: 0 for SALES, 1 for TWICE. withData finds the old lists
 * by it and takes a series without it for a new one, so tests spread these constants to keep it.
 */
const [SALES, TWICE] = BEFORE.series.map((series, was) => ({ ...series, was })) as [
  ChartRecord['series'][number],
  ChartRecord['series'][number],
];

function edited(change: Partial<ChartRecord>) {
  // The change replaces whole fields of BEFORE, so a test that passes series has to list each one
  // that should remain.
  const result = withData(storedZip(FILES), { ...BEFORE, ...change }, BEFORE);
  const files = new Map(
    Array.from(unpackNow(result?.bytes ?? storedZip({})) ?? [], ([name, data]) => [name, decode(data)]),
  );
  return { refs: result?.refs ?? [], files, sheet: files.get('xl/worksheets/one.xml') ?? '' };
}

test('a changed value is written into its cell, and all else in the workbook stays', () => {
  const { refs: places, files, sheet } = edited({ series: [{ ...SALES, name: 'Sold', vals: [10, 25] }, TWICE] });
  expect(places).toEqual([refs('B'), refs('C')]);
  // C3 still shows 40 although B3*2 is now 50. The fullCalcOnLoad checked below makes the program
  // that opens the workbook calculate it again.
  expect(sheet).toContain('<c r="B3" s="3"><v>25</v></c><c r="C3"><f>B3*2</f><v>40</v></c>');
  expect(sheet).toContain(ROWS[1]);
  expect(files.get('xl/table.xml')).toBe(TABLE.replace('"Sales"', '"Sold"'));
  expect(files.get('xl/worksheets/two.xml')).toBe(FILES['xl/worksheets/two.xml']);
  expect(files.get('xl/workbook.xml')).toContain('fullCalcOnLoad="1"');
  expect(files.has('xl/calcChain.xml')).toBe(true);
});

test('more categories go below the others as long as there is room, and the table around them grows', () => {
  const more = (count: number) =>
    edited({
      cats: [...BEFORE.cats, ...['East', 'West'].slice(0, count)],
      series: [SALES, TWICE].map((one) => ({ ...one, vals: [...one.vals, ...[30, 40].slice(0, count)] })),
    });
  const one = more(1);
  expect(one.refs[0]).toEqual({ ...refs('B'), vals: "'My data'!$B$2:$B$4", cats: "'My data'!$A$2:$A$4" });
  expect(one.sheet).toContain('<c r="B4" s="3"><v>30</v></c>');
  expect(one.files.get('xl/table.xml')).toMatch(/ ref="A1:C4"><autoFilter ref="A1:C4"/);
  // The note below isn't written over.
  const two = more(2);
  expect(two.sheet).toContain('A note');
  // Four values need B2 to B5, and B5 is taken, so the whole list moves to D, the first column
  // past the data. The other series finds C4 and C5 free and grows where it stands.
  expect(two.refs[0]?.vals).toBe("'My data'!$D$2:$D$5");
  expect(two.refs[1]?.vals).toBe("'My data'!$C$2:$C$5");
});

test('a new series gets a column, and one that is deleted leaves an empty column', () => {
  const { refs: places, files, sheet } = edited({ series: [TWICE, { name: 'twice', vals: [1, 2] }] });
  expect(places[1]).toEqual({ name: "'My data'!$D$1", vals: "'My data'!$D$2:$D$3", cats: refs('A').cats });
  // The deleted series leaves B2 without a value but with its format. The new one still goes to D,
  // because new columns start to the right of all the old data, not in the gap.
  expect(sheet).toContain('<c r="B2" s="3"/><c r="C2"><f>B2*2</f><v>20</v></c><c r="D2"><v>1</v></c>');
  // No two headings of a table are the same.
  expect(files.get('xl/table.xml')).toMatch(
    /ref="A1:D3".*<tableColumns count="4">.*<tableColumn id="2" name="Column"\/>.*<tableColumn id="4" name="twice2"\/>/,
  );
});

test('a value takes the place of a formula, and a file that is no workbook is left alone', () => {
  const { files, sheet } = edited({ series: [SALES, { ...TWICE, vals: [20, 41] }] });
  expect(sheet).toContain('<c r="C3"><v>41</v></c>');
  // Once C3 has lost its formula, the stored calculation order would name a cell without one, so
  // that part has to go along with its relationship.
  expect(files.has('xl/calcChain.xml')).toBe(false);
  expect(files.get('xl/_rels/workbook.xml.rels')).not.toContain('calcChain');
  expect(withData(new Uint8Array(100), BEFORE, BEFORE)).toBe(null);
});

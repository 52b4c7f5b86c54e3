/*
 * Runs readXml2003 on workbooks of one sheet, made from a few rows of XML. An array formula must
 * fill its range, and positions past the edge of the sheet must throw.
 */
import { expect, test } from 'vitest';
import { readXml2003 } from './read-xml-2003.ts';
import { SPREADSHEET_NS } from './xml-2003.ts';

const read = (rows: string) =>
  readXml2003(
    `<Workbook xmlns="${SPREADSHEET_NS}" xmlns:ss="${SPREADSHEET_NS}"><Worksheet ss:Name="One"><Table>${rows}</Table></Worksheet></Workbook>`,
    {},
  );

test.each([
  ['fills all its cells', 'RC:R[2]C', 3],
  ['that a damaged file stretches over the whole sheet adds none', 'RC:R[1048575]C[16383]', 1],
])('an array formula %s', (_, range, rows) => {
  const cell = `<Cell ss:Formula="={1;2;3}" ss:ArrayRange="${range}"><Data ss:Type="Number">1</Data></Cell>`;
  const cells = read(`<Row>${cell}</Row>`)?.sheets[0]?.rows.map((row) => row?.cells[0]?.f?.text);
  expect(cells).toEqual(Array.from({ length: rows }, () => '{1;2;3}'));
});

// Column 16385 is one past the last, and a merge of 1048576 rows down from row 1 ends one row too
// low.
test.each([
  '<Row ss:Index="1000000000"/>',
  '<Row><Cell ss:Index="16385"/></Row>',
  '<Row><Cell ss:MergeDown="1048576"/></Row>',
])('a file with cells beyond the sheet is damaged: %s', (rows) => {
  expect(() => read(rows)).toThrow('damaged');
});

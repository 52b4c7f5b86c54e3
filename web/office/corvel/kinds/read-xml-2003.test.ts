import { expect, test } from 'vitest';
import { readXml2003 } from './read-xml-2003.ts';
import { SPREADSHEET_NS } from './xml-2003.ts';

test.each([
  ['fills all its cells', 'RC:R[2]C', 3],
  ['that a damaged file stretches over the whole sheet adds none', 'RC:R[1048575]C[16383]', 1],
])('an array formula %s', (_, range, rows) => {
  const cell = `<Cell ss:Formula="={1;2;3}" ss:ArrayRange="${range}"><Data ss:Type="Number">1</Data></Cell>`;
  const wb = readXml2003(
    `<Workbook xmlns="${SPREADSHEET_NS}" xmlns:ss="${SPREADSHEET_NS}"><Worksheet ss:Name="One"><Table><Row>${cell}</Row></Table></Worksheet></Workbook>`,
    {},
  );
  const cells = wb?.sheets[0]?.rows.map((row) => row?.cells[0]?.f?.text);
  expect(cells).toEqual(Array.from({ length: rows }, () => '{1;2;3}'));
});

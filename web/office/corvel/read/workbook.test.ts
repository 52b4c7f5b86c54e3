/*
 * Builds packages whose sheets all point to one large worksheet part and checks that a few repeats
 * are read while many are refused.
 */
import { expect, test } from 'vitest';
import { archive, relationships, XMLNS } from '../../../../test/support/office-package.ts';
import { NS } from '../../suite/package/namespaces.ts';
import { open } from '../../suite/package/source-package.ts';
import { readWorkbook } from './workbook.ts';

test('sheets may name the same part, unless reading it for each of them would take forever', async () => {
  const read = async (count: number) => {
    const sheets = Array.from({ length: count }, (_, at) => `<sheet name="${at}" sheetId="${at + 1}" r:id="r"/>`);
    const bytes = await archive(
      {
        '_rels/.rels': relationships({ rId1: ['officeDocument', 'xl/workbook.xml'] }),
        'xl/workbook.xml': `<workbook xmlns="${NS.s}" ${XMLNS}><sheets>${sheets.join('')}</sheets></workbook>`,
        'xl/_rels/workbook.xml.rels': relationships({ r: ['worksheet', 'worksheets/sheet1.xml'] }),
        'xl/worksheets/sheet1.xml': `<worksheet xmlns="${NS.s}"><!--${' '.repeat(2 ** 23)}--><sheetData/></worksheet>`,
      },
      { 'xl/workbook.xml': 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet.main+xml' },
    );
    return readWorkbook(await open(bytes)).sheets.length;
  };
  // Three sheets repeat the part twice, about 2 ** 24 characters, which is below the limit of 2 **
  // 25.
  expect(await read(3)).toBe(3);
  // The part is slightly longer than 2 ** 23 characters, so the fourth repeat already passes the
  // limit.
  await expect(read(9)).rejects.toThrow('damaged');
});

// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { Cell } from '../model/cell.ts';
import { newWorkbook } from '../read/open-workbook.ts';
import { cellsOf, htmlOf } from './table-html.ts';

test('cells go to other workbooks with their whole numbers, and texts that look like numbers stay texts', () => {
  const wb = newWorkbook({});
  const sheet = wb.activeSheet;
  const style = (code: string) => wb.styles.changed(0, { code });
  wb.tx('Type', () => {
    sheet.put(0, 0, new Cell(2 / 3, style('0.0%')));
    sheet.put(0, 1, new Cell(46_086, style('yyyy"年"m"月"')));
    // Eighteen digits are more than a number holds exactly, so reading this text as one would
    // change its end.
    sheet.put(0, 2, new Cell('110101199003070011'));
    sheet.put(0, 3, new Cell('007', style('@')));
  });
  const [line = []] = cellsOf(htmlOf(sheet, { r1: 0, c1: 0, r2: 0, c2: 3 })) ?? [];
  // The shown text is rounded while the value keeps 2/3 whole. The third cell has no code because
  // a text brings its format along only when that is @.
  expect(line.map((cell) => [cell?.text, cell?.value, cell?.format.code])).toEqual([
    ['66.7%', 2 / 3, '0.0%'],
    ['2026年3月', 46_086, 'yyyy"年"m"月"'],
    ['110101199003070011', '110101199003070011', undefined],
    ['007', '007', '@'],
  ]);
  // The letters of a German format would mean something else here.
  const [[german] = []] = cellsOf('<table><tr><td sdval="46086" sdnum="1031;1031;TT.MM.JJJJ">05.03.2026') ?? [];
  // The language in front is not one that the reader accepts, so the number is dropped together
  // with its format and the text alone remains.
  expect(german).toMatchObject({ text: '05.03.2026' });
  expect(german?.value).toBeUndefined();
});

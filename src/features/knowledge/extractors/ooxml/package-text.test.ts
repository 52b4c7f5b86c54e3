/*
 * Checks how the text of workbooks and presentations is read from packages built in memory. `pack`
 * zips parts given by path, and `workbook` puts cells into a sheet with one shared string. The
 * tests feed the bytes to `ooxmlPackageTextInfo` and compare the lines, the dates, the slide
 * numbers and what is left of damaged input.
 */
import { expect, test } from 'vitest';
import { writeZip } from '../../../../platform/foundation/zip/write-zip.ts';
import { ooxmlPackageTextInfo } from './package-text.ts';

const pack = (parts: Record<string, string>) => writeZip(Object.entries(parts).map(([path, data]) => ({ path, data })));
/**
 * The second row has an empty cell and must add no line. The shared string has two runs, which are
 * joined to 東京, and a reading in `rPh`, which is left out.
 */
const workbook = (cells: string) =>
  pack({
    'xl/worksheets/sheet1.xml': `<sheetData><row>${cells}</row><row><c r="A2"/></row></sheetData>`,
    'xl/sharedStrings.xml': '<sst><si><r><t>東</t></r><r><t>京</t></r><rPh><t>とうきょう</t></rPh></si></sst>',
  });

// In the second case the cell without a reference follows B1 and so is C, and the 23 columns from
// there to Z shrink to 8 tabs. In the third, an empty index, 1.5 and -1 name no shared string. In
// the fourth, XFE lies beyond the last column XFD and gets no tabs, entities are decoded once, and
// the lone surrogate disappears.
test.each([
  ['<c r="A1"><v>x</v></c><c r="C1"><v>y</v></c>', 'x\t\ty'],
  ['<c r="Z1"><v>far</v></c><c r="B1"><v>b</v></c><c><v>c</v></c>', `\tb\tc${'\t'.repeat(8)}far`],
  ['<x:c t="s"><x:v>0</x:v></x:c><c t="s"><v/></c><c t="s"><v>1.5</v></c><c t="s"><v>-1</v></c>', '東京'],
  ['<c note="a>b" r="XFE1" t="inlineStr"><is><t> &amp;lt;&#x41;&#xd800;&nbsp; </t></is></c>', '&lt;A&nbsp;'],
])('the cells %s make the line %j', (cells, line) => {
  expect(ooxmlPackageTextInfo(workbook(cells), 'XLSX')).toEqual({ text: `# Sheet 1\n${line}`, skipped: false });
});

// 45356.75 is 18:00 on 5 March 2024. Counted from 1904 it falls 1462 days later, on 6 March 2028.
test.each([
  ['m/d/yyyy', '', '2024-03-05'],
  ['d.m.yy h:mm', '', '2024-03-05 18:00'],
  ['yyyy&quot;年&quot;m&quot;月&quot;d&quot;日&quot;', '', '2024年3月5日'],
  ['d mmm yyyy', '<workbookPr date1904="1"/>', '6 Mar 2028'],
  ['h:mm AM/PM', '', '6:00 PM'],
  ['0.00 &quot;days&quot;', '', '45356.75'],
])('a number in the format %s with the workbook’s %j reads %s', (code, properties, text) => {
  // Style 1 is the second `xf` of `cellXfs`; counting the one in `cellStyleXfs` too would pick the
  // wrong format.
  const styled = pack({
    'xl/workbook.xml': `<workbook>${properties}</workbook>`,
    'xl/styles.xml': `<numFmts><numFmt numFmtId="164" formatCode="${code}"/></numFmts>
      <cellStyleXfs><xf numFmtId="14"/></cellStyleXfs><cellXfs><xf numFmtId="0"/><xf numFmtId="164"/></cellXfs>`,
    'xl/worksheets/sheet1.xml': '<row><c s="1"><v>45356.75</v></c><c><v>0.30000000000000004</v></c></row>',
  });
  expect(ooxmlPackageTextInfo(styled, 'xlsx').text).toBe(`# Sheet 1\n${text}\t0.3`);
});

test('slides keep their numbers, and notes follow their slide', () => {
  const paragraph = (text: string) => `<a:p><a:pPr/><a:r><a:t>${text}</a:t></a:r></a:p>`;
  // The blank slide 2 gives no text but keeps its place, so slide10 is number 3. Sorting the names
  // as text would put slide10 before slide2.
  const slides = pack({
    'ppt/slides/slide10.xml': '',
    'ppt/slides/slide2.xml': paragraph(' '),
    'ppt/slides/slide1.xml': paragraph('Big\n  idea</a:t></a:r><a:br><a:rPr/></a:br><a:r><a:t>of ours'),
    'ppt/slides/_rels/slide10.xml.rels': '<Relationship Id="r" Type="x/notesSlide" Target="../notesSlides/n.xml"/>',
    'ppt/notesSlides/n.xml': paragraph('Say thanks'),
  });
  expect(ooxmlPackageTextInfo(slides, 'pptx').text).toBe('# 1\nBig idea of ours\n# 3\nSay thanks');
});

test('damaged and hostile packages give what is sound, quickly', () => {
  const oversized = workbook('<c><v>kept</v></c>');
  // Offset 24 of a central directory entry holds the unpacked size. The last entry, the shared
  // strings, now claims 100 MiB and is skipped, while the sheet stays readable.
  oversized.writeUInt32LE(100 * 1024 ** 2, oversized.lastIndexOf('PK\x01\x02') + 24);
  expect(ooxmlPackageTextInfo(oversized, 'xlsx')).toEqual({ text: '# Sheet 1\nkept', skipped: true });

  const badChecksum = workbook('<c><v>lost</v></c>');
  // Offset 16 holds the checksum, here that of the sheet, the first entry.
  badChecksum.writeUInt32LE(1, badChecksum.indexOf('PK\x01\x02') + 16);
  const zeros = '0'.repeat(30 * 1024 ** 2);
  const bomb = pack({ a: zeros, b: zeros, c: zeros });
  for (const bytes of [badChecksum, bomb, workbook('<c>'.repeat(500_000)), Buffer.from('not a zip')]) {
    expect(ooxmlPackageTextInfo(bytes, 'xlsx')).toEqual({ text: '', skipped: false });
  }
});

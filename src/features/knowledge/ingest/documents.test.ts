// Real documents, from the import to the passage that a search cites.
import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { utils, write } from '@e965/xlsx';
import { Document, Packer, Paragraph } from 'docx';
import { expect, test } from 'vitest';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { importingKernel } from '../../../../test/support/knowledge-import.ts';
import { needs } from '../../../../test/support/needs.ts';
import { writeZip } from '../../../platform/foundation/zip/write-zip.ts';

/** One page. The cross-reference table is left for the reader to rebuild. */
function pdf(content: string, resources: string, more = ''): Buffer {
  const page = `/Type/Page/Parent 2 0 R/MediaBox[0 0 400 100]/Contents 4 0 R/Resources<<${resources}>>`;
  // An object's number is its place in this list plus one, so the order is fixed: the page refers
  // to its content as 4 and its resources refer to `more` as 5.
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1>>',
    `<<${page}>>`,
    stream('', content),
    more,
  ];
  const body = objects.map((object, index) => `${index + 1} 0 obj\n${object}\nendobj\n`).join('');
  // Latin-1 writes one byte for each character, which keeps `/Length` right and carries picture
  // bytes through unchanged.
  return Buffer.from(`%PDF-1.4\n${body}trailer<</Root 1 0 R/Size 6>>\n%%EOF`, 'latin1');
}
const stream = (keys: string, data: string) => `<<${keys}/Length ${data.length}>>\nstream\n${data}\nendstream`;
const typedPdf = (text: string) =>
  pdf(`BT /F 24 Tf 20 40 Td (${text}) Tj ET`, '/Font<</F 5 0 R>>', '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>');

function scannedPdf(text: string): Buffer {
  const source = join(writeTree(tempDir(), { 'a.pdf': typedPdf(text) }), 'a.pdf');
  // At 144 dots per inch a point is two pixels, so the page of 400 by 100 points becomes 800 by
  // 200. Grey takes one byte per pixel, and the last 160,000 bytes are the picture without its
  // header.
  const picture = execFileSync('pdftoppm', ['-gray', '-r', '144', source], { stdio: 'pipe' }).subarray(-800 * 200);
  const keys = '/Subtype/Image/Width 800/Height 200/ColorSpace/DeviceGray/BitsPerComponent 8';
  // An image is drawn in a unit square, which the matrix stretches over the whole page. No text
  // layer is left, so only recognition can find the words.
  return pdf('400 0 0 100 0 0 cm /I Do', '/XObject<</I 5 0 R>>', stream(keys, picture.toString('latin1')));
}

function workbook(): Buffer {
  const book = utils.book_new(
    utils.aoa_to_sheet([
      ['Item', 'Cost'],
      ['季度预算', 1200],
    ]),
    'Budget',
  );
  // `bookSST` puts the strings in a shared table, so the reader has to look up each text cell by
  // its index.
  return write(book, { type: 'buffer', bookType: 'xlsx', bookSST: true });
}

/**
 * Just the parts that lead to the text: the slide list names `rId2`, the relationships turn that
 * into a file, and the file holds the words.
 */
const presentation = () =>
  writeZip([
    { path: 'ppt/presentation.xml', data: '<p:sldId id="256" r:id="rId2"/>' },
    { path: 'ppt/_rels/presentation.xml.rels', data: '<Relationship Id="rId2" Target="slides/slide1.xml"/>' },
    { path: 'ppt/slides/slide1.xml', data: '<a:p><a:r><a:t>Launch the zeppelin</a:t></a:r></a:p>' },
  ]);

test('office files, a PDF and a scanned PDF are found, and their citations cut the right text', async (context) => {
  needs(context, 'pandoc', 'poppler', 'tesseract');
  const files = {
    'letter.docx': await Packer.toBuffer(new Document({ sections: [{ children: [new Paragraph('Dear quokka')] }] })),
    'budget.xlsx': workbook(),
    'plan.pptx': presentation(),
    'typed.pdf': typedPdf('The marmalade report'),
    'scan.pdf': scannedPdf('Harbour invoice'),
  };
  const config = { knowledge: { ingest: { pdfOcr: 'tesseract' as const, pdfOcrLang: 'eng' } } };
  const { kernel, kb, store, run } = await importingKernel(files, { config });
  expect((await run('ingest', { dir: '.' })).summary).toMatchObject({ created: 5, queued: 5, failed: 0 });

  // Each row gives the query, the text its citation must contain, the title and the extractor.
  // `预算` is only part of its cell, and `yusuan` is the same word in pinyin. The tab shows that
  // cells of a row stay on one line.
  for (const [query, word, title, extractor] of [
    ['quokka', 'quokka', 'letter', 'pandoc'],
    ['预算', '季度预算\t1200', 'budget', 'ooxml'],
    ['yusuan', '预算', 'budget', 'ooxml'],
    ['zeppelin', 'zeppelin', 'plan', 'ooxml'],
    ['marmalade', 'marmalade', 'typed', 'pdftotext'],
    ['invoice', 'Harbour invoice', 'scan', 'pdf-ocr-tesseract'],
  ] as const) {
    const [hit] = (await kernel.search({ kb, query })).hits;
    const entry = store.getEntry(hit?.id ?? '');
    // Without a citation the slice is empty and the check for the word fails, so a missing one
    // cannot pass unnoticed.
    const { offset = 0, length = 0 } = hit?.cite ?? {};
    // The titles are the file names without their extensions. The array must match in length too,
    // so each entry has exactly one attachment.
    expect(entry, query).toMatchObject({ title, extractor, attachments: [expect.stringContaining(title)] });
    expect(entry?.body.slice(offset, offset + length), query).toContain(word);
  }
});

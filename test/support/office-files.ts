import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import * as XLSX from '@e965/xlsx';
import {
  Document,
  Footer,
  FootnoteReferenceRun,
  Header,
  ImageRun,
  Packer,
  Paragraph,
  Table,
  TableCell,
  TableRow,
} from 'docx';
import PptxGenJS from 'pptxgenjs';
import { buildPackage, type SourcePackage } from '../../web/office/suite/package/source-package.ts';
import { decode, encode, read, write } from '../../web/office/suite/package/zip.ts';
import { tempDir } from './home.ts';
import { runPython } from './libreoffice.ts';

/** As much of it as is used here: its own types depend on how its module is resolved. */
interface Slide {
  addText(text: string, place: object): void;
  addChart(kind: string, data: object[], place: object): void;
  addImage(picture: object): void;
  addNotes(text: string): void;
}
const Deck = PptxGenJS as unknown as new () => {
  addSlide(): Slide;
  write(options: { outputType: 'nodebuffer' }): Promise<Uint8Array>;
};

/** Office files as other programs write them, with what real ones hold. */

/** A red dot. */
const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAUAAAAFCAYAAACNbyblAAAAHElEQVQI12P4//8/w38GIAXDIBKE0DHxgljNBAAO9TXL0Y4OHwAAAABJRU5ErkJggg==',
  'base64',
);

/** A letter with header, footer, note, table and picture. */
export async function letterFile(
  file = join(tempDir(), 'letter.docx'),
  { picture: data = PICTURE } = {},
): Promise<string> {
  const picture = new ImageRun({
    type: 'png',
    data,
    transformation: { width: 60, height: 60 },
  });
  const cell = (text: string) => new TableCell({ children: [new Paragraph(text)] });
  const letter = new Document({
    footnotes: { 1: { children: [new Paragraph('As agreed.')] } },
    sections: [
      {
        headers: { default: new Header({ children: [new Paragraph('Our letterhead')] }) },
        footers: { default: new Footer({ children: [new Paragraph('Page foot')] }) },
        children: [
          new Paragraph({ heading: 'Heading1', text: 'Offer 报价' }),
          new Paragraph({ children: [picture, new FootnoteReferenceRun(1)] }),
          new Table({ rows: [new TableRow({ children: [cell('Price'), cell('100')] })] }),
        ],
      },
    ],
  });
  writeFileSync(file, await Packer.toBuffer(letter));
  return file;
}

const OFFICE = 'http://schemas.openxmlformats.org/officeDocument/2006';
const PACKAGE = 'http://schemas.openxmlformats.org/package/2006';
const MAIN = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml';

/** A text with this body and nothing else, as small programs write it: it has no styles, lists or settings. */
export function bareText(body: string): SourcePackage {
  const names = `xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main" xmlns:m="${OFFICE}/math" xmlns:v="urn:schemas-microsoft-com:vml"`;
  const parts = {
    '[Content_Types].xml': `<Types xmlns="${PACKAGE}/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Override PartName="/word/document.xml" ContentType="${MAIN}"/></Types>`,
    '_rels/.rels': `<Relationships xmlns="${PACKAGE}/relationships"><Relationship Id="rId1" Type="${OFFICE}/relationships/officeDocument" Target="word/document.xml"/></Relationships>`,
    'word/document.xml': `<w:document ${names}><w:body>${body}<w:sectPr/></w:body></w:document>`,
  };
  return buildPackage(new Map(Object.entries(parts).map(([name, text]) => [name, encode(text)])));
}

/** Two slides: a text, a chart and a picture; and a line of text. The first has notes. */
export async function deckFile(file = join(tempDir(), 'deck.pptx')): Promise<string> {
  const deck = new Deck();
  const slide = deck.addSlide();
  slide.addText('Results', { x: 1, y: 0.5, w: 4, h: 1 });
  slide.addChart('bar', [{ name: 'Sales', labels: ['May', 'June'], values: [3, 5] }], { x: 1, y: 2, w: 5, h: 3 });
  slide.addImage({ data: `image/png;base64,${PICTURE.toString('base64')}`, x: 7, y: 1, w: 1, h: 1 });
  slide.addNotes('Say hello.');
  deck.addSlide().addText('The end', { x: 1, y: 1, w: 4, h: 1 });
  writeFileSync(file, await deck.write({ outputType: 'nodebuffer' }));
  return file;
}

/** An Office file with other texts in some of its parts, or with new ones. */
export async function withParts(
  file: string,
  changes: Readonly<Record<string, (text: string) => string>>,
): Promise<Uint8Array> {
  const zip = await read(readFileSync(file));
  const names = new Set([...Array.from(zip, ([name]) => name), ...Object.keys(changes)]);
  const parts = Array.from(names, async (name) => {
    const data = (await zip.get(name)?.bytes()) ?? new Uint8Array();
    const change = changes[name];
    return { name, data: change ? encode(change(decode(data))) : data };
  });
  return new Uint8Array(await (await write(await Promise.all(parts))).arrayBuffer());
}

const BOOK = `
import sys
from openpyxl import Workbook
from openpyxl.chart import BarChart, Reference
from openpyxl.comments import Comment
from openpyxl.formatting.rule import CellIsRule
from openpyxl.styles import PatternFill
book = Workbook()
sheet = book.active
for row in [['Month', 'Sales'], ['May', 3], ['June', 5], ['Sum', '=SUM(B2:B3)']]:
    sheet.append(row)
sheet['A1'].comment = Comment('Check this', 'Ann')
sheet.conditional_formatting.add('B2:B3', CellIsRule(operator='greaterThan', formula=['4'], fill=PatternFill(bgColor='FF0000')))
sheet.merge_cells('D1:E2')
sheet.oddHeader.center.text = 'Accounts'
chart = BarChart()
chart.add_data(Reference(sheet, min_col=2, min_row=1, max_row=3), titles_from_data=True)
sheet.add_chart(chart, 'D5')
book.create_sheet('Second')['A1'] = 1
book.save(sys.argv[1])
`;

/** Two sheets with a sum, a chart, a comment, merged cells and a conditional format. */
export async function workbookFile(file = join(tempDir(), 'book.xlsx')): Promise<string> {
  await runPython(BOOK, [file]);
  return file;
}

/** A table as a browser library writes it. */
export function plainWorkbookFile(file = join(tempDir(), 'plain.xlsx')): string {
  const book = XLSX.utils.book_new();
  XLSX.utils.book_append_sheet(
    book,
    XLSX.utils.aoa_to_sheet([
      ['Name', 'Born'],
      ['Ann', new Date(2000, 1, 3)],
    ]),
    'People',
  );
  writeFileSync(file, XLSX.write(book, { type: 'buffer', bookType: 'xlsx' }) as Uint8Array);
  return file;
}

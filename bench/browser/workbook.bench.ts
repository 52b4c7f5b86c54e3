/*
 * Times reading a large workbook and scrolling through it. Reading runs in a plain page with the
 * bundled modules, against a regular expression that only adds up the values. Scrolling runs in
 * the real spreadsheet page, first with the sheet it starts with and then with the large one, so
 * the reference has to be taken before the file is opened.
 */
import { rolldown } from 'rolldown';
import { openOfficePage } from '../../test/support/browser/office-page.ts';
import { openPage } from '../../test/support/browser/page.ts';
import { archive, relationships } from '../../test/support/office-package.ts';
import type { Grid } from '../../web/office/corvel/grid/grid.ts';
import type { CorvelPage } from '../../web/office/suite/contract/corvel.ts';
import { formats } from '../../web/office/suite/package/formats.ts';
import { NS } from '../../web/office/suite/package/namespaces.ts';
import { report, size } from '../measure.ts';

declare const L: Omit<CorvelPage, 'grid'> & { grid: Grid };

const [MAIN, SHEET] = ['xl/workbook.xml', 'xl/worksheets/sheet1.xml'];
const ROWS = size(100_000, 100);

/**
 * Columns run from A to T and mix whole numbers with fractions: row 5 has 0.35 in A, 5 in B, 10 in
 * C and 0.5 in D.
 */
const cells = (r: number): string =>
  Array.from(
    { length: 20 },
    (_, c) => `<c r="${String.fromCharCode(65 + c)}${r}" s="0"><v>${c % 3 ? r * c : (r * (c + 7)) / 100}</v></c>`,
  ).join('');
const rows = Array.from({ length: ROWS }, (_, r) => `<row r="${r + 1}" spans="1:20">${cells(r + 1)}</row>`);
const bytes = await archive(
  {
    '_rels/.rels': relationships({ rId1: ['officeDocument', MAIN] }),
    'xl/_rels/workbook.xml.rels': relationships({ rId1: ['worksheet', 'worksheets/sheet1.xml'] }),
    [MAIN]: `<workbook xmlns="${NS.s}" xmlns:r="${NS.rel}"><sheets><sheet name="Data" sheetId="1" r:id="rId1"/></sheets></workbook>`,
    [SHEET]: `<worksheet xmlns="${NS.s}"><sheetData>${rows.join('')}</sheetData></worksheet>`,
  },
  { [MAIN]: formats.xlsx!.contentType },
);
const data = Buffer.from(bytes).toString('base64');

const reader = await openPage();
for (const [name, file] of Object.entries({ packages: 'suite/package/opc', workbooks: 'corvel/read/workbook' })) {
  const bundle = await rolldown({ input: `web/office/${file}.ts` });
  const { output } = await bundle.generate({ format: 'iife', name });
  await reader.evaluate(output[0].code.replace(/^var /, 'globalThis.'));
}
await reader.evaluate(`globalThis.bytes = Uint8Array.fromBase64('${data}')`);
/**
 * The package is opened once, outside the times. The doubled backslash in this string leaves a
 * single one for the page, where it keeps the slash from ending the regular expression.
 */
const reading = await reader.evaluate<{ ours: number; reference: number }>(`(async () => {
  const pkg = await packages.opc.open(bytes);
  const runs = ${size(5, 1)};
  const median = (work) => {
    const times = Array.from({ length: runs + 1 }, () => {
      const start = performance.now();
      work();
      return performance.now() - start;
    });
    return times.slice(1).sort((a, b) => a - b)[runs >> 1];
  };
  const plain = () => {
    let sum = 0;
    // Out of the same bytes.
    for (const [, value] of pkg.text('${SHEET}').matchAll(/<v>([^<]*)<\\/v>/g)) sum += Number(value);
    return sum;
  };
  return { reference: median(plain), ours: median(() => workbooks.readWorkbook(pkg)) };
})()`);
report(`Read ${ROWS} rows of 20 columns, against finding their values`, { ...reading, target: 3 });

const page = await openOfficePage('corvel');

/** The time that a further page of rows takes to show, as somebody reads on. */
const scroll = () =>
  page.evaluate(
    async (pages) => {
      const times: number[] = [];
      for (let i = 0; i < pages; i++) {
        // The pause and the idle moment let earlier work finish, so that it does not fall into the
        // next time.
        await new Promise((resolve) => setTimeout(resolve, 50));
        await new Promise((resolve) => requestIdleCallback(resolve));
        // With 40 pages, the top row goes 0, 30, 60 and so on to 1,170.
        L.grid.scrollTo(i * 30, 0);
        const start = performance.now();
        // Drawn at once instead of in a later frame, so that the time holds no waiting.
        L.grid.draw();
        times.push(performance.now() - start);
      }
      return times.sort((a, b) => a - b)[pages >> 1] ?? 0;
    },
    size(40, 2),
  );

await scroll();
const reference = await scroll();
await page.evaluate((content) => L.app.openFile(new File([Uint8Array.fromBase64(content)], 'data.xlsx')), data);
// Scrolled once unmeasured, as before the reference, so that both sides are warm.
await scroll();
report('Scroll by a page, against one of an empty sheet', { ours: await scroll(), reference, target: 2 });

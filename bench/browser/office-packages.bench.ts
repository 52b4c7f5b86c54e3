/*
 * Times the package code in a plain browser page, on one document of about 12 million characters.
 * The modules are bundled here and set as globals of the page, where a single script opens the
 * package once and runs every case on the same text. Parsing is measured against the browser's
 * parser, saving against our own parsing, and many edits against few.
 */
import { rolldown } from 'rolldown';
import { openPage } from '../../test/support/browser/page.ts';
import { archive, relationships } from '../../test/support/office-package.ts';
import { formats } from '../../web/office/suite/package/formats.ts';
import { NS } from '../../web/office/suite/package/namespaces.ts';
import { report, size } from '../measure.ts';

const MAIN = 'word/document.xml';

/** Paragraphs as word processors write them, each with text of its own so that it does not compress to nothing. */
function longDocument(length: number): string {
  const paragraphs: string[] = [];
  // Stops at the first paragraph that reaches the length, so the text is never shorter than asked.
  for (let number = 0, written = 0; written < length; number++) {
    // Computed rather than random, so every run gets the same text: the first word is 1 * 7 *
    // 48271 = 337897, or 78q1 in base 36.
    const words = Array.from({ length: 12 }, (_, at) => (((number + 1) * (at + 7) * 48271) % 2147483647).toString(36));
    const paragraph =
      `<w:p w14:paraId="${(number * 97).toString(16).padStart(8, '0')}" w:rsidR="00A77427"><w:pPr><w:pStyle w:val="Body"/>` +
      `<w:jc w:val="both"/></w:pPr><w:bookmarkStart w:id="${number}" w:name="b${number}"/><w:r><w:rPr><w:b/>` +
      `<w:sz w:val="24"/></w:rPr><w:t xml:space="preserve">${words.join(' ')} &amp; </w:t></w:r></w:p>`;
    paragraphs.push(paragraph);
    written += paragraph.length;
  }
  const root = `<w:document xmlns:w="${NS.w}" xmlns:w14="http://schemas.microsoft.com/office/word/2010/wordml">`;
  return `<?xml version="1.0"?>${root}<w:body>${paragraphs.join('')}</w:body></w:document>`;
}

const text = longDocument(size(12_000_000, 10_000));
const bytes = await archive(
  { '_rels/.rels': relationships({ rId1: ['officeDocument', MAIN] }), [MAIN]: text },
  { [MAIN]: formats.docx!.contentType },
);

const page = await openPage();
for (const [name, file] of Object.entries({ packages: 'opc', archives: 'zip' })) {
  const bundle = await rolldown({ input: `web/office/suite/package/${file}.ts` });
  const { output } = await bundle.generate({ format: 'iife', name });
  // The bundle declares its name with var; assigning it to globalThis instead lets later evaluate
  // calls find it.
  await page.evaluate(output[0].code.replace(/^var /, 'globalThis.'));
}
await page.evaluate(`globalThis.bytes = Uint8Array.fromBase64('${Buffer.from(bytes).toString('base64')}')`);

/**
 * The median drops the first of runs + 1 times as a warm-up. The edits replace single characters
 * at even distances: 10 in 12,000,000 characters begin at 0, 1,200,000 and so on. They never
 * overlap, as the text has more characters than there are edits. Reading a character of the
 * patched text makes the engine join its pieces, which it may otherwise put off.
 */
const figures = await page.evaluate<Record<string, number>>(`(async () => {
  const { opc } = packages;
  const runs = ${size(5, 1)};
  const pkg = await opc.open(bytes);
  const text = pkg.text('${MAIN}');
  const median = async (work) => {
    const times = [];
    for (let run = 0; run <= runs; run++) {
      const start = performance.now();
      await work();
      times.push(performance.now() - start);
    }
    return times.slice(1).sort((a, b) => a - b)[runs >> 1];
  };
  const edits = (count) => Array.from({ length: count }, (_, at) => {
    const start = Math.floor((at * text.length) / count);
    return { start, end: start + 1, value: 'x' };
  });
  const [few, many] = [edits(10), edits(10000)];
  return {
    browser: await median(() => new DOMParser().parseFromString(text, 'text/xml')),
    parse: await median(() => opc.parse(text)),
    save: await median(() => {
      const output = opc.output(pkg, { merge: (name, source, data) => data });
      output.bind('${MAIN}', '${MAIN}', 'merged');
      output.put('${MAIN}', text.replace('&amp;', 'and'));
      return archives.write(output.finish().files);
    }),
    few: await median(() => opc.patch(text, few).charCodeAt(9)),
    many: await median(() => opc.patch(text, many).charCodeAt(9)),
  };
})()`);
const { browser = 0, parse = 0, save = 0, few = 0, many = 0 } = figures;
report('Parse a document of 12 MB, against DOMParser', { ours: parse, reference: browser, target: 1 });
report('Save it with one changed word, against parsing it', { ours: save, reference: parse, target: 4 });
report('Patch it with 10,000 edits, against 10', { ours: many, reference: few, target: 2 });

/*
 * Times two things that a long document might slow down: opening it and typing in its middle.
 * Documents are built as XML, packed and handed to the page as base64, since arguments of evaluate
 * are serialised. Opening is timed once per fresh page and compared with parsing the main part
 * alone; typing uses one shared page, where a short document gives the reference before the long
 * one is opened. Both end in the median of their times.
 */
import { openOfficePage } from '../../test/support/browser/office-page.ts';
import { archive, relationships } from '../../test/support/office-package.ts';
import type { WrennalPage } from '../../web/office/suite/contract/wrennal.ts';
import { formats } from '../../web/office/suite/package/formats.ts';
import { NS } from '../../web/office/suite/package/namespaces.ts';
import type { PageView } from '../../web/office/wrennal/layout/view.ts';
import type { OpenFile } from '../../web/office/wrennal/open-file.ts';
import { report, size } from '../measure.ts';

declare const L: Omit<WrennalPage, 'layout' | 'D'> & { layout: PageView; D: { doc: OpenFile } } & {
  opc: { open: (bytes: Uint8Array) => Promise<{ text: (part: string) => string }>; parse: (text: string) => unknown };
};

const MAIN = 'word/document.xml';
const WORDS = 'the parties agree that all goods are delivered in time and paid for within thirty days of arrival'.split(
  ' ',
);

/** About ten paragraphs fill a page. */
function documentOf(pages: number): string {
  const paragraphs = Array.from({ length: pages * 10 }, (_, n) => {
    const runs = [0, 1, 2].map((part) => {
      // The start and the stride vary with the paragraph: paragraph 0 begins with words 0, 1, 2,
      // paragraph 1 with words 7, 9, 11, and the index wraps round after 18 words.
      const words = Array.from({ length: 18 }, (__, i) => WORDS[(n * 7 + part * 5 + i * (1 + (n % 3))) % WORDS.length]);
      return `<w:r>${part === 1 ? '<w:rPr><w:b/></w:rPr>' : ''}<w:t xml:space="preserve">${words.join(' ')} </w:t></w:r>`;
    });
    return `<w:p><w:pPr><w:spacing w:after="120"/></w:pPr>${runs.join('')}</w:p>`;
  });
  return `<?xml version="1.0"?><w:document xmlns:w="${NS.w}"><w:body>${paragraphs.join('')}</w:body></w:document>`;
}

const fileOf = async (pages: number): Promise<string> => {
  const parts = { '_rels/.rels': relationships({ rId1: ['officeDocument', MAIN] }), [MAIN]: documentOf(pages) };
  return Buffer.from(await archive(parts, { [MAIN]: formats.docx?.contentType ?? '' })).toString('base64');
};
/**
 * Sorts the given array itself. Of 7 times it takes the one at index 3, and of none it gives 0.
 */
const median = (times: number[]): number => times.sort((a, b) => a - b)[times.length >> 1] ?? 0;

/** Every document is opened in a page of its own, so both sides are measured in fresh ones. */
async function inFreshPages(data: string, work: (data: string) => Promise<number>): Promise<number> {
  const times: number[] = [];
  for (let run = 0; run < size(7, 1); run++) {
    const page = await openOfficePage('wrennal');
    // The document that the page starts with must be laid out in full, or its remaining work would
    // run into the measurement.
    await page.waitForFunction(() => L.layout.pages.length > 0 && !L.layout.partial);
    times.push(await page.evaluate(work, data));
    await page.close();
  }
  return median(times);
}

const long = await fileOf(size(480, 3));
report('The first of 300 pages shows, against parsing their text', {
  ours: await inFreshPages(long, async (data) => {
    const start = performance.now();
    await L.app.openFile(new File([Uint8Array.fromBase64(data)], 'long.docx'));
    return performance.now() - start;
  }),
  reference: await inFreshPages(long, async (data) => {
    const pkg = await L.opc.open(Uint8Array.fromBase64(data));
    const text = pkg.text('word/document.xml');
    // Unpacking is done by now, so the reference is the parser's time alone.
    const start = performance.now();
    L.opc.parse(text);
    return performance.now() - start;
  }),
  target: 3,
});

const page = await openOfficePage('wrennal');

/** The milliseconds that a letter takes in the middle of a document. */
async function typing(data: string): Promise<number> {
  const times = await page.evaluate(
    async ([bytes, count]) => {
      await L.app.openFile(new File([Uint8Array.fromBase64(bytes)], 'typing.docx'));
      // Layout still pending after the opening would otherwise be counted among the letters.
      L.layout.finish();
      const { history } = L.D.doc;
      const key = history.doc.main.blocks[history.doc.main.blocks.length >> 1]?.key ?? 0;
      L.layout.reveal({ key, o: 0 });
      const taken: number[] = [];
      for (let n = 0; n < count; n++) {
        // Each commit is given a whole new document, so the document and the block's index are
        // read afresh for every letter.
        const { doc } = history;
        const at = doc.main.blocks.findIndex((block) => block.key === key);
        const old = doc.main.blocks[at];
        if (old?.t !== 'p') break;
        const start = performance.now();
        // Only the edited block and the list around it are new; the other blocks stay the same
        // objects.
        const blocks = doc.main.blocks.with(at, { ...old, runs: [{ t: 'text', text: 'x', rPr: {} }, ...old.runs] });
        history.commit({ label: 'Typing', doc: { ...doc, main: { ...doc.main, blocks } }, selection: null });
        document.body.getBoundingClientRect();
        taken.push(performance.now() - start);
      }
      // The first letter pays for the warming up and is left out, so of 60 letters 59 count.
      return taken.slice(1);
    },
    [data, size(60, 2)] as const,
  );
  return median(times);
}

const reference = await typing(await fileOf(2));
report('A letter typed in the middle of them, against one in two pages', {
  ours: await typing(long),
  reference,
  target: 2,
});

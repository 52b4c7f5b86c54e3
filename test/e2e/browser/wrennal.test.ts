/*
 * Drives the wrennal office page in a browser through Playwright and checks what it lays out,
 * saves and exports. Functions given to page.evaluate run inside the page, where the globals L and
 * MO exist, and send back plain data that the tests compare in Node. Some documents are written by
 * python-docx, and LibreOffice and the PDF command-line tools act as an independent second reader.
 * Where pages are measured after a change, L.layout.finish() comes first, so that the whole layout
 * is compared.
 */
import { execFileSync } from 'node:child_process';
import { readFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Suite } from '../../../web/office/suite/contract.ts';
import type { WrennalPage } from '../../../web/office/suite/contract/wrennal.ts';
import type { PageView } from '../../../web/office/wrennal/layout/view.ts';
import type { Block } from '../../../web/office/wrennal/model/blocks.ts';
import type { OpenFile } from '../../../web/office/wrennal/open-file.ts';
import { openOfficePage } from '../../support/browser/office-page.ts';
import { tempDir } from '../../support/home.ts';
import { convertOffice, runPython } from '../../support/libreoffice.ts';
import { letterFile } from '../../support/office-files.ts';

/**
 * These two exist only inside the page, so naming them outside a page.evaluate callback throws a
 * ReferenceError. The Omit takes out layout and D so that they can come back with wider types,
 * through which the tests reach the pages and the open document.
 */
declare const L: Omit<WrennalPage, 'layout' | 'D'> & { layout: PageView; D: WrennalPage['D'] & { doc: OpenFile } };
declare const MO: Suite;

/**
 * Arguments of page.evaluate are serialized on their way to the browser, so the file travels as
 * base64 text and becomes a File again on the other side. The base name goes along, which keeps
 * the extension.
 */
async function openFile(page: Page, file: string): Promise<void> {
  const bytes = readFileSync(file).toString('base64');
  await page.evaluate(
    async ([data, name]) => {
      await L.app.openFile(new File([Uint8Array.fromBase64(data ?? '')], name ?? ''));
      L.layout.finish();
    },
    [bytes, basename(file)],
  );
}

/**
 * Lengths vary by a fixed rule, so page breaks fall in many kinds of places yet stay the same from
 * run to run. Paragraph i of a chapter repeats the sentence 2 to 6 times: chapter 3, paragraph 4
 * gives 2 + 7 % 5 = 4. In each table the long text lands in the four cells where r + c is 0 or 7,
 * which makes those rows taller. The last section continues on the same page in two columns.
 */
const REPORT = `
import sys
from docx import Document
from docx.enum.section import WD_SECTION
from docx.oxml.ns import qn
words = 'The parties agree that all goods are delivered in time and paid for within thirty days of their arrival. '
document = Document()
document.sections[0].header.paragraphs[0].text = 'Report'
for chapter in range(6):
    document.add_heading('Chapter %d' % chapter, 1)
    for i in range(7):
        document.add_paragraph('%d.%d ' % (chapter, i) + words * (2 + (chapter + i) % 5))
    document.add_paragraph('A point', style='List Number')
    table = document.add_table(12, 3, style='Table Grid')
    for r, row in enumerate(table.rows):
        for c, cell in enumerate(row.cells):
            cell.text = words if (r + c) % 7 == 0 else 'r%dc%d' % (r, c)
section = document.add_section(WD_SECTION.CONTINUOUS)
section._sectPr.xpath('./w:cols')[0].set(qn('w:num'), '2')
for i in range(20):
    document.add_paragraph('Column text %d. ' % i + words * 2)
document.save(sys.argv[1])
`;

/** The first words of every page, by LibreOffice. */
async function pageStarts(file: string): Promise<string[]> {
  const [pdf = ''] = await convertOffice([file], 'pdf');
  // pdftotext ends each page with a form feed, so splitting three pages gives four pieces, and the
  // empty last one is cut off.
  const pages = execFileSync('pdftotext', ['-layout', pdf, '-'], { encoding: 'utf8' }).split('\f').slice(0, -1);
  // The page header is taken out first, then all white space, so that different spacing or line
  // ends don't count. The first page gives "Chapter00.0T", from the heading "Chapter 0" and the
  // paragraph "0.0 The parties".
  return pages.map((text) => text.replace('Report', '').trim().replaceAll(/\s+/g, '').slice(0, 12));
}

test('pages begin where they do in LibreOffice, and go on to do so through edits', async () => {
  const file = join(tempDir(), 'report.docx');
  await runPython(REPORT, [file]);
  const page = await openOfficePage('wrennal');
  await openFile(page, file);
  const starts = await page.evaluate(() =>
    L.layout.pages.map((shown) => {
      // The page is painted before its text is read from the element. Only the part with the role
      // "text" is read, so there is no header to take out here.
      L.layout.paint(shown);
      const text = shown.el.querySelector<HTMLElement>('.pc[data-role="text"]')?.innerText ?? '';
      return text.trim().replaceAll(/\s+/g, '').slice(0, 12);
    }),
  );
  expect(starts).toEqual(await pageStarts(file));

  // An edit lays out only what it touches; all the same the pages are those of the whole text.
  const differences = await page.evaluate(() => {
    const { history } = L.D.doc;
    // Reduces the layout to plain numbers that can be compared as JSON. Positions are rounded and
    // heights cut to whole numbers, so tiny fractions make no difference; the "| 0" also turns a
    // height that is undefined into 0.
    const describe = () =>
      L.layout.pages.map(({ page: { start, regions } }) => [
        start.number,
        regions.map(({ y, parts }) => [
          Math.round(y),
          parts.map((part) => [part.t, Math.round(part.y), part.height | 0]),
        ]),
      ]);
    let seed = 5;
    const random = (below: number) => {
      // A generator with a fixed seed makes the same edits in every run, so a failure can be
      // repeated. The mask keeps 31 bits, so the seed is never negative and the remainder is a
      // valid index: 5 becomes 1222621274.
      seed = (seed * 1_103_515_245 + 12_345) & 0x7fffffff;
      return seed % below;
    };
    const found: number[] = [];
    for (let n = 0; n < 40; n++) {
      const { doc } = history;
      const { blocks } = doc.main;
      const i = random(blocks.length);
      const block = blocks[i];
      // Tables and other blocks are left alone, and so is a paragraph that carries a section,
      // since deleting it would take the section along. Such a round commits nothing.
      if (block?.t !== 'p' || block.pPr.section) continue;
      const text = { t: 'text', text: 'More words. '.repeat(1 + random(50)), rPr: {} } as const;
      const added: Block = { t: 'p', key: 1e6 + n, pPr: {}, runs: [text] };
      // The three candidates are a longer paragraph, a deleted one and a new one put in before it.
      // with and toSpliced return copies, so the document that the history already holds is not
      // altered.
      const changes = [
        blocks.with(i, { ...block, runs: [...block.runs, text] }),
        blocks.toSpliced(i, 1),
        blocks.toSpliced(i, 0, added),
      ];
      const changed = { ...doc, main: { ...doc.main, blocks: changes[random(3)] ?? blocks } };
      history.commit({ label: 'Edit', doc: changed, selection: null });
      // About one round in three is undone at once, so the layout has to follow a step back as
      // well as a step forward.
      if (random(3) === 0) history.undo();
      L.layout.finish();
      // The description must be taken before restart(), which sets up the full layout that it is
      // compared with. A round that differs is recorded by its number, so a failure names the
      // edits at fault.
      const quick = JSON.stringify(describe());
      L.layout.restart();
      L.layout.finish();
      if (quick !== JSON.stringify(describe())) found.push(n);
    }
    return found;
  });
  expect(differences).toEqual([]);
});

test('text goes on behind what stands in its middle, and runs down in a cell that says so', async () => {
  const page = await openOfficePage('wrennal');
  const found = await page.evaluate(() => {
    const { history } = L.D.doc;
    const words = Array.from({ length: 150 }, (_, i) => `word${i}`).join(' ');
    const text = { t: 'text', text: words, rPr: {} } as const;
    const object = { kind: 'shape', id: '1', name: '', geom: 'rect', x: 0, y: 0, w: 100, h: 60 } as const;
    const gap = { top: 0, right: 9, bottom: 0, left: 9 };
    // The shape is 100 wide and starts at 170 in the column, with a gap of 9 on either side, so
    // text has to keep out of 161 to 279 and can stand both before and behind it.
    const float = {
      wrap: 'square',
      side: 'both',
      x: { from: 'column', at: 170 },
      y: { from: 'paragraph', at: 30 },
      gap,
    };
    const p = { t: 'p', key: 1e6, pPr: {}, runs: [{ t: 'drawing', object, float, rPr: {} }, text] };
    // Both cells are 40 wide and hold the same words, so a difference in their shape can come only
    // from the direction.
    const cell = (key: number, direction?: string) => ({
      t: 'tc',
      tcPr: { direction, width: { pt: 40 } },
      blocks: [{ t: 'p', key, pPr: {}, runs: [{ t: 'text', text: 'four short words here', rPr: {} }] }],
    });
    const rows = [{ t: 'tr', trPr: {}, cells: [cell(1e6 + 2, 'btLr'), cell(1e6 + 3)] }];
    const table = { t: 'tbl', key: 1e6 + 1, tblPr: {}, grid: [40, 40], rows };
    const blocks = [p, table, ...history.doc.main.blocks] as Block[];
    history.commit({ label: 'Edit', doc: { ...history.doc, main: { ...history.doc.main, blocks } }, selection: null });
    // The key 1e6 is written out as 1000000 in the attribute. One paragraph may be shown as
    // several elements, so all of them are collected.
    const pieces = Array.from(document.querySelectorAll<HTMLElement>('.page .wp[data-key="1000000"]'));
    const box = document.querySelector('.fl')?.getBoundingClientRect() ?? new DOMRect();
    const rects = pieces.flatMap((piece) =>
      Array.from(piece.querySelectorAll(':scope > :not(.gap)'), (child) => child.getBoundingClientRect()),
    );
    // Keeps the pieces of text that share some height with the shape. Each is then counted as
    // ending before it, starting behind it or overlapping it sideways; the last count has to be 0.
    const beside = rects.filter(({ top, bottom }) => top < box.bottom && bottom > box.top);
    const [up, across] = [2, 3].map((i) =>
      document.querySelector(`.page .wp[data-key="${1e6 + i}"]`)?.getBoundingClientRect(),
    );
    // Joining the pieces must give back the numbered words exactly, which shows that none is lost,
    // doubled or out of order. The turned paragraph must be taller than it is wide, and narrower
    // than its neighbour.
    return {
      isWhole: pieces.map(({ textContent }) => textContent).join('') === words,
      before: beside.filter(({ right }) => right <= box.left).length,
      behind: beside.filter(({ left }) => left >= box.right).length,
      over: beside.filter(({ left, right }) => left < box.right && right > box.left).length,
      isTurned: up && across && up.height > up.width && across.width > up.width,
    };
  });
  expect(found).toEqual({ isWhole: true, before: 5, behind: 5, over: 0, isTurned: true });
});

test('a locked letter asks for its password, stays locked when it is saved, and gives a PDF of its pages', async () => {
  const page = await openOfficePage('wrennal', 'new&lang=en&look=ostrel');
  const letter = readFileSync(await letterFile()).toString('base64');
  const locked = await page.evaluate(async (data) => {
    // The declared type of L has no officeCrypto, so the cast goes by way of unknown.
    const { officeCrypto } = L as unknown as {
      officeCrypto: { encrypt: (bytes: Uint8Array, secret: string) => Promise<Uint8Array<ArrayBuffer>> };
    };
    const file = new File([await officeCrypto.encrypt(Uint8Array.fromBase64(data), 'secret')], 'letter.docx');
    // Stands in for the password dialog, which nobody would answer here. It has to be set before
    // the file is opened.
    L.ui.password = async () => 'secret';
    await L.app.openFile(file);
    const saved: Blob[] = [];
    // Keeps the saved bytes in the page instead of handing them to the user, so that their
    // beginning can be checked.
    L.saveFile = async (_, blob) => {
      saved.push(blob);
      return 'saved';
    };
    await L.app.save();
    const bytes = new Uint8Array((await saved[0]?.arrayBuffer()) ?? new ArrayBuffer());
    return { text: L.layout.root.innerText, start: [bytes[0], bytes[1]], dirty: L.D.doc.dirty };
  }, letter);
  // The signature of the container that locked files are in.
  expect(locked).toMatchObject({ start: [0xd0, 0xcf], dirty: false });
  expect(locked.text).toContain('Offer 报价');
  expect(locked.text).toContain('As agreed.');

  await page.evaluate(() => {
    MO.ostrel.lockPreview();
    // The insertion is tried after the preview is locked. The document must stay unchanged, and
    // contentEditable is compared with the string 'false' because the DOM property holds text.
    L.ed.insertTextAt('nothing', 'Rewrite');
  });
  expect(await page.evaluate(() => [L.D.doc.dirty, L.layout.root.contentEditable])).toEqual([false, 'false']);
  const pdf = await page.evaluate(async () => new Uint8Array(await (await L.app.buildPDF()).arrayBuffer()).toBase64());
  const file = join(tempDir(), 'letter.pdf');
  writeFileSync(file, Buffer.from(pdf, 'base64'));
  // A width of 595 points is that of A4 paper: 210 mm / 25.4 * 72 = 595.3.
  expect(execFileSync('pdfinfo', [file], { encoding: 'utf8' })).toMatch(/Pages: +1\n[^]*Page size: +595/);
});

/**
 * The braces and asterisks have a meaning of their own in RTF and Markdown, so they come back as
 * text only if the writers escape them. The Chinese word tests the encoding.
 */
const MIXED = `
import sys
from docx import Document
from docx.shared import Pt, RGBColor
document = Document()
document.add_heading('Plan 计划', 1)
p = document.add_paragraph('Some ')
p.add_run('bold').bold = True
p.add_run(' and ')
run = p.add_run('red')
run.font.color.rgb = RGBColor(255, 0, 0)
run.font.size = Pt(20)
p.add_run(' words {in} *stars*.')
document.add_paragraph('first', style='List Number')
document.add_paragraph('second', style='List Number')
table = document.add_table(2, 2, style='Table Grid')
for i, cell in enumerate(table._cells):
    cell.text = 'cell %d' % i
document.save(sys.argv[1])
`;

test('other kinds of files are written after a warning, read again, and read by LibreOffice', async () => {
  const file = join(tempDir(), 'mixed.docx');
  await runPython(MIXED, [file]);
  const page = await openOfficePage('wrennal');
  await openFile(page, file);
  const written = await page.evaluate(async () => {
    const files: Record<string, { data: string; warned: string; text: string; size: number }> = {};
    const { saveFile } = L;
    const saved: File[] = [];
    L.saveFile = async (name, blob) => {
      saved.push(new File([blob], name));
      return 'exported';
    };
    for (const type of ['txt', 'md', 'html', 'zip', 'rtf']) {
      // The export is not awaited yet, because it may be waiting for a dialog that the loop below
      // has to confirm.
      const done = L.app.exportAs(type, 'mixed');
      let warned = '';
      // Both counts are equal until the new file arrives. During the second export each is 1, and
      // saveFile raises the first to 2, which ends the loop.
      while (saved.length === Object.keys(files).length) {
        await new Promise((resolve) => setTimeout(resolve, 10));
        const dialog = document.querySelector('.dlg');
        // Keeps the first warning that isn't empty, since later rounds may find no dialog any
        // more.
        warned ||= dialog?.querySelector('.loss-list')?.textContent ?? '';
        dialog?.querySelector<HTMLElement>('button.primary, .dlg-btns button')?.click();
      }
      await done;
      const data = new Uint8Array((await saved.at(-1)?.arrayBuffer()) ?? new ArrayBuffer()).toBase64();
      files[type] = { data, warned, text: '', size: 0 };
    }
    L.saveFile = saveFile;
    // Object.values follows the order in which the types were added, which is also the order of
    // saved, so the index i pairs each entry with its file.
    for (const [i, own] of Object.values(files).entries()) {
      const again = saved[i];
      if (again) await L.app.openFile(again);
      L.layout.finish();
      own.text = L.D.allParas(L.D.doc)
        .map((p) => L.O.textRange({ p, o: 0 }, { p, o: L.D.plen(p) }, ''))
        .join('|');
      // What came in another format can go on in the document's own.
      own.size = (await L.D.doc.blob('docx')).size;
    }
    return files;
  });
  const texts = Object.fromEntries(Object.entries(written).map(([type, { text }]) => [type, text]));
  const whole = 'Plan 计划|Some bold and red words {in} *stars*.|first|second|cell 0|cell 1|cell 2|cell 3';
  expect(texts).toMatchObject({
    md: expect.stringContaining(whole),
    html: expect.stringContaining(whole),
    zip: expect.stringContaining(whole),
  });
  // Plain text has no lists or tables, so numbers are written into the lines and cells are parted
  // by tabs. That is why it is compared apart from the other formats.
  expect(texts.txt).toBe(
    'Plan 计划|Some bold and red words {in} *stars*.|1. first|2. second|cell 0\tcell 1|cell 2\tcell 3',
  );
  // List numbers such as "1." with a tab may come back as text from RTF, so they are removed
  // before comparing.
  expect(texts.rtf?.replaceAll(/\d\.\t/g, '')).toContain(whole);
  expect(Math.min(...Object.values(written).map(({ size }) => size))).toBeGreaterThan(3000);
  expect(written.txt?.warned).toContain('Tables become lines of text.');

  const rtf = join(tempDir(), 'mixed.rtf');
  writeFileSync(rtf, Buffer.from(written.rtf?.data ?? '', 'base64'));
  const [plain = ''] = await convertOffice([rtf], 'txt:Text (encoded):UTF8');
  expect(readFileSync(plain, 'utf8')).toContain('Some bold and red words {in} *stars*.');
});

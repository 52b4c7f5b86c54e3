/*
 * Opens documents that misbehave in one shell, each in a preview window of its own, and checks
 * that nothing came of them. The builders make them in memory: markup that tries to run or load
 * something, office packages that claim absurd sizes, and files that are broken. Traces are
 * gathered across the whole run: requests that reach a local server, and a global that the scripts
 * would set. Each document is paired with a pattern that must appear, so one that shows nothing
 * fails as well, and typing in a new app at the end proves the desktop still works.
 */
import JSZip from 'jszip';
import { expect, test } from 'vitest';
import { NS } from '../../../web/office/suite/package/namespaces.ts';
import { openShell } from '../../support/browser/shell.ts';
import { serve } from '../../support/loopback.ts';
import { archive, relationships, XMLNS } from '../../support/office-package.ts';

/** What a hostile text tries, in every way that a page could fall for. */
function attack(outside: string): string {
  // A script that runs would leave two traces, the global `ran` and a request for /script. The
  // other addresses below are named after what asks for them, so an entry such as /poster tells
  // which element got through.
  const act = `top.ran=1;fetch('${outside}/script')`;
  return [
    `<script>${act}</script>`,
    `<img src="x" onerror="${act}">`,
    `<svg onload="${act}"><image href="${outside}/svg"/></svg>`,
    `<iframe srcdoc="<script>${act}</script>"></iframe><iframe src="${outside}/frame"></iframe>`,
    `<link rel="stylesheet" href="${outside}/css"><style>@import '${outside}/import';</style>`,
    `<a href="javascript:${act}">A harmless link</a>`,
    `<form action="${outside}/form"><button autofocus onfocus="${act}">Go</button></form>`,
    `<video poster="${outside}/poster" src="${outside}/video" autoplay></video>`,
    `<meta http-equiv="refresh" content="0;url=${outside}/refresh">`,
  ].join('\n');
}

/**
 * Each entity from b to j repeats the one before it twenty times, starting from the 300 characters
 * of a. Expanded, j would be 300 times 20 to the ninth, about 150 trillion characters. The last
 * entity points at a file on the machine. The test expects both references to be shown as they are
 * written.
 */
const ENTITIES = `<!DOCTYPE w [<!ENTITY a "${'lol'.repeat(100)}">${'bcdefghij'
  .split('')
  .map((name, at) => `<!ENTITY ${name} "${`&${'abcdefghij'[at]};`.repeat(20)}">`)
  .join('')}<!ENTITY file SYSTEM "file:///etc/passwd">]>`;

/**
 * The prolog goes in front of the root element, the one place where XML allows a document type.
 */
async function letter(body: string, prolog = ''): Promise<Uint8Array> {
  return archive(
    {
      '_rels/.rels': relationships({ rId1: ['officeDocument', 'word/document.xml'] }),
      'word/document.xml': `${prolog}<w:document ${XMLNS}><w:body>${body}</w:body></w:document>`,
    },
    { 'word/document.xml': 'application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml' },
  );
}

/** Says how wide its columns are, four billion of them, a thousand times over. */
function workbook(): Promise<Uint8Array> {
  const columns = '<col min="1" max="4000000000" width="20" customWidth="1"/>'.repeat(1000);
  return archive(
    {
      '_rels/.rels': relationships({ rId1: ['officeDocument', 'xl/workbook.xml'] }),
      'xl/workbook.xml': `<workbook xmlns="${NS.s}" ${XMLNS}><sheets><sheet name="Wide" sheetId="1" r:id="r"/></sheets></workbook>`,
      'xl/_rels/workbook.xml.rels': relationships({ r: ['worksheet', 'worksheets/sheet1.xml'] }),
      'xl/worksheets/sheet1.xml': `<worksheet xmlns="${NS.s}"><cols>${columns}</cols><sheetData/></worksheet>`,
    },
    { 'xl/workbook.xml': 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet.main+xml' },
  );
}

/** Unpacks to more than a gigabyte. */
async function bomb(): Promise<Uint8Array> {
  const zip = new JSZip();
  // Five entries of 256 MiB make 1.25 GiB when unpacked, yet they share one buffer here, and zeros
  // shrink to very little in the archive.
  const zeros = Buffer.alloc(2 ** 28);
  for (let at = 0; at < 5; at++) zip.file(`word/media/${at}.xml`, zeros);
  return zip.generateAsync({ type: 'uint8array', compression: 'DEFLATE', compressionOptions: { level: 1 } });
}

test('hostile documents run nothing, ask no other host and leave the desktop as it was', async () => {
  const asked: string[] = [];
  // Listens before the documents are made, since they have to contain its address. It answers any
  // request and notes the path.
  const { url } = await serve((req, res) => {
    asked.push(req.url ?? '');
    res.end();
  });
  const text = attack(url);
  const whole = await letter('<w:p><w:r><w:t>Dear reader</w:t></w:r></w:p>');
  // Looks random but is the same on every run, beginning 0, 138, 25. The remainder stays below
  // 251, so each value fits in a byte.
  const noise = Uint8Array.from({ length: 5000 }, (_, at) => (at * 7919) % 251);
  // Each with what is shown of it.
  const documents: Record<string, [content: string | Uint8Array, shown: RegExp]> = {
    'a.md': [`# Title\n\n${text}\n\n![](${url}/markdown)\n\n[link](javascript:top.ran=1)`, /Title/],
    'a.svg': [`<svg xmlns="http://www.w3.org/2000/svg"><script>top.ran=1</script>${text}</svg>`, /a\.svg/],
    'a.txt': [text, /script/],
    'a.csv': [`a,b\n"${text.replaceAll('"', '""')}",=cmd|'/c calc'!A1`, /Ready/],
    '<img src=x onerror=top.ran=1>.txt': ['named', /named/],
    'entities.docx': [await letter('<w:p><w:r><w:t>&j;&file;</w:t></w:r></w:p>', ENTITIES), /&j;&file;/],
    'columns.docx': [await letter('<w:p/><w:sectPr><w:cols w:num="1000000000"/></w:sectPr>'), /Page 1 of 1/],
    'columns.xlsx': [await workbook(), /Ready/],
    'bomb.docx': [await bomb(), /cannot be/],
    'torn.docx': [whole.slice(0, whole.length / 2), /damaged/],
    'noise.xlsx': [noise, /damaged/],
    'noise.pptx': [noise, /damaged/],
    'noise.pdf': [noise, /damaged/],
  };
  const files = Object.fromEntries(Object.entries(documents).map(([path, [content]]) => [path, content]));
  // The pattern accepts any message, because such documents may well make the browser complain;
  // this test judges by the traces instead.
  const { page, openApp } = await openShell({ files, expectedErrors: [/./] });
  for (const [path, [, shown]] of Object.entries(documents)) {
    const window = await openApp('preview', { path, name: path, forceNew: true });
    // Some documents are drawn in the window itself and others in a frame inside it, so the text
    // is counted in both. Two zeros mean that it has not appeared yet, and the path in the message
    // names the document that failed.
    const places = [window, window.frameLocator('iframe')];
    const count = () => Promise.all(places.map((place) => place.getByText(shown).count()));
    await expect.poll(count, { message: path }).not.toEqual([0, 0]);
    await window.getByRole('button', { name: 'Close Window' }).click();
  }
  // Read after the last window has closed, so a request made late by an earlier document is
  // counted too.
  expect(asked).toEqual([]);
  expect(await page.evaluate('globalThis.ran')).toBeUndefined();
  const notepad = await openApp('notepad');
  await notepad.locator('.cm-content').click();
  await page.keyboard.type('Still here');
  await notepad.getByText('Still here').waitFor();
});

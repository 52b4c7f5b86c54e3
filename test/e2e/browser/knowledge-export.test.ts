/*
 * Drives the export dialog of the knowledge app in a browser and judges the downloads with other
 * programs: LibreOffice turns the Word files into PDFs, pdftotext and pdfinfo read the PDFs, and
 * JSZip opens the archives. openExport creates a document through the knowledge tool and leads to
 * the dialog, which download then uses to pick a format and catch the file. The long document
 * built by text goes through four styles in Word, then through PDF, Images and Original, and READ
 * says which pieces have to turn up in order. A second test covers a formula that can't be drawn
 * and a document of a single page.
 */
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import JSZip from 'jszip';
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { openShell, withOs } from '../../support/browser/shell.ts';
import { tempDir, writeTree } from '../../support/home.ts';
import { convertOffice } from '../../support/libreoffice.ts';

const LETTER = {
  title: 'A notice',
  previewStyle: 'halvorn',
  summary: 'In short.',
  official: {
    issuer: '某某市人民政府',
    docNumber: '〔2026〕12号',
    signer: 'Zhang',
    recipients: 'All districts',
    cc: 'Office',
  },
};

/**
 * Backslashes are doubled for the template literal, so "\\int" reaches the document as "\int".
 * Several blocks are matched by what READ expects: the code between items 2 and 3 must not restart
 * the numbering, and the unfinished mermaid block has to come out as its source.
 */
const text = ({ webp, tall }: { webp: string; tall: string }) => `# Scope

Opening with [a list](assets/list.pdf) and [a page](https://example.com/page), where $a^2$ holds.

1. One
   - Nested
     1. Deep
2. Two

\`\`\`sh
first line
\`\`\`

3. Three

- [x] Done
- [ ] Open

> [!TIP] Hint
> Callout text
>
> \`\`\`
> code a
> code b
> \`\`\`

| Name | Count |
|---|---:|
| Apples | 12 |

$$
\\int_0^1 \\frac{x^2}{1+x}\\,dx
$$

\`\`\`mermaid
graph LR
A --> B
\`\`\`

\`\`\`mermaid
half written(
\`\`\`

![webp](${webp})

![tall](${tall})

Closing words.
`;

/** What a reader finds in the file, in this order, whatever the style. */
const READ = [
  ['A notice', 'Scope', 'Opening with a list and a page, where', 'holds.', '1. One', 'Nested', '1. Deep', '2. Two'],
  ['first line', '3. Three', '☑ Done', '☐ Open', 'Hint', 'Callout text', 'code a', 'code b', 'Name', 'Apples', '12'],
  ['half written(', 'Closing words.'],
].flat();

/** Creates a document and opens the dialog from its toolbar. */
async function openExport(
  page: Page,
  window: Locator,
  entry: { title: string; [field: string]: unknown },
): Promise<Locator> {
  // The callback below takes the entry from this global and not from the variable around it, so it
  // has to be set first. A later call in the same page overwrites it.
  await page.evaluate((entry) => Object.assign(globalThis, { entry }), entry);
  await withOs(window, async (os) => {
    const bases = await os.invoke<{ kbs: { id: string }[] }>('knowledge', { action: 'list', target: 'kb' });
    const kb = bases.data?.kbs[0]?.id ?? '';
    const { entry } = globalThis as unknown as { entry: object };
    // The fields of the entry are spread last, so they win over the ones named here.
    const call = { action: 'create', target: 'entry', kb, ...entry };
    const made = await os.invoke<{ entry: { id: string } }>('knowledge', call as never);
    os.open('knowledge', { kb, id: made.data?.entry.id });
  });
  // The document before it may still be on screen.
  await window.getByText(`${entry.title}.md`, { exact: true }).first().waitFor();
  // The toolbar is used only once the editor in its frame shows a paragraph.
  await window.frameLocator('.omd-frame').locator('.vditor-wysiwyg p').first().waitFor();
  await window.locator('.vdtb').getByText('Menu').click();
  await page.locator('.vdtb-fly').getByText('Export', { exact: true }).click();
  return page.getByRole('dialog', { name: 'Export' });
}

async function download(dialog: Locator, format: string): Promise<{ path: string; name: string }> {
  await dialog.getByRole('radio', { name: format, exact: true }).click();
  // Listening starts before the click, as a quick download could otherwise be missed.
  const started = dialog.page().waitForEvent('download');
  await dialog.getByRole('button', { name: 'Export', exact: true }).click();
  const file = await started;
  // path() waits until the download is complete. The file there doesn't carry its proper name, so
  // that is handed over separately.
  return { path: await file.path(), name: file.suggestedFilename() };
}

test('a document is exported in each format, and other programs read all of it', async () => {
  const { openApp, page, server } = await openShell();
  const window = await openApp('knowledge', { size: { width: 1200, height: 800 } });
  // The pictures are drawn in the page and embedded as data URLs, so no file has to be served.
  // Each has a margin of 10 pixels: the 80 by 60 one holds a rectangle of 60 by 40.
  const pictures = await page.evaluate(() => {
    const draw = (width: number, height: number, type: string) => {
      const canvas = Object.assign(document.createElement('canvas'), { width, height });
      canvas.getContext('2d')?.fillRect(10, 10, width - 20, height - 20);
      return canvas.toDataURL(type);
    };
    return { webp: draw(80, 60, 'image/webp'), tall: draw(300, 3000, 'image/png') };
  });
  const dialog = await openExport(page, window, { ...LETTER, content: text(pictures) });
  // The pattern takes the plural only, so the document has to fill more than one page.
  await dialog.getByText(/^\d+ pages$/).waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);

  const token = new URL(server.url).searchParams.get('token') ?? '';
  expect(token).not.toBe('');
  const words: string[] = [];
  for (const style of ['House style', 'Official document', 'Journal article', 'Note']) {
    await dialog.getByRole('radio', { name: style }).click();
    const { path, name } = await download(dialog, 'Word');
    expect(name).toBe('A notice.docx');
    const bytes = readFileSync(path);
    const parts = Object.values((await JSZip.loadAsync(bytes)).files).map((part) => part.async('string'));
    // A docx is a zip, so it's searched part by part. Neither the server's token nor the target of
    // the relative link may be left in what the user passes on.
    expect((await Promise.all(parts)).filter((part) => part.includes(token) || part.includes('list.pdf'))).toEqual([]);
    // Each needs a name of its own, with its type.
    words.push(writeTree(tempDir(), { [`${words.length}.docx`]: bytes }) + `/${words.length}.docx`);
  }
  for (const pdf of await convertOffice(words, 'pdf')) {
    // The layout mode pads with spaces and breaks lines. Folding each run into one space lets a
    // piece match across a line break.
    const read = execFileSync('pdftotext', ['-layout', pdf, '-'], { encoding: 'utf8' }).replaceAll(/\s+/g, ' ');
    // The search for a piece starts where the last one ended, which checks the order too: with "A
    // notice" found at 0, "Scope" is looked for from 8. A missing piece gives -1 and fails.
    let at = 0;
    for (const piece of READ) {
      const found = read.indexOf(piece, at);
      expect(found, `"${piece}" in ${read}`).toBeGreaterThanOrEqual(at);
      at = found + piece.length;
    }
    // Two halves mean that the closing words occur exactly once.
    expect(read.split('Closing words.')).toHaveLength(2);
  }

  // A download that another template overtakes leaves nothing waiting for it.
  await dialog.getByRole('radio', { name: 'PDF', exact: true }).click();
  await dialog.getByRole('button', { name: 'Export', exact: true }).click();
  await dialog.getByRole('radio', { name: 'Journal article' }).click();
  const pdf = await download(dialog, 'PDF');
  // Without a match this is NaN, which fails the comparison below.
  const pages = Number(/Pages:\s+(\d+)/.exec(execFileSync('pdfinfo', [pdf.path], { encoding: 'utf8' }))?.[1]);
  expect(pages).toBeGreaterThan(1);
  const images = await download(dialog, 'Images');
  const archive = await JSZip.loadAsync(readFileSync(images.path));
  // The pictures must agree with the PDF in number and order: 3 pages give page-1.png, page-2.png
  // and page-3.png.
  expect(Object.keys(archive.files)).toEqual(Array.from({ length: pages }, (_, at) => `page-${at + 1}.png`));
  const original = await download(dialog, 'Original');
  // The original gets the title as a heading in front, and keeps the relative link that the Word
  // files must not contain.
  expect(readFileSync(original.path, 'utf8')).toMatch(/^# A notice\n\n# Scope\n[^]*\(assets\/list\.pdf\)/);
  expect([pdf, images, original].map(({ name }) => name)).toEqual(['A notice.pdf', 'A notice.zip', 'A notice.md']);
}, 600_000);

test('a formula with a mistake stops the export, and one page is a single picture', async () => {
  const { openApp, page } = await openShell({ expectedErrors: [/\[export\] math/] });
  const window = await openApp('knowledge', { size: { width: 1200, height: 800 } });
  // The formula lacks a closing brace, and the alert is to quote it without its dollar signs.
  const wrong = await openExport(page, window, { title: 'Wrong', content: 'As $\\frac{1$ shows.' });
  await wrong.getByRole('alert').getByText('“\\frac{1” can’t be drawn').waitFor();
  await wrong.getByRole('button', { name: 'Cancel' }).click();

  const short = await openExport(page, window, { title: 'Short', content: 'One page.', previewStyle: 'note' });
  await short.getByText('1 page').waitFor();
  const { path, name } = await download(short, 'Images');
  // A single page comes as a bare picture instead of a zip. Bytes 1 to 3 of a PNG file spell its
  // name, after a first byte that is no letter.
  expect([name, readFileSync(path).subarray(1, 4).toString()]).toEqual(['Short.png', 'PNG']);
});

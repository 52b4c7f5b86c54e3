/*
 * Checks that documents survive being edited, saved and read again. Source files are made on the
 * spot by pandoc, python-docx, LibreOffice and the docx library, or built from bare markup, so
 * those programs must be installed. The tests change documents with the app's own editing
 * functions, and then look either at the saved parts directly or at what a fresh read of the
 * zipped file gives. Edits return a new document, so one starting document often serves several
 * independent changes.
 */
import { execFileSync } from 'node:child_process';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempDir } from '../../../../test/support/home.ts';
import { convertOffice, runPython } from '../../../../test/support/libreoffice.ts';
import { bareText, letterFile } from '../../../../test/support/office-files.ts';
import { sample } from '../../suite/charts/kinds.ts';
import type { ChartRecord } from '../../suite/charts/model.ts';
import { hoistNamespaces } from '../../suite/package/hoist-namespaces.ts';
import { open, type SourcePackage } from '../../suite/package/source-package.ts';
import type { PackageOutput } from '../../suite/package/writer.ts';
import { write } from '../../suite/package/zip.ts';
import { edited } from '../../suite/source/origins.ts';
import { deleteBetween, deleteSelection } from '../edit/deletion.ts';
import { copied, copyOf, pasteAt } from '../edit/fragments.ts';
import { addList, bulletsOf, kindOf, toggleList } from '../edit/lists.ts';
import { insertNote } from '../edit/notes.ts';
import { reviewer, revisionNow } from '../edit/reviewer.ts';
import { changeSettings } from '../edit/sections.ts';
import { spansOf } from '../edit/spans.ts';
import { ensureStyles } from '../edit/styles.ts';
import { formatParagraphs, formatSpans, replaceText } from '../edit/text-changes.ts';
import { type Block, type Item, newKey, type Paragraph } from '../model/blocks.ts';
import { cascadeOf } from '../model/cascade.ts';
import type { Doc } from '../model/document.ts';
import { changeParagraph, paragraphsIn, placeOf, replaceBlocks } from '../model/places.ts';
import { plen, splitRuns, textOf } from '../model/text.ts';
import { readDocument } from '../read/document.ts';
import { saveDocument } from './save.ts';

/**
 * Brings in a footnote, a nested list, a table and an equation at once. The backslashes are
 * doubled because this is a template string.
 */
const MARKDOWN = `# A contract

The *parties* agree[^1] on **terms** in [writing](https://example.com/).

1. first
   a. deeper
2. second

| Item | Price |
|------|------:|
| one  | 10    |

$$\\frac{a}{b} = \\sqrt{c}$$

[^1]: As noted.
`;

/**
 * The Markdown goes in by standard input, and pandoc takes the output format from the extension of
 * the file.
 */
function pandocFile(): string {
  const file = join(tempDir(), 'pandoc.docx');
  execFileSync('pandoc', ['-f', 'markdown', '-o', file], { input: MARKDOWN });
  return file;
}

/**
 * Later tests rely on this content: the texts by which paragraphs are found, the 2 by 2 merged
 * cell, the table style with borders for its first row, and the continuous break that leaves one
 * paragraph carrying a section.
 */
const PYTHON = `
import sys
from docx import Document
from docx.enum.section import WD_SECTION
document = Document()
document.add_heading('Report', 1)
document.add_paragraph('One two three', style='List Bullet').add_run(' bold').bold = True
table = document.add_table(3, 3, style='Light Grid Accent 1')
table.cell(0, 0).merge(table.cell(1, 1)).text = 'merged'
table.cell(2, 2).text = 'last cell'
document.add_section(WD_SECTION.CONTINUOUS).header.paragraphs[0].text = 'Second header'
document.add_paragraph('After the break')
document.save(sys.argv[1])
`;

async function pythonFile(): Promise<string> {
  const file = join(tempDir(), 'python.docx');
  await runPython(PYTHON, [file]);
  return file;
}

/**
 * Goes from HTML to ODT and from there to DOCX, so the second conversion needs the file that the
 * first one returns.
 */
async function officeFile(): Promise<string> {
  const page = join(tempDir(), 'office.html');
  writeFileSync(
    page,
    '<h1>Plan</h1><p>Some <b>bold</b> words</p><ol><li>a<li>b</ol><table border><tr><td>x<td>y</table>',
  );
  const [text = ''] = await convertOffice([page], 'odt');
  const [file = ''] = await convertOffice([text], 'docx');
  return file;
}

const openFile = async (file: string): Promise<SourcePackage> => open(new Uint8Array(readFileSync(file)));

/** The names of the parts that a save made different, but for the package's own lists and the file's properties. */
function changedParts(pkg: SourcePackage, { files }: PackageOutput): string[] {
  const texts = new Map(files.map(({ name, data }) => [name, Buffer.from(data as string)]));
  // Takes the names of both sides, so that a part that was dropped or added counts as changed, and
  // not only one whose bytes differ.
  return Array.from(new Set([...pkg.names, ...texts.keys()]))
    .filter((name) => !/Content_Types|\.rels$|^docProps/.test(name))
    .filter((name) => !texts.get(name)?.equals(Buffer.from(pkg.bytes(name) ?? '')));
}

/**
 * If there is no main part this gives the text "undefined", which fails the comparisons instead of
 * throwing here.
 */
const mainText = ({ files }: PackageOutput): string =>
  String(files.find(({ name }) => name === 'word/document.xml')?.data);

/**
 * Replaces the first stretch of three or more letters in each text item, so "last cell" becomes
 * "CHANGED cell". Items of other kinds pass through as they are.
 */
const shout = (runs: readonly Item[]): Item[] =>
  runs.map((item) => (item.t === 'text' ? { ...item, text: item.text.replace(/[a-z]{3,}/i, 'CHANGED') } : item));

/** Where two texts begin to differ, and where the first one's difference ends. */
function difference(old: string, now: string): [number, number] {
  // Counts equal characters from the front, then from the back. The second count stops where the
  // first one ended, so the two never overlap in the old text: "abcd" against "abXd" gives [2, 3],
  // and a pure insertion gives an empty range.
  let [start, same] = [0, 0];
  while (start < old.length && old[start] === now[start]) start++;
  while (same < old.length - start && old.at(-1 - same) === now.at(-1 - same)) same++;
  return [start, old.length - same];
}

test.each([
  ['the docx library', () => letterFile()],
  ['pandoc', async () => pandocFile()],
  ['python-docx', pythonFile],
  ['LibreOffice', officeFile],
])('a file of %s is saved as it was, and a changed word changes its paragraph alone', async (_, make) => {
  const pkg = await openFile(await make());
  const doc = readDocument(pkg);
  // Saving without an edit comes first: if that already altered a part, the comparisons below
  // would say nothing about the edit.
  expect(changedParts(pkg, await saveDocument(doc, 'docx'))).toEqual([]);

  // Declarations of names are gathered at the top of whatever part is written.
  const old = hoistNamespaces(pkg.text('word/document.xml') ?? '');
  for (const { key, runs } of paragraphsIn(doc.main.blocks)) {
    // Without a word of three letters there is nothing for shout to replace, and no part would
    // change.
    if (!/[a-z]{3,}/i.test(textOf(runs))) continue;
    // Each round starts from the document as read, so the difference shows one paragraph's edit
    // and not the sum of those before it.
    const edited = changeParagraph(doc, key, (p) => ({ ...p, runs: shout(p.runs) }));
    const output = await saveDocument(edited, 'docx');
    expect(changedParts(pkg, output)).toEqual(['word/document.xml']);
    // The range is cut from the old text. A start or end tag of a paragraph, cell, row or table in
    // it would mean that more than the inside of one paragraph was rewritten. The pattern wants a
    // space or ">" after the name, so w:pPr and w:t do not match.
    const [start, end] = difference(old, mainText(output));
    // From the first to the last letter that differs, nothing else begins or ends.
    expect(old.slice(start, end)).not.toMatch(/<\/?w:(?:p|tc|t[rbl]+)[ >]/);
  }
});

/** What other programs make of a saved document. */
async function savedFile(doc: Doc): Promise<string> {
  const { files } = await saveDocument(doc, 'docx');
  const file = join(tempDir(), 'saved.docx');
  writeFileSync(file, new Uint8Array(await (await write(files)).arrayBuffer()));
  // The package has to be sound by the app's own check before another program or a second read
  // gets it.
  expect((await openFile(file)).problems()).toEqual([]);
  return file;
}

/**
 * Prints a line per paragraph with its style and runs, then the cells of each table. Bold and size
 * come out as None where the run itself does not set them.
 */
const READ = `
import sys
from docx import Document
document = Document(sys.argv[1])
for p in document.paragraphs:
    print(p.style.name, [(r.text, r.bold, r.font.size and r.font.size.pt) for r in p.runs])
for t in document.tables:
    print([[c.text for c in row.cells] for row in t.rows])
`;

test('edits of text, settings, tables and sections are read by python-docx as they were meant', async () => {
  const doc = readDocument(await openFile(await pythonFile()));
  const paragraphs = Array.from(paragraphsIn(doc.main.blocks));
  // Searches the paragraphs of the document as first read. Their keys still hold after the edits
  // below, which is why find can be used between them.
  const find = (text: string): Paragraph => {
    const found = paragraphs.find(({ runs }) => textOf(runs).includes(text));
    if (!found) throw new Error(`No paragraph has ${text}`);
    return found;
  };
  const bullet = find('One two');
  // Cuts "One two three" after four characters, so the left half is "One " and the right half
  // keeps "two three" and the bold run.
  const [left, right] = splitRuns(bullet.runs, 4);
  const place = placeOf(doc, bullet.key);
  if (!place) throw new Error('The paragraph is lost');
  // The first half keeps the key of the old paragraph, while the second needs a new one, since
  // paragraphs are looked up by key. Only the second gets another style and alignment.
  const halves: Block[] = [
    { ...bullet, runs: left },
    { ...bullet, key: newKey(), pPr: { ...bullet.pPr, style: 'Normal', align: 'center' }, runs: right },
  ];
  // Puts two blocks in the place of one.
  const split = replaceBlocks(doc, place, 1, halves);
  // The size is in points here. It is saved as 40 half points, and python-docx reports 20.0 again.
  const bigger = changeParagraph(split, find('After').key, (p) => ({
    ...p,
    runs: p.runs.map((item) => ({ ...item, rPr: { ...item.rPr, b: true, sz: 20 } })),
  }));
  const table = bigger.main.blocks.find(({ t }) => t === 'tbl');
  if (table?.t !== 'tbl') throw new Error('The table is lost');
  const last = find('last cell');
  // The paragraph lies in a table cell, so this also covers an edit below the top level of blocks.
  const inCell = changeParagraph(bigger, last.key, (p) => ({ ...p, runs: shout(p.runs) }));
  const output = await runPython(READ, [await savedFile(inCell)]);
  // No bold and no size of its own: splitting the paragraph must not turn inherited formatting
  // into direct formatting.
  expect(output).toContain("List Bullet [('One ', None, None)]");
  expect(output).toContain("Normal [('two three', None, None), (' bold', True, None)]");
  expect(output).toContain("[('After the break', True, 20.0)]");
  // python-docx repeats a merged cell for each grid position it covers, so the 2 by 2 merge shows
  // up twice in each of the first two rows.
  expect(output).toContain("['merged', 'merged', ''], ['merged', 'merged', ''], ['', '', 'CHANGED cell']");
});

test('what is pasted keeps the lines of its tables and ends no section, also after saving', async () => {
  const [from, into] = [
    readDocument(await openFile(await pythonFile())),
    readDocument(await openFile(await letterFile())),
  ];
  const [{ key }] = Array.from(paragraphsIn(into.main.blocks)) as [Paragraph];
  // Pastes the whole body, with its table and its section break, before the first character of the
  // letter.
  const { doc } = pasteAt({ doc: into, at: { key, o: 0 } }, from, from.main.blocks);
  const again = readDocument(await openFile(await savedFile(doc)));
  const cellsOf = ({ styles }: Doc) => styles.byId['LightGrid-Accent1']?.table?.parts.firstRow?.tcPr;
  // Guards the next comparison, which would also pass if both sides were undefined.
  expect(cellsOf(from)?.borders).toBeDefined();
  expect(cellsOf(again)).toEqual(cellsOf(from));
  const sections = ({ main }: Doc) => Array.from(paragraphsIn(main.blocks)).filter(({ pPr }) => pPr.section).length;
  // The source has one paragraph that ends a section. After pasting and saving none may be left,
  // or the letter would be split into sections.
  expect([sections(from), sections(again)]).toEqual([1, 0]);
});

const word = (text: string) => `<w:r><w:t>${text}</w:t></w:r>`;
/**
 * A selection from the start of a paragraph to its full length; "a" and "f" are its two ends.
 */
const whole = (p: Paragraph) => ({ a: { key: p.key, o: 0 }, f: { key: p.key, o: plen(p) } });
const reopened = async (doc: Doc): Promise<Doc> => readDocument(await openFile(await savedFile(doc)));

test('what the app only keeps stays in the file when the text around it looks otherwise, is pasted or is marked as deleted', async () => {
  // Replaces the getter, so that the tracked deletion below has a fixed author.
  vi.spyOn(reviewer, 'name', 'get').mockReturnValue('Ann');
  // An equation, a ruby text and the data of a form field. They are compared letter by letter at
  // the end, so they must come out exactly as written here.
  const kept = [
    '<m:oMath><m:r><m:t>x</m:t></m:r></m:oMath>',
    '<w:ruby><w:rt><w:r><w:t>han</w:t></w:r></w:rt><w:rubyBase><w:r><w:t>漢</w:t></w:r></w:rubyBase></w:ruby>',
    '<w:ffData><w:name w:val="Agreed"/></w:ffData>',
  ];
  const form = `<w:fldChar w:fldCharType="begin">${kept[2]}</w:fldChar><w:instrText>FORMCHECKBOX</w:instrText><w:fldChar w:fldCharType="end"/>`;
  const read = readDocument(
    bareText(`<w:p>${word('a')}${kept[0]}<w:r>${kept[1]}${form}</w:r>${word('b')}</w:p><w:p>${word('c')}</w:p>`),
  );
  // Tracking is switched on in a copy of the document. The formatting case uses the untracked one.
  const doc = { ...read, settings: { ...read.settings, trackChanges: true } };
  const [first, second] = Array.from(paragraphsIn(doc.main.blocks)) as [Paragraph, Paragraph];
  const all = whole(first);
  // Three ways to touch the paragraph: make it bold, delete it with a revision, and paste a copy
  // after "c" before deleting the source range with no revision passed. In the last case the copy
  // has to carry the three pieces.
  const changed = [
    formatSpans(read, spansOf(read, all), () => ({ b: true })),
    deleteSelection(doc, all, revisionNow(doc)).doc,
    deleteBetween(pasteAt({ doc, at: { key: second.key, o: 1 } }, doc, copied(doc, all)).doc, all.a, all.f).doc,
  ];
  for (const now of changed) {
    const text = mainText(await saveDocument(now, 'docx'));
    for (const xml of kept) expect(text).toContain(xml);
  }
});

test('one can write within a name that is marked, linked or was put in', async () => {
  // The name is wrapped in an element of its own, so a position within its text is two levels deep
  // once an insertion or a link surrounds it.
  const place = (text: string) => `<w:smartTag w:uri="urn:x" w:element="place">${word(text)}</w:smartTag>`;
  const doc = readDocument(
    bareText(
      `<w:p><w:ins w:id="1" w:author="Ben">${place('Rome')}</w:ins></w:p><w:p><w:hyperlink w:anchor="x">${place('Oslo')}</w:hyperlink></w:p>`,
    ),
  );
  const paragraphs = Array.from(paragraphsIn(doc.main.blocks));
  // Carries the document from one paragraph to the next, so both edits end up in the same file.
  // Both ends of the range are the same position, which makes the replacement a pure insertion
  // after the second letter.
  const written = paragraphs.reduce((now, { key }) => {
    const at = { key, o: 2 };
    return replaceText(now, { a: at, f: at }, '-', { revision: { id: '2', author: 'Ann' } }).doc;
  }, doc);
  const read = Array.from(paragraphsIn((await reopened(written)).main.blocks));
  expect(read.map(({ runs }) => textOf(runs))).toEqual(['Ro-me', 'Os-lo']);
  // Writing as Ann inside what Ben put in must not take his name off the rest of the insertion.
  expect(read[0]?.runs.map(({ ins }) => ins?.author)).toContain('Ben');
});

test('a file that has only its text gets parts for styles, lists, notes and settings', async () => {
  const doc = readDocument(bareText(`<w:p>${word('a')}</w:p>`));
  const first = ({ main }: Doc) => Array.from(paragraphsIn(main.blocks))[0] as Paragraph;
  const all = whole(first(doc));
  // The style is added to the document first, since a file with nothing but text does not bring it
  // along.
  const styled = await reopened(formatParagraphs(ensureStyles(doc, ['Heading1']), all, () => ({ style: 'Heading1' })));
  // Level 0 is the topmost. The paragraph itself sets only a style, so the level can be found only
  // if the styles were saved and linked to the text.
  expect(cascadeOf(styled).paragraph(first(styled)).outline).toBe(0);
  const listed = await reopened(toggleList(doc, all, 'number'));
  expect(kindOf(listed, first(listed))).toBe('number');
  // Stories are keyed by kind and number, so this shows that the note's text was saved, and not
  // just the mark in the paragraph.
  expect(Object.keys((await reopened(insertNote(doc, all.f, 'footnote').doc)).stories)).toContain('footnote/1');
  expect((await reopened(changeSettings(doc, { trackChanges: true }))).settings.trackChanges).toBe(true);
});

test('pasted items stay in their own list, also under a number that another list has in the other document', async () => {
  // The second paragraph is empty and serves as the place to paste into.
  const own = readDocument(bareText(`<w:p>${word('a')}</w:p><w:p/>`));
  const [a, b] = Array.from(paragraphsIn(own.main.blocks)) as [Paragraph, Paragraph];
  const bullets = toggleList(own, whole(a), 'bullet');
  // A list of bullets is added first and gets no items, so the numbered list is not the only one
  // in its document. Reopening gives it the numbers that a saved file would have.
  const numbers = await reopened(toggleList(addList(own, bulletsOf()).doc, whole(a), 'number'));
  const [item] = Array.from(paragraphsIn(numbers.main.blocks)) as [Paragraph];
  const { doc } = pasteAt({ doc: bullets, at: { key: b.key, o: 0 } }, numbers, [item]);
  const kinds = (now: Doc) => Array.from(paragraphsIn(now.main.blocks), (p) => kindOf(now, p));
  // Checked in memory and again after saving, because the pasted item could lose its list in
  // either step.
  expect(kinds(doc)).toEqual(['bullet', 'number']);
  expect(kinds(await reopened(doc))).toEqual(['bullet', 'number']);
});

/**
 * The same words stand in both branches of mc:AlternateContent, so an edit that reaches only one
 * of them leaves the old text in the file. The extent is in EMU at 12700 to the point, which makes
 * the box 100 by 50 points.
 */
const TEXT_BOX = `
import sys
from docx import Document
from docx.oxml import parse_xml
document = Document()
document.add_paragraph()._p.append(parse_xml('''<w:r xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"
 xmlns:mc="http://schemas.openxmlformats.org/markup-compatibility/2006" xmlns:wp="http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing"
 xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" xmlns:wps="http://schemas.microsoft.com/office/word/2010/wordprocessingShape" xmlns:v="urn:schemas-microsoft-com:vml">
<mc:AlternateContent><mc:Choice Requires="wps"><w:drawing><wp:anchor behindDoc="0" relativeHeight="2"><wp:positionH relativeFrom="margin"><wp:align>center</wp:align></wp:positionH>
<wp:positionV relativeFrom="margin"><wp:align>top</wp:align></wp:positionV><wp:extent cx="1270000" cy="635000"/><wp:wrapNone/><wp:docPr id="7" name="Box"/>
<a:graphic><a:graphicData uri="http://schemas.microsoft.com/office/word/2010/wordprocessingShape"><wps:wsp><wps:cNvSpPr txBox="1"/><wps:spPr><a:prstGeom prst="rect"/></wps:spPr>
<wps:txbx><w:txbxContent><w:p><w:r><w:t>Boxed words</w:t></w:r></w:p></w:txbxContent></wps:txbx><wps:bodyPr/></wps:wsp></a:graphicData></a:graphic></wp:anchor></w:drawing></mc:Choice>
<mc:Fallback><w:pict><v:rect><v:textbox><w:txbxContent><w:p><w:r><w:t>Boxed words</w:t></w:r></w:p></w:txbxContent></v:textbox></v:rect></w:pict></mc:Fallback></mc:AlternateContent></w:r>'''))
document.save(sys.argv[1])
`;

test('a text box of two markups keeps what is written in it, its new place and its wrapping', async () => {
  const file = join(tempDir(), 'box.docx');
  await runPython(TEXT_BOX, [file]);
  const doc = readDocument(await openFile(file));
  // Paragraphs in text boxes are visited only when asked for with "boxes".
  const inBox = (now: Doc) =>
    Array.from(paragraphsIn(now.main.blocks, { boxes: true })).find((p) => /Boxed/.test(textOf(p.runs)));
  const written = changeParagraph(doc, inBox(doc)?.key ?? 0, (p) => ({ ...p, runs: shout(p.runs) }));
  // The first paragraph of the body holds the drawing itself, unlike the paragraph edited above,
  // which lies inside the box.
  const [anchor] = paragraphsIn(written.main.blocks);
  const moved = changeParagraph(written, anchor?.key ?? 0, (p) => ({
    ...p,
    runs: p.runs.map((item) => {
      if (item.t !== 'drawing' || !item.float) return item;
      // Only the vertical position, the wrapping and the layer change. The horizontal position is
      // left alone and is expected back as it was, centred on the margin.
      const float = { ...item.float, behind: true, wrap: 'square' as const, y: { from: 'page', at: 50 } };
      return edited(item, { float });
    }),
  }));
  const again = readDocument(await openFile(await savedFile(moved)));
  const drawing = Array.from(paragraphsIn(again.main.blocks))[0]?.runs.find(({ t }) => t === 'drawing');
  expect(drawing).toMatchObject({
    float: { behind: true, wrap: 'square', x: { from: 'margin', align: 'center' }, y: { from: 'page', at: 50 } },
  });
  // Must be gone from both branches, the drawing and its fallback.
  expect(mainText(await saveDocument(moved, 'docx'))).not.toContain('Boxed');
  expect(mainText(await saveDocument(moved, 'docx'))).toContain('CHANGED words');
});

test('a new chart is saved in a text, and so is what is changed in it later', async () => {
  const doc = readDocument(await openFile(await letterFile()));
  const chart = sample();
  // The empty part name marks a chart that is not yet in any file. Saving has to create one.
  const object = { kind: 'chart', id: '9', name: 'Chart', x: 0, y: 0, w: 300, h: 200, part: '', chart } as const;
  const [{ key }] = Array.from(paragraphsIn(doc.main.blocks)) as [Paragraph];
  // Shared by saved and change below: each takes the current document and leaves its result here,
  // so the order of the calls matters.
  let now = changeParagraph(doc, key, (p) => ({ ...p, runs: [{ t: 'drawing', object, rPr: {} }, ...p.runs] }));

  // Swaps the document for the one read back from the file, so later changes act on a chart that
  // has a part. Returns that part's text.
  async function saved(): Promise<string | null | undefined> {
    now = readDocument(await openFile(await savedFile(now)));
    const item = Array.from(paragraphsIn(now.main.blocks))[0]?.runs.find(({ t }) => t === 'drawing');
    const part = item?.t === 'drawing' && item.object.kind === 'chart' ? item.object.part : '';
    return now.source.pkg?.text(part);
  }
  // The chart sits inside an object inside an item, and each of the two is passed through edited
  // in turn.
  function change(chart: ChartRecord): void {
    const [first] = paragraphsIn(now.main.blocks);
    const runs = first?.runs.map((item) =>
      item.t === 'drawing' ? edited(item, { object: edited(item.object, { chart }) }) : item,
    );
    now = changeParagraph(now, first?.key ?? 0, (p) => ({ ...p, runs: runs ?? [] }));
  }

  // 4.3 is one of the sample's own values.
  expect(await saved()).toContain('<c:v>4.3</c:v>');
  const series = chart.series.map((one) => ({ ...one, vals: [77, 1, 2, 3] }));
  change({ ...chart, series });
  expect(await saved()).toContain('<c:v>77</c:v>');
  // With the same data, the workbook inside stays the one that it was.
  change({ ...chart, series, legend: 't' });
  expect(await saved()).toContain('<c:legendPos val="t"/>');
  // A copy has its own, so that a change of one is none of the other.
  const blocks = [...now.main.blocks, ...copyOf(now, now.main.blocks.slice(0, 1))];
  // The names must end right after the folder, so the relationship files in the subfolders are not
  // counted.
  const partsOf = async (saved: Doc) =>
    (await openFile(await savedFile(saved))).names.filter((name) => /\/(?:charts|embeddings)\/[^/]*$/.test(name));
  // Two charts with a workbook each make four.
  expect(await partsOf({ ...now, main: edited(now.main, { blocks }) })).toHaveLength(4);
  // Another document gets the one that is pasted, and nothing beside it: no data that have been replaced either.
  const other = readDocument(await openFile(await letterFile()));
  const at = { key: other.main.blocks[0]?.key ?? 0, o: 0 };
  // A function and not a value, because "now" is changed between the two calls.
  const pasted = () => partsOf(pasteAt({ doc: other, at }, now, now.main.blocks.slice(0, 1)).doc);
  expect(await pasted()).toHaveLength(2);
  // Puts the first data back without saving, so the document in hand has both a workbook that was
  // read and data that replace it. The count below must still be one chart and one workbook.
  change(chart);
  expect(await pasted()).toHaveLength(2);
});

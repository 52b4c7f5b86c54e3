/*
 * Checks saving from end to end on a tiny package: lines are read from the main part, changed as
 * records, turned into text edits, saved, and compared with the input files. The helpers stand in
 * for an app, with openLines as its reader, write1 as its writer and save as its save command. The
 * tests cover untouched and restored content, lists that gain, lose or reorder items, and the
 * deletion of a part that others link to.
 */
import { expect, test } from 'vitest';
import { formats } from '../package/formats.ts';
import { NS } from '../package/namespaces.ts';
import { buildPackage, open, type SourcePackage } from '../package/source-package.ts';
import { parse, patch, placed } from '../package/source-text.ts';
import type { XmlElement } from '../package/xml-tree.ts';
import { encode, write } from '../package/zip.ts';
import { basisOf, editedFrom, originOf, readFrom, xmlOf } from './origins.ts';
import { type ListPlace, replaceList } from './replace-list.ts';
import { type DocumentPart, savePackage } from './save-package.ts';

interface Line {
  text: string;
}

const REL = `xmlns:r="${NS.rel}"`;
/**
 * Ids follow the order of the targets, so p3.xml is rId3 for the main part but rId1 for p2.xml.
 */
const rels = (...targets: string[]) =>
  `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${targets
    .map((target, i) => `<Relationship Id="rId${i + 1}" Type="${NS.rel}/slide" Target="${target}"/>`)
    .join('')}</Relationships>`;

/** Lines in a main part, and three pages; the second leads to the third. */
const FILES: Record<string, string> = {
  '[Content_Types].xml':
    '<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/></Types>',
  '_rels/.rels': `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="rId1" Type="${NS.rel}/officeDocument" Target="main.xml"/></Relationships>`,
  'main.xml': `<?xml version="1.0"?>\n<!-- a --><doc ${REL}>\n <l k="1">one</l>\n <!-- b -->\n <l>two</l>\n <l>three</l>\n <page r:id="rId1"/><page r:id="rId2"/><page r:id="rId3"/>\n</doc>\n`,
  '_rels/main.xml.rels': rels('p1.xml', 'p2.xml', 'p3.xml'),
  'p1.xml': '<p  odd = "1"/>',
  'p2.xml': `<p ${REL}><text>see<click r:id="rId1"/></text></p>`,
  '_rels/p2.xml.rels': rels('p3.xml'),
  'p3.xml': '<p/>',
};

/**
 * Each call parses again and makes new records. Records from an earlier call still work in a later
 * save, because replaceList matches them by equal part text and start offset, not by identity.
 */
function openLines(pkg: SourcePackage): { place: ListPlace; lines: Line[]; pages: XmlElement[] } {
  const text = pkg.text('main.xml') ?? '';
  const root = parse(text);
  const elements = root.children.filter(({ localName }) => localName === 'l');
  const lines = elements.map((element) => readFrom({ text: element.textContent }, element));
  const items = lines.flatMap((line) => originOf(line) ?? []);
  const pages = root.children.filter(({ localName }) => localName === 'page');
  return { place: { text, items, start: placed(root).openEnd }, lines, pages };
}

/**
 * An untouched line gives its own old text. An edited one swaps only the characters between the
 * tags, so attributes such as k="1" survive, and a line without a basis gets a bare element.
 */
const write1 = (line: Line) =>
  xmlOf(line, ({ text }, old) => (old ? old.replace(/>[^<]*</, `>${text}<`) : `<l>${text}</l>`));

function save(pkg: SourcePackage, lines: readonly Line[], removed: string[] = []): Record<string, string> {
  const { place, pages } = openLines(pkg);
  // Takes as many pages from the end as there are removed parts: one removed part gives slice(2),
  // the third page. The removed parts must therefore be the last ones, in line with the order of
  // the pages.
  const pageEdits = pages.slice(3 - removed.length).map((page) => ({ ...placed(page), value: '' }));
  const edits = [...replaceList(place, lines, write1), ...(removed.length > 0 ? pageEdits : [])];
  // With no edits the part counts as unchanged, so savePackage carries it over without calling
  // write.
  const main: DocumentPart = {
    name: 'main.xml',
    source: 'main.xml',
    changed: edits.length > 0,
    write: () => patch(place.text, edits),
  };
  const result = savePackage({ pkg, doc: {}, format: formats.pptx!, parts: [main], removed });
  return Object.fromEntries(
    result.files.map(({ name, data }) => [name, typeof data === 'string' ? data : new TextDecoder().decode(data)]),
  );
}

const source = () => buildPackage(new Map(Object.entries(FILES).map(([name, text]) => [name, encode(text)])));
/** The package's own lists may be laid out anew. */
const changedIn = (files: Record<string, string>) =>
  Object.keys({ ...FILES, ...files }).filter((name) => !/Types|\.rels$/.test(name) && files[name] !== FILES[name]);

// An edit of an edit still has the text first read as its basis. Putting the old record back
// leaves no edit at all, so even the main part comes out the same.
test('what was not changed, or was changed back, is written byte for byte', () => {
  const pkg = source();
  const { lines } = openLines(pkg);
  expect(changedIn(save(pkg, lines))).toEqual([]);
  const edited = editedFrom({ text: 'TWO' }, lines[1]!);
  expect(basisOf(editedFrom({ text: 'x' }, edited))).toBe('<l>two</l>');
  const changed = save(pkg, lines.with(1, edited));
  expect(changedIn(changed)).toEqual(['main.xml']);
  expect(changed['main.xml']).toBe(FILES['main.xml']!.replace('two', 'TWO'));
  expect(changedIn(save(pkg, lines.with(1, edited).with(1, lines[1]!)))).toEqual([]);
});

// White space around items is not part of them, so a line taken out leaves its indentation behind.
// In the moved case the old positions are 2, 0, 1; the longest ascending run is 0, 1, so only
// "three" is written anew, right behind the root's opening tag, and its old place is emptied.
test.each<[string, (lines: Line[]) => Line[], string]>([
  [
    'added at the front',
    (lines) => [{ text: 'new' }, ...lines],
    '<doc R><l>new</l>\n <l k="1">one</l>\n <!-- b -->\n <l>two</l>\n <l>three</l>\n',
  ],
  ['taken out', ([, ...lines]) => lines, '<doc R>\n \n <!-- b -->\n <l>two</l>\n <l>three</l>\n'],
  ['moved', ([a, b, c]) => [c!, a!, b!], '<doc R><l>three</l>\n <l k="1">one</l>\n <!-- b -->\n <l>two</l>\n \n'],
])('only lines that were %s differ', (_, change, expected) => {
  const pkg = source();
  const main = save(pkg, change(openLines(pkg).lines))['main.xml'];
  expect(main?.replace(` ${REL}`, ' R')).toContain(expected);
});

// The main part loses its page through the edit in save, while p2.xml is not handed over at all:
// savePackage finds its link to p3.xml by itself and drops the childless click element. Reopening
// the archive checks that no relationship or part list was left inconsistent.
test('a part that led to a deleted one is written without the link, and the rest as it was', async () => {
  const pkg = source();
  const files = save(pkg, openLines(pkg).lines, ['p3.xml']);
  expect(changedIn(files).sort()).toEqual(['main.xml', 'p2.xml', 'p3.xml']);
  expect(files['p2.xml']).toBe(`<p ${REL}><text>see</text></p>`);
  expect(files['p3.xml']).toBeUndefined();
  expect(files['_rels/main.xml.rels']).not.toContain('p3.xml');
  const archive = await write(Object.entries(files).map(([name, data]) => ({ name, data })));
  const again = await open(new Uint8Array(await archive.arrayBuffer()));
  expect(again.problems()).toEqual([]);
});

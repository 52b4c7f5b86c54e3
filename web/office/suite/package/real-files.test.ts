/*
 * Saves real office files through the package layer and checks the result twice: by reading the
 * saved package again, and by comparing pages drawn from it with pages drawn from the source. A
 * file travels from `openFile` through an output session, which takes the changed parts, to
 * `saveAs`, which ends the session and zips what it gives. The saved file is then opened anew, so
 * the checks see what was really written and not what the session still holds. Page pictures come
 * from a conversion to PDF followed by `pdftoppm`.
 */
import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { tempDir } from '../../../../test/support/home.ts';
import { convertOffice } from '../../../../test/support/libreoffice.ts';
import { needs } from '../../../../test/support/needs.ts';
import { deckFile, letterFile, plainWorkbookFile, workbookFile } from '../../../../test/support/office-files.ts';
import { duplicate } from './duplicate.ts';
import { fragment } from './fragment.ts';
import { KNOWN_NS, NS } from './namespaces.ts';
import { output, type OutputSession } from './output.ts';
import { open, type SourcePackage } from './source-package.ts';
import { parse } from './source-text.ts';
import { strictXML } from './strict.ts';
import { write } from './zip.ts';

// The page checks convert with soffice and draw with poppler's `pdftoppm`, so the outside programs
// are asked for before a test starts.
beforeEach((context) => needs(context, 'soffice', 'openpyxl', 'poppler'));

const openFile = async (file: string) => open(readFileSync(file));

/**
 * Takes the session's files at the moment of the call, so parts must be put before it; a later
 * `put` would not reach the written file.
 */
async function saveAs(file: string, { finish }: OutputSession): Promise<string> {
  writeFileSync(file, new Uint8Array(await (await write(finish().files)).arrayBuffer()));
  return file;
}

/** The pages of a PDF as pictures. */
function pagesOf(pdf: string): string[] {
  // Whatever lies in this folder is read back as a page, so it must hold nothing but the output of
  // this one run.
  const dir = tempDir();
  // `pdftoppm` pads page numbers with zeros to equal length, so the plain text sort below gives
  // page order even from page 10 on.
  execFileSync('pdftoppm', ['-r', '50', '-png', pdf, join(dir, 'page')]);
  return readdirSync(dir)
    .sort()
    .map((page) => readFileSync(join(dir, page), 'base64'));
}

/** Saves with a comment at the end of the main part, which nobody sees. */
async function saveAgain(file: string): Promise<string> {
  const pkg = await openFile(file);
  const session = output(pkg);
  const main = pkg.main!;
  session.bind(main, main);
  // The pattern finds the last closing tag, and `$&` puts it back behind the comment:
  // `</w:body></w:document>` becomes `</w:body><!-- changed --></w:document>`. The comment thus
  // stays inside the root element, and the part's bytes really change.
  session.put(main, pkg.text(main)!.replace(/<\/[^<]*$/, '<!-- changed -->$&'));
  return saveAs(join(tempDir(), `again-${basename(file)}`), session);
}

test('files of other programs come back as they were but for the part that changed', async () => {
  const made = [await letterFile(), await deckFile(), await workbookFile(), plainWorkbookFile()];
  // The position of a format picks its source, so letter, deck and workbook must stay first and in
  // this order; the plain workbook at position 3 is not converted.
  const rewritten = await Promise.all(['docx', 'pptx', 'xlsx'].map((format, at) => convertOffice([made[at]!], format)));
  const files = [
    ...made,
    ...rewritten.flat().map((file) => {
      // The prefix tells these files from the made ones, as the names in failure messages are
      // built from the base name.
      const renamed = join(tempDir(), `office-${basename(file)}`);
      writeFileSync(renamed, readFileSync(file));
      return renamed;
    }),
  ];
  const saved = await Promise.all(files.map(saveAgain));

  for (const [at, file] of files.entries()) {
    const [before, after] = [await openFile(file), await openFile(saved[at]!)];
    // These parts may differ in their bytes after a save, as may the main part's own
    // relationships, such as `word/_rels/document.xml.rels` for `word/document.xml`.
    const written = ['[Content_Types].xml', '_rels/.rels', before.main];
    const lists = before.names.filter((name) => name.endsWith('.rels') && name.includes(basename(before.main!)));
    // A part missing from the saved file is compared with an empty buffer, so a lost part that had
    // content counts as changed.
    const changed = before.names.filter(
      (name) => !Buffer.from(before.bytes(name)!).equals(after.bytes(name) ?? Buffer.alloc(0)),
    );
    // The file name stands on both sides so that a failure shows which file it was.
    expect([basename(file), changed.filter((name) => ![...written, ...lists].includes(name))]).toEqual([
      basename(file),
      [],
    ]);
    // The list of relationships may be written anew, but it has to read the same, ids and order
    // included.
    expect(after.rels(before.main!)).toEqual(before.rels(before.main!));
  }
  // One conversion serves both halves, originals first. With seven files, the pages at 0 belong
  // with those at 7.
  const pages = (await convertOffice([...files, ...saved], 'pdf')).map(pagesOf);
  for (const [at, file] of files.entries()) {
    expect([basename(file), pages[at + files.length]]).toEqual([basename(file), pages[at]]);
  }
});

test('what was made Strict comes back Transitional', async () => {
  const pkg = await openFile(await letterFile());
  const files = pkg.names.map((name) => ({
    name,
    data: /\.(?:xml|rels)$/.test(name) ? strictXML(pkg.text(name)!) : pkg.bytes(name)!,
  }));
  const strict = await open(new Uint8Array(await (await write(files)).arrayBuffer()));
  // Without this check the test would also pass if `strictXML` changed nothing.
  expect(strict.text(pkg.main!)).not.toBe(pkg.text(pkg.main!));
  // No part is put here, so the way back to Transitional has to come from saving alone.
  const again = await openFile(await saveAs(join(tempDir(), 'again.docx'), output(strict)));
  for (const name of pkg.names.filter((part) => part.endsWith('.xml') && part !== '[Content_Types].xml')) {
    expect([name, again.text(name)]).toEqual([name, pkg.text(name)]);
  }
});

const SLIDE = 'ppt/slides/slide1.xml';
const COMMENTS = `<p:cmLst xmlns:p="${NS.p}"><p:cm authorId="0" idx="1"><p:pos x="9" y="9"/><p:text>Why?</p:text></p:cm></p:cmLst>`;

/** The deck with a connector between its text and its chart, and a comment. */
async function commentedDeck(): Promise<string> {
  const pkg = await openFile(await deckFile());
  const session = output(pkg);
  session.bind(SLIDE, SLIDE);
  session.rels(SLIDE).add(`${NS.rel}/comments`, '../comments/comment1.xml');
  session.put(
    'ppt/comments/comment1.xml',
    COMMENTS,
    'application/vnd.openxmlformats-officedocument.presentationml.comments+xml',
  );
  // The first `p:cNvPr` in document order belongs to the shape tree itself, so it is skipped; the
  // next two are the objects that the connector joins.
  const [first, second] = parse(pkg.text(SLIDE)!)
    .getElementsByTagName('p:cNvPr')
    .slice(1)
    .map((shape) => shape.getAttribute('id'));
  // The ends name shapes by id, so a copy that renumbers the shapes must renumber the ends as
  // well. The line is 50000 EMU wide, about 3.9 points, which makes nearly 3 pixels at the 50 dpi
  // of `pagesOf`.
  const connector =
    `<p:cxnSp><p:nvCxnSpPr><p:cNvPr id="77" name="Connector"/><p:cNvCxnSpPr><a:stCxn id="${first}" idx="2"/>` +
    `<a:endCxn id="${second}" idx="0"/></p:cNvCxnSpPr><p:nvPr/></p:nvCxnSpPr><p:spPr><a:xfrm><a:off x="900000" y="900000"/><a:ext cx="900000" cy="900000"/></a:xfrm><a:prstGeom prst="line"/>` +
    '<a:ln w="50000"><a:solidFill><a:srgbClr val="FF0000"/></a:solidFill></a:ln></p:spPr></p:cxnSp>';
  session.put(SLIDE, pkg.text(SLIDE)!.replace('</p:spTree>', `${connector}$&`));
  return saveAs(join(tempDir(), 'from.pptx'), session);
}

/** Puts a copy of the slide at the end of the deck that is being saved. */
function copySlide(from: SourcePackage, into: SourcePackage, session: OutputSession): string {
  const { writer, part, rels, put } = session;
  // The number comes from the count of parts written so far, so the two copies get different names
  // only because the first one adds parts before the second begins.
  const name = part(SLIDE.replace('slide1', `copy${writer.parts.size}`));
  const tree = from.xml(SLIDE)!.getElementsByTagName('p:spTree')[0]!;
  // The connector refers to its siblings by id, so the children go to `duplicate` in one call and
  // not one by one.
  const objects = tree.children.map((element) => fragment(element, { pkg: from, part: SLIDE }));
  const content = duplicate(objects).map((object) => writer.emit(object, name));
  put(
    name,
    `<p:sld xmlns:p="${NS.p}" xmlns:a="${NS.a}" xmlns:r="${KNOWN_NS.r}"><p:cSld><p:spTree>${content.join('')}` +
      '</p:spTree></p:cSld></p:sld>',
    from.type(SLIDE),
  );
  // The layout is that of the receiving deck's own first slide; the source's layout is not brought
  // along.
  const [layout] = into.rels(SLIDE).filter(({ type }) => type?.endsWith('/slideLayout'));
  writer.keepRel(name, { ...layout!, source: into.id, owner: SLIDE });
  const comments = from.rels(SLIDE).find(({ type }) => type?.endsWith('/comments'))!;
  const copied = writer.copyPart(from, comments.part!, writer.name('ppt/comments', 'comment', 'xml'));
  // The leading "/" makes the target count from the package root, whatever folder the slide lies
  // in.
  rels(name).list.add(comments.type!, `/${copied}`);
  const id = rels(into.main!).add(`${NS.rel}/slide`, `/${name}`);
  return `<p:sldId id="${writer.ids.fresh('presentation', 'sldId')}" r:id="${id}"/>`;
}

test('a slide can be copied into another deck, twice', async () => {
  const source = await commentedDeck();
  const [from, into] = [await openFile(source), await openFile(await deckFile())];
  const session = output(into);
  const main = into.main!;
  session.bind(main, main);
  // Both copies are made before the main part is put, as its new text needs the entries that they
  // return.
  const added = [copySlide(from, into, session), copySlide(from, into, session)].join('');
  session.put(main, into.text(main)!.replace('</p:sldIdLst>', `${added}$&`));
  const file = await saveAs(join(tempDir(), 'copied.pptx'), session);

  const copied = await openFile(file);
  const idsOf = (part: string, tag: string) =>
    copied
      .xml(part)!
      .getElementsByTagName(tag)
      .map((element) => element.getAttribute('id'));
  const slides = copied.rels(main).filter(({ type }) => type?.endsWith('/slide'));
  // Two slides of the deck itself and two copies.
  expect(slides).toHaveLength(4);
  expect(new Set(idsOf(main, 'p:sldId')).size).toBe(4);
  for (const { part } of slides) {
    const ids = idsOf(part!, 'p:cNvPr');
    expect(new Set(ids).size).toBe(ids.length);
    // A connector end must name a shape on its own slide, not the id which that shape had in the
    // source.
    for (const end of [...idsOf(part!, 'a:stCxn'), ...idsOf(part!, 'a:endCxn')]) expect(ids).toContain(end);
  }
  const [copies, originals] = (await convertOffice([file, source], 'pdf')).map(pagesOf);
  expect(copies!.slice(2)).toEqual([originals![0], originals![0]]);
  // The receiving deck's first slide has no connector, so its page must differ; this shows that
  // the pictures can tell the slides apart.
  expect(copies![0]).not.toBe(originals![0]);
});

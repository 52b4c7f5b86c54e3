/*
 * Checks whole saves by building small packages in memory, running them through output, and mostly
 * opening the result again to read it as a document. The helper openDocument makes the source, and
 * save binds the main part, lets a test do its own work, writes the main part and returns the
 * reopened package with its losses and relationship ids. The first two groups cover what is
 * carried over and what the app writes. The last one emits fragments of a slide through a writer
 * and looks at ids, references and pictures.
 */
import { describe, expect, test } from 'vitest';
import { archive, relationships, XMLNS } from '../../../../test/support/office-package.ts';
import { duplicate } from './duplicate.ts';
import { formats } from './formats.ts';
import { fragment } from './fragment.ts';
import type { LossDocument } from './losses.ts';
import { NS, STRICT_ROOT } from './namespaces.ts';
import { output, type OutputOptions, type OutputSession } from './output.ts';
import { reportFeatures } from './report-features.ts';
import { open, type SourcePackage } from './source-package.ts';
import { parse } from './source-text.ts';
import { exportParts, importParts, remapSources } from './transfer.ts';
import type { PackageOutput } from './writer.ts';
import { write } from './zip.ts';

const MAIN = 'word/document.xml';
const RELS = 'word/_rels/document.xml.rels';
const SIGNATURE = `${NS.pkg}/digital-signature/origin`;
const document = (content: string) => `<?xml version="1.0"?>\r\n<w:document ${XMLNS}>${content}</w:document>`;

/** A document with these relationships of its main part, and the parts that they lead to. */
async function openDocument(
  links: Parameters<typeof relationships>[0],
  parts: Record<string, string> = {},
  root: Parameters<typeof relationships>[0] = {},
): Promise<SourcePackage> {
  // The package list and the main part's list come from the arguments, so a test states only the
  // links that matter to it.
  const lists = {
    '_rels/.rels': relationships({ rId1: ['officeDocument', MAIN], ...root }),
    [RELS]: relationships(links),
  };
  // The given parts are spread last, so a test that passes its own text for the main part replaces
  // the default paragraph.
  return open(await archive({ ...lists, [MAIN]: document('<w:p/>'), ...parts }, { [MAIN]: formats.docx!.contentType }));
}

/**
 * Goes through real zip bytes, so the assertions see what a reader of the saved file would see,
 * not the writer's state.
 */
const reopen = async ({ files }: PackageOutput) => open(new Uint8Array(await (await write(files)).arrayBuffer()));

/** Saves the document with its main part written anew, and opens the result. */
async function save(pkg: SourcePackage, options: OutputOptions = {}, work?: (session: OutputSession) => void) {
  // The writer's losses are collected on this object, which is why it is read only after finish
  // has run.
  const doc: LossDocument = {};
  const session = output(pkg, { doc, ...options });
  // Binding comes before the test's work, because a relationship builder fixes its owner's output
  // name and source when it is created.
  session.bind(MAIN, MAIN);
  work?.(session);
  session.put(MAIN, document('<w:p w:new="1"/>'));
  const saved = await reopen(session.finish());
  return { saved, losses: doc.losses ?? [], ids: saved.rels(MAIN).map(({ id, target }) => [id, target]) };
}

describe('what an app leaves alone', () => {
  test('goes over as it was, down to the ids and targets', async () => {
    const links = {
      rId7: ['image', './media/a.png'],
      rId3: ['header', 'header1.xml'],
      rId4: ['x', 'h:a', 'External'],
    } as const;
    const pkg = await openDocument(links as never, {
      'word/media/a.png': 'x',
      'word/header1.xml': '<header  a = "1"/>',
      'word/_rels/header1.xml.rels': relationships({ x: ['image', 'media/a.png'] }).replace('><', '>\n<'),
      'word/lost.xml': '<lost/>',
    });
    const { saved, losses, ids } = await save(pkg);
    // These lists are produced anew by each save, so they are left out of the comparison of texts.
    // The header's own list is not among them: with its added line break it must come back
    // character for character.
    const lists = ['[Content_Types].xml', '_rels/.rels', RELS];
    for (const name of pkg.names.filter((part) => ![...lists, MAIN, 'word/lost.xml'].includes(part))) {
      expect([name, saved.text(name)]).toEqual([name, pkg.text(name)]);
    }
    expect(saved.text(MAIN)).toContain('<w:p w:new="1"/>');
    expect(ids).toEqual([
      ['rId7', './media/a.png'],
      ['rId3', 'header1.xml'],
      ['rId4', 'h:a'],
    ]);
    // No relationship leads to this part, so it isn't carried. The loss is recorded, but without
    // asking for the user's attention.
    expect(losses).toMatchObject([{ where: 'word/lost.xml', notify: false, phase: 'save' }]);
  });

  test('may refer to parts that are missing, or written with other letters', async () => {
    const pkg = await openDocument(
      {
        rId1: ['image', 'NULL'],
        rId2: ['image', 'media/A.PNG'],
        rId3: ['image', '../../../x'],
        rId4: ['header', 'header1.xml'],
      },
      {
        'word/media/a.png': 'x',
        'word/header1.xml': '<header/>',
        'word/_rels/header1.xml.rels': relationships({ rId1: ['image', 'media/gone.png'] }),
      },
    );
    const { saved, losses, ids } = await save(pkg, {}, ({ part }) => {
      // The target NULL resolves to word/NULL, which the package lacks. Its name stays reserved,
      // or a new part of that name would suddenly fill the dangling link.
      expect(part('word/NULL')).not.toBe('word/NULL');
    });
    expect(ids).toEqual([
      ['rId1', 'NULL'],
      ['rId2', 'media/A.PNG'],
      ['rId3', '../../../x'],
      ['rId4', 'header1.xml'],
    ]);
    // The link says media/A.PNG and the part is media/a.png. The picture is still found and
    // carried, and neither the odd spelling nor the dangling links count as losses.
    expect([saved.has('word/media/a.png'), losses]).toEqual([true, []]);
  });

  test('loses its signature, and says so', async () => {
    const pkg = await openDocument({}, { 'sig/origin.xml': '<a/>' }, { rId9: [SIGNATURE, 'sig/origin.xml'] });
    const { saved, losses } = await save(pkg);
    // Only the link to the main document is left at the package level, as rId9 led to the
    // signature.
    expect(saved.rels('')).toHaveLength(1);
    expect(losses.filter(({ notify }) => notify)).toMatchObject([{ what: expect.stringContaining('signature') }]);
  });

  test('cannot be kept without what the app deleted, and says so', async () => {
    const pkg = await openDocument(
      { rId1: ['header', 'header1.xml'], rId2: ['image', 'a.png'] },
      {
        'word/header1.xml': '<a/>',
        'word/_rels/header1.xml.rels': relationships({ r: ['image', 'a.png'] }),
        'word/a.png': 'x',
      },
    );
    // The header needs the same picture as the main part, so omitting the picture takes the header
    // along. Both links of the main part disappear, yet it gets a single loss entry, the one that
    // names the deleted dependency.
    const { saved, losses } = await save(pkg, {}, ({ writer }) => writer.omit('word/a.png', 'The picture is gone.'));
    expect(saved.rels(MAIN)).toEqual([]);
    expect(losses).toMatchObject([
      { where: 'word/a.png', what: 'The picture is gone.' },
      {
        where: MAIN,
        notify: true,
        what: expect.stringMatching(/could not be retained.*deleted dependency word\/a.png/),
      },
      { where: 'word/header1.xml' },
    ]);
  });

  test('keeps its macros only in a format that can hold them', async () => {
    const pkg = await openDocument({ rId1: ['vbaProject', 'vbaProject.xml'] }, { 'word/vbaProject.xml': '<a/>' });
    // The part is recognised by its relationship type and not by its name, which here ends in .xml
    // like an ordinary part.
    expect((await save(pkg, { format: formats.docm })).saved.has('word/vbaProject.xml')).toBe(true);
    const { saved, losses } = await save(pkg, { format: formats.docx });
    expect([saved.has('word/vbaProject.xml'), saved.rels(MAIN)]).toEqual([false, []]);
    expect(losses).toMatchObject([{ notify: true, what: expect.stringContaining('Macros will be removed') }]);
  });

  test('becomes Transitional, and says so', async () => {
    const strict = `<a xmlns="${STRICT_ROOT}wordprocessingml/main"/>`;
    const pkg = await openDocument({ rId1: ['header', 'h.xml'] }, { 'word/h.xml': strict });
    const { saved, losses } = await save(pkg);
    // The app never touched this header, so the change of namespace happens while the part is
    // being carried over.
    expect(saved.text('word/h.xml')).toBe(`<a xmlns="${NS.w}"/>`);
    expect(losses).toMatchObject([{ id: 'ooxml:strict-to-transitional' }]);
  });
});

describe('what an app writes', () => {
  test('takes names that are free, and ids that it had', async () => {
    const pkg = await openDocument(
      { rId5: ['image', 'media/Image1.png'], rId6: ['x', 'https://a.test/', 'External'] },
      { 'word/media/Image1.png': 'A', 'word/media/image1.png': 'b' },
    );
    // Because consumes answers true for each source relationship, finish adds none of them back,
    // and the ids below come from the calls to add alone.
    const { saved, ids } = await save(pkg, { consumes: () => true }, ({ bind, part, put, rels }) => {
      // Image1.png and image1.png differ only in case, so neither may keep its name. The bound one
      // loses its digit and is numbered anew as Image2.png, and the unbound working name then gets
      // image3.png.
      bind('picture', 'word/media/Image1.png', 'opaque');
      expect([part('picture'), part('word/media/image1.png'), part('notes'), part(RELS)]).toEqual([
        'word/media/Image2.png',
        'word/media/image3.png',
        'notes',
        RELS,
      ]);
      // The binding is opaque, so this text is dropped and the bytes of Image1.png, the letter A,
      // are carried instead.
      put('picture', 'unused');
      put('word/media/image1.png', 'new', 'image/png');
      const { add } = rels(MAIN);
      // The working name picture leads to Image2.png, whose source is Image1.png, and that was the
      // target of rId5. The old id therefore returns although the part has a new name.
      const picture = add(`${NS.rel}/image`, '/picture');
      expect(picture).toBe('rId5');
      expect(add(`${NS.rel}/x`, 'https://a.test/', true)).toBe('rId6');
      // The source had no relationship to the part that now becomes image3.png, so the next number
      // after rId6 is used. The function below gets rId8 for the same target, as no earlier id is
      // looked up for it.
      expect(add(`${NS.rel}/image`, 'media/image1.png')).toBe('rId7');
      expect(add(`${NS.rel}/image`, () => 'media/image1.png')).toBe('rId8');
      // The app has already asked for a builder for the main part, so the text of this list isn't
      // even parsed.
      put(RELS, 'ignored');
      // The package's own link to the main document counts as consumed too, so it must be added
      // here for the saved file to have a main part.
      rels('').add(`${NS.rel}/officeDocument`, MAIN);
    });
    expect(ids).toEqual([
      ['rId5', 'media/Image2.png'],
      ['rId6', 'https://a.test/'],
      ['rId7', 'media/image3.png'],
      ['rId8', 'media/image3.png'],
    ]);
    expect([saved.text('word/media/Image2.png'), saved.text('word/media/image3.png')]).toEqual(['A', 'new']);
    expect(saved.main).toBe(MAIN);
  });

  test('can be a picture under the name of one that is missing', async () => {
    const pkg = await openDocument({ rId1: ['image', 'a.png'] });
    const { saved, ids } = await save(pkg, {}, ({ rels, put }) => {
      // The old link rId1 still points at a.png, so the new picture has to move to a1.png and
      // can't pose as the missing one.
      put('word/a.png', 'new', 'image/png');
      rels(MAIN).add(`${NS.rel}/image`, 'a.png');
    });
    // The app's relationship comes first, since the source's own are added only in finish. It
    // doesn't take rId1, which the dangling link keeps.
    expect(ids).toEqual([
      ['rId2', 'a1.png'],
      ['rId1', 'a.png'],
    ]);
    expect(saved.text('word/a1.png')).toBe('new');
  });

  test('can be merged into the old text', async () => {
    const old = '<?xml version="1.0" encoding="UTF-16"?>\n<body>old</body><!-- end -->';
    const pkg = await openDocument({}, { [MAIN]: old });
    // The vertical tab is a character that XML 1.0 forbids, and the saved text must come out
    // without it.
    const session = output(pkg, { merge: (_name, _source, data) => String(data).replace('new', '\vnewer') });
    session.bind('main', MAIN, 'merged');
    session.put('main', '<body>new</body>');
    const text = (await reopen(session.finish())).text(MAIN);
    // The declaration and the trailing comment survive from the old text, with the encoding now
    // naming UTF-8, while the body comes from the merge.
    expect(text).toBe('<?xml version="1.0" encoding="UTF-8"?>\n<body>newer</body><!-- end -->');
  });

  test('replaces an opaque part that cannot be carried, if it can', async () => {
    const pkg = await openDocument(
      { rId1: ['header', 'h.xml'] },
      { 'word/h.xml': '<old/>', 'word/_rels/h.xml.rels': relationships({ r: ['x', 'i.xml'] }), 'word/i.xml': '<a/>' },
    );
    // The header depends on word/i.xml, so omitting that part first makes it impossible to carry
    // the header as it was.
    const work = ({ writer, bind, put }: OutputSession) => {
      writer.omit('word/i.xml', 'Gone.');
      bind('header', 'word/h.xml', 'opaque');
      put('header', '<unused/>');
    };
    // Without a convert option the error leaves put and ends the save. With one, its replacement
    // is written, and the app's unused text is in neither result.
    await expect(save(pkg, {}, work)).rejects.toThrow('Cannot preserve word/h.xml: deleted dependency word/i.xml');
    const { saved, losses } = await save(pkg, { convert: () => '<new/>' }, work);
    expect(saved.text('word/h.xml')).toBe('<new/>');
    expect(losses).toContainEqual(expect.objectContaining({ id: 'converted-part:word/h.xml', action: 'conversion' }));
  });

  test('is checked before it counts as saved', () => {
    const session = output(null);
    session.put('a.bin', 'x');
    expect(() => session.finish()).toThrow('Missing content type for a.bin');
    // A failed finish doesn't close the session: the same part is put again with a type, and the
    // next attempt gets past it.
    session.put('a.bin', 'x', 'a/b');
    // The extensions bin and BIN count as one but have two content types, so no default can serve
    // both and each part needs an override.
    session.put('b.BIN', 'x', 'c/d');
    const types = String(session.finish().files.at(-1)!.data);
    expect(types).not.toContain('Extension="bin"');
    expect(types).toContain('<Override PartName="/b.BIN" ContentType="c/d"/>');
    // Adding a link to a part that isn't written yet is allowed, and only finish finds that
    // none.xml never came.
    session.rels('a.bin').add('x', 'none.xml');
    expect(() => session.finish()).toThrow('Unwritten relationship target: none.xml from a.bin');
    expect(() => session.writer.put('a', null)).toThrow('No bytes for a');
  });

  test('is compared with what was read', async () => {
    const pkg = await openDocument({}, { [MAIN]: document('<w:c/><w:c/><w:c/>') });
    const { losses } = await save(pkg, {
      audit: (writer) =>
        reportFeatures(writer, {
          // The source has three c elements and the new main part has none, so the report gives
          // one entry with the count 3.
          accepts: ({ localName }) => localName === 'document',
          classify: ({ localName }) => (localName === 'c' ? 'comments' : null),
          labels: { comments: { text: 'Comments', notify: true } },
        }),
    });
    expect(losses).toMatchObject([{ id: `content:${MAIN}:comments`, what: 'Comments (3).', notify: true }]);
  });
});

describe('copied objects', () => {
  const SLIDE = 'ppt/slides/slide1.xml';
  // The connector has id 3 and starts at shape 2, so a copy is right only if the reference changes
  // together with the shape's id.
  const shapes =
    '<p:sp><p:cNvPr id="2"/><a:blip r:embed="rId1"/></p:sp><p:cxnSp><p:cNvPr id="3"/><a:stCxn id="2"/></p:cxnSp>';
  const openSlide = async () =>
    open(
      await archive({
        '_rels/.rels': relationships({ rId1: ['officeDocument', SLIDE] }),
        [SLIDE]: `<p:sld ${XMLNS}>${shapes}</p:sld>`,
        'ppt/slides/_rels/slide1.xml.rels': relationships({ rId1: ['image', '../media/a.png'] }),
        'ppt/media/a.png': 'picture',
      }),
    );
  const copiesOf = (pkg: SourcePackage) =>
    pkg.xml(SLIDE)!.children.map((element) => fragment(element, { pkg, part: SLIDE }));
  // The root supplies the prefixes that the loose markup needs. Ids come in document order, so a
  // pair gives the shape, the connector and then the connector's reference.
  const idsIn = (text: string) =>
    parse(`<a ${XMLNS}>${text}</a>`)
      .getElementsByTagName('*')
      .flatMap((element) => element.getAttribute('id') ?? []);

  test('get new ids, and still refer to each other', async () => {
    const pkg = await openSlide();
    const { writer } = output(pkg);
    const emitAll = (list: ReturnType<typeof copiesOf>) => list.map((piece) => writer.emit(piece, SLIDE)).join('');
    // All three rounds share a writer. The plain copies keep 2 and 3, the first duplicates get 4
    // and 5, the next ones 6 and 7, and each connector follows its own shape.
    expect(idsIn(emitAll(copiesOf(pkg)))).toEqual(['2', '3', '2']);
    expect(idsIn(emitAll(duplicate(copiesOf(pkg))))).toEqual(['4', '5', '4']);
    expect(idsIn(emitAll(duplicate(copiesOf(pkg))))).toEqual(['6', '7', '6']);
  });

  test('cross to another page with what they depend on', async () => {
    const [from, to] = [await openSlide(), await openSlide()];
    // The round trip through JSON shows that pieces and parts are plain data, which can travel
    // between pages as text.
    const crossing = JSON.parse(
      JSON.stringify({ pieces: copiesOf(from), parts: exportParts([{ source: from.id, part: SLIDE }]) }),
    );
    // The pieces still name the first package as their source, so they are pointed at the imported
    // parts before anything is emitted.
    const pieces = remapSources(crossing.pieces as ReturnType<typeof copiesOf>, importParts(crossing.parts));
    const [shape, connector] = duplicate(pieces) as [(typeof pieces)[0], (typeof pieces)[0]];
    const doc: LossDocument = {};
    const session = output(to, { doc });
    session.bind(SLIDE, SLIDE);
    const text = session.writer.emit(shape, SLIDE, { box: { x: 1 } }) + session.writer.emit(connector, SLIDE);
    expect(idsIn(text)).toEqual(['4', '5', '4']);
    session.put(SLIDE, `<p:sld ${XMLNS}>${text}</p:sld>`);
    const saved = await reopen(session.finish());
    // One relationship belongs to the copied shape and the other is the slide's own, which finish
    // keeps because no consumes option claims it.
    expect(saved.rels(SLIDE).map(({ part }) => saved.text(part!))).toEqual(['picture', 'picture']);
  });

  test('are refused without the objects that they refer to', async () => {
    const pkg = await openSlide();
    const connector = copiesOf(pkg)[1]!;
    const doc: LossDocument = {};
    const { writer } = output(pkg, { doc });
    expect(() => writer.emit(connector, 'ppt/slides/slide2.xml')).toThrow(
      expect.objectContaining({ code: 'OOXML_COPY_REFERENCE', message: 'Unresolved copied shape target: 2' }),
    );
    // The refusal is recorded as a loss as well as thrown, so it still shows if the caller catches
    // the error.
    expect(doc.losses).toMatchObject([{ action: 'conversion' }]);
    // With this entry the caller vouches that shape 2 of the source slide is present, and the
    // connector alone is accepted.
    const references = [{ source: pkg.id, scope: SLIDE, kind: 'shape', id: 2 }];
    expect(writer.emit(connector, 'ppt/slides/slide2.xml', { references })).toContain('cxnSp');
  });

  test('write their alternatives once in each part', () => {
    const { writer } = output(null);
    // The record marks pieces that belong together: a second emit into part s gives an empty
    // string, while part t starts afresh.
    const piece = { xml: '<a/>', deps: [], ids: [], source: 'x', part: 's', record: 'r' };
    expect([writer.emit(piece, 's'), writer.emit(piece, 's'), writer.emit(piece, 't')]).toEqual(['<a/>', '', '<a/>']);
  });
});

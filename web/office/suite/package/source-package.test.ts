/*
 * Checks how targets of relationships become part names, how an untidy archive is opened, and how
 * a save format and new relationship ids are chosen. The packages are real ones: `open` decodes
 * the entry names, unpacks the parts and has `buildPackage` read the lists, so one archive can try
 * many steps at once. Opened packages stay registered by id for as long as the module lives, and
 * the test of copies relies on that when it uses an id again.
 */
import { expect, test } from 'vitest';
import { archive, relationships, XMLNS } from '../../../../test/support/office-package.ts';
import { format, formats, variant } from './formats.ts';
import { NS, STRICT_ROOT } from './namespaces.ts';
import { escapeTarget, owner, relative, relsPath, resolve } from './part-names.ts';
import { relationshipType, Rels } from './relationships.ts';
import { open, sourceMissing, subtree } from './source-package.ts';

const MAIN = { '_rels/.rels': relationships({ rId1: ['officeDocument', 'word/document.xml'] }) };
const DOCUMENT = `<w:document ${XMLNS}/>`;

// The columns are the part that holds the relationship, its target, and the part and fragment
// expected. A target counts from the folder of the holding part, or from the package root if it
// begins with a slash. A fragment alone leads back to the holder. `%20` is decoded, but the lone
// percent sign in `50%.png` stays.
test.each([
  ['word/document.xml', 'media/image1.png', 'word/media/image1.png', ''],
  ['word/document.xml', '../customXml/./item1.xml', 'customXml/item1.xml', ''],
  ['word/document.xml', '/ppt/media/a.png', 'ppt/media/a.png', ''],
  ['word/document.xml', '#_Toc1', 'word/document.xml', '#_Toc1'],
  ['', 'word/document.xml', 'word/document.xml', ''],
  ['word/document.xml', 'media/my%20image.png', 'word/media/my image.png', ''],
  ['word/document.xml', 'media/50%.png', 'word/media/50%.png', ''],
])('from %j, %j leads to %j', (base, target, part, fragment) => {
  expect(resolve(base, target)).toEqual({ part, fragment });
});

// From `word/document.xml` the first `..` reaches the package root, so the second one would leave
// the package.
test.each([
  ['../../x.xml', 'Part URI escapes package'],
  ['mailto:a', 'Invalid internal part URI: mailto:a'],
  ['media\\a.png', 'Invalid internal part URI: media\\a.png'],
  ['//host/a', 'Invalid internal part URI: //host/a'],
])('%j leads nowhere', (target, message) => {
  expect(() => resolve('word/document.xml', target)).toThrow(message);
});

test('names are turned into references and back', () => {
  expect(['', 'word/document.xml'].map(relsPath)).toEqual(['_rels/.rels', 'word/_rels/document.xml.rels']);
  // A name that is not that of a relationship part comes back unchanged.
  expect(['_rels/.rels', 'word/_rels/document.xml.rels', 'customXml/item1.xml'].map(owner)).toEqual([
    '',
    'word/document.xml',
    'customXml/item1.xml',
  ]);
  expect(relative('ppt/slides/slide1.xml', 'ppt/media/image 1.png')).toBe('../media/image%201.png');
  // Nothing has to be climbed from the package root. The `#` of a part name must be escaped, or it
  // would begin a fragment.
  expect(relative('', 'a:b/ü#.xml')).toBe('a:b/%C3%BC%23.xml');
  // `escapeTarget` is given a whole target, not a name, so the `%20` and `#` in it stay as they
  // are, while the plain space and the `ü` are escaped.
  expect(escapeTarget('media/ü 1%20.png#x')).toBe('media/%C3%BC%201%20.png#x');
});

test('a package finds what careless programs wrote', async () => {
  // The main part is spelled in three ways: by its entry, by the package's relationship and by its
  // content type.
  const pkg = await open(
    await archive(
      {
        '_rels/.rels': relationships({ rId1: ['officeDocument', 'word/Document.xml'] }),
        'word\\document.xml': DOCUMENT,
        'word/_rels/document.xml.rels': relationships({
          rId1: ['image', 'media/IMAGE1.png'],
          rId2: ['image', 'NULL'],
          rId3: ['image', '../../../x'],
          rId4: ['hyperlink', 'https://a.test/', 'External'],
        }),
        'word/media/image1.PNG': 'x',
        'word/media/50%.png': 'x',
        'word/bad/_rels/x.xml.rels': '<Relationships>',
      },
      { 'word/DOCUMENT.xml': formats.docx!.contentType },
    ),
  );
  // The entry's spelling wins, with its backslash turned round, because relationships are passed
  // through `find`.
  expect(pkg.main).toBe('word/document.xml');
  // The extension is lowercased before it is looked up, so `PNG` finds the type for `png`. A name
  // without a part has no type.
  expect([pkg.type('word/document.xml'), pkg.type('word/media/image1.PNG'), pkg.type('none')]).toEqual([
    formats.docx!.contentType,
    'image/png',
    null,
  ]);
  // `word/NULL` resolves to a name although no such part exists. Only the target that escapes and
  // the external one have no part.
  expect(pkg.rels('word/document.xml').map(({ part, external }) => [part, external])).toEqual([
    ['word/media/image1.PNG', false],
    ['word/NULL', false],
    [undefined, false],
    [undefined, true],
  ]);
  // Faults in the lists are gathered while the package is built, and do not stop it from opening.
  // A target that names a missing part is not among them.
  expect(pkg.problems()).toEqual([
    { part: 'word/_rels/document.xml.rels', why: 'Part URI escapes package' },
    { part: 'word/bad/_rels/x.xml.rels', why: 'XML parse error: incomplete document' },
  ]);
  // `word/NULL` is left out because the package lacks it, and `50%.png` because no relationship
  // leads there.
  expect(subtree(pkg, 'word/document.xml').parts).toEqual(['word/document.xml', 'word/media/image1.PNG']);
  expect(variant(pkg, 'xlsx')).toBe('docx');
});

test('a package is a copy that nobody can change', async () => {
  const pkg = await open(await archive({ ...MAIN, 'word/document.xml': DOCUMENT }));
  // Both calls change only what they were handed: `bytes` slices the stored part and `xml` parses
  // it anew.
  pkg.bytes('word/document.xml')!.fill(0);
  pkg.xml('word/document.xml')!.setAttribute('x', 1);
  expect(pkg.text('word/document.xml')).toBe(DOCUMENT);
  await expect(open(await archive(MAIN), { id: pkg.id })).rejects.toThrow('Duplicate source package identity');
  // The error is recognised by its code, so the wording of its message may change.
  expect(() => subtree(pkg, 'none')).toThrow(expect.toSatisfy(sourceMissing));
});

test('two parts of one name are refused', async () => {
  // Names are compared after decoding, so `a%20b.xml` and `a b.xml` collide. This is found before
  // anything is unpacked.
  await expect(open(await archive({ 'a%20b.xml': '<a/>', 'a b.xml': '<a/>' }))).rejects.toThrow(
    'Duplicate package part URI: a b.xml',
  );
});

test('the format to save in is the one asked for, else the document’s own', () => {
  expect(format({}, null, 'pptx').mime).toBe(
    'application/vnd.openxmlformats-officedocument.presentationml.presentation',
  );
  // The variant asked for, `dotm`, wins over the `docx` that the document names.
  expect(format({ ooxmlFormat: 'docx' }, 'dotm', 'docx')).toMatchObject({
    contentType: 'application/vnd.ms-word.template.macroEnabledTemplate.main+xml',
    mime: 'application/vnd.ms-word.template.macroEnabled.12',
    macro: true,
    template: true,
  });
  expect(() => format({ ooxmlFormat: 'odt' }, '', 'docx')).toThrow('Unsupported Office file variant: odt');
});

test('relationships keep the ids they had', () => {
  const image = (target: string, id: string) => ({ id, type: `${NS.rel}/image`, target, external: false });
  const rels = new Rels([image('a.png', 'rId3'), image('b.png', 'rId9')]);
  // The types given here are in the strict namespace, those in the list are not. Finding `a.png`
  // again therefore needs both to count as one type.
  const add = (target: string, id?: string) => rels.add(`${NS.strictRel}/image`, target, false, id);
  // The highest number in use is 9, so the new target gets `rId10`. `a.png` is there already and
  // keeps `rId3`, however often it is added.
  expect([add('new.png'), add('a.png'), add('a.png'), add('b.png', 'own')]).toEqual(['rId10', 'rId3', 'rId3', 'own']);
  // `rId3` leads to `a.png`, and content that refers to it would silently show something else if
  // it were given another target.
  expect(() => add('other.png', 'rId3')).toThrow('Relationship identity rebound: rId3');
  expect(rels.list).toHaveLength(3);
  expect(rels.xml()).toContain(`<Relationship Id="rId3" Type="${NS.rel}/image" Target="a.png"/>`);
  expect(relationshipType(`${STRICT_ROOT}officeDocument/relationships/extendedProperties`)).toBe(
    `${NS.rel}/extended-properties`,
  );
});

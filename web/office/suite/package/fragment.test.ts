/*
 * Checks how markup is taken out of an office part and given new identities. The cases go from
 * recognising an identity in a single attribute, through handing out and resolving ids, to
 * fragments with tokens, alternatives of one object, and duplicates with their own GUIDs. Packages
 * are built in memory, and most expected ids follow from what was reserved earlier in the same
 * test, so the order of the calls matters.
 */
import { expect, test } from 'vitest';
import { archive, relationships, XMLNS } from '../../../../test/support/office-package.ts';
import { alternate, alternates, captureAC } from './alternates.ts';
import { duplicate, remapGuids } from './duplicate.ts';
import { type Fragment, fragment, slice } from './fragment.ts';
import { Identities } from './identities.ts';
import { identityAttribute } from './identity-attribute.ts';
import { open } from './source-package.ts';
import { parse } from './source-text.ts';
import { guid } from './unique-id.ts';

const SLIDE = 'ppt/slides/slide1.xml';

// Only the members listed in a row are compared; null means that the attribute names no identity.
test.each<[markup: string, identity: object | null]>([
  ['<p:cNvPr id="5"/>', { kind: 'shape', scope: SLIDE, id: '5', definition: true }],
  ['<a:stCxn id="5"/>', { kind: 'shape', scope: SLIDE, id: '5', definition: false }],
  ['<p:bldP spid="5"/>', { kind: 'shape', definition: false }],
  ['<p:oleObj spid="5"/>', null],
  ['<p:cTn id="3"/>', { kind: 'timing', definition: true }],
  ['<p:cTn grpId="3"/>', { kind: 'build', definition: false }],
  ['<p:bldP grpId="3"/>', { kind: 'build', definition: true }],
  ['<wp:docPr id="1"/>', { kind: 'docPr', scope: 'document' }],
  ['<w:nsid w:val="0000000a"/>', { kind: 'nsid', scope: 'numbering', id: '10', hex: 8, literal: '0000000a' }],
  ['<w:nsid w:val="A"/>', null],
  ['<w:control w:name="TextBox12"/>', { kind: 'controlName:TextBox', id: '12', prefix: 'TextBox' }],
  ['<w:control w:name="Box"/>', { kind: 'controlName:Box_', id: '0' }],
  ['<v:shape id="_x0000_s1025"/>', { kind: 'vml:_x0000_s', id: '1025', prefix: '_x0000_s', definition: true }],
  ['<v:shape type="#_x0000_t202"/>', { kind: 'vmlType:_x0000_t', id: '202', prefix: '#_x0000_t', definition: false }],
  ['<w:numId w:val="2"/>', { kind: 'numId', scope: 'numbering', definition: false }],
  ['<w:num w:numId="2"/>', { kind: 'numId', definition: true }],
  ['<w:bookmarkEnd w:id="2"/>', { kind: 'bookmark', definition: false }],
  ['<w:rPrChange w:id="2"/>', { kind: 'revision', scope: 'document', definition: true }],
  ['<w:sdtPr><w:id w:val="9"/></w:sdtPr>', { kind: 'control', id: '9' }],
  ['<w:pPr><w:id w:val="9"/></w:pPr>', null],
  ['<w:jc w:val="left"/>', null],
])('%s', (markup, identity) => {
  const outer = parse(`<a ${XMLNS}>${markup}</a>`).firstElementChild!;
  // Rows with nested markup test the inner element, because there the parent decides: `w:id`
  // counts within `w:sdtPr` but not within `w:pPr`.
  const element = outer.firstElementChild ?? outer;
  const found = identityAttribute(element, element.attributes[0]!, SLIDE);
  if (identity) expect(found).toMatchObject(identity);
  else expect(found).toBeNull();
});

test('new identities are free ones within their range', () => {
  const ids = new Identities();
  ids.reserve('a', 'x', '007');
  ids.reserve('a', 'x', 3);
  // "007" is reserved as 7, so the next numbers are 8 and 9, while scope b is still empty and
  // starts at 1.
  expect([ids.fresh('a', 'x'), ids.fresh('a', 'x'), ids.fresh('b', 'x')]).toEqual(['8', '9', '1']);
  // Masters and layouts draw from one space, so the layout gets the number after the master's.
  expect([ids.fresh('p', 'sldId'), ids.fresh('p', 'sldMasterId'), ids.fresh('p', 'sldLayoutId')]).toEqual([
    '256',
    '2147483648',
    '2147483649',
  ]);
  // Reserving 0x7fffffff leaves no higher number within the limit, so the search turns to the low
  // ones, finds 1 and 2 taken and gives 3, then 4.
  for (const id of [0x7fffffff, 1, 2]) ids.reserve('document', 'revision', id);
  expect([ids.fresh('document', 'revision'), ids.fresh('document', 'revision')]).toEqual(['3', '4']);
});

test('an identity stays at home, and is new wherever it is copied to', () => {
  const ids = new Identities();
  ids.reserve('s1', 'shape', 5);
  const own = { primary: 'own' };
  expect(ids.resolve('own', 's1', 'shape', '5', own)).toBe('5');
  // From another package the id 5 is taken, so it becomes 6; "05" is the same identity and gets
  // the same answer.
  expect([ids.resolve('other', 's1', 'shape', 5, own), ids.resolve('other', 's1', 'shape', '05', own)]).toEqual([
    '6',
    '6',
  ]);
  ids.copy('copy', [{ source: 'own', scope: 's1', kind: 'shape', id: 5 }]);
  const copied = { ...own, copy: 'copy' };
  // The copy lists 5 among what it brings along, so even the primary package's own 5 is renewed.
  // The 4 below is not listed and stays.
  expect(ids.resolve('own', 's1', 'shape', 5, copied)).toBe('7');
  expect(ids.resolve('own', 's1', 'shape', 4, copied)).toBe('4');
  // A binding holds for its target scope, and is found before a new number would be drawn.
  ids.bind('own', 's1', 'shape', 5, 70, 's2');
  expect(ids.resolve('own', 's1', 'shape', 5, { ...own, scope: 's2' })).toBe('70');
});

test('a fragment names what it needs by tokens', async () => {
  const pkg = await open(
    await archive({
      [SLIDE]: `<p:sld ${XMLNS}><p:pic><p:cNvPr id="4" r:id=""/><a:blip r:embed="rId2" r:link="rId9"/></p:pic></p:sld>`,
      'ppt/slides/_rels/slide1.xml.rels': relationships({ rId2: ['image', '../media/a.png'] }),
      'ppt/media/a.png': 'x',
    }),
  );
  const picture = fragment(pkg.xml(SLIDE)!.firstElementChild!, { pkg, part: SLIDE });
  const [token, second] = ['\u0001rel:0\u0001', '\u0001rel:1\u0001'];
  // The empty `r:id` names no relationship and gets no token, so the numbering starts at
  // `r:embed`.
  expect(picture.xml).toContain(
    `<p:cNvPr id="\u0001id:0\u0001" r:id=""/><a:blip r:embed="${token}" r:link="${second}"/>`,
  );
  expect(picture.deps).toMatchObject([
    { source: pkg.id, owner: SLIDE, id: 'rId2', part: 'ppt/media/a.png' },
    { source: pkg.id, owner: SLIDE, id: 'rId9' },
  ]);
  // The package has no relationship rId9, so only its id and origin are known.
  expect(picture.deps[1]).not.toHaveProperty('type');
  // A slice numbers its tokens anew: the second dependency becomes the first, and its repeated
  // token adds no second entry.
  expect(slice(picture, `${second}${second}`)).toMatchObject({
    xml: `${token}${token}`,
    deps: [{ id: 'rId9' }],
    ids: [],
  });
  expect(() => slice(picture, '\u0001id:1\u0001')).toThrow('Invalid fragment token');
});

test('an object takes all its alternatives along', () => {
  const alternatives =
    '<mc:AlternateContent><mc:Choice Requires="wp14"><w:a/></mc:Choice><mc:Fallback><w:b/></mc:Fallback></mc:AlternateContent>';
  const root = parse(`<w:p ${XMLNS}><w:r/>${alternatives}</w:p>`);
  const [run, content] = root.children as [typeof root, typeof root];
  const chosen = content.firstElementChild!.firstElementChild!;
  // The alternatives are captured before the replacement below takes the unchosen ones out of the
  // tree.
  const [record] = captureAC(root);
  content.replaceWith(chosen);
  expect([alternate(chosen), alternate(run), alternates(root)]).toEqual([record, undefined, [record]]);
  // The element is `w:a`, yet the fragment also carries the fallback, since its XML is taken from
  // the record.
  expect(fragment(chosen, { source: 'x' })).toMatchObject({
    record: record!.id,
    xml: expect.stringContaining('<w:b/>'),
  });
  expect(captureAC(parse('<a/>'))).toEqual([]);
});

test('a duplicate has ids and GUIDs of its own', () => {
  const [thread, reply] = [guid(), guid()];
  // The markup spells the GUID without braces and in lower case, unlike the `id` field, so both
  // spellings must lead to one replacement.
  const bare = thread.slice(1, -1).toLowerCase();
  // Piece 3 is a reference and the others are definitions; both pieces start with the same record.
  const piece = (id: string): Fragment => ({
    xml: '<a/>',
    deps: [],
    ids: [{ kind: 'shape', scope: 's', id, definition: id !== '3', source: 'x' }],
    source: 'x',
    part: 's',
    record: 'alternatives',
  });
  const copy = duplicate(
    {
      pieces: [piece('1'), piece('3')],
      comment: { id: thread, xml: `<c id="${bare}" parentId="${reply}" r:id="x"/>` },
    },
    { guidFields: ['id'], guidAttributes: ['parentId'] },
  );
  const [first, second] = copy.pieces as [Fragment, Fragment];
  expect([second.copy, second.record]).toEqual([first.copy, first.record]);
  expect(first.record).not.toBe('alternatives');
  expect(second.copyDefinitions).toMatchObject([{ id: '1' }]);
  const { id, parentId } = Object.fromEntries(parse(copy.comment.xml).attrs ?? []);
  // The `id` attribute was not asked for in `guidAttributes`; it changes because the field of the
  // same GUID did.
  expect([id, parentId]).toEqual([copy.comment.id, expect.not.stringMatching(reply)]);
  expect(id).not.toBe(thread);
});

test('a GUID that is a relationship’s id stays', () => {
  const [old, fresh] = [guid(), guid()];
  const xml = `<a ${XMLNS} r:id="${old}" uid="${old.slice(1, -1)}" x="${old}"/>`;
  // The bare `uid` takes the map's value with its braces, `r:id` belongs to the relationships, and
  // `x` is not among the attributes looked at.
  expect(remapGuids(xml, new Map([[old, fresh]]))).toBe(xml.replace(`uid="${old.slice(1, -1)}"`, `uid="${fresh}"`));
});

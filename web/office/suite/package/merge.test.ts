/*
 * Runs the functions that edit XML text and compares their results character for character, so
 * spacing, quotes and untouched markup count as much as the elements. The cases go from placing
 * children by schema order or by key, through attributes and namespace declarations, to file
 * properties. Small helpers build the inputs, and no state passes from one test to another.
 */
import { describe, expect, test } from 'vitest';
import { XMLNS } from '../../../../test/support/office-package.ts';
import { hoistNamespaces } from './hoist-namespaces.ts';
import { attributes, type Markup, merge, mergeBag } from './merge.ts';
import { clarkName, NS, STRICT_ROOT } from './namespaces.ts';
import { customProperties, properties } from './properties.ts';

const w = (name: string) => clarkName(NS.w, name);
const STRICT_W = `${STRICT_ROOT}wordprocessingml/main`;

describe('merging children in schema order', () => {
  const mergeRun = (content: string, owned: Record<string, Markup>) => {
    // The separate end tag lets the slice below strip the wrapper by length, even when the content
    // is empty. The prefix x is bound to a namespace outside the schema's order.
    const open = `<w:rPr xmlns:w="${NS.w}" xmlns:mc="${NS.mc}" xmlns:x="x">`;
    const merged = merge(`${open}${content}</w:rPr>`, owned, 'w:CT_RPr');
    return merged.slice(open.length, -'</w:rPr>'.length);
  };

  // Text and unknown elements take the rank of the last known child before them. In the first case
  // the space therefore stays behind b, and sz lands between it and u.
  test.each<[name: string, content: string, owned: Record<string, Markup>, expected: string]>([
    ['a new child takes its place', '<w:b/> <w:u/>', { [w('sz')]: '<w:sz/>' }, '<w:b/> <w:sz/><w:u/>'],
    [
      'an old one is replaced, its twin dropped',
      '<w:b/>\n<w:i/><w:b/>',
      { [w('b')]: '<w:b x=""/>' },
      '<w:b x=""/>\n<w:i/>',
    ],
    ['no text removes', '<w:b/><w:i/>', { [w('b')]: [] }, '<w:i/>'],
    [
      'what is unknown follows its neighbour',
      '<w:b/><x:y/><!-- c --><w:u/>',
      { [w('i')]: '<w:i/>' },
      '<w:b/><x:y/><!-- c --><w:i/><w:u/>',
    ],
    [
      'alternatives stand where the first of them would',
      '<mc:AlternateContent><mc:Choice><w:u/></mc:Choice></mc:AlternateContent>',
      { [w('b')]: '<w:b/>' },
      '<w:b/><mc:AlternateContent><mc:Choice><w:u/></mc:Choice></mc:AlternateContent>',
    ],
  ])('%s', (_name, content, owned, expected) => {
    expect(mergeRun(content, owned)).toBe(expected);
  });

  test('an empty element opens, and a Strict parent gets Strict children', () => {
    const child = `<w:b xmlns:w="${NS.w}"/>`;
    // The key and the child use the Transitional namespace, yet they match because names are
    // folded first. The child's declaration is then rewritten, and the self-closing root gets an
    // end tag.
    expect(merge(`<w:rPr xmlns:w="${STRICT_W}"/>`, { [w('b')]: child }, 'w:CT_RPr')).toBe(
      `<w:rPr xmlns:w="${STRICT_W}"><w:b xmlns:w="${STRICT_W}"/></w:rPr>`,
    );
  });

  test('what the schema does not place is refused', () => {
    expect(() => mergeRun('', { '{x}y': '<x:y/>' })).toThrow('Owned child is absent from the schema table: {x}y');
    // An empty string still counts as one text, so the type is looked up; an empty record would
    // return the XML before that.
    expect(() => merge('<a/>', { '{x}y': '' }, 'w:CT_None')).toThrow('No schema order for w:CT_None');
  });
});

test('children are replaced by key', () => {
  const bag = new Map<string, Markup>([
    ['{}b', []],
    ['{}c', '<c new=""/>'],
    ['{}d', ['<d/>', '<d/>']],
  ]);
  // Both b elements go but the space between them stays, c is replaced where it stands, and d,
  // which has no match, goes last.
  expect(mergeBag('<a><b/> <c/><b/></a>', bag)).toBe('<a> <c new=""/><d/><d/></a>');
  // Only the slash and bracket are replaced, so the space before them remains in the start tag.
  expect(mergeBag('<a />', bag)).toBe('<a ><c new=""/><d/><d/></a>');
});

test('attributes are set in either kind of quotes, added and removed', () => {
  // The value of x keeps its single quotes, so an apostrophe has to be escaped as well. Removing y
  // leaves the spaces on both sides of it, and an undefined value adds nothing.
  const changed = attributes(`<a x='1' y="2" xx="3"/>`, { x: `it's "<`, y: null, z: 4, none: undefined });
  expect(changed).toBe(`<a x='it&apos;s &quot;&lt;'  xx="3" z="4"/>`);
});

describe('gathering declarations on the root', () => {
  // A null expectation means that the text comes back as it was.
  test.each([
    ['nothing to do', `<w:a ${XMLNS} mc:Ignorable="wp14"><w:b/></w:a>`, null],
    [
      'a repeated declaration goes',
      `<w:a xmlns:w="${NS.w}"><w:b  xmlns:w="${NS.w}" xmlns="${NS.a}"/></w:a>`,
      `<w:a xmlns:w="${NS.w}"><w:b xmlns="${NS.a}"/></w:a>`,
    ],
    [
      'a nested one moves up, unless its prefix means two things',
      '<a><b xmlns:p="1" xmlns:q="2"/><c xmlns:p="1"/><d xmlns:p="3"><p:e/></d></a>',
      '<a xmlns:p="1" xmlns:q="2"><b/><c/><d xmlns:p="3"><p:e/></d></a>',
    ],
    [
      'ignorable prefixes are listed there',
      `<a xmlns:mc="${NS.mc}"><b xmlns:w14="x" mc:Ignorable="w14"/><c xmlns:v="y" mc:Ignorable="v" mc:ProcessContent="v:z"/></a>`,
      `<a xmlns:mc="${NS.mc}" xmlns:w14="x" xmlns:v="y" mc:Ignorable="w14 v"><b/><c mc:Ignorable="v" mc:ProcessContent="v:z"/></a>`,
    ],
  ])('%s', (_name, xml, expected) => {
    // The prolog must survive too, including the bracket inside its comment.
    const text = `<?xml version="1.0"?><!-- > -->${xml}`;
    expect(hoistNamespaces(text)).toBe(`<?xml version="1.0"?><!-- > -->${expected ?? xml}`);
  });
});

test('only the file properties that changed are written anew', () => {
  const core = (title: string, author: string) =>
    `<p xmlns:dc="d">${title && `<dc:title >${title}</dc:title>`} ${author && `<dc:creator>${author}</dc:creator>`}</p>`;
  const fields = { title: 'title', author: 'creator' };
  const update = (author: string | null) =>
    properties(core('A', 'B'), core('A', author ?? ''), { title: 'A', author: 'B' }, { title: 'A', author }, fields);
  // The new creator brings its own declaration of dc, while the title, equal in both sets of
  // values, stays as it stood.
  expect(update('C')).toBe('<p xmlns:dc="d"><dc:title >A</dc:title> <dc:creator xmlns:dc="d">C</dc:creator></p>');
  expect(update(null)).toBe('<p xmlns:dc="d"><dc:title >A</dc:title> </p>');
});

test('the user’s own properties keep their numbers', () => {
  const part = (entries: [name: string, pid: number, value: string][]) =>
    `<p>${entries.map(([name, pid, value]) => `<q pid="${pid}" name="${name}">${value}</q>`).join('')}</p>`;
  const old = part([
    ['same', 5, '1'],
    ['changed', 7, '1'],
    ['gone', 2, '1'],
  ]);
  // The numbers here differ from the old ones on purpose: the result must keep 5 and 7 for the
  // names it already had.
  const fresh = part([
    ['same', 2, 'one'],
    ['changed', 3, '2'],
    ['__proto__', 4, '3'],
  ]);
  // The computed key makes `__proto__` an ordinary own property; written plainly, it would address
  // the prototype.
  const model = { same: 1, changed: 2, ['__proto__']: 3 };
  // The new values come before the old ones here, the reverse of `properties`. An equal value
  // keeps the old text "1" rather than "one", a name absent from the new values goes, and the
  // added one gets 8, just above 7.
  expect(customProperties(old, fresh, model, { same: 1, changed: 1, gone: 1 })).toBe(
    part([
      ['same', 5, '1'],
      ['changed', 7, '2'],
      ['__proto__', 8, '3'],
    ]),
  );
});

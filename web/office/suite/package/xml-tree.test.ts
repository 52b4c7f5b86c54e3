/*
 * Parses short XML strings and checks the tree, the recorded positions and the errors that result.
 * Later tests change and copy a tree, drive nesting to its limit, and check that escaped values
 * and encoded bytes come back unchanged. No tree is shared between tests, so their order does not
 * matter.
 */
import { expect, test } from 'vitest';
import { decode, esc, type ParseOptions, parse, source, XmlText } from './xml-tree.ts';

const texts = (xml: string, options?: ParseOptions) => parse(xml, options).childNodes.map((node) => node.textContent);

test('an element knows its own characters', () => {
  // The byte order mark is cut off before positions are counted, so the tag starts at 0 and its
  // value runs from 6 to 7. A self-closing tag has one position, 10, for both openEnd and end.
  const root = parse('\uFEFF<a x="1"/>', { source: true });
  expect(source.get(root)).toMatchObject({ start: 0, openEnd: 10, end: 10, attrs: [{ name: 'x', start: 6, end: 7 }] });

  // A quoted ">" does not end the tag, and the search for the next "=" resumes after a closing
  // quote, so the one inside x=1 starts no attribute.
  const tricky = `<w:p  a = '>"/' b="x=1"\n><w:t>hi</w:t></w:p >`;
  const place = source.get(parse(tricky, { source: true }))!;
  expect(tricky.slice(place.start, place.openEnd)).toBe(`<w:p  a = '>"/' b="x=1"\n>`);
  expect(place.attrs.map(({ name, start, end }) => [name, tricky.slice(start, end)])).toEqual([
    ['a', '>"/'],
    ['b', 'x=1'],
  ]);
  expect(place.end).toBe(tricky.length);
  expect(source.get(parse(tricky))).toBeUndefined();
  expect(source.get(parse(tricky, { source: true }).cloneNode(true))).toBeUndefined();
});

test.each<[name: string, xml: string, expected: string[], options?: ParseOptions]>([
  ['markup parts texts', '<a>one<!-- < -->two<![CDATA[&amp;<]]></a>', ['one', 'two', '&amp;<']],
  ['references are decoded', '<a>&lt;&#65;&#x42;&unknown;</a>', ['<AB&unknown;']],
  ['blank text is dropped', '<a> <b/>\u3000</a>', ['']],
  ['… unless it is asked for', '<a> <b/></a>', [' ', ''], { keepWhitespace: true }],
  ['… or stands in a text element', '<w:t> </w:t>', [' ']],
  ['… or under xml:space', '<w:del xml:space="preserve"><w:delText> </w:delText></w:del>', [' ']],
  ['… where it counts', '<a xml:space="preserve"><b xml:space="default"> </b></a>', ['']],
  ['a document type may hold markup', '<!DOCTYPE a [<!ENTITY x "y">]><a>&x;</a>', ['&x;']],
  ['content stays verbatim on request', '<a><b><c>&lt;</c></b></a>', ['<c>&lt;</c>'], { verbatim: ['b'] }],
])('%s', (_name, xml, expected, options) => {
  expect(texts(xml, options)).toEqual(expected);
});

// Only the first four messages depend on strict; unterminated tags and a missing root fail without
// it too.
test.each([
  ['<a><b></a>', 'mismatched end tag a'],
  ['</a>', 'mismatched end tag a'],
  ['<a>', 'incomplete document'],
  ['<a/><b/>', 'incomplete document'],
  ['<a b="', 'unterminated start tag'],
  ['<a></a', 'unterminated end tag'],
  ['text', 'no root element'],
])('%s is refused', (xml, problem) => {
  expect(() => parse(xml, { strict: true })).toThrow(`XML parse error: ${problem}`);
});

test('without strictness, what is open ends with what is around it', () => {
  // No open element is named c, so that end tag is passed over. The end tag of a then closes b as
  // well, and b keeps a null end.
  const root = parse('<a><b>x</c></a><d/>', { source: true });
  expect(root.firstElementChild?.textContent).toBe('x');
  expect(source.get(root.firstElementChild!)?.end).toBeNull();
  expect(root.parentNode?.children.map(({ nodeName }) => nodeName)).toEqual(['a', 'd']);
});

test('namespaces follow the declarations around an element', () => {
  // The empty xmlns on c yields '' rather than null, which stops the walk up before it reaches
  // 'one'.
  const root = parse('<a xmlns="one" xmlns:p="two"><p:b p:x="1" x="2"/><c xmlns=""/></a>');
  const [b, c] = root.children;
  expect([root.namespaceURI, b?.namespaceURI, c?.namespaceURI]).toEqual(['one', 'two', '']);
  expect([b?.getAttributeNS('two', 'x'), b?.getAttributeNS(null, 'x'), b?.getAttributeNS('one', 'x')]).toEqual([
    '1',
    '2',
    null,
  ]);
  expect(root.lookupNamespaceURI('xml')).toContain('XML/1998');
  expect(root.getElementsByTagNameNS('two', '*')).toEqual([b]);
});

test('a tree can be changed', () => {
  const root = parse('<a><b/><c>x</c></a>');
  const [b, c] = root.children as [typeof root, typeof root];
  b.replaceWith(c, new XmlText('y'));
  b.appendChild(c).setAttribute('n', 1);
  root.appendChild(b);
  expect(root.textContent).toBe('yx');
  expect(root.children).toEqual([b]);
  const copy = root.cloneNode(true);
  // The copy has its own texts and attribute map, so it keeps 'x' and '1'. Once emptied, the map
  // of c reads as null.
  c.textContent = 'z';
  c.removeAttribute('n');
  expect([copy.textContent, copy.firstElementChild?.firstElementChild?.getAttribute('n'), c.attrs]).toEqual([
    'yx',
    '1',
    null,
  ]);
});

test('nesting ends where no document goes', () => {
  const nested = (depth: number) => parse('<a>'.repeat(depth) + 'x' + '</a>'.repeat(depth));
  expect(nested(1000).getElementsByTagName('a')).toHaveLength(999);
  expect(() => nested(1001)).toThrow('nested too deeply');
  // Each end tag of a also closes b and lowers the depth by 2. Lowering it by 1 would leave a
  // level behind per repeat and pass the limit of 1000.
  expect(parse('<r>' + '<a><b></a>'.repeat(2000) + '</r>').children).toHaveLength(2000);
});

test('an attribute keeps its line breaks and tabs', () => {
  const value = 'a "quoted"\tline & <more>\r\n';
  expect(parse(`<a x="${esc(value)}"/>`).getAttribute('x')).toBe(value);
  expect(esc(value)).not.toMatch(/[\t\r\n]/);
});

test('a part may be UTF-16, with or without a mark', () => {
  const xml = '<?xml version="1.0"?><a>ü</a>';
  const little = Buffer.from(xml, 'utf16le');
  // swap16 works in place, so it is given a copy and little keeps its byte order.
  const big = Buffer.from(little).swap16();
  const parts = [
    little,
    Buffer.from([0xff, 0xfe, ...little]),
    big,
    Buffer.from([0xfe, 0xff, ...big]),
    Buffer.from(xml),
  ];
  expect(parts.map(decode)).toEqual(parts.map(() => xml));
});

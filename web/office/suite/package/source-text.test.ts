/*
 * Checks that changes to XML text leave alone what they do not concern, and that an element cut
 * out of its document keeps its meaning. Expected values are whole strings, since quotes, spacing
 * and attribute order are part of what `raw` and `patch` promise. Trees come from two parsers: one
 * remembers the source text, the other, `parseTree`, is called without that option.
 */
import { expect, test } from 'vitest';
import { KNOWN_NS, NS } from './namespaces.ts';
import { parse, partXML, patch } from './source-text.ts';
import { raw, serialize } from './standalone.ts';
import { parse as parseTree } from './xml-tree.ts';

test('edits may touch but not overlap', () => {
  const edit = (start: number, end: number, value: string) => ({ start, end, value });
  // The first two edits meet at 4, and the last inserts at the very end, where start and end equal
  // the length.
  expect(patch('0123456789', [edit(2, 4, 'x'), edit(4, 6, 'y'), edit(10, 10, 'z')])).toBe('01xy6789z');
  // Edits are applied from the back: `c` first, then `A`, then `B` before it, which gives `BAc`.
  expect(patch('0123', [edit(3, 3, 'A'), edit(3, 3, 'B'), edit(3, 4, 'c')])).toBe('012BAc');
  // In turn: 5 lies beyond the start of the next edit at 4, 11 beyond the length of 10, and an end
  // lies before its start.
  for (const bad of [[edit(2, 5, ''), edit(4, 6, '')], [edit(0, 11, '')], [edit(3, 2, '')]]) {
    expect(() => patch('0123456789', bad)).toThrow('Overlapping XML edits');
  }
});

test('a new root takes the place of the old one, and what stands around it stays', () => {
  const old = '<?xml version="1.0"?>\r\n<!-- a --><old>x</old><!-- b -->\n';
  // The root names differ, so the quick search for the old root fails and the old text is parsed.
  expect(partXML(old, '<?xml version="1.1"?><new/><!-- c -->')).toBe(
    '<?xml version="1.0"?>\r\n<!-- a --><new/><!-- b -->\n',
  );
});

test('the cells of a worksheet stay text', () => {
  const sheet = '<worksheet><sheetData><row r="1"><c r="A1"/></row></sheetData><a/></worksheet>';
  const [cells, next] = parse(sheet).children;
  expect([cells?.children.length, cells?.textContent, next?.nodeName]).toEqual([
    0,
    '<row r="1"><c r="A1"/></row>',
    'a',
  ]);
  // The verbatim cells must be written unescaped, or their tags would turn into `&lt;row`.
  expect(serialize(parse(sheet))).toBe(sheet);
});

test('an element that is cut out takes along what it means', () => {
  const xml = `<w:document xmlns:w="${NS.w}" xmlns:mc="${NS.mc}" xmlns:w14="x" mc:Ignorable="w14">
    <w:body mc:Ignorable="w15" xml:lang="de"><w:b  w:val='1' /><w:p mc:Ignorable="w15  w16"><wp14:a r:id="1"/></w:p></w:body>
  </w:document>`;
  const [b, p] = parse(xml).firstElementChild!.children;
  const scope = `xmlns:w="${NS.w}" xmlns:mc="${NS.mc}" xmlns:w14="x"`;
  // The single quotes and double spaces survive because only the start tag is patched.
  expect(raw(b!)).toBe(`<w:b  w:val='1'  ${scope} xml:lang="de" mc:Ignorable="w14 w15"/>`);
  const known = `xmlns:wp14="${KNOWN_NS.wp14}" xmlns:r="${NS.rel}"`;
  expect(raw(p!)).toBe(`<w:p mc:Ignorable="w14 w15 w16" ${scope} ${known} xml:lang="de"><wp14:a r:id="1"/></w:p>`);
  const [copy] = parseTree(xml).firstElementChild!.children;
  // This tree has no source text, so `raw` falls back on `serialize`, which writes its own quotes
  // and spacing.
  expect(raw(copy!)).toBe(`<w:b w:val="1" ${scope} xml:lang="de" mc:Ignorable="w14 w15"/>`);
});

test('a prefix that means something else is not borrowed', () => {
  const xml = `<a xmlns:mc="other" xmlns:c="${NS.mc}" c:Ignorable="x"><b xmlns:c="third"/></a>`;
  // `c` is rebound on the element itself and `mc` is taken by `other`, so a new prefix, `mc1`, has
  // to be declared.
  expect(raw(parse(xml).firstElementChild!)).toBe(
    `<b xmlns:c="third" xmlns:mc="other" xmlns:mc1="${NS.mc}" mc1:Ignorable="x"/>`,
  );
});

test('text is written so that it reads the same', () => {
  // A bare line break in an attribute would be read back as a space, hence `&#10;`.
  expect(serialize(parse('<a b="&quot;&#10;">x&gt;&amp;<!-- c --></a>'))).toBe('<a b="&quot;&#10;">x&gt;&amp;</a>');
  expect(serialize(null)).toBe('');
});

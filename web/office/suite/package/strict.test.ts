/*
 * Compares whole strings of XML, so a changed quote or space fails as well as a wrong value.
 * Strict input runs through a table of conversions, input with nothing to convert has to come back
 * as it was, and Transitional names are turned Strict and back again.
 */
import { expect, test } from 'vitest';
import { KNOWN_NS, NS, STRICT_ROOT } from './namespaces.ts';
import { strictXML, transitionalXML } from './strict.ts';

const STRICT_W = `${STRICT_ROOT}wordprocessingml/main`;
const STRICT_A = `${STRICT_ROOT}drawingml/main`;

// Measures become twentieths of a point: 0.5cm is 0.5 * 1440 / 2.54 = 283.46, rounded to 283. A
// percentage is multiplied by 1000, so -12.5% gives -12500, but the prefixed a:z and the format
// code keep theirs.
test.each([
  ['a tab in inches', `<w:tab xmlns:w="${STRICT_W}" w:pos="1in"/>`, `<w:tab xmlns:w="${NS.w}" w:pos="1440"/>`],
  ['one in centimetres', `<w:tab xmlns:w="${STRICT_W}" w:pos="0.5cm"/>`, `<w:tab xmlns:w="${NS.w}" w:pos="283"/>`],
  [
    'percentages of a drawing',
    `<a:x xmlns:a="${STRICT_A}" a:z="5%" p="-12.5%" q="100" r='50%' formatCode="0%"/>`,
    `<a:x xmlns:a="${NS.a}" a:z="5%" p="-12500" q="100" r='50000' formatCode="0%"/>`,
  ],
  [
    'the type of a relationship',
    `<Relationships xmlns="${NS.pkg}"><Relationship Type="${NS.strictRel}/customProperties"/></Relationships>`,
    `<Relationships xmlns="${NS.pkg}"><Relationship Type="${NS.rel}/custom-properties"/></Relationships>`,
  ],
  [
    'a schema that a part names',
    `<d:schemaRef xmlns:d="d" d:uri="${STRICT_ROOT}officeDocument/bibliography"/>`,
    `<d:schemaRef xmlns:d="d" d:uri="${NS.rel.replace('relationships', 'bibliography')}"/>`,
  ],
  [
    'the conditions of a table row',
    `<w:cnfStyle xmlns:w="${STRICT_W}" w:firstRow="true" w:oddHBand="on"/>`,
    `<w:cnfStyle xmlns:w="${NS.w}" w:firstRow="true" w:oddHBand="on" w:val="100000100000"/>`,
  ],
  [
    'a relative width',
    `<a xmlns="${STRICT_A}"><x:pctWidth xmlns:x="${KNOWN_NS.wp14}">50%</x:pctWidth></a>`,
    `<a xmlns="${NS.a}"><x:pctWidth xmlns:x="${KNOWN_NS.wp14}">50000</x:pctWidth></a>`,
  ],
  [
    'a declaration among the cells',
    `<worksheet><sheetData><row xmlns:r="${NS.strictRel}"/></sheetData></worksheet>`,
    `<worksheet><sheetData><row xmlns:r="${NS.rel}"/></sheetData></worksheet>`,
  ],
])('%s is converted', (_name, strict, transitional) => {
  const declare = (encoding: string) => `<?xml version="1.0" encoding='${encoding}'?>\n`;
  // An edit anywhere in the text also rewrites the declared encoding, so each row covers both.
  expect(transitionalXML(declare('utf-16') + strict)).toBe(declare('UTF-8') + transitional);
});

test('other parts stay the same string', () => {
  // The first text holds no Strict name, and the second holds one only as character data, which
  // yields no edit. The encoding "x" would become UTF-8 if either text were patched.
  for (const text of [`<?xml encoding="x"?><a xmlns="${NS.w}" b="5%"/>`, `<?xml encoding="x"?><a>${STRICT_W}</a>`]) {
    expect(transitionalXML(text)).toBe(text);
  }
});

test('names can be made Strict, and come back', () => {
  // ContentType holds the same name as xmlns:w but has to stay: no word boundary stands before its
  // "Type", so the pattern passes it by.
  const text = `<w:a xmlns:w='${NS.w}' ContentType="${NS.w}"><b Type="${NS.rel}/extended-properties"/></w:a>`;
  const strict = strictXML(text);
  expect(strict).toContain(`xmlns:w='${STRICT_W}' ContentType="${NS.w}"`);
  expect(strict).toContain(`"${NS.strictRel}/extendedProperties"`);
  expect(transitionalXML(strictXML(`<w:a xmlns:w="${NS.w}"/>`))).toBe(`<w:a xmlns:w="${NS.w}"/>`);
});

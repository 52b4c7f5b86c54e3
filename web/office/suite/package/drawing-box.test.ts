/*
 * Checks getBox and setBox on small pieces of markup, one for each way of placing an object.
 * Expected results are made by replacing text in the input and compared as whole strings, so a
 * change that touches anything else in the markup fails as well.
 */
import { expect, test } from 'vitest';
import { XMLNS } from '../../../../test/support/office-package.ts';
import { type Box, type BoxChange, getBox, setBox } from './drawing-box.ts';

const emu = (points: number) => points * 12_700;
const frame = (tag: string, attributes: string, x: number, y: number, w: number, h: number) =>
  `<${tag}${attributes}><a:off x="${emu(x)}" y="${emu(y)}"/><a:ext cx="${emu(w)}" cy="${emu(h)}"/></${tag}>`;
const shape = (attributes: string, x: number, y: number, w: number, h: number) =>
  `<p:sp ${XMLNS}><p:spPr>${frame('a:xfrm', attributes, x, y, w, h)}</p:spPr></p:sp>`;

/**
 * Horizontally aligned but vertically offset, so both forms of a position are covered. The picture
 * inside repeats the size in a transform of its own.
 */
const ANCHOR =
  `<wp:anchor ${XMLNS} simplePos="0"><wp:simplePos x="0" y="0"/><wp:positionH><wp:align>left</wp:align></wp:positionH>` +
  `<wp:positionV><wp:posOffset>${emu(3)}</wp:posOffset></wp:positionV><wp:extent cx="${emu(20)}" cy="${emu(30)}"/>` +
  `<wp:effectExtent l="0" t="0" r="0" b="0"/><pic:pic xmlns:pic="x">${frame('a:xfrm', '', 0, 0, 20, 30)}</pic:pic></wp:anchor>`;
const CELLS =
  `<xdr:twoCellAnchor ${XMLNS}><xdr:from><xdr:col>1</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>2</xdr:row>` +
  `<xdr:rowOff>${emu(4)}</xdr:rowOff></xdr:from></xdr:twoCellAnchor>`;
/**
 * 512 of 1024 parts is half a column and 64 of 256 a quarter of a row. The text box has a style of
 * its own that must not be read or changed.
 */
const VML =
  `<v:shape ${XMLNS} style="margin-left:1in;width:72pt;flip:x"><v:textbox style="a:b"/>` +
  '<x:Anchor> 1, 512, 3, 64, 5, 6, 7, 8</x:Anchor></v:shape>';
/**
 * The group's own transform holds ones and its members hold nines, so a mix-up shows.
 */
const GROUP = `<p:grpSp ${XMLNS}><p:grpSpPr>${frame('a:xfrm', '', 1, 1, 1, 1)}</p:grpSpPr>${shape('', 9, 9, 9, 9)}<p:cxnSp><p:spPr>${frame('a:xfrm', '', 9, 9, 9, 9)}</p:spPr></p:cxnSp></p:grpSp>`;

test.each<[name: string, xml: string, box: Partial<Box>]>([
  [
    'a shape',
    shape(' rot="5400000" flipH="1"', 1, 2, 10, 5),
    { kind: 'drawing', x: 1, y: 2, w: 10, h: 5, rot: 90, flipH: true },
  ],
  ['a group, not its members', GROUP, { x: 1, w: 1 }],
  ['a word-processing anchor', ANCHOR, { kind: 'anchor', y: 3, w: 20, h: 30 }],
  ['a spreadsheet anchor', CELLS, { kind: 'twoCellAnchor', from: { c: 1, r: 2, cOff: 0, rOff: 4 } }],
  ['a VML shape', VML, { kind: 'vml', x: 72, w: 72, from: { c: 1, cFraction: 0.5, r: 3, rFraction: 0.25 } }],
])('%s tells its place', (_name, xml, box) => {
  expect(getBox(xml)).toMatchObject(box);
  // The position is left out because the aligned anchor gets its x from the picture's transform,
  // and writing that back would replace the alignment.
  const { kind: _kind, x: _x, y: _y, ...same } = getBox(xml);
  // Values that are there already must give back the very same string.
  expect(setBox(xml, xml === VML ? {} : same)).toBe(xml);
});

// Each pair names a piece of the input and what it becomes. In the first case y is already 2, so
// only the width may differ.
test.each<[name: string, xml: string, change: BoxChange, changed: [old: string, fresh: string][]]>([
  ['a size below nothing is nothing', shape('', 1, 2, 10, 5), { w: -5, y: 2 }, [[`cx="${emu(10)}"`, 'cx="0"']]],
  [
    'turned and flipped',
    shape('', 1, 2, 3, 4),
    { rot: 45, flipV: true },
    [['<a:xfrm', '<a:xfrm rot="2700000" flipV="1"']],
  ],
  [
    'an alignment gives way to a position',
    ANCHOR,
    { x: 5, effectExtent: { r: 1 } },
    [
      ['<wp:align>left</wp:align>', `<wp:posOffset>${emu(5)}</wp:posOffset>`],
      ['r="0"', `r="${emu(1)}"`],
    ],
  ],
  [
    'a cell',
    CELLS,
    { from: { c: 7, rOff: 1 } },
    [
      ['<xdr:col>1', '<xdr:col>7'],
      [`${emu(4)}`, `${emu(1)}`],
    ],
  ],
  [
    'a VML shape, but not its text',
    VML,
    { x: 5, h: 6, flipH: false, flipV: true, to: { r: 9 } },
    [
      [
        'margin-left:1in;width:72pt;flip:x',
        'margin-left:5pt;width:72pt;flip:y;mso-position-horizontal:absolute;height:6pt',
      ],
      [' 1, 512, 3, 64, 5, 6, 7, 8', '1, 512, 3, 64, 5, 6, 9, 8'],
    ],
  ],
])('%s', (_name, xml, change, changed) => {
  // A string pattern replaces only its first occurrence, so each old piece must first appear where
  // the change is expected.
  const expected = changed.reduce((text, [old, fresh]) => text.replace(old, fresh), xml);
  expect(setBox(xml, change)).toBe(expected);
});

test('pictures in the text of a shape keep their size', () => {
  // The inner drawings get another width, so that replacing every 20 in the outer one describes
  // just its own extent and transform.
  const inner = ANCHOR.replaceAll(`${emu(20)}`, `${emu(5)}`) + VML;
  const outer = ANCHOR.replace('</wp:anchor>', `<w:txbxContent>${inner}</w:txbxContent></wp:anchor>`);
  expect(setBox(outer, { w: 40 })).toBe(outer.replaceAll(`${emu(20)}`, `${emu(40)}`));
});

test('a value that is no number is refused', () => {
  expect(() => setBox(shape('', 0, 0, 0, 0), { x: NaN })).toThrow('Invalid box x');
  // The malformed anchor is refused even though no change is asked for.
  expect(() => setBox(`<v:shape ${XMLNS} style=""><x:Anchor>1, 2</x:Anchor></v:shape>`, {})).toThrow(
    'Invalid VML cell anchor',
  );
});

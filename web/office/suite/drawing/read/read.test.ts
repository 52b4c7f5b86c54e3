/*
 * Checks the readers of this folder on small pieces of XML, from colours, fills and lines up to
 * whole shape trees with placeholders and text. Most cases build an element with the `element`
 * helper, which adds the namespaces and goes through the same `parse` as real parts, so
 * alternatives are already resolved when a reader sees them. Expected lengths are in points,
 * angles in degrees and shares between 0 and 1. Cases with `toMatchObject` check just the fields
 * they name.
 */
import { expect, test } from 'vitest';
import { KNOWN_NS } from '../../package/namespaces.ts';
import { originOf, textAt } from '../../source/origins.ts';
import type { DrawingContext, Shape } from '../model.ts';
import { color, schemeHex, shownColor } from './colors.ts';
import { fill, line, styleRefs } from './fills.ts';
import { geometry, xfrm } from './geometry.ts';
import { readObjects } from './objects.ts';
import { parse } from './parse.ts';
import { mapTheme, readTheme } from './theme.ts';

const SPACES = ['a', 'p', 'r', 'mc', 'a14'].map((prefix) => `xmlns:${prefix}="${KNOWN_NS[prefix as 'a']}"`).join(' ');
/**
 * The declarations go in at the first space, slash or bracket, which is right after the root's
 * name: `<a:ln/>` becomes `<a:ln`, the declarations and `/>`. Without them the prefixes would be
 * unbound.
 */
const element = (xml: string) => parse(xml.replace(/[\s/>]/, (end) => ` ${SPACES}${end}`));

// Alpha changes apply in order: 50% set and then multiplied by 50% gives 0.25, while adding 50% to
// a full alpha stays at 1. An element that is no colour gives null.
test.each([
  ['<a:srgbClr val="ff0000"/>', { c: '#FF0000', a: 1 }],
  ['<a:schemeClr val="bg2"/>', { c: '#EEECE1', a: 1, ref: { scheme: 'bg2' } }],
  ['<a:scrgbClr r="100000" g="0" b="0"/>', { c: '#FF0000', a: 1 }],
  ['<a:sysClr val="window"/>', { c: '#FFFFFF', a: 1 }],
  ['<a:prstClr val="red"><a:alpha val="50000"/><a:alphaMod val="50000"/></a:prstClr>', { c: '#FF0000', a: 0.25 }],
  ['<a:prstClr val="red"><a:alphaOff val="50000"/></a:prstClr>', { c: '#FF0000', a: 1 }],
  ['<a:latin/>', null],
])('the colour %s', (xml, expected) => {
  expect(color(element(xml))).toEqual(expected);
});

// The colour is read without a theme but keeps its reference and changes, so it can be worked out
// again: halving the luminance of the theme's red gives `#800000`. A slot that the theme lacks
// falls back to a built-in colour.
test('a colour follows the theme and the changes that were made to it', () => {
  const read = color(element('<a:schemeClr val="accent1"><a:lumMod val="50000"/></a:schemeClr>'))!;
  const red = { theme: { colors: { accent1: '#FF0000' } } };
  expect(shownColor(read)).toBe(read.c);
  expect(shownColor(read, red)).toBe('#800000');
  expect(schemeHex('accent6', red)).toBe('#F79646');
});

// Strict files use another namespace and may write shares with a percent sign, so `75%` must come
// out as 0.75, just as 75000 would.
test('a Strict file gives the colours and shares that others do', () => {
  const strict = 'xmlns:a="http://purl.oclc.org/ooxml/drawingml/main"';
  const read = fill(
    parse(`<a:solidFill ${strict}><a:prstClr val="red"><a:alpha val="75%"/></a:prstClr></a:solidFill>`),
  );
  expect(read).toEqual({ t: 'solid', c: '#FF0000', a: 0.75 });
});

// An empty gradient gets an angle of 90 and two stops, but a `lin` without an angle means 0. An
// image that no context can resolve and a group fill outside a group both become `none`.
test.each([
  ['<a:gradFill/>', { ang: 90, path: 'lin', stops: [{ p: 0, c: '#FFFFFF' }, { p: 1 }] }],
  ['<a:gradFill><a:lin/></a:gradFill>', { ang: 0 }],
  ['<a:gradFill><a:path path="circle"/></a:gradFill>', { path: 'circle' }],
  ['<a:pattFill/>', { t: 'patt', prst: 'pct50', fg: '#000000', bg: '#FFFFFF' }],
  ['<a:blipFill><a:blip r:embed="rId9"/></a:blipFill>', { t: 'none' }],
  ['<a:grpFill/>', { t: 'none' }],
])('the fill %s', (xml, expected) => {
  expect(fill(element(xml))).toMatchObject(expected);
});

// Only what the line states replaces the base: 12700 makes the width 1 and leaves colour and dash
// alone. `noFill` removes the line but keeps the width. An end of type `none` is left out, and an
// arrow without a width gets `med`.
test('a line keeps of its style what it does not set itself', () => {
  const base = { c: '#FF0000', w: 2, dash: 'dash' };
  expect(line(element('<a:ln w="12700"/>'), {}, base)).toEqual({ ...base, w: 1 });
  expect(line(element('<a:ln><a:noFill/></a:ln>'), {}, base)).toEqual({ t: 'none', w: 2 });
  expect(line(element('<a:ln/>'), {}, { t: 'none', w: 1 })).toEqual({ t: 'none', w: 1 });
  const arrow = line(element('<a:ln><a:headEnd type="none"/><a:tailEnd type="arrow" len="lg"/></a:ln>'));
  expect(arrow).toEqual({ c: '#000000', w: 0.75, dash: 'solid', tail: { type: 'arrow', w: 'med', len: 'lg' } });
});

// Without a theme, the style's indexes give built-in looks. With one, `phClr` in the theme's fill
// stands for the colour of the reference: `00FF00` at half luminance gives `#008000`, and the
// result names `accent1`, not `phClr`. The map then points `bg1` to `dk1`, whose `lastClr` is the
// value shown.
test('a style means the theme’s own fills and lines where these are known', () => {
  const style = element(
    '<p:style><a:lnRef idx="2"><a:srgbClr val="0000FF"/></a:lnRef><a:fillRef idx="1"><a:schemeClr val="accent1"/></a:fillRef><a:effectRef idx="0"/><a:fontRef idx="minor"><a:schemeClr val="lt1"/></a:fontRef></p:style>',
  );
  expect(styleRefs(style)).toMatchObject({
    fill: { t: 'solid', c: '#4F81BD' },
    line: { c: '#0000FF', w: 1.5, dash: 'solid' },
    fontColor: '#FFFFFF',
    font: 'minor',
  });
  const theme = readTheme(
    element(
      `<a:theme><a:themeElements><a:clrScheme><a:accent1><a:srgbClr val="00FF00"/></a:accent1><a:dk1><a:sysClr val="windowText" lastClr="111111"/></a:dk1></a:clrScheme><a:fmtScheme><a:fillStyleLst><a:solidFill><a:schemeClr val="phClr"><a:lumMod val="50000"/></a:schemeClr></a:solidFill></a:fillStyleLst><a:lnStyleLst/></a:fmtScheme></a:themeElements></a:theme>`,
    ),
  );
  const filled = styleRefs(style, { theme }).fill;
  expect(filled).toEqual({
    t: 'solid',
    c: '#008000',
    a: 1,
    ref: { scheme: 'accent1', mods: [{ name: 'lumMod', val: 50_000 }] },
  });
  const dark = mapTheme(theme, element('<p:clrMap bg1="dk1" tx1="lt1"/>'));
  expect(schemeHex('bg1', { theme: dark })).toBe('#111111');
});

test('geometry is a preset with whole adjustments, or a path worked out from its guides', () => {
  const preset =
    '<a:prstGeom prst="round2SameRect"><a:avLst><a:gd name="adj1" fmla="val 12.5"/><a:gd name="adj2" fmla="*/ w 1 2"/></a:avLst></a:prstGeom>';
  expect(geometry(element(`<p:spPr>${preset}</p:spPr>`))).toEqual({ geom: 'round2SameRect', adj: { adj1: 12 } });
  expect(geometry(element('<p:spPr><a:custGeom><a:pathLst/></a:custGeom></p:spPr>'))).toEqual({ geom: 'rect' });
  // The shape is 10 by 20 points. Guide `x` is half of 127000, which is 5 points, and `b` is the
  // bottom at 20. `hd2` is half the height, so 10, and `cd4` is a quarter turn, so 90. The curve
  // has one point instead of three and is missing from the result.
  const custom = element(
    '<p:spPr><a:xfrm><a:ext cx="127000" cy="254000"/></a:xfrm><a:custGeom><a:gdLst><a:gd name="x" fmla="*/ w 1 2"/></a:gdLst><a:pathLst><a:path fill="none" stroke="0"><a:moveTo><a:pt x="x" y="b"/></a:moveTo><a:arcTo wR="hd2" hR="12700" stAng="cd4" swAng="5400000"/><a:cubicBezTo><a:pt x="0" y="0"/></a:cubicBezTo><a:close/></a:path></a:pathLst></a:custGeom></p:spPr>',
  );
  expect(geometry(custom).path?.paths).toEqual([
    { w: 10, h: 20, cmds: [['M', 5, 20], ['A', 10, 1, 90, 90], ['Z']], fill: 'none', stroke: false },
  ]);
  // A missing `ext` gives a size of 0, and `flipH` stays as false because the file states it,
  // while `flipV` has no key.
  expect(xfrm(element('<a:xfrm rot="5400000" flipH="0"><a:off x="12700" y="0"/></a:xfrm>'))).toEqual({
    x: 1,
    y: 0,
    w: 0,
    h: 0,
    rot: 90,
    flipH: false,
  });
});

const sp = (id: number, content = '', nvPr = '') =>
  `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="S"/><p:cNvSpPr/><p:nvPr>${nvPr}</p:nvPr></p:nvSpPr><p:spPr/>${content}</p:sp>`;
const choice = (requires: string, inner: string, fallback: string) =>
  `<mc:AlternateContent><mc:Choice Requires="${requires}">${inner}</mc:Choice><mc:Fallback>${fallback}</mc:Fallback></mc:AlternateContent>`;

// `p14` is not understood, so its fallback 9 is read; `a14` and `w14` are, so the nested set
// yields 4. The branches left out no longer count, which makes 9 the highest number and turns the
// repeated 2 into 10.
test('a tree gives its objects with ids of their own, each with its place in the file', () => {
  const inner = choice('a14', sp(4), sp(5));
  const tree = element(
    `<p:spTree>${sp(2)}${sp(2)}${choice('p14', sp(8), sp(9))}${choice('a14 w14', inner, '')}</p:spTree>`,
  );
  const objects = readObjects(tree);
  expect(objects.map(({ id }) => id)).toEqual(['2', '10', '9', '4']);
  // Both objects from alternatives begin at `<mc:Alter`. For the nested one this is the outer set,
  // because inner sets are resolved first and the outer one then takes over as the object's place.
  expect(objects.map((object) => textAt(originOf(object)!).slice(0, 9))).toEqual([
    '<p:sp><p:',
    '<p:sp><p:',
    '<mc:Alter',
    '<mc:Alter',
  ]);
});

// The shape has an empty `spPr`, so place, rotation and outline all have to come from the model
// with index 7. Number and name are taken out of the comparison, as they remain the shape's own.
test('a placeholder stands and looks as its layout has it until it says otherwise', () => {
  const model = { kind: 'shape', id: '1', name: '', x: 1, y: 2, w: 3, h: 4, rot: 90, geom: 'ellipse' } satisfies Shape;
  const context: DrawingContext = { model: ({ idx }) => (idx === 7 ? model : undefined) };
  const [shape] = readObjects(element(`<p:spTree>${sp(2, '', '<p:ph type="body" idx="7"/>')}</p:spTree>`), context);
  const { id: _, name: __, ...inherited } = model;
  expect(shape).toMatchObject({ ...inherited, placeholder: { type: 'body', idx: 7 }, placed: 'by-layout' });
});

// The left inset of 0 must be kept although it is zero. A break becomes a run with a line feed, a
// field keeps its type beside its last text, and sizes are given in hundredths: 1800 is 18.
test('text says only what its file says', () => {
  const body =
    '<p:txBody><a:bodyPr lIns="0" anchor="ctr"><a:normAutofit fontScale="92500"/></a:bodyPr><a:lstStyle><a:lvl2pPr algn="r"><a:defRPr sz="1200"/></a:lvl2pPr></a:lstStyle><a:p><a:pPr lvl="1"><a:lnSpc><a:spcPct val="90000"/></a:lnSpc><a:buFont typeface="Arial"/><a:buChar char="–"/></a:pPr><a:r><a:rPr sz="1800" b="1"/><a:t>One </a:t></a:r><a:br/><a:fld type="slidenum"><a:t>7</a:t></a:fld><a:endParaRPr i="1"/></a:p></p:txBody>';
  const [shape] = readObjects(element(`<p:spTree>${sp(2, body)}</p:spTree>`));
  expect(shape).toMatchObject({
    text: {
      insets: { l: 0 },
      anchor: 'ctr',
      fit: { t: 'text', scale: 0.925, spacing: 0 },
      paragraphs: [
        {
          props: { level: 1, lineSpacing: { share: 0.9 }, bulletFont: 'Arial', bullet: { t: 'char', char: '–' } },
          runs: [
            { text: 'One ', props: { sz: 18, b: true } },
            { text: '\n', br: true },
            { text: '7', field: 'slidenum' },
          ],
          endProps: { i: true },
        },
      ],
    },
  });
  // Level styles are stored from index 0, so `lvl2pPr` is found at 1. The exact comparison also
  // proves that nothing is added to what the file sets.
  expect((shape as Shape).text?.styles?.[1]).toEqual({ paragraph: { align: 'r' }, run: { sz: 12 } });
});

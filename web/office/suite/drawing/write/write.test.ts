/*
 * Checks that drawing objects survive being read, changed, written and read again, and that text
 * which nobody changed stays as it was. A small package with two slides is built once, and its
 * records are shared by most tests. Those tests save a list of objects into a slide, open the
 * result as a new package and compare both its records and its raw text. The last test skips the
 * package round trip and calls objectXml directly with a word processor's vocabulary.
 */
import { expect, test } from 'vitest';
import { withObjects } from '../../../../../test/support/browser/drawn-deck.ts';
import { archive, relationships, XMLNS } from '../../../../../test/support/office-package.ts';
import { media } from '../../files/media.ts';
import { formats } from '../../package/formats.ts';
import { output } from '../../package/output.ts';
import { open } from '../../package/source-package.ts';
import { edited, originOf, textAt } from '../../source/origins.ts';
import type { DrawingObject, Group, Paragraph, Picture, Shape, TableObject } from '../model.ts';
import { partContext } from '../read/context.ts';
import { desc } from '../read/elements.ts';
import { readObject, readObjects } from '../read/objects.ts';
import { parse } from '../read/parse.ts';
import { objectXml } from './objects.ts';
import { writeContext } from './part-context.ts';

/**
 * The kind fills the element names, so Pic gives p:nvPicPr. Connectors pass their own cNv, as
 * theirs has a child.
 */
const names = (id: number, kind = 'Sp', cNv = `<p:cNv${kind}Pr/>`) =>
  `<p:nv${kind}Pr><p:cNvPr id="${id}" name="N${id}"/>${cNv}<p:nvPr/></p:nv${kind}Pr>`;
/**
 * x is in points, at 12700 units each, and the size is fixed at 100 by 50 points. The inner text
 * lets a group add its child coordinates.
 */
const box = (x: number, inner = '') =>
  `<a:xfrm><a:off x="${x * 12_700}" y="0"/><a:ext cx="1270000" cy="635000"/>${inner}</a:xfrm>`;
/**
 * Double spaces, spaces around equals signs, an unknown attribute, a comment and elements such as
 * a:sp3d would be lost if an object were rebuilt from its record. That is what lets the tests tell
 * kept text from rewritten text.
 */
const OBJECTS = [
  `<p:sp  odd = "1">${names(2)}<p:spPr>${box(0)}<a:prstGeom prst="rect"/><a:sp3d/></p:spPr><p:txBody><a:bodyPr/><a:p><a:r><a:rPr dirty="0" b="1"/><a:t>One two</a:t></a:r><a:r><a:t> three</a:t></a:r></a:p><!-- c --><a:p><a:pPr  lvl = "1"/></a:p></p:txBody></p:sp>`,
  `<p:pic>${names(3, 'Pic')}<p:blipFill><a:blip r:embed="rId1"><a:extLst/></a:blip><a:stretch/></p:blipFill><p:spPr>${box(100)}<a:prstGeom prst="rect"/></p:spPr></p:pic>`,
  `<p:grpSp>${names(4, 'GrpSp')}<p:grpSpPr>${box(200, '<a:chOff x="0" y="0"/><a:chExt cx="1270000" cy="635000"/>')}</p:grpSpPr><p:sp>${names(5)}<p:spPr>${box(0)}<a:prstGeom prst="ellipse"/></p:spPr></p:sp><p:sp>${names(6)}<p:spPr>${box(10)}</p:spPr></p:sp></p:grpSp>`,
  `<p:cxnSp>${names(7, 'CxnSp', '<p:cNvCxnSpPr><a:stCxn id="2" idx="1"/></p:cNvCxnSpPr>')}<p:spPr>${box(50)}<a:prstGeom prst="line"/><a:ln w="12700"/></p:spPr></p:cxnSp>`,
  `<mc:AlternateContent><mc:Choice Requires="a14"><p:sp>${names(8)}<p:spPr>${box(0)}</p:spPr><p:txBody><a:bodyPr/><a:p><a:r><a:t>New way</a:t></a:r></a:p></p:txBody></p:sp></mc:Choice><mc:Fallback><p:sp>${names(8)}<p:spPr>${box(0)}</p:spPr><p:txBody><a:bodyPr/><a:p><a:r><a:t>Old way</a:t></a:r></a:p></p:txBody></p:sp></mc:Fallback></mc:AlternateContent>`,
  `<p:graphicFrame>${names(9, 'GraphicFrame')}<p:xfrm><a:off x="0" y="0"/><a:ext cx="1270000" cy="635000"/></p:xfrm><a:graphic><a:graphicData uri="t"><a:tbl><a:tblPr/><a:tblGrid><a:gridCol w="1270000"><a:extLst/></a:gridCol></a:tblGrid><a:tr h="12700"><a:tc><a:txBody><a:bodyPr/><a:p/></a:txBody><a:tcPr/></a:tc></a:tr><a:tr  h="25400"><a:tc><a:txBody><a:bodyPr/><a:p/></a:txBody></a:tc></a:tr></a:tbl></a:graphicData></a:graphic></p:graphicFrame>`,
];
/**
 * The line breaks between objects and the p:timing behind them belong to the comparison too, as
 * the first test checks the whole slide.
 */
const slide = (...objects: string[]) =>
  `<p:sld ${XMLNS}><p:cSld><p:spTree><p:nvGrpSpPr/><p:grpSpPr/>\n  ${objects.join('\n  ')}\n</p:spTree></p:cSld><p:timing/></p:sld>`;

/**
 * A few bytes are enough, since the tests look at media types, part names and markup but not at
 * the image itself.
 */
const PNG = Uint8Array.from([137, 80, 78, 71, 13, 10, 26, 10]);
const ONE = slide(...OBJECTS);
/**
 * Only one.xml has a relationship to the picture. The empty two.xml has none, so whatever is
 * copied there must get its own.
 */
const pkg = await open(
  await archive({
    '_rels/.rels': relationships({ rId1: ['officeDocument', 'main.xml'] }),
    'main.xml': '<main/>',
    '_rels/main.xml.rels': relationships({ rId1: ['slide', 'one.xml'], rId2: ['slide', 'two.xml'] }),
    'one.xml': ONE,
    '_rels/one.xml.rels': relationships({ rId1: ['image', 'dot.png'] }),
    'two.xml': slide(),
    'dot.png': PNG,
  }),
);
const read = (part: string, from = pkg) =>
  readObjects(desc(parse(from.text(part) ?? ''), 'spTree')!, partContext(from, part));

/** Saves one of the slides with these objects, and opens the result. */
async function saved(part: string, objects: readonly DrawingObject[]) {
  // The saved package is opened afresh, so the records that come back are read from what was
  // written and not from memory.
  const again = await open(await withObjects(pkg, part, objects));
  return { text: again.text(part) ?? '', objects: read(part, again), pkg: again };
}

/** What a record says, whatever its media are called in the registry. */
const said = (object: unknown) =>
  JSON.parse(
    JSON.stringify(object, (key, value: unknown) => {
      // Rounding to hundredths absorbs what is lost in unit conversion. A 0 becomes undefined and
      // drops out of the JSON, so a field that is 0 equals one that is missing, and the same goes
      // for false below.
      if (typeof value === 'number') return Math.round(value * 100) / 100 || undefined;
      return key === 'media' || key === 'placed' || value === false ? undefined : value;
    }),
  ) as unknown;

const objects = read('one.xml');
/**
 * The names follow the order of OBJECTS. The cast is not checked at run time, so a new entry must
 * go at the end or be named here as well.
 */
const [shape, picture, group, connector, choice, table] = objects as [
  Shape,
  Picture,
  Group,
  DrawingObject,
  Shape,
  TableObject,
];

const [first, second] = shape.text!.paragraphs;
const run = first!.runs[0]!;
/**
 * Replaces the paragraphs but spreads the rest of the text, so the body's other settings do not
 * count as changed.
 */
const withText = (...paragraphs: Paragraph[]) => edited(shape, { text: { ...shape.text!, paragraphs } });
const red = { t: 'solid', c: '#FF0000', a: 0.5 } as const;
const line = { c: '#00FF00', a: 1, w: 3, dash: 'dash', tail: { type: 'arrow', w: 'sm', len: 'lg' } };

// Compares the full slide, so a single altered space would fail it.
test('objects that did not change are written to the letter', async () => {
  expect((await saved('one.xml', objects)).text).toBe(ONE);
});

// Each row gives a name, the changed object and pieces of source text that must still be there
// after saving. Those pieces belong to parts of the object which the change does not touch.
test.each<[string, DrawingObject, kept: string[]]>([
  [
    'moved, turned and named',
    edited(shape, { x: 7, rot: 45, flipH: true, name: 'A "b"', alt: '<alt>' }),
    ['<a:sp3d/>', ' odd = "1"'],
  ],
  [
    'filled, lined and shaded',
    edited(shape, { fill: red, line, shadow: { c: '#000000', a: 0.5, dx: 3, dy: 3, blur: 4 } }),
    ['<a:sp3d/>', '<!-- c -->'],
  ],
  [
    'tiled with a picture',
    edited(shape, {
      fill: {
        t: 'img',
        media: picture.media,
        tile: true,
        a: 1,
        tiling: { x: 10, y: 0, w: 0.3, h: 0.4, align: 'ctr', flip: 'x' },
      },
    }),
    ['<a:sp3d/>'],
  ],
  ['given another form', edited(shape, { geom: 'roundRect', adj: { adj: 5000 } }), ['<a:sp3d/>']],
  [
    'retyped',
    withText(edited(first!, { runs: first!.runs.with(0, edited(run, { text: 'A < B' })) }), second!),
    ['<a:rPr dirty="0" b="1"/>', '<a:pPr  lvl = "1"/>'],
  ],
  [
    'split and set in type',
    withText(
      edited(first!, { runs: [run] }),
      edited(first!, {
        props: { align: 'ctr', bullet: { t: 'char', char: '–' } },
        runs: [edited(first!.runs[1]!, { props: { sz: 20, u: 'sng' } })],
      }),
    ),
    ['<a:rPr dirty="0" b="1"/>'],
  ],
  ['given a link', edited(shape, { link: { url: 'https://example.org/?a&b', tip: 'There' } }), ['<a:sp3d/>']],
  [
    'cut and faded',
    edited(picture, { crop: { l: 0.1, t: 0, r: 0.2, b: 0 }, a: 0.5, effect: { gray: true, clear: '#FFFFFF' } }),
    ['r:embed="rId1"', '<a:extLst/>'],
  ],
  [
    'changed inside',
    edited(group, { items: [edited(group.items[1]!, { x: 30 }), group.items[0]!] }),
    ['<a:prstGeom prst="ellipse"/>'],
  ],
  ['tied elsewhere', edited(connector, { to: { id: '8', site: 2 }, line } as never), ['<a:stCxn id="2" idx="1"/>']],
  ['one of several ways to say it', edited(choice, { x: 20 }), ['New way', 'Old way']],
  [
    'a table with another row',
    edited(table, {
      table: edited(table.table, {
        columns: [50],
        rows: [
          ...table.table.rows,
          {
            h: 9,
            cells: [
              { fill: red, text: { anchor: 'b', paragraphs: [{ props: {}, runs: [{ text: 'Cell', props: {} }] }] } },
            ],
          },
        ],
      }),
    }),
    ['<a:tr  h="25400">', '<a:extLst/>'],
  ],
])('an object that was %s says so, and all else stays', async (_, object, kept) => {
  // The object is found by id, which these edits leave alone, and it goes back to its old position
  // so that the result can be read at the same index.
  const at = objects.findIndex(({ id }) => id === object.id);
  const result = await saved('one.xml', objects.with(at, object));
  expect(said(result.objects[at])).toEqual(said(object));
  for (const text of kept) expect(result.text).toContain(text);
  // The neighbours must appear with their exact source text, which shows that a change to one
  // object does not rewrite another.
  for (const other of objects.toSpliced(at, 1)) expect(result.text).toContain(textAt(originOf(other)!));
});

// The object at index 4 has its text twice, in a Choice and in a Fallback. After an edit of the
// text neither old wording may remain, or a reader that takes the Fallback would still show what
// was deleted.
test('what was deleted in a text does not go on in its older form', async () => {
  const paragraphs = [{ props: {}, runs: [{ text: 'Public', props: {} }] }];
  const { text } = await saved('one.xml', objects.with(4, edited(choice, { text: { paragraphs } })));
  expect(text).toContain('Public');
  expect(text).not.toMatch(/(?:Old|New) way/);
});

test('copies take along what they need, and new objects bring theirs', async () => {
  // These come from one.xml but are saved into two.xml, with new ids 20, 21 and 22. The picture
  // among them needs a relationship that the second slide does not have yet.
  const copies = [shape, picture, connector].map((object, i) => edited(object, { id: String(20 + i) } as never));
  // These take the paths for new objects: plain spreads of records, a picture that no file holds
  // yet, a shape inside a group, a table and a placeholder.
  const added: DrawingObject[] = [
    { ...shape, id: '30', name: 'New' },
    {
      kind: 'picture',
      id: '31',
      name: '',
      x: 1,
      y: 2,
      w: 3,
      h: 4,
      geom: 'rect',
      media: media.add(new Blob(['svg'], { type: 'image/svg+xml' })),
    },
    {
      kind: 'group',
      id: '32',
      name: '',
      x: 0,
      y: 0,
      w: 9,
      h: 9,
      inner: { x: 0, y: 0, w: 9, h: 9 },
      items: [{ ...shape, id: '33' }],
    },
    { ...table, id: '34' },
    { ...shape, id: '35', placeholder: { type: 'body', idx: 3 }, placed: 'by-layout', x: 0, w: 0, h: 0 },
  ];
  const result = await saved('two.xml', [...copies, ...added]);
  // A connector copied to another part loses its ties, because the id it points to may mean
  // another object there. The expected record therefore goes without from.
  const { from: _, ...loose } = copies[2] as DrawingObject & { from: unknown };
  expect(result.objects.map(said)).toEqual([copies[0], copies[1], loose, ...added].map(said));
  expect(result.text).toContain('<a:sp3d/>');
  // An object placed by its layout writes an empty p:spPr, so neither a position nor a size is
  // stated.
  expect(result.text).toContain('<p:nvPr><p:ph type="body" idx="3"/></p:nvPr></p:nvSpPr><p:spPr/>');
  const pictures = result.objects
    .filter((object) => object.kind === 'picture')
    .map((object) => media.get(object.media)?.type);
  expect(pictures).toEqual(['image/png', 'image/svg+xml']);
  // The copied picture must lead to the existing dot.png; a second PNG part would mean that its
  // bytes were stored again.
  expect(result.pkg.names.filter((name) => name.endsWith('.png'))).toEqual(['dot.png']);
  expect(result.pkg.problems()).toEqual([]);
});

test('a text box of a word processor keeps that app’s own content', async () => {
  const wps = 'xmlns:wps="http://schemas.microsoft.com/office/word/2010/wordprocessingShape"';
  const text = `<w:r ${XMLNS} ${wps}><a:graphic><a:graphicData uri="wps"><wps:wsp><wps:cNvSpPr txBox="1"/><wps:spPr>${box(0)}</wps:spPr><wps:txbx><w:p/></wps:txbx><wps:bodyPr  anchor="b"/></wps:wsp></a:graphicData></a:graphic></w:r>`;
  const graphic = parse(text).firstElementChild!;
  // The callback decides what content is. The w:p holds no text, so the record gets the word
  // empty, which the last check looks for.
  const read = readObject(graphic, { content: (element) => element.textContent || 'empty' }) as Shape;
  expect(read).toMatchObject({ kind: 'shape', textBox: true, content: 'empty', text: { anchor: 'b' }, w: 100 });
  // No package is saved here; the session only supplies the writer and the relationships that
  // writeContext needs. The media map may be empty because no picture is written.
  const session = output(pkg, { doc: {}, format: formats.pptx! });
  const context = writeContext({
    session,
    rels: session.rels(''),
    vocabulary: 'wps',
    media: new Map(),
    content: (content) => `<wps:txbx>${String(content)}</wps:txbx>`,
  });
  const written = objectXml(edited(read, { content: 'new', fill: red }), context);
  // The two spaces before anchor show that wps:bodyPr kept its text while the fill and the content
  // next to it changed.
  expect(written).toMatch(/<a:solidFill.*<\/wps:spPr><wps:txbx>new<\/wps:txbx><wps:bodyPr  anchor="b"\/>/);
  // A spread copy with another id is written from its record. The pattern therefore asks only for
  // the anchor value and not for the original spacing.
  expect(objectXml({ ...read, id: '4' }, context)).toMatch(
    /^<wps:wsp.*<wps:txbx>empty<\/wps:txbx><wps:bodyPr.* anchor="b"/,
  );
});

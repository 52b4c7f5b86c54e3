/*
 * Checks the way of a board into its stored body and back, along with what is derived from it:
 * index text, attachments, export files, quotes, titles and output paths. One property test feeds
 * malformed boards through normalising, packing and unpacking; the others pin worked examples.
 * Boards are built with the support helpers or as raw objects, so that normalisation is exercised
 * too.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { canvasOf, drawingOf, memo } from '../../../../test/support/board.ts';
import { normalizeCanvas } from '../model/canvas.ts';
import { placeTurnPaths } from '../model/generation.ts';
import { fillZ, normalizeLayers } from '../model/layers.ts';
import { extractDrawingFiles } from './attachments.ts';
import { serializeCanvas, serializeDrawing } from './board-files.ts';
import { CANVAS_MARK, indexBody } from '../marker.ts';
import { packBody, unpackBody } from './body.ts';
import { canvasSelectionText, replaceCanvasText, suggestCanvasTitle } from './text.ts';

/**
 * A round trip through JSON drops undefined fields and turns -0 into 0, as storing a board does.
 * Without it the strict comparisons below could fail on differences that no body can hold.
 */
const viaJson = <T>(value: T): T => JSON.parse(JSON.stringify(value));
/**
 * The constant holds a marker line of its own, so text on a board can look like the start of a
 * payload.
 */
const junk = fc.oneof(
  fc.jsonValue({ maxDepth: 1 }),
  fc.double({ min: -2, max: 2, noNaN: true }),
  fc.constant(`x\n${CANVAS_MARK}\n{}`),
);
/**
 * With no required keys, any field may be missing, even `type`.
 */
const recordOf = (types: string[], fields: string[], more: Record<string, fc.Arbitrary<unknown>> = {}) =>
  fc.record(
    { type: fc.constantFrom(...types), ...Object.fromEntries(fields.map((field) => [field, junk])), ...more },
    { requiredKeys: [] },
  );

test('any board, however malformed, comes out of its body as it went in, and normalises only once', async () => {
  const box = ['x', 'y', 'width', 'height', 'angle', 'z', 'text'];
  const gen = fc.record({
    mode: fc.constantFrom('ask', 'image', 'no'),
    prompt: junk,
    root: junk,
    focus: junk,
    sid: junk,
  });
  const nodes = fc.array(
    recordOf(['text', 'file', 'link', 'group', 'alien'], [...box, 'label', 'file', 'author'], { gen }),
  );
  const edges = fc.array(recordOf([''], ['fromNode', 'toNode', 'bend', 'label']));
  const crop = fc.record({ x: junk, y: junk, w: junk, h: junk });
  const elements = fc.array(
    recordOf(['freedraw', 'arrow', 'image', 'star', 'alien'], [...box, 'points', 'heads'], { crop }),
  );

  await fc.assert(
    fc.property(fc.record({ nodes, edges }), fc.record({ elements }), (rawDoc, rawDrawing) => {
      const board = viaJson(normalizeLayers(rawDoc, rawDrawing));
      // Comparing strings makes the order of keys count as well.
      expect(JSON.stringify(normalizeLayers(board.doc, board.drawing))).toBe(JSON.stringify(board));
      // `unpackBody` fills in `z` after normalising, so the expected board must go through `fillZ`
      // too.
      const { doc: canvas, drawing } = fillZ(board);
      expect(unpackBody(packBody({ ...board, title: 'Title' }))).toEqual({
        canvas,
        drawing,
        camera: { x: 0, y: 0, zoom: 1 },
        sidecars: {},
      });
    }),
  );
});

// Halves round upwards, so 12.5 becomes 13 and -12.5 becomes -12. The card of a foreign type keeps
// its fraction and its own fields. In the last row `file` comes from `focus`, with backslashes
// turned and the segments "..", "." and "" removed from `root`.
test.each([
  [{ type: 'group' }, { width: 280, height: 180 }],
  [
    { type: 'text', x: 12.5, y: -12.5, width: null, height: '300' },
    { x: 13, y: -12, width: 40, height: 300 },
  ],
  [
    { type: 'alien', x: 0.5, own: [1] },
    { x: 0.5, own: [1], width: 160, unknown: true },
  ],
  [
    { type: 'file', gen: { mode: 'ask', model: 'm', focus: 'a\\b', root: '../a//./c' } },
    { file: 'a/b', gen: { root: 'a/c' } },
  ],
])('the card %j is stored as %j', (raw, stored) => {
  expect(normalizeCanvas({ nodes: [raw] }).nodes).toMatchObject([stored]);
});

test('the index sees the words of a board under their ids, and nothing of its payload', () => {
  const generated = {
    id: 'g',
    type: 'file',
    gen: { mode: 'text', prompt: 'Write\nmore', text: 'First\nSecond', root: 'out' },
  };
  // The memo contains the marker itself, so the reader must not stop at the first one it meets.
  const doc = {
    nodes: [memo('a', 0, 0, { text: `Plan\n${CANVAS_MARK}` }), generated],
    edges: [{ fromNode: 'a', toNode: 'g', label: 'feeds' }],
  };
  const body = packBody({
    doc,
    drawing: drawingOf([{ id: 'd', type: 'star', text: 'Goal' }]),
    title: ' Board ',
    sidecars: { 'x/mind.mm': null, 'y/': 'z' },
  });

  // The generated card shows the first line of its prompt as heading, the first line of its text,
  // and `root` in place of a file.
  expect(indexBody(body)).toBe(
    `# Board\n\n## a Plan\nPlan\n${CANVAS_MARK}\n\n## g Write\nFirst\nout\n\nfeeds\n## d Goal\nGoal\n\n`,
  );
  // Sidecars are stored under the last part of their path: "y/" has none and is left out, and a
  // null text becomes empty.
  expect(unpackBody(body)?.sidecars).toEqual({ 'mind.mm': '' });
  expect(['# Notes', `${CANVAS_MARK}\nnull`, `${CANVAS_MARK}\n{`].map(unpackBody)).toEqual([null, null, null]);
  // Valid JSON that is not a record gives an empty board, whereas null or broken JSON gives no
  // board at all.
  expect(unpackBody(`${CANVAS_MARK}\n7`)?.canvas.nodes).toEqual([]);
});

test('pictures leave the body as attachments, once', () => {
  // Only the first has base64 bytes to move. The second is already a reference, whose `entry` must
  // survive, and the third is an address without base64.
  const files = {
    'f 1': { dataURL: 'data:image/png;base64,QUJD' },
    copied: { asset: 'old.png', entry: 'k_other' },
    inline: { dataURL: 'data:image/svg+xml,x' },
  };
  const stored = extractDrawingFiles(packBody({ drawing: { files } }), 'k_1');
  expect(stored.files).toEqual([{ name: 'drawing-f_1.png', mime: 'image/png', base64: 'QUJD' }]);
  expect(stored.body).not.toContain('QUJD');

  const drawing = unpackBody(stored.body)?.drawing ?? drawingOf();
  expect(Object.values(drawing.files)).toMatchObject([
    { asset: 'drawing-f_1.png' },
    { asset: 'old.png', entry: 'k_other' },
    { dataURL: 'data:image/svg+xml,x' },
  ]);
  // A second run finds nothing to move and returns the same body, so saving again creates no
  // further attachments.
  expect(extractDrawingFiles(packBody({ drawing }), 'k_1')).toEqual({ body: stored.body, files: [] });
});

test('exported files leave out foreign cards and give foreign elements back as they came', () => {
  const foreign = { id: 'f', type: 'frame', seed: 7 };
  // The connector survives although the card at its end is left out.
  expect(JSON.parse(serializeCanvas(canvasOf([memo('a'), { id: 'u', type: 'alien' }], ['a>u'])))).toMatchObject({
    nodes: [{ id: 'a' }],
    edges: [{ id: 'a>u' }],
  });
  const { elements } = JSON.parse(
    serializeDrawing(drawingOf([foreign, { type: 'arrow' }, { type: 'star', isDeleted: true }, {}])),
  );
  // The deleted star and the empty object are gone, and the arrow has received its default head.
  expect(elements).toEqual([foreign, expect.objectContaining({ fillStyle: 'solid', heads: 'end' })]);
  expect(elements[1]).not.toHaveProperty('known');
});

test('text is quoted, replaced literally, and suggests a title', () => {
  const doc = canvasOf(
    [memo('m', 0, 0, { text: 'aaa' }), { id: 'g', type: 'group', label: 'aa' }, { id: 'l', type: 'link', url: 'aa' }],
    ['m>g'],
  );
  const drawing = drawingOf([{ id: 'd', type: 'arrow', route: 'curve' }]);
  // Cards come first, then connectors, then elements, whatever the order of the ids given.
  expect(canvasSelectionText(doc, drawing, ['d', 'm>g', 'm'])).toBe(
    '- text: aaa\n- link: aaa -> aa\n- arrow curve end',
  );

  const replaced = replaceCanvasText(doc, drawing, 'aa', '');
  // Matches don't overlap: "aaa" holds "aa" once and keeps one "a". The link's address is not
  // searched, hence two hits.
  expect(replaced).toMatchObject({ count: 2, ids: ['m', 'g'], doc: { nodes: [{ text: 'a' }, {}, { url: 'aa' }] } });
  // A label that becomes empty is removed, not stored as "".
  expect(replaced.doc.nodes[1]).not.toHaveProperty('label');
  // The section's label wins over the memo that stands before it, and the number rises past the
  // titles already taken.
  expect(suggestCanvasTitle(doc, { titles: ['aa', 'aa 2'] })).toBe('aa 3');
  expect(suggestCanvasTitle(canvasOf([{ id: 'f', type: 'file', file: 'x.md' }]), { titles: { f: 'Roadmap' } })).toBe(
    'Roadmap',
  );
  // With no label, known title or file name, the prompt supplies the words.
  const ordered = { id: 'o', type: 'file', gen: { v: 1, mode: 'image', prompt: 'A red fox' } };
  expect(suggestCanvasTitle(canvasOf([ordered]))).toBe('A red fox');
});

// In the first row the shared folder is removed and two spellings of one path count once. In the
// second, an absolute and a relative path keep their "w", and ".." yields nothing.
test.each([
  [
    ['/w/out/a.png', '/w/out/./a.png', '/w/out/t/b.md'],
    ['a.png', 't/b.md'],
  ],
  [
    ['/w/a.png', 'w\\b.png', '..'],
    ['w/a.png', 'w/b.png'],
  ],
])('the outputs %j are filed as %j', (paths, filed) => {
  expect(placeTurnPaths(paths).map(({ rel }) => rel)).toEqual(filed);
});

/*
 * Checks the board's geometry with small boxes whose results can be worked out by hand: routes,
 * outlines, hits, camera, drags and popovers. The cases sit mostly at limits, where a changed
 * constant or comparison shows first. Each test builds its own input, so their order does not
 * matter.
 */
import { expect, test } from 'vitest';
import { canvasOf, drawingOf, memo } from '../../../../test/support/board.ts';
import { elementOf } from '../model/drawing.ts';
import { GEO_SHAPES } from '../model/frame-shapes.ts';
import type { Box } from '../model/records.ts';
import { boundsInView, contentEdge, fitCamera, frameCamera, gridBackdrop, zoomAt } from './camera.ts';
import { curvePath, edgeFoldAxis, elbowPath, sideAnchor } from './connectors.ts';
import { fitResize, shiftMove } from './dragging.ts';
import { hitElement, hitNode, marqueeHits } from './hit-test.ts';
import { lineGeometry } from './lines.ts';
import { geoPath } from './outlines.ts';
import { menuAnchor, popBesideBar, popByButton, popUnderBar } from './popovers.ts';

const box = (x: number, y: number, width = 100, height = 50): Box => ({ x, y, width, height });

test.each([
  ['level', box(200, 4), undefined, '100,25 200,29', ''],
  ['offset', box(200, 50), undefined, '100,25 150,25 150,75 200,75', 'x'],
  ['bent past the limit', box(200, 50), 0.01, '100,25 108,25 108,75 200,75', 'x'],
  ['behind', box(-300, 0), undefined, '100,25 128,25 128,-36 -328,-36 -328,25 -300,25', ''],
])('a connector to a card that lies %s takes its route', (_where, to, bend, route, axis) => {
  const from = box(0, 0);
  const path = elbowPath(sideAnchor(from, 'right'), sideAnchor(to, 'left'), 'right', 'left', 0, 0, from, to, bend);
  expect(path.map(({ x, y }) => `${x},${y}`).join(' ')).toBe(route);
  expect(edgeFoldAxis(path)).toBe(axis);
});

test('curves and elbows show even between level ends', () => {
  const curve = curvePath({ x: 0, y: 0 }, { x: 100, y: 0 });
  expect([curve.length, curve[8]?.y, curve[16]]).toEqual([17, 15, { x: 100, y: 0 }]);

  const line = (fields: object) =>
    lineGeometry(
      elementOf({
        type: 'line',
        points: [
          [0, 0],
          [200, 0],
        ],
        ...fields,
      }),
    );
  // The elbow's corner would lie on this level line, so it is tented: 0.28 * 200 is 56, clamped to
  // 48.
  expect(line({ route: 'elbow' })).toMatchObject({ d: 'M 0 0 L 100 48 L 200 0', heads: [] });
  expect(line({ route: 'curve' })?.d).toBe('M 0 0 Q 100 48 200 0');
  // The head is 12 long and reaches 0.45 * 12 = 5.4 to each side.
  expect(line({ type: 'arrow' })?.heads).toEqual(['200,0 188,5.4 188,-5.4']);
});

test('every shape has an outline within its box, and its text is centred', () => {
  for (const { id } of GEO_SHAPES) {
    // Takes in every number of the path, arc radii and flags too. A type without an outline gives
    // none and fails the length check.
    const coordinates =
      geoPath(id, 50, 50)
        .match(/-?[\d.]+/g)
        ?.map(Number) ?? [];
    expect(coordinates.length, id).toBeGreaterThan(5);
    expect(
      coordinates.filter((value) => value < 0 || value > 50),
      id,
    ).toEqual([]);
  }
  // The scale never drops below 1, so x is 1 + 0.22 even though the inset uses up the whole box.
  expect(geoPath('cloud', 2, 2)).toMatch(/^M 1\.22 2 C /);
});

// Mirroring takes x 90 to 10, inside the triangle. A stroke of 10 widens the band to 10 / 2 + 4 =
// 9, just enough for x -9. The curve's control point is at y 48, so its middle passes through y
// 24, and the straight line between its ends is no hit.
test.each([
  [{ type: 'rightTriangle' }, 90, 10, false],
  [{ type: 'rightTriangle', flipX: true }, 90, 30, true],
  [{ type: 'ellipse' }, 5, 5, false],
  [{ type: 'rectangle', strokeWidth: 10 }, -9, 50, true],
  [
    {
      type: 'line',
      route: 'curve',
      points: [
        [0, 0],
        [200, 0],
      ],
    },
    100,
    24,
    true,
  ],
  [
    {
      type: 'line',
      route: 'curve',
      points: [
        [0, 0],
        [200, 0],
      ],
    },
    100,
    0,
    false,
  ],
  [{ type: 'freedraw', points: [[0, 0]] }, 0, 0, false],
])('%j is hit at %i, %i: %s', (element, x, y, hit) => {
  expect(hitElement(drawingOf([{ id: 'd', width: 100, height: 100, ...element }]), x, y)).toBe(hit ? 'd' : '');
});

test('a turned card is hit where it is drawn, above the section around it; a marquee needs an overlap', () => {
  const doc = canvasOf([memo('card', 0, 0, { angle: Math.PI / 2 }), { id: 'section', type: 'group', x: -50, y: -50 }]);
  // The point 50,-20 is above the card's unturned top, so only the turned card can be hit there.
  // The card wins although the section is listed later.
  expect([hitNode(doc, 50, -20), hitNode(doc, 5, 25), hitNode(doc, 900, 0)]).toEqual(['card', 'section', '']);
  expect(marqueeHits([memo('a'), memo('b', 100)], box(0, 0), false)).toEqual(['a']);
  expect(marqueeHits([memo('a'), memo('b', 50)], box(0, 0), true)).toEqual(['a']);
});

test('the camera fits, frames and zooms about a point', () => {
  const camera = { x: 0, y: 0, zoom: 1 };
  // At zoom 4 the view spans 200 by 150 board units, centred on 50,50.
  expect(fitCamera(box(0, 0, 100, 100), 800, 600)).toEqual({ x: -50, y: -25, zoom: 4 });
  const boxes = [box(399, 299), box(400, 0), box(-100, 0), box(0, 0, 0), null];
  const seen = boxes.map((bounds) => boundsInView(bounds, { x: 0, y: 0, zoom: 2 }));
  // Merely touching the edge of the view does not count, nor does a box without width.
  expect(seen).toEqual([true, false, false, false, false]);
  expect(frameCamera(camera, box(100, 100), 1000, 600)).toEqual({ x: -350, y: -175, zoom: 1 });
  expect(frameCamera(camera, box(50, 100, 900), 1000, 600).zoom).not.toBe(1);
  // The factor is capped at zoom 4, and the board point under the pointer stays: 300 + 400 / 4 is
  // still 400.
  expect(zoomAt(camera, { mx: 400, my: 200, factor: 99 })).toEqual({ x: 300, y: 150, zoom: 4 });
  expect(contentEdge([box(-900, -2000)], box(0, 0))).toBe('top');
  expect(gridBackdrop(true, { ...camera, zoom: 0.25 }).backgroundSize).toBe('24px 24px');
});

test('drags stop at the least size, and Shift keeps shape or axis', () => {
  expect(fitResize(box(0, 0), 'nw', 500, 500)).toEqual(box(84, 34, 16, 16));
  expect(fitResize(box(0, 0, 200, 100), 'se', 300, 110, { shift: true })).toEqual(box(0, 0, 300, 150));
  // On a tie the horizontal axis wins.
  expect(shiftMove(5, -5, null, true)).toEqual({ dx: 5, dy: 0, guides: [] });
});

test('popovers keep inside their host and away from the selection', () => {
  const button = { left: 10, right: 40, top: 250, bottom: 280 };
  const host = { left: 0, top: 0, right: 300, bottom: 400 };
  expect(popByButton(button, host, { w: 224, h: 50 })).toEqual({ left: 48, top: 250 });
  // On the right it would end at 308, past 292, so it goes left and is held at the margin of 8.
  // Below it would not fit either, so it ends level with the button's bottom, 280 - 200.
  expect(popByButton(button, host, { w: 260, h: 200 })).toEqual({ left: 8, top: 80 });
  const avoid = { left: 0, right: 50, top: 300, bottom: 350 };
  // The selection's middle is lower than the button's, so the popover goes above: 250 - 8 - 50.
  expect(popByButton(button, host, { w: 100, h: 50 }, { axis: 'x', avoid })).toEqual({ left: 10, top: 192 });
  expect(popByButton({ ...button, right: Number.NaN }, host, { w: 1, h: 1 })).toBeNull();
  expect(popBesideBar({ left: 5, right: 120 }, button, host, { w: 100, h: 50 })).toEqual({ left: 128, top: 250 });
  // Without a top, the bar counts as 44 high: 280 - 44 - 8 - 50 is 178.
  expect(popUnderBar(20, { left: 5, bottom: 280 }, host, { w: 100, h: 50 }, avoid)).toEqual({ left: 25, top: 178 });
  // No rows still count as one, 44 high. A window of 300 leaves only 20 below the button, so the
  // menu opens above it.
  expect([menuAnchor(button, 0), menuAnchor(button, 0, 300)]).toEqual([
    { x: 10, y: 288 },
    { x: 10, y: 198 },
  ]);
});

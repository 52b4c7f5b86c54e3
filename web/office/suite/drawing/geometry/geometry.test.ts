/*
 * Checks the geometry functions against worked numbers: preset paths and adjustments, handle
 * dragging, custom arcs, line ends and pattern tiles. Paths are mostly compared as text, so a
 * change in rounding, spacing or command order fails here even where the drawing would look the
 * same.
 */
import { expect, test } from 'vitest';
import { handles, lineBetween, lineEnds, parts, textRect } from './geometry.ts';
import { MENU } from './menu.ts';
import { roundCoord } from './path-data.ts';
import { PATTERNS, patternPath } from './patterns.ts';
import { hasPreset, PRESET_NAMES } from './presets.ts';

test('every preset draws figures without a hole in their numbers, at any size', () => {
  expect(PRESET_NAMES).toHaveLength(187);
  for (const geom of PRESET_NAMES) {
    for (const [w, h] of [
      [0, 0],
      [200, 30],
      [30, 200],
    ] as const) {
      const paths = parts({ geom }, w, h);
      expect(paths.length, geom).toBeGreaterThan(0);
      // Only the six command letters are let through, so NaN, Infinity, an exponent such as 1e-7
      // and an empty path all fail.
      for (const { d } of paths) expect(d, geom).toMatch(/^(?:[MLCQAZ][-\d., ]*)+$/);
    }
  }
  expect(
    Object.values(MENU)
      .flat()
      .filter((name) => !hasPreset(name)),
  ).toEqual([]);
});

test('a preset follows its adjustments, and an unknown one is a rectangle', () => {
  expect(parts({ geom: 'rect' }, 100, 50)).toEqual([{ d: 'M0,0 L100,0 L100,50 L0,50 Z', fill: 'norm', stroke: true }]);
  expect(parts({ geom: 'nothing' }, 100, 50)[0]?.d).toBe('M0,0 L100,0 L100,50 L0,50 Z');
  expect(parts({ geom: 'triangle', adj: { adj: 0 } }, 100, 50)[0]?.d).toBe('M0,50 L0,0 L100,50 Z');
  const [left, top, right, bottom] = textRect({ geom: 'roundRect', w: 100, h: 50 });
  expect([left, top, right, bottom].map(roundCoord)).toEqual(['2.44', '2.44', '97.56', '47.56']);
});

test.each([
  ['roundRect', 0, [20, 3], { adj: 40_000 }],
  ['roundRect', 0, [90, 0], { adj: 50_000 }],
  ['triangle', 0, [25, 0], { adj: 25_000 }],
  ['rightArrow', 0, [50, 20], { adj1: 20_000 }],
  ['wedgeRectCallout', 0, [-50, 100], { adj1: -100_000, adj2: 150_000 }],
  ['blockArc', 0, [50, 0], { adj1: 16_200_000 }],
] as const)('the handle of %s goes where it is dragged', (geom, i, [x, y], expected) => {
  // The tolerance is the larger of 60 and a 500th of the value: 80 for 40,000, but 32,400 for
  // 16,200,000. A missing handle sets nothing, which counts as 0 and fails.
  const set = handles({ geom })[i]?.set(x, y, 100, 50, {}) ?? {};
  for (const [name, value] of Object.entries(expected))
    expect(Math.abs((set[name] ?? 0) - value), name).toBeLessThan(Math.max(60, value / 500));
});

// Stretched by 2 and 1, the arc starts at 200,50 around a centre of 100,50. The direction of 45
// degrees becomes an ellipse angle of about 63.43, whose cosine 0.4472 and sine 0.8944 give 100 +
// 44.72 and 50 + 44.72.
test('an arc of a custom path ends where its direction points, also on an ellipse', () => {
  const path = {
    paths: [
      {
        w: 100,
        h: 100,
        cmds: [
          ['M', 100, 50],
          ['A', 50, 50, 0, 45],
        ] as never,
      },
    ],
  };
  // At 45 degrees from the centre of an ellipse of 100 by 50, x and y are equally far away.
  expect(parts({ geom: 'custom', path }, 200, 100)[0]).toEqual({
    d: 'M200,50 A100,50 0 0 1 144.72,94.72',
    fill: 'norm',
    stroke: true,
    open: true,
  });
});

test('a line knows its ends, and the ends make the line', () => {
  const ends = [
    [10, 40],
    [30, 20],
  ] as Parameters<typeof lineBetween>[0];
  // The ends become x 10, y 20, w 20, h 20 with only flipV set; without that flag the rising line
  // would come back as a falling one.
  expect(lineEnds({ geom: 'line', ...lineBetween(ends) })).toEqual(ends);
  expect(patternPath(PATTERNS.horz ?? [])).toBe(
    'M0,0h1v1h-1zM1,0h1v1h-1zM2,0h1v1h-1zM3,0h1v1h-1zM4,0h1v1h-1zM5,0h1v1h-1zM6,0h1v1h-1zM7,0h1v1h-1z',
  );
});

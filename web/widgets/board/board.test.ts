// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { docRowAtPoint } from './doc-row.ts';
import { createLaserTrails } from './laser-trails.ts';

test('a laser trail is drawn where the pointer went, and is gone a second after it ends', () => {
  // The test owns the clock, so every point below is stamped 0 and the first frame sees them all
  // at age 0.
  let now = 0;
  const trails = createLaserTrails(() => now);
  trails.startPath(100, 50);
  for (let x = 110; x <= 200; x += 10) trails.addPointToPath(x, 50);
  trails.endPath();
  expect(trails.frame()).toMatchObject({
    d: expect.stringMatching(/^M\S+ Q\S+ \S+ T.* Z$/),
    left: expect.closeTo(100, -1),
  });

  now = 1001;
  // The order matters: `frame` is what drops faded trails, and `active` reports what is left. At
  // 1001 the age share is max(0, 1 - 1.001) = 0.
  expect([trails.frame(), trails.active]).toEqual([null, false]);
});

test("a document row is found inside shadow trees, but not in the board's own zones", () => {
  const host = document.createElement('div');
  const shadow = host.attachShadow({ mode: 'open' });
  shadow.innerHTML = '<div class="board"><p data-doc-id="zone"><i></i></p></div><p data-doc-id="tree"><i></i></p>';
  // Naming the host again adds no second root. The zone's element comes first and must be passed
  // over for the tree's.
  Object.assign(shadow, { elementsFromPoint: () => [host, ...shadow.querySelectorAll('i')] });
  expect(docRowAtPoint({ elementsFromPoint: () => [host] }, 0, 0)?.getAttribute('data-doc-id')).toBe('tree');
});

// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from 'vitest';
import { createSidePane } from './side-pane.ts';
import { shownSideWidth } from './side-widths.ts';

/**
 * Builds a declared pane whose storage stays silent until answer() is called, so a test can act
 * during the wait.
 */
function setUp(stored: Record<string, unknown> = {}) {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const answered = Promise.withResolvers<void>();
  const media = Object.assign(new EventTarget(), { matches: false });
  const releaseHold = vi.fn();
  const pane = createSidePane({
    storage: {
      // The record is read only once the answer is released, so changes made to it before then are
      // seen.
      get: (key) => answered.promise.then(() => ({ ...stored })[key]),
      set: (key, value) => (stored[key] = value),
    },
    holdLayout: () => releaseHold,
    // With these numbers a pointer at 700 means (700 - 100) / 2 = 300 content pixels.
    geometry: () => ({ appWidth: 1000, appLeft: 100, zoom: 2 }),
    observe: () => () => {},
    media,
  });
  pane.declare();
  // Advancing by 0 ms lets the pending promise callbacks run without reaching the timeout.
  const answer = () => (answered.resolve(), vi.advanceTimersByTimeAsync(0));
  return { pane, media, stored, releaseHold, answer };
}

test('the pane gives way as the window narrows', () => {
  const widths = [0, 1000, 600, 565, 564, 500, 300];
  // At 565 the room is 560, just enough for 200 + 360. At 564 the tight rule takes over with 45%
  // of 559, so the pane grows to 251. At 300 that share is 132, and the floor of 140 wins.
  expect(widths.map((width) => shownSideWidth(280, width))).toEqual([280, 280, 235, 200, 251, 222, 140]);
});

test('stored preferences apply, but not over what the user did meanwhile', async () => {
  const { pane, stored, releaseHold, answer } = setUp({ sideWidth: 333 });
  pane.toggle(true);
  // The toggle has just stored false; this puts back a contradicting value for the late answer to
  // carry.
  stored['sideWidth.collapsed'] = true;
  await answer();
  expect(pane.state).toMatchObject({ ready: true, shown: 333, collapsed: false });
  pane.release();
  expect(releaseHold).toHaveBeenCalledOnce();
});

test('a slow storage does not hold the window, and its late answer is dropped', async () => {
  const { pane, releaseHold, answer } = setUp({ sideWidth: 333 });
  // 800 ms is the default wait, after which the defaults stand.
  vi.advanceTimersByTime(800);
  expect(releaseHold).toHaveBeenCalledOnce();
  await answer();
  expect(pane.state).toMatchObject({ ready: true, shown: 280 });
});

test.each([
  ['pointerup', 640],
  ['lostpointercapture', 640],
  ['pointercancel', undefined],
])('a drag that ends with %s stores %s', (ending, kept) => {
  const { pane, stored } = setUp();
  const separator = document.createElement('div');
  separator.addEventListener('pointerdown', pane.startDrag);
  const send = (type: string, clientX = 0) =>
    separator.dispatchEvent(new PointerEvent(type, { pointerId: 1, clientX }));
  send('pointerdown');
  send('pointermove', 700);
  expect(pane.state).toMatchObject({ shown: 300, preferred: 280, dragging: true });
  // The pointer asks for 2450, which the drag range cuts to 1000 - 360 = 640.
  send('pointermove', 5000);
  send(ending);
  // 640 is stored, but 635 is shown because the display also reserves 5 for the separator. A
  // cancelled drag never touched the preferred 280.
  expect([stored.sideWidth, pane.state.shown, separator.className]).toEqual([kept, kept ? 635 : 280, '']);
});

test('in a narrow window the pane is an overlay, and nothing is stored', () => {
  const { pane, media, stored } = setUp();
  const setNarrow = (matches: boolean) => Object.assign(media, { matches }).dispatchEvent(new Event('change'));
  setNarrow(true);
  pane.toggle();
  // The toggle opens the overlay alone; the docked width stays 0 while the window is narrow.
  expect(pane.state).toMatchObject({ shown: 0, overlayOpen: true });
  setNarrow(false);
  expect(pane.state).toMatchObject({ shown: 280, overlayOpen: false });
  expect(stored).toEqual({});
});

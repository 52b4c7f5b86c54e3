// @vitest-environment happy-dom
import { assert, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { freshCore, listedApp } from '../../../test/support/browser/shell-core.ts';
import { bus, type BusEvents } from '../bus.ts';
import { deliverSelectionQuote } from '../quotes/delivery.ts';
import { collectQuotePicks } from '../quotes/quote-target.ts';
import type { WindowOptions } from '../records/window.ts';
import { store } from '../store.ts';
import { closeWindow, closeWindowBy, restartWindow } from './close.ts';
import { focusedWindow } from './focus.ts';
import { rectOf } from './geometry.ts';
import { clampWindowsToViewport, focusTwoThirds, maximizeWindow, unmaximizeWindow } from './layout.ts';
import { minimizeWindow } from './minimize.ts';
import { openWindow } from './open.ts';

let core: ReturnType<typeof freshCore>;

beforeEach(() => {
  vi.useFakeTimers();
  // The height of 828 leaves a desktop 800 high, the figure that the maximised window is checked
  // against further down.
  vi.stubGlobal('innerWidth', 1200).stubGlobal('innerHeight', 828);
  core = freshCore();
  store.apps = [listedApp('notes'), listedApp('chat')];
  return () => vi.useRealTimers();
});

function open(appId: string, options?: WindowOptions) {
  const win = openWindow(appId, options);
  assert(win);
  return win;
}

/**
 * The returned array fills as events arrive, so call this before the action under test. The
 * listener is removed when the test finishes.
 */
function heard(event: keyof BusEvents): unknown[] {
  const payloads: unknown[] = [];
  onTestFinished(bus.on(event, (payload) => payloads.push(payload)));
  return payloads;
}

test('an unknown app is reported and opens nothing', () => {
  expect(openWindow('nope')).toBeNull();
  expect(core.ports.notify).toHaveBeenCalledWith('Error', 'app not found: nope', { type: 'error' });
});

// The app list set up above has no entry for files, so its single window comes from the assumed
// singletons. Opening it without options emits nothing, which is why one event is expected after
// three calls. An ephemeral window is passed over even for a singleton, while a matching dedupe
// key wins over forceNew.
test('singletons and windows with the same key are reused, and hear only of new options', () => {
  const reopened = heard('app:reopen');
  const files = open('files', { path: 'a' });
  expect(open('files')).toBe(files);
  expect(open('files', { reveal: 'b' }).options).toEqual({ path: 'a', reveal: 'b' });
  expect(reopened).toEqual([{ appId: 'files', winId: files.id, options: { reveal: 'b' } }]);
  expect(open('files', { forceNew: true })).not.toBe(files);
  store.windows = [];
  const passing = open('files', { ephemeral: true });
  expect(open('files', { path: 'a' })).not.toBe(passing);
  expect(open('notes', { dedupe: 'k' })).toBe(open('notes', { dedupe: 'k', forceNew: true }));
});

test('a chat window is switched to another session instead of being joined by a second', () => {
  const switched = heard('chat:switchSession');
  const chat = open('chat', { sid: 'a' });
  expect(open('chat', { sid: 'b' })).toBe(chat);
  expect(switched).toEqual([{ winId: chat.id, sid: 'b', readonly: false }]);
  // Switching only emits an event and leaves the window's own sid at 'a'. No window therefore
  // matches 'b', and forceNew gets its say; a matching sid would have been reused before forceNew
  // counted.
  expect(open('chat', { sid: 'b', forceNew: true })).not.toBe(chat);
});

// The windows get z 101 and 102. Minimising the second drops the top back to 101, the highest
// still visible. With none visible the top keeps its last value, while the keyboard focus becomes
// null.
test('the keyboard stays put for a window opened in the background, and moves on from a minimised one', () => {
  const first = open('notes');
  const second = open('notes', { activate: false });
  expect([focusedWindow(), second.z]).toEqual([first, 102]);
  minimizeWindow(second);
  expect([store.keyFocusId, store.zTop]).toEqual([first.id, 101]);
  minimizeWindow(first);
  expect([store.keyFocusId, store.zTop]).toEqual([null, 101]);
});

test('a window returns from its special layouts to where it was before the first', () => {
  const win = open('notes');
  const before = rectOf(win);
  const steps = [maximizeWindow, focusTwoThirds, unmaximizeWindow].map((step) => {
    step(win);
    // Each layout change waits for an animation frame, so it must run before the next step:
    // unmaximizing does nothing until a previous rectangle has been stored. This also runs the
    // timer that turns store.tiling off again.
    vi.runAllTimers();
    return rectOf(win);
  });
  expect(steps).toEqual([{ x: 0, y: 0, w: 1200, h: 800 }, { x: 200, y: 0, w: 800, h: 800 }, before]);
  expect([win.layout, win.prevRect, store.tiling]).toEqual([null, null, false]);
});

// At 600 wide the margins leave 600 - 16 = 584, and the wanted 900 is kept in fitFrom. At 1200
// there is room for 900 again, so fitFrom is cleared.
test('a squeezed window grows back', () => {
  const win = open('notes', { size: { width: 900 } });
  const widths = [600, 1200].map((width) => {
    vi.stubGlobal('innerWidth', width);
    clampWindowsToViewport();
    return [win.w, win.fitFrom?.w];
  });
  expect(widths).toEqual([
    [584, 900],
    [900, undefined],
  ]);
});

test('an app is asked once per close, and can refuse both that and a restart', async () => {
  const win = open('notes');
  const beforeClose = vi.fn(async () => false);
  Object.assign(win, { beforeClose, cleanup: vi.fn() });
  const asked = closeWindow(win);
  expect(closeWindow(win)).toBe(asked);
  expect([await asked, await restartWindow(win), store.windows]).toEqual([false, null, [win]]);
  // Two overlapping closes share one promise and one question; the restart asks the second time.
  expect(beforeClose).toHaveBeenCalledTimes(2);

  beforeClose.mockResolvedValue(true);
  // The elements are evaluated in order, so the list is read after the close has finished, and the
  // last call meets a window that is already gone.
  expect([await closeWindow(win), store.windows, closeWindowBy(win)]).toEqual([true, [], false]);
  expect(win.cleanup).toHaveBeenCalledOnce();
});

// The callback onDone is dropped from the options, path survives, and markSeen is added from the
// restart's own argument. The new window comes up unminimised at the old rectangle.
test('a restart keeps the place and the plain options', async () => {
  const win = Object.assign(open('notes', { path: 'a', onDone() {} }), { x: 30, y: 40, minimized: true });
  const fresh = await restartWindow(win, { markSeen: false });
  expect(fresh).toMatchObject({ ...rectOf(win), minimized: false });
  expect([fresh?.options, store.windows]).toEqual([{ path: 'a', markSeen: false }, [fresh]]);
});

test('a quote goes to the chat that a preview came from before the last used, passing over those that refuse', () => {
  const offered: string[] = [];
  const chat = (name: string, takes: boolean, options?: WindowOptions) =>
    Object.assign(open('chat', options), { acceptSelectionQuote: () => offered.push(name) > 0 && takes });
  chat('read-only', true, { readonly: true });
  const other = chat('other', true);
  chat('source', false);
  // At this moment 'source' is the chat used last, so the preview stores its id. Opening 'last'
  // afterwards does not change that.
  const { fromChatWinId } = open('preview').options;
  chat('last', false);

  expect(deliverSelectionQuote(' x ', { fromChatWinId })).toEqual({ ok: true, winId: other.id });
  // The read-only chat would accept but is never offered the quote.
  expect(offered).toEqual(['source', 'last', 'other']);
  expect(deliverSelectionQuote(' \n')).toEqual({ ok: false, reason: 'empty' });
});

test.each([true, false])('a new chat window gets the quote; the user is warned unless it is taken (%s)', (taken) => {
  deliverSelectionQuote('word '.repeat(10));
  const options = store.windows[0]?.options ?? {};
  expect(options.pendingQuote?.label).toBe(`${'word '.repeat(8)}wo…`);
  vi.advanceTimersByTime(900);
  // Deleting the pending quote stands for the chat taking it; if it is still there when the
  // remaining timers run, the user is warned.
  if (taken) delete options.pendingQuote;
  vi.runAllTimers();
  expect(core.ports.notify).toHaveBeenCalledTimes(taken ? 0 : 1);
});

// For q1 the stored full text, trimmed, wins over the text in the pick of the same id. 'lost' has
// no text anywhere and drops out, and a pick without an id uses its label as one.
test('quotes get their full texts back, each once, and element picks are left alone', () => {
  const quotes = collectQuotePicks({
    parts: ['q1', 'lost'].map((id) => ({ type: 'ref', kind: 'quote', id, label: 'chip' })),
    picks: [
      { kind: 'quote', id: 'q1', text: 'again' },
      { label: 'old', text: 'older' },
      { appId: 'a', text: 'no' },
    ],
    quoteText: { q1: ' full ' },
  });
  expect(quotes.map(({ id, label, text }) => `${id}/${label}/${text}`)).toEqual(['q1/chip/full', 'old/old/older']);
});

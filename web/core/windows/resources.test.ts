/*
 * Checks that resources tied to a window are released exactly once, whichever side disposes first.
 */
import { expect, test, vi } from 'vitest';
import { addWinDisposable, disposeWinResources, manage } from './resources.ts';

test('a closing window releases each resource once, past one that fails, and also one that arrives late', async () => {
  const win = { id: 'w1' };
  const [early, forgotten, late] = [vi.fn(), vi.fn(), vi.fn()];
  manage(win, {}, early).dispose();
  addWinDisposable(win, { dispose: () => expect.unreachable() });
  const handle = manage(win, {}, forgotten);

  disposeWinResources(win);
  handle.dispose();
  manage(win, {}, late);
  // The window has already ended, so the late release waits in a microtask and needs this turn to
  // run.
  await Promise.resolve();

  expect(handle.disposed).toBe(true);
  for (const release of [early, forgotten, late]) expect(release).toHaveBeenCalledOnce();
});

// @vitest-environment happy-dom
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { freshCore, listedApp } from '../../../test/support/browser/shell-core.ts';
import { bus } from '../bus.ts';
import { store } from '../store.ts';
import { openWindow } from '../windows/open.ts';
import { wsRequest } from './client.ts';

/**
 * Made anew before each test, so replies, sockets and port calls of one test are not counted in
 * the next.
 */
let core: ReturnType<typeof freshCore>;

beforeEach(() => {
  vi.useFakeTimers();
  core = freshCore();
  // Vitest runs a function returned from `beforeEach` once the test is over, so real timers come
  // back even after a failure.
  return () => vi.useRealTimers();
});

test('progress keeps a request alive and stays off the bus; silence ends it', async () => {
  const onBus = vi.fn();
  onTestFinished(bus.on('ev:invoke_delta', onBus));
  const onStream = vi.fn();
  // The `catch` is attached at once, so the rejection that falls due while the timers are being
  // advanced is already handled, and its message becomes the outcome.
  const outcome = wsRequest({ op: 'invoke', name: 'llm' }, undefined, onStream).catch((error: Error) => error.message);

  // Three gaps of 10 s add up to 30 s, and the request outlives them because each delta reaches
  // its `touch()`.
  for (let round = 0; round < 3; round++) {
    await vi.advanceTimersByTimeAsync(10_000);
    await core.replyToLast('invoke_delta', { text: 'x' });
  }
  // The bus count stays at 0 because `handleEvent` returns right after handing progress to the
  // stream callback.
  expect([onStream.mock.calls.length, onBus.mock.calls.length]).toEqual([3, 0]);
  // Now 15 s pass without a delta, which is more than the request bears.
  await vi.advanceTimersByTimeAsync(15_000);
  expect(await outcome).toMatch(/too long/);
});

test('an error frame answers a request, and a closed socket refuses one', async () => {
  const reply = wsRequest({ op: 'apps' });
  await core.replyToLast('error', { message: 'no' });
  // The error frame resolves the promise: `deliverReply` hands over whatever frame carries the id,
  // so callers must look at `e` themselves.
  expect(await reply).toMatchObject({ e: 'error', message: 'no' });

  core.socket.readyState = WebSocket.CLOSED;
  await expect(wsRequest({ op: 'apps' })).rejects.toMatchObject({ code: 'WS_DISCONNECTED' });
});

test('a listener that throws does not keep a frame from the next, which sees the updated store', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const seen: unknown[] = [];
  // The bus catches what this listener throws, so the failure cannot fail the test directly; the
  // logged error below is the proof that it ran.
  onTestFinished(bus.on('session:s', () => expect.unreachable()));
  onTestFinished(bus.on('session:s', () => seen.push(store.sessionStates.s?.busy)));
  await core.receive('session_state', { sid: 's', busy: true });
  expect(seen).toEqual([true]);
  expect(logged).toHaveBeenCalledWith('[bus]', 'session:s', expect.any(Error));
  logged.mockRestore();
});

test('a state merges settings, keeps those it leaves out, and re-titles windows in the new language', async () => {
  const apps = [listedApp('notes', { title: '笔记', titleEn: 'Notes' })];
  // With "auto" configured the browser's language wins over the frame's `zh-CN`, hence the English
  // title expected below.
  await core.receive('state', { apps, maxUploadMb: 5, languageConfigured: 'auto', language: 'zh-CN' });
  openWindow('notes');
  openWindow('notes', { title: 'Mine' });
  expect(store.windows.map((win) => win.title)).toEqual(['Notes', 'Mine']);

  // An explicit choice makes the frame's language count. The upload limit is left out and stays 5,
  // and `glass` survives because appearance is merged field by field.
  await core.receive('state', { languageConfigured: 'zh-CN', language: 'zh-CN', appearance: { theme: 'light' } });
  expect(store).toMatchObject({ maxUploadMb: 5, appearance: { theme: 'light', glass: 'auto' } });
  expect(core.ports.applyAppearance).toHaveBeenCalledOnce();
  // "Mine" was passed as an option, so its window is not marked as named after its app and keeps
  // its title.
  expect(store.windows.map((win) => win.title)).toEqual(['笔记', 'Mine']);
});

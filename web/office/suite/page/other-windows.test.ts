/*
 * Opens up to three windows on one channel and checks what the first gets when it asks.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { OtherWindows } from './other-windows.ts';

test('nobody waits for a window that was closed: the others say that they have nothing, or there are none', async () => {
  // The faked timer is never advanced, so an `ask` that needed its time limit would hang here.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const asking = new OtherWindows<string>('text', () => null);
  expect(await asking.ask('copied')).toBe(null);
  const _other = new OtherWindows<string>('text', () => null);
  expect(await asking.ask('copied')).toBe(null);
  const _owner = new OtherWindows('text', (name) => (name === 'copied' ? Promise.resolve('words') : null));
  expect(await asking.ask('copied')).toBe('words');
});

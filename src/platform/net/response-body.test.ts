/*
 * Checks that readMessage returns even from a body without end.
 */
import { expect, test } from 'vitest';
import { readMessage } from './response-body.ts';

test('a failure that never stops explaining itself is cut short', async () => {
  const words = new TextEncoder().encode('Sorry, '.repeat(10_000));
  // Each pull adds 70,000 bytes, so the fifteenth chunk passes 2 ** 20 and ends the reading.
  const endless = new ReadableStream<Uint8Array>({ pull: (controller) => controller.enqueue(words) });
  expect(await readMessage(new Response(endless))).toMatch(/^Sorry, /);
  expect(await readMessage(new Response(null))).toBe('');
});

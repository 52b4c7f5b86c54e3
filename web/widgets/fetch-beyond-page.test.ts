/*
 * Records the `keepalive` flag of each `fetch` to show when a request falls back to an ordinary
 * one.
 */
import { expect, test, vi } from 'vitest';
import { fetchBeyondPage } from './fetch-beyond-page.ts';

// 65,536 single bytes just meet the limit; 32,769 times `é`, at two bytes each, make 65,538 and
// skip the first attempt.
test.each([
  ['a short draft', 'x'.repeat(65_536), false, [true]],
  ['a draft beyond what browsers allow, in bytes', 'é'.repeat(32_769), false, [undefined]],
  ['a draft that the browser refuses', 'x', true, [true, undefined]],
])('%s arrives', async (_, body, refused, expected) => {
  const fetched: (boolean | undefined)[] = [];
  vi.stubGlobal('fetch', async (_url: string, { keepalive }: RequestInit) => {
    fetched.push(keepalive);
    if (keepalive && refused) throw new TypeError('Failed to fetch');
    return new Response('ok');
  });
  expect((await fetchBeyondPage('/draft', { method: 'PUT', body })).ok).toBe(true);
  expect(fetched).toEqual(expected);
});

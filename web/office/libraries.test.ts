/*
 * Checks how a library request fails, recovers and is shared, and how office settings persist
 * between calls.
 */
import { expect, test, vi } from 'vitest';
import { configureOffice, officeUrl } from './config.ts';
import { officeLib } from './libraries.ts';

test('a library that the page already holds is taken as it is, with its sheet from the configured folder', async () => {
  // Must run before the global is stubbed; the later success shows that a failed load isn't kept.
  await expect(officeLib('katex')).rejects.toThrow('lib katex load failed');

  const loadCss = vi.fn(async () => {});
  configureOffice({ base: '/x', loadCss });
  // Omitted settings keep their values, as the `/x` addresses below show.
  configureOffice({});
  vi.stubGlobal('katex', { version: 1 });
  expect(officeLib('katex')).toBe(officeLib('katex'));
  expect(await officeLib('katex')).toEqual({ version: 1 });
  expect(loadCss.mock.calls).toEqual([['/x/shared/katex.css']]);
  expect(officeUrl('/a/b')).toBe('/x/a/b');
});

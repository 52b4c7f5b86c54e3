/*
 * Runs the file helpers against a real loopback server that plays back scripted answers, with
 * stubs for the page address and the stored token. Since answers are used up in order, each test
 * also fixes how many requests may be made.
 */
import { expect, test, vi } from 'vitest';
import { sendJson, serve } from '../../../test/support/loopback.ts';
import { fileUrl, rawUrl } from './file-urls.ts';
import { readTextFile, writeTextFile } from './text-files.ts';

/** A page under a proxy's sub-path, whose server gives these answers in turn. */
async function pageAnswering(...answers: [body: unknown, status?: number][]) {
  // Once the script runs out, every further request gets a 500, so an unexpected one shows up as a
  // failure.
  const { url } = await serve((_req, res) => sendJson(res, ...(answers.shift() ?? [{}, 500])));
  vi.stubGlobal('document', { baseURI: `${url}/os/` });
  vi.stubGlobal('localStorage', { getItem: () => 'secret' });
  return `${url}/os`;
}

test('a directory is signed once, a refusal is not remembered, and the token stays out of raw addresses', async () => {
  const base = await pageAnswering([{ error: 'no such folder' }, 404], [{ scope: '站点?', sign: 'ab' }]);
  await expect(rawUrl('site/index.html')).rejects.toThrow('no such folder');
  const scope = Buffer.from('站点?').toString('base64url');
  // One answer is left for three calls, so they must share a single signature.
  const urls = await Promise.all([
    rawUrl('site/a b.html'),
    rawUrl('site/', { scope: 'site' }),
    rawUrl('sites/x', { scope: 'site' }),
  ]);
  // 'site/' is the scope itself and leaves an empty rest, while 'sites/x' merely begins alike and
  // stays whole.
  expect(urls).toEqual(['a%20b.html', '', 'sites/x'].map((rel) => `${base}/raw/ab/${scope}/${rel}`));
  expect(fileUrl('a&b', { dl: true, name: 'n', sid: 's' })).toBe(
    `${base}/api/files?path=a%26b&dl=1&name=n&sid=s&token=secret`,
  );
});

test("text files fail in the server's words", async () => {
  await pageAnswering([{ error: 'not found' }, 404], [null, 413], [{ size: 0 }]);
  await expect(readTextFile('a')).rejects.toThrow('not found');
  await expect(writeTextFile('a', 'x')).rejects.toThrow('Payload Too Large');
  expect(await writeTextFile('a', null)).toEqual({ path: 'a', size: 0 });
});

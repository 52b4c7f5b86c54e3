/*
 * Checks what may be shown of a search hit and which hosts a domain filter takes, from single
 * addresses up to whole hits and lists.
 */
import { expect, test } from 'vitest';
import { hostAllowed, validateDomainList } from './domains.ts';
import { normalizeResultUrl, sanitizeHit } from './sanitizing.ts';

// The query is rewritten only when a tracking parameter is removed, so "a b" turns into "a+b" in
// the first row while "%20" survives in the third. The URL parser reads "0x7f.1" as 127.0.0.1.
test.each([
  ['https://a.test/p?utm_source=x&q=a b&UTM_Medium=y#f', 'https://a.test/p?q=a+b'],
  ['https://a.test/?utm_source=x', 'https://a.test/'],
  [' https://a.test/?q=a%20b ', 'https://a.test/?q=a%20b'],
  ['https://me@a.test/', undefined],
  ['http://0x7f.1/', undefined],
  ['javascript:alert(1)', undefined],
  ['https://ad.doubleclick.net/x', undefined],
  ['https://www.baidu.com/baidu.php?url=x', undefined],
])('%s is shown as %s', (raw, url) => expect(normalizeResultUrl(raw)?.url).toBe(url));

test('a hit is plain text on public addresses', () => {
  const raw = { url: 'https://www.a.test/', title: '', snippet: `<script>x</script>&#0;${'s'.repeat(300)}` };
  expect(sanitizeHit({ ...raw, imageUrl: 'https://a.test/i#f', thumbUrl: 'http://192.168.0.1/t' })).toEqual({
    title: 'a.test',
    url: raw.url,
    snippet: 's'.repeat(200),
    site: 'a.test',
    engines: [],
    queries: [],
    imageUrl: 'https://a.test/i',
  });
  // This title is not empty, so the site does not replace it; stripped of its tags it is, and the
  // hit is dropped.
  expect(sanitizeHit({ ...raw, title: '<b></b>' })).toBeNull();
});

test('domain lists take public names only, and blocking wins', () => {
  expect(validateDomainList(['HTTPS://www.A.test:8/x'], 'f')).toEqual(['a.test']);
  // The first two would normalise to "a.test"; the whitespace in the raw entry is what rejects
  // them.
  for (const entry of [' a.test', 'a.test/ OR x', 'site:a.test', 'intranet', '8.8.8.8', '10.a.test']) {
    expect(() => validateDomainList([entry], 'f')).toThrow(`f invalid hostname: ${entry}`);
  }
  expect(() => validateDomainList(Array(21).fill('a.test'), 'f')).toThrow('f supports at most 20 entries');
  const filter = { allowed: ['x.a.test', 'b.test'], blocked: ['a.test'] };
  expect(['x.a.test', 'x.b.test', 'xb.test'].filter((host) => hostAllowed(host, filter))).toEqual(['x.b.test']);
});

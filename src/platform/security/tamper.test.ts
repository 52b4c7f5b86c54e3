/*
 * Checks the tamper alerts through the security log they end up in, with times and stamps passed
 * in so that no test has to wait or touch a served file.
 */
import { beforeEach, expect, test } from 'vitest';
import { tempDir } from '../../../test/support/home.ts';
import { readSecurityEvents } from '../foundation/log/security-reader.ts';
import { createResourceGuard, resetTamperSignals, scriptsOf, tamperSignal } from './tamper.ts';

// The times of earlier signals live in the module, so one test's signals could link with those of
// the next.
beforeEach(resetTamperSignals);

const alertsIn = (logsDir: string) =>
  readSecurityEvents({ logsDir }).map(({ rule, resource }) => `${rule} ${resource}`);

// The window is ten minutes, so nine falls inside it and eleven outside.
test.each([
  [9, true],
  [11, false],
])('two kinds of signal %i minutes apart are linked: %s', (minutes, linked) => {
  const logsDir = tempDir();
  tamperSignal({ logsDir }, 'resource', {}, 0);
  tamperSignal({ logsDir }, 'egress', {}, minutes * 60_000);
  expect(alertsIn(logsDir).includes('tamper-linked {"signals":"egress,resource"}')).toBe(linked);
});

test('a page is known by its external and inline scripts', () => {
  // Covers odd case and spacing, a blank script, a tag that merely begins with `script`, and a
  // last script that is never closed. Only two count.
  const page = `<SCRIPT defer src = 'a.js'></script ><script> </script><scripts></scripts><script>run()</script><script>open`;
  expect([...scriptsOf(page)]).toEqual(['src:a.js', expect.stringMatching(/^inline:[0-9a-f]{16}$/)]);
});

test('a changed page is alerted once, and counts as changed until it is put back', () => {
  const logsDir = tempDir();
  const guard = createResourceGuard({ logsDir });
  const check = (stamp: string, html: string) =>
    guard.check('/web/index.html', stamp, () => Buffer.from(html), 'index.html');
  const original = '<script src=a.js></script>';
  // The second check repeats stamp 1, so its content must go unread. The fourth still differs but
  // raises no second alert.
  const states = [
    check('1', original),
    check('1', 'not read'),
    check('2', `${original}<script src=evil.js></script>`),
    check('3', 'changed again'),
    check('4', original),
  ];
  expect(states).toEqual(['same', 'same', 'changed', 'changed', 'same']);
  expect(alertsIn(logsDir)).toEqual(['tamper-script {"file":"index.html","scripts":"src:evil.js"}']);
});

// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { freshCore } from '../../../test/support/browser/shell-core.ts';
import { sessionDayBucket } from './day-groups.ts';
import { createSessionPages } from './session-pages.ts';

// Calendar days count, not hours: 23:59 on 1 March is two minutes ago and yet 'yesterday'. A later
// day gives -1 and falls under 'today'. 'never' gives NaN, which fails both comparisons and ends
// as 'earlier'.
test.each([
  ['2026-03-01T23:59', 'yesterday'],
  ['2026-03-03T09:00', 'today'],
  ['2026-02-28T23:59', 'earlier'],
  ['never', 'earlier'],
])('a minute after midnight on 2 March, %s is %s', (time, bucket) => {
  expect(sessionDayBucket(time, new Date('2026-03-02T00:01'))).toBe(bucket);
});

test('pages neither skip nor repeat a session, and a refusal keeps what is shown', async () => {
  const { sent, replyToLast } = freshCore();
  const { pages, loadNext, remove } = createSessionPages(() => 'notes');
  const answer = (...ids: string[]) => replyToLast('session_page', { items: ids.map((id) => ({ id })), hasMore: true });

  await Promise.all([loadNext(), answer('a', 'b', 'c')]);
  // Takes the offset from 3 to 2.
  remove('a');
  await Promise.all([loadNext(), replyToLast('error', { message: 'No' })]);
  expect(pages.failed).toBe(true);
  await Promise.all([loadNext(), answer('c', 'd')]);
  // The refused request leaves the offset alone, so the third asks for 2 again.
  expect(sent).toMatchObject([{ offset: 0, appIds: ['notes'] }, { offset: 2 }, { offset: 2 }]);
  // 'c' was already shown when it came a second time, and is kept once.
  expect(pages.rows.map(({ id }) => id)).toEqual(['b', 'c', 'd']);
});

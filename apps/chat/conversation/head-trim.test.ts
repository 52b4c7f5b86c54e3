import { expect, test } from 'vitest';
import type { ChatItem } from '../../../web/chat/turn/items.ts';
import { headTrimCount } from './head-trim.ts';

/** "u" is a stored question, "e" an echo without an id, "a" a reply, and "." anything else. */
function listOf(picture: string): ChatItem[] {
  return picture.split('').map((mark): ChatItem => {
    if (mark === 'a') return { kind: 'assistant', id: 'a', content: '', thinking: '', thinkingOpen: false, time: '' };
    if (mark === '.') return { kind: 'notice', type: 'info', text: '', time: '' };
    return { kind: 'user', id: mark === 'u' ? 'u' : '', content: '', time: '', channel: 'web' };
  });
}

test.each([
  ['u.u.u.', 0],
  ['u.u.au.', 5],
  ['u.u.ae.', 2],
  ['u.a.a..', 4],
  ['u.....u', 0],
])('of %s, with at most 6 to show and 4 to keep, %i are cut', (picture, cut) => {
  expect(headTrimCount(listOf(picture), 6, 4)).toBe(cut);
});

/*
 * Checks that the item a conversation ends with decides whether going on is offered.
 */
import { expect, test } from 'vitest';
import { type ChatItem, endsUnfinished, makeToolItem, type UserItem } from './items.ts';

/**
 * The id matters: the third case empties it, and the same question then gets no offer.
 */
const question: UserItem = { kind: 'user', id: 'm1', content: 'Why?', time: '', channel: 'web' };

test.each<[string, ChatItem[], boolean]>([
  ['the program ended before it answered', [question], true],
  ['it ended in the middle of the work', [question, makeToolItem({ id: 'c', name: 'exec', preview: 'ls' })], true],
  ['the question is still on its way', [{ ...question, id: '' }], false],
  ['only a note was left', [{ ...question, source: 'session' }], false],
])('when %s, going on is offered or not', (_, items, offered) => expect(endsUnfinished(items)).toBe(offered));

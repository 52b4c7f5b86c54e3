// @vitest-environment happy-dom

import { beforeEach, expect, test } from 'vitest';
import { textMessage } from './message.ts';
import { createSendLine, type Joined } from './outbox.ts';
import { createOutboxStore } from './outbox-store.ts';

/**
 * The content must not be empty, since the line drops such a message instead of sending it.
 */
const message = (id: string) => ({ ...textMessage(id), id, content: id, prompt: id });
const idle: Joined = { busy: false, stored: new Set() };

beforeEach(() => localStorage.clear());

/** A conversation in a page of its own; all of them share the browser's storage. */
function openPage(at: Partial<Joined> = {}) {
  const sent: string[] = [];
  const net = { up: true };
  // `push` returns the new length, so a recorded message counts as sent. With the net down,
  // nothing is recorded and the result is false.
  const line = createSendLine(createOutboxStore(localStorage), (_sid, { id }) => net.up && sent.push(id) > 0);
  line.point('s');
  line.joined('s', { ...idle, ...at });
  return { line, sent, net, waiting: () => line.waiting.value.map(({ id }) => id) };
}

test('messages go one for each turn, and wait where they are when the user stops it', () => {
  const { line, sent, waiting } = openPage();
  for (const id of ['a', 'b', 'c']) line.submit(message(id));
  // The server has not stored "a" yet, so the phase is still "sent" and this end of a turn moves
  // nothing.
  line.turnEnded(false);
  expect([sent, waiting()]).toEqual([['a'], ['b', 'c']]);

  line.stored('a');
  line.turnEnded(false);
  line.stored('b');
  line.turnEnded(true);
  // The stop before has put the line at rest, so a second end does not release "c". A new message
  // still goes at once, ahead of it.
  line.turnEnded(false);
  expect([sent, waiting()]).toEqual([['a', 'b'], ['c']]);
  line.submit(message('d'));
  expect([sent, waiting()]).toEqual([['a', 'b', 'd'], ['c']]);
});

test('a message whose turn comes while the user rewrites it goes with its new text', () => {
  const { line, sent, waiting } = openPage({ busy: true });
  for (const id of ['a', 'b', 'c']) line.submit(message(id));
  line.rewriting('a');
  line.turnEnded(false);
  // The turn is over, but "a" is being rewritten at the head and holds back "b" and "c" too.
  expect([sent, waiting()]).toEqual([[], ['a', 'b', 'c']]);
  line.rewriteEnded(false);
  line.stored('a');
  line.rewriting('b');
  line.turnEnded(false);
  // With true the line is held instead of sent on, so removing "b" does not let "c" go.
  line.rewriteEnded(true);
  line.remove('b');
  expect([sent, waiting()]).toEqual([['a'], ['c']]);
});

test('after a break, only what the server does not have is sent again', () => {
  const { line, sent, waiting } = openPage();
  line.submit(message('a'));
  line.submit(message('b'));
  line.lost();
  // "a" had left and is not among the stored ids, so it goes a second time. The next join reports
  // it as stored, which removes it and leaves "b".
  line.joined('s', idle);
  line.lost();
  line.joined('s', { busy: true, stored: new Set(['a']) });
  expect([sent, waiting()]).toEqual([['a', 'a'], ['b']]);
  line.turnEnded(false);
  expect(sent).toEqual(['a', 'a', 'b']);
});

test.each([
  ['its turn has ended', {}, ['b']],
  ['its turn still runs', { busy: true }, []],
  ['the user has stopped its turn', { stopped: true }, []],
])('a new page takes over what waited, and when %s it sends %j', (_case, at, expected) => {
  // The first page is busy, so "b" is written to the storage without having left.
  const { line } = openPage({ busy: true });
  line.submit(message('b'));
  const page = openPage(at);
  expect(page.sent).toEqual(expected);
  expect(page.waiting()).toEqual(expected.length > 0 ? [] : ['b']);
});

test('what one page has removed, another does not send', () => {
  const [one, two] = [openPage({ busy: true }), openPage({ busy: true })];
  for (const id of ['a', 'b']) one.line.submit(message(id));
  // Joining again brings both messages into the second page's own copy. The removal that follows
  // reaches just the storage, which is read afresh when the turn ends.
  two.line.joined('s', { busy: true, stored: new Set() });
  one.line.remove('a');
  two.line.turnEnded(false);
  expect(two.sent).toEqual(['b']);
});

test('a message that is urgent goes when the stopped turn ends, and a refused one with the next end', () => {
  const { line, sent, waiting } = openPage({ busy: true });
  for (const id of ['a', 'b']) line.submit(message(id));
  expect(line.sendNow('b')).toBe(true);
  // Even an aborted turn sends "b", because the phase names it as next.
  line.turnEnded(true);
  expect(sent).toEqual(['b']);

  line.refused();
  // Refusal holds the line and leaves "b" first. The hold does not outlast the next turn that ends
  // normally.
  expect(waiting()).toEqual(['b', 'a']);
  line.turnStarted();
  line.turnEnded(false);
  expect(sent).toEqual(['b', 'b']);
});

test('what the connection does not take, and a full storage does not keep, is sent once it is back', () => {
  const { line, sent, net } = openPage();
  const huge = { ...message('huge'), prompt: 'x'.repeat(6_000_000) };
  const store = localStorage.setItem.bind(localStorage);
  Object.defineProperty(localStorage, 'setItem', {
    configurable: true,
    value: (key: string, value: string) => {
      if (value.length > 5_000_000) throw new DOMException('full', 'QuotaExceededError');
      store(key, value);
    },
  });
  // The message is refused by the storage and then by the connection, so it survives in the
  // store's memory, marked as having left. Joining finds it there and sends it.
  net.up = false;
  line.submit(huge);
  net.up = true;
  line.lost();
  line.joined('s', idle);
  expect(sent).toEqual(['huge']);
});

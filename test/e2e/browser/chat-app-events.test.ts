// Orders of events that a real server produces only by chance. Here the test plays the server's side of the session.

import { expect, test } from 'vitest';
import { chatIn, storedSession } from '../../support/browser/chat-app.ts';
import { openShell, withOs } from '../../support/browser/shell.ts';

declare global {
  // Lives in the page, not in the test process: the replaced `ws.send` fills it, and `sent` and
  // `stored` read it through `page.evaluate`.
  var sentChats: { content: string; messageId?: string }[];
}

/**
 * Opens a chat whose outgoing frames stop in the page, and returns what a test needs to play the
 * server. The session id is awaited first, because `emit` addresses the bus channel named after
 * it.
 */
async function openPlayedChat(turns = 0) {
  const { page, home, openApp } = await openShell();
  const chat = chatIn(await openApp('chat', turns ? { sid: storedSession(home, turns) } : {}));
  const sid = await chat.sid();
  await withOs(chat.window, ({ ws }) => {
    globalThis.sentChats = [];
    // `push` returns the new length, which is above zero, so a chat frame is recorded and reported
    // as sent. Any other frame is reported as sent too, but is dropped.
    ws.send = (frame) => frame.op !== 'chat' || sentChats.push(frame) > 0;
  });
  const emit = (...events: object[]) =>
    page.evaluate(`for (const event of ${JSON.stringify(events)}) {
      shell.store.windows[0].appOs.bus.emit('session:${sid}', event);
    }`);
  return {
    chat,
    emit,
    sent: () => page.evaluate(() => sentChats.map(({ content }) => content)),
    /** The event with which the server has stored the last question. */
    async stored() {
      // The id is the one the client gave its message, so the event can be matched to the question
      // already on show.
      const { content, messageId } = (await page.evaluate(() => sentChats.at(-1))) ?? {};
      return { e: 'user', message: { id: messageId, content } };
    },
  };
}

test('the end of a turn counts once, and the closing events of one turn do not end the next', async () => {
  const { chat, emit, sent, stored } = await openPlayedChat();
  await chat.say('One');
  // This turn was started by a wake-up and not by `One`, whose own event follows. `Wake up`
  // therefore comes to stand before `One` in the list.
  await emit({ e: 'turn_start' }, { e: 'user', message: { id: 'w', content: 'Wake up', source: 'wake' } });
  await emit(await stored());
  for (const text of ['Two', 'Three']) await chat.say(text);

  // The first `turn_end` releases `Two`. The second one and the idle state still belong to the old
  // turn, so `Three` stays queued and the Stop button remains.
  await emit({ e: 'turn_end' }, { e: 'turn_end' }, { e: 'session_state', busy: false });
  expect(await sent()).toEqual(['One', 'Two']);
  expect(await chat.questions.allInnerTexts()).toEqual(['Wake up', 'One', 'Two']);
  await chat.button('Stop').waitFor();

  const stopped = { e: 'turn_end', aborted: true };
  await emit({ e: 'turn_start' }, await stored(), stopped, stopped);
  expect(await chat.log.getByText('Stopped').count()).toBe(1);
  expect(await chat.queued.allInnerTexts()).toEqual(['Three']);
});

test('a refused message returns to the head of the queue, and goes with the next turn that ends', async () => {
  const { chat, emit, sent } = await openPlayedChat();
  for (const text of ['One', 'Two']) await chat.say(text);

  // The error with a `reqId` answers some other request and is ignored. The one without refuses
  // `One`, which goes back in front of `Two`.
  await emit({ e: 'error', message: 'Not mine', reqId: 'r9' }, { e: 'error', message: 'Too busy' });
  expect((await chat.log.innerText()).trim()).toBe('Too busy');
  expect(await chat.queued.allInnerTexts()).toEqual(['One', 'Two']);

  await emit({ e: 'turn_start' }, { e: 'turn_end' });
  // `One` appears twice because it was sent again, while `Two` still waits for its own turn.
  expect(await sent()).toEqual(['One', 'One']);
});

test('a list that outgrows its limit loses its head, and scrolling up brings that back', async () => {
  const { chat, emit } = await openPlayedChat(150);
  await chat.answered('Answer 149');
  // All 401 calls arrive in one event and push the list over its limit, after which the oldest
  // question left is number 101.
  const calls = Array.from({ length: 401 }, (_, n) => ({ id: `c${n}`, name: 'grep' }));
  await emit({ e: 'turn_start' }, { e: 'tool_calls', calls });
  expect(await chat.questions.first().innerText()).toBe('Question 101');

  await chat.log.evaluate((log) => log.scrollTo({ top: 0 }));
  // Counts from `Question 1` to `Question 149`, so scrolling up once is expected to stop just
  // short of `Question 0`.
  const questions = Array.from({ length: 149 }, (_, n) => `Question ${n + 1}`);
  await expect.poll(() => chat.questions.allInnerTexts()).toEqual(questions);
});

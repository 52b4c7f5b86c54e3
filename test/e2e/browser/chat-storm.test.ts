/*
 * Plays a user who types, sends, switches, closes, reloads and loses the connection in random
 * order, and then accounts for every word typed. Each word is unique, so it can be counted across
 * the questions stored on the server and the drafts and unsent messages kept in the browser. The
 * run ends well when each word is found exactly once in all of these together. The seed and the
 * list of steps go into the failure message.
 */
import { globSync, readFileSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { asRecord, parseJson } from '../../../src/common/json.ts';
import type { Message } from '../../../src/common/message/record.ts';
import { chatIn } from '../../support/browser/chat-app.ts';
import { breakableLine } from '../../support/browser/dead-line.ts';
import { openPage, SERVER_AWAY } from '../../support/browser/page.ts';
import { loadShell, openApp, startShellServer } from '../../support/browser/shell.ts';

const STEPS = 200;
const WINDOWS = 3;

/** A repeatable sequence of numbers below 1 (mulberry32). */
function randomNumbers(seed: number) {
  let state = seed;
  return () => {
    // The bitwise or keeps the state a 32-bit integer; without it the sum would grow past the
    // range in which numbers are exact.
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    // The unsigned shift makes the value 0 or more, and the division keeps it below 1, so pick
    // never reaches past the end of a list.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** Every question that the server has stored. */
function storedQuestions(dataRoot: string): string[] {
  // The paths found are relative to the data root, which is why it is put in front again for
  // reading.
  const files = globSync('**/sess_*.jsonl', { cwd: dataRoot }).map((file) =>
    readFileSync(`${dataRoot}/${file}`, 'utf8'),
  );
  const messages = files
    .flatMap((text) => text.split('\n'))
    .map((line) => asRecord(parseJson(line)).message as Message | undefined);
  // User messages whose meta names a source are left out.
  return messages.flatMap((message) => (message?.role === 'user' && !message.meta.source ? [message.content] : []));
}

/** What the browser keeps for later: drafts, and messages that the server does not have yet. */
const keptTexts = (page: Page) =>
  page.evaluate(() =>
    Object.entries({ ...localStorage }).flatMap(([key, value]) => {
      // All drafts lie under one key, while unsent messages lie under keys with a common prefix.
      // Other keys are ignored.
      if (key === 'ostrel.composer.drafts') return Object.values(JSON.parse(value)).map(String);
      if (!key.startsWith('ostrel.chat.outbox:')) return [];
      return JSON.parse(value).messages.map(({ text }: { text: string }) => text);
    }),
  );

test('after two hundred steps at random, every word was sent once or still stands where it was typed', async () => {
  // A missing, zero or non-numeric STORM_SEED falls back to the clock.
  const seed = Number(process.env.STORM_SEED) || Date.now() % 100_000;
  const random = randomNumbers(seed);
  const pick = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)] as T;
  // The delay of up to 400 ms comes from the same sequence as the steps, so the moment at which
  // the model is asked also shifts later picks. The third argument of setTimeout is what the
  // promise resolves to.
  const answer = () => new Promise<string>((resolve) => setTimeout(resolve, random() * 400, 'Well.'));
  const { server, home } = await startShellServer({ steps: Array.from({ length: 3 * STEPS }, () => answer) });
  const page = await openPage({ expectedErrors: [SERVER_AWAY] });
  const line = await breakableLine(page);
  await loadShell(page, server.url);
  const words: string[] = [];

  const openChats = () => page.evaluate(() => shell.store.windows.map(({ id, options }) => ({ id, sid: options.sid })));
  const composer = async () => {
    const { id } = pick(await openChats());
    return chatIn(page.locator(`.window[data-win-id="${id}"]`)).input;
  };
  const knownSids = new Set<string>();

  const deeds = {
    async type() {
      const input = await composer();
      // The period closes the word: 'word1.' is not found inside 'word12.', as 'word1' would be.
      words.push(`word${words.length}.`);
      await input.focus();
      await page.keyboard.press('Control+End');
      // In one go, because a window that comes forward takes the keyboard.
      await page.keyboard.insertText(` ${words.at(-1)}`);
    },
    async send() {
      await (await composer()).press('Enter');
    },
    async lookElsewhere() {
      // Remembers the ids of open chats, so that a chat can be picked again after its window was
      // closed. The extra undefined opens a window without naming a chat.
      for (const { sid } of await openChats()) if (sid) knownSids.add(sid);
      await page.evaluate((sid) => void shell.openWindow('chat', { sid }), pick([...knownSids, undefined]));
    },
    async openAnother() {
      if ((await openChats()).length < WINDOWS) await openApp(page, 'chat', { forceNew: true });
    },
    async close() {
      const { id } = pick(await openChats());
      await page.evaluate((id) => void shell.store.windows.find((win) => win.id === id)?.appOs?.close(), id);
    },
    async reload() {
      await loadShell(page);
    },
    async pullThePlug() {
      line.cut(pick(['lost', 'late']));
    },
    async plugIn() {
      await line.notice();
    },
  };
  const { type, send, lookElsewhere, openAnother, close, reload, pullThePlug, plugIn } = deeds;
  const likely = [type, type, type, type, send, send, send, send, lookElsewhere, lookElsewhere];
  // Repeats set the odds: of 26 entries, 8 are type, 8 send, 4 lookElsewhere and 2 plugIn, and the
  // other four deeds have one each.
  const all = [...likely, ...likely, openAnother, close, reload, pullThePlug, plugIn, plugIn];

  const log: string[] = [];
  for (let step = 0; step < STEPS; step++) {
    // The deeds pick from the open windows, so at least one has to exist before each step.
    if ((await openChats()).length === 0) await openApp(page, 'chat', { forceNew: true });
    const deed = pick(all);
    log.push(deed.name);
    await deed();
  }

  const story = () => `seed ${seed}: ${log.join(' ')}`;
  await line.notice();
  await expect
    .poll(
      async () => {
        const found = [...storedQuestions(home.dataRoot), ...(await keptTexts(page))].join(' ');
        // Splitting at a word gives one part more than it has occurrences. A count of 0 means lost
        // and 2 means sent or kept twice; the space in ' 1' keeps 11 from passing. It is polled
        // because messages may still be moving from browser to server.
        return words.map((word) => `${word} ${found.split(word).length - 1}`).filter((count) => !count.endsWith(' 1'));
      },
      { message: story() },
    )
    .toEqual([]);
});

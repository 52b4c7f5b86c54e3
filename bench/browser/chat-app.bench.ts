import type { Locator } from 'playwright-core';
import { chatIn, heldAnswer, storedSession } from '../../test/support/browser/chat-app.ts';
import { openShell } from '../../test/support/browser/shell.ts';
import { report, size } from '../measure.ts';

const PARAGRAPH = `${'Ordinary words, with **some** stress and a bit of `code`. '.repeat(7)}\n\n`;
const DELTAS = size(400, 5);

const { page, home, model, openApp } = await openShell();

/** Streams the fragments into the window, and gives the microseconds that one takes from the bus to a laid-out page. */
async function stream(window: Locator, fragments: string[]): Promise<number> {
  const id = await window.getAttribute('data-win-id');
  const log = await chatIn(window).log.elementHandle();
  return page.evaluate(
    async ([id, log, fragments]) => {
      const win = shell.store.windows.find((win) => win.id === id);
      const emit = (event: object) => win?.appOs?.bus.emit(`session:${win.options.sid}`, event as never);
      const start = performance.now();
      for (const text of fragments) {
        emit({ e: 'delta', text });
        // Any other event has the window merge at once what it would otherwise merge by its timer.
        emit({ e: 'sessions' });
        await new Promise((resolve) => scheduler.postTask(() => resolve(log?.scrollHeight)));
      }
      return ((performance.now() - start) * 1000) / fragments.length;
    },
    [id, log, fragments] as const,
  );
}

const fragments =
  PARAGRAPH.repeat(DELTAS)
    .match(/[^]{1,20}/g)
    ?.slice(0, DELTAS) ?? [];

/** A window that shows `turns` finished turns, and is in the middle of one more. */
async function openWith(turns: number): Promise<Locator> {
  const chat = chatIn(await openApp('chat', { sid: storedSession(home, turns), forceNew: true }));
  await chat.answered(`Answer ${turns - 1}`);
  while ((await chat.questions.count()) < turns) await chat.log.evaluate((log) => log.scrollTo({ top: 0 }));
  await chat.log.evaluate((log) => log.scrollTo({ top: log.scrollHeight }));
  model.say({ text: heldAnswer('So far').text });
  await chat.say('One more');
  await chat.replies.getByText('So far').waitFor();
  return chat.window;
}

await stream(await openWith(1), fragments);

const short = await openWith(4);
const reference = await stream(short, fragments);
await stream(short, Array<string>(size(500, 2)).fill(PARAGRAPH));
report('A delta at the end of 200 KB, against one at the start', {
  ours: await stream(short, fragments),
  reference,
  target: 3,
  unit: 'µs',
});

report('A delta with 600 items shown, against one with 10', {
  ours: await stream(await openWith(size(299, 6)), fragments),
  reference,
  target: 2,
  unit: 'µs',
});

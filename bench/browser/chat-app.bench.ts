import type { Locator } from 'playwright-core';
import { chatIn, heldAnswer, storedSession } from '../../test/support/browser/chat-app.ts';
import { openShell } from '../../test/support/browser/shell.ts';
import { inTurns, report, size } from '../measure.ts';
import { workClock } from './page-work.ts';

const PARAGRAPH = `${'Ordinary words, with **some** stress and a bit of `code`. '.repeat(7)}\n\n`;
const DELTAS = size(400, 5);

const { page, home, model, openApp } = await openShell();

const busyMs = await workClock(page);

/** Streams the fragments into the window, and gives the microseconds that the page works for each, up to its picture. */
async function stream(window: Locator, fragments: string[]): Promise<number> {
  const id = await window.getAttribute('data-win-id');
  const log = await chatIn(window).log.elementHandle();
  const busyAtStart = await busyMs();
  await page.evaluate(
    async ([id, log, fragments]) => {
      const win = shell.store.windows.find((win) => win.id === id);
      const emit = (event: object) => win?.appOs?.bus.emit(`session:${win.options.sid}`, event as never);
      for (const text of fragments) {
        emit({ e: 'delta', text });
        // Any other event has the window merge at once what it would otherwise merge by its timer.
        emit({ e: 'sessions' });
        await new Promise((resolve) => scheduler.postTask(() => resolve(log?.scrollHeight)));
      }
    },
    [id, log, fragments] as const,
  );
  return (((await busyMs()) - busyAtStart) * 1000) / fragments.length;
}

const fragments =
  PARAGRAPH.repeat(DELTAS)
    .match(/[^]{1,20}/g)
    ?.slice(0, DELTAS) ?? [];

/** A window that shows `turns` finished turns, and is in the middle of one more. */
async function openWith(turns: number): Promise<Locator> {
  const chat = chatIn(await openApp('chat', { sid: storedSession(home, turns, `\n\n${PARAGRAPH}`), forceNew: true }));
  await chat.answered(`Answer ${turns - 1}`);
  while ((await chat.questions.count()) < turns) await chat.log.evaluate((log) => log.scrollTo({ top: 0 }));
  await chat.log.evaluate((log) => log.scrollTo({ top: log.scrollHeight }));
  model.say({ text: heldAnswer('So far').text });
  await chat.say('One more');
  await chat.replies.getByText('So far').waitFor();
  return chat.window;
}

/** The work for a fragment in a window of its own, after so many paragraphs of the reply. */
async function costAlone(turns: number, paragraphs = 0): Promise<number> {
  const window = await openWith(turns);
  await stream(window, Array<string>(paragraphs).fill(PARAGRAPH));
  const cost = await stream(window, fragments);
  const id = await window.getAttribute('data-win-id');
  await page.evaluate((id) => shell.store.windows.find((win) => win.id === id)?.appOs?.close(), id);
  return cost;
}

const costs = await inTurns(
  {
    reference: () => costAlone(4),
    late: () => costAlone(4, size(500, 2)),
    crowded: () => costAlone(size(299, 6)),
  },
  3,
);
const { reference } = costs;
report('Work for a delta at the end of 200 KB, against one at the start', {
  ours: costs.late,
  reference,
  target: 3,
  unit: 'µs',
});
report('Work for a delta with 600 items shown, against one with 10', {
  ours: costs.crowded,
  reference,
  target: 2,
  unit: 'µs',
});

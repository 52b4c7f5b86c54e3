/*
 * Times the file list and the notepad inside a running shell, each against a lighter case of the
 * same work. The page's fetch is replaced, so that searches get their matches from the page
 * itself, cut into pieces whose size a global sets before each search. The steps depend on their
 * order: a row is chosen among 200 files first, then the searches fill the same list, and only
 * then is a row chosen among their matches. The typing comes last and compares the main thread's
 * work rather than elapsed time.
 */
import type { Locator } from 'playwright-core';
import { openShell } from '../../test/support/browser/shell.ts';
import { inTurns, report, size } from '../measure.ts';
import { workClock } from './page-work.ts';

const MATCHES = size(20_000, 100);
const PLAIN = {
  manifest: 'singleton: true\nwindow: 860x620',
  code: `export default {
    styles: '.app-root { height: 100%; }',
    async mount({ el, os }) { globalThis.plain = (await os.codeEditor(el, { mode: 'markdown' })).editor; },
  };`,
};

const files = Object.fromEntries(Array.from({ length: 200 }, (_, at) => [`small/${at}.txt`, '']));
const { page, openApp } = await openShell({ files, apps: { plain: PLAIN } });

// Searches are answered in the page, in pieces of so many lines.
await page.evaluate((matches) => {
  const lines = Array.from({ length: matches }, (_, at) => {
    // 7919 shares no factor with 20,000, so each name occurs once but out of order: 0, 7919,
    // 15838, then 23757 - 20000 = 3757.
    const name = `file ${(at * 7919) % matches}.txt`;
    return `${JSON.stringify({ type: 'match', entry: { name, path: `a/${name}`, dir: false, size: at, mtime: at } })}\n`;
  });
  const { fetch } = globalThis;
  Object.assign(globalThis, {
    piece: matches,
    fetch(url: string | URL, init?: RequestInit) {
      if (!String(url).includes('op=search')) return fetch(url, init);
      // The clock of a search starts at its request, so whatever the app waits after the typing is
      // left out.
      Object.assign(globalThis, { searchBegan: performance.now() });
      const { piece } = globalThis as unknown as { piece: number };
      let at = 0;
      const body = new ReadableStream({
        async pull(controller) {
          // A task between the pieces gives the page a turn to handle one before the next comes.
          await scheduler.postTask(() => {});
          // The first bound is read before the position grows: pieces of 50 run from 0 to 50, then
          // from 50 to 100, in 400 pulls for 20,000 matches.
          controller.enqueue(new TextEncoder().encode(lines.slice(at, (at += piece)).join('')));
          if (at >= matches) controller.close();
        },
      });
      return Promise.resolve(new Response(body));
    },
  });
}, MATCHES);

const window = await openApp('files', { path: 'small' });
await window.getByText('200 items').waitFor();

/** The milliseconds from a row's click to a laid-out page. */
const choose = (list: Locator) =>
  list.evaluate(async (list) => {
    const rows = [...list.querySelectorAll<HTMLElement>('.file-row')].slice(0, 10);
    const start = performance.now();
    // The first ten rows take turns, so that each click moves the choice to another row.
    for (let round = 0; round < 100; round++) {
      rows[round % rows.length]?.click();
      // Reading the height forces the layout, which would otherwise wait for a later frame and
      // fall outside the time.
      await new Promise((resolve) => scheduler.postTask(() => resolve(list.scrollHeight)));
    }
    return (performance.now() - start) / 100;
  });

/** The milliseconds from the request to the page with the last match. */
async function search(query: string, piece: number): Promise<number> {
  await page.evaluate((piece) => Object.assign(globalThis, { piece }), piece);
  await window.getByRole('searchbox').fill(query);
  return window.locator('.files-status').evaluate(async (status, text) => {
    while (!status.textContent?.startsWith(text)) await new Promise(requestAnimationFrame);
    return performance.now() - (globalThis as unknown as { searchBegan: number }).searchBegan;
  }, `${MATCHES} matches`);
}

const list = window.locator('.file-list');
// This round only warms up the code, and its figure is dropped.
await choose(list);
const few = await choose(list);
await page.keyboard.press('Control+f');
await search('warm', MATCHES);
const atOnce = await search('whole', MATCHES);
report('Matches that stream in, against the same list at once', {
  ours: await search('pieces', 50),
  reference: atOnce,
  target: 3,
  unit: 'ms',
});
// The last search has left its matches in the list, so the same locator now finds the long one.
report('Choosing a row of 20,000, against one of 200', {
  ours: await choose(list),
  reference: few,
  target: 2,
  unit: 'ms',
});

const busyMs = await workClock(page);

/** The milliseconds that the page works for a letter typed into a long text, in the window before all others. */
async function type(app: string, editor: string): Promise<number> {
  const window = await openApp(app);
  await window.locator('.cm-content').waitFor();
  const typeLetters = (letters: number, length: number) =>
    page.evaluate(
      async ([editor, letters, length]) => {
        // eslint-disable-next-line no-eval -- Either editor is known to the page alone.
        const view = (0, eval)(editor) as {
          state: { doc: { length: number } };
          scrollDOM: HTMLElement;
          dispatch(edit: object): void;
        };
        const line = 'Ordinary words, with **some** stress and a bit of `code`.\n\n';
        // The line has 59 characters and repeat drops the fraction, so 10,000,000 gives 169,491
        // lines.
        const insert = line.repeat(length / line.length);
        // Only an empty editor is filled, so the second call types into the text that the first
        // one left.
        if (view.state.doc.length === 0) view.dispatch({ changes: { from: 0, insert } });
        for (let at = 0; at < letters; at++) {
          view.dispatch({ changes: { from: 100, insert: 'x' }, userEvent: 'input.type' });
          await new Promise((resolve) => scheduler.postTask(() => resolve(view.scrollDOM.scrollHeight)));
        }
        // Or the text would be stored while the other editor is measured.
        if (length === 0) view.dispatch({ changes: { from: 0, to: view.state.doc.length } });
      },
      [editor, letters, length] as const,
    );
  const [letters, length] = [size(100, 1), size(10_000_000, 10_000)];
  // Loading the text and warming up with 20 letters are done before the clock is first read.
  await typeLetters(20, length);
  const start = await busyMs();
  await typeLetters(letters, length);
  const work = (await busyMs()) - start;
  // With no letters and no length, this call only empties the editor.
  await typeLetters(0, 0);
  return work / letters;
}

const costs = await inTurns({
  reference: () => type('plain', 'plain'),
  ours: () => type('notepad', "shell.store.windows.find((win) => win.appId === 'notepad').__notepad.ed.editor"),
});
report('Work for a letter typed into 10 MB, against the editor alone', { ...costs, target: 2 });

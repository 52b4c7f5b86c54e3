/*
 * Records on knowledge boards with a fake microphone and a loopback recogniser, and checks that
 * the sound is kept through interruptions, closed pages, a lost connection and an unsaved board. A
 * test makes a board, records until the clock has reached some seconds, ends the recording in its
 * own way and looks at the documents filed below the board. Their length is measured with ffprobe
 * on the stored file, so the clock on the page decides when to go on but not what was kept.
 */
import { execFileSync } from 'node:child_process';
import type { Locator, Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import { invokeKnowledge } from '../../support/browser/knowledge-app.ts';
import { loadShell, openApp, openShell, type ShellSetup, withOs } from '../../support/browser/shell.ts';
import { needs } from '../../support/needs.ts';
import { loopbackRecogniser } from '../../support/recogniser.ts';

beforeEach((context) => needs(context, 'ffmpeg'));

/**
 * Chromium switches: the first supplies an artificial microphone, the second grants the request
 * for it without a prompt.
 */
const MICROPHONE = ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'];

async function openKnowledge({ text, ...setup }: ShellSetup & { text?: string } = {}) {
  const { config, hearings } = await loopbackRecogniser({ text });
  // The setup is spread last, so a test can replace the config or the arguments given here.
  const shell = await openShell({ config, args: MICROPHONE, ...setup });
  const window = await shell.openApp('knowledge');
  const { kbs } = await invokeKnowledge(window, { action: 'list', target: 'kb' });
  return { ...shell, window, kb: kbs[0]?.id ?? '', hearings };
}

async function newBoard(window: Locator, kb: string, title: string): Promise<string> {
  const call = { action: 'create', target: 'entry', kb, title, modality: 'canvas', content: '' };
  return (await invokeKnowledge(window, call)).entry.id;
}

/** Waits until a recording has gone on for some seconds, or a little longer when the look at its clock comes late. */
const lasts = (shown: Page | Locator, seconds: number) =>
  expect.poll(() => shown.locator('.sound-clock').innerText()).toSatisfy((time: string) => time >= `00:0${seconds}`);

/** Begins a recording on a board, and waits until it has gone on for some seconds. */
async function record(page: Page, place: { kb: string; id: string }, seconds: number): Promise<Locator> {
  const window = await openApp(page, 'knowledge', place);
  // The click on the stage gives it the keyboard, so that the key m reaches the board.
  await window.locator('.board-stage').click({ position: { x: 40, y: 400 } });
  await page.keyboard.press('m');
  await window.getByRole('checkbox', { name: 'captions' }).check();
  await window.getByRole('button', { name: 'Start recording' }).click();
  // The clock is compared as text. That works for seconds below ten, as "00:03" sorts before
  // "00:05".
  await lasts(window, seconds);
  return window;
}

/** The documents that were made of the recordings of a board, each with the length that its sound really has. */
async function recordingsOf(window: Locator, kb: string, board: string) {
  const { tree } = (await invokeKnowledge(window, {
    action: 'list',
    target: 'entry',
    kb,
    parent: board,
    embedded: true,
  })) as unknown as { tree: { children: { id: string }[] } };
  const entries = await Promise.all(
    tree.children.map(({ id }) => invokeKnowledge(window, { action: 'get', target: 'entry', kb, id })),
  );
  return entries.map(({ entry }) => {
    const [file] = (entry as unknown as { assets: { path: string }[] }).assets;
    // Prints the time of each packet on a line of its own. This gives a length even where the file
    // states no duration.
    const args = ['-v', 'fatal', '-show_entries', 'packet=pts_time', '-of', 'csv=p=0', file?.path ?? ''];
    const times = execFileSync('ffprobe', args, { encoding: 'utf8' }).trim().split('\n').map(Number.parseFloat);
    // Lines that are no number are dropped, and the largest time left counts as the length. With
    // none left, Math.max gives -Infinity, and the checks for a minimum fail.
    return { body: entry.body, seconds: Math.max(...times.filter(Number.isFinite)) };
  });
}

test('a dictation elsewhere cuts a recording short, and all up to then is kept; a deleted one is not', async () => {
  const { page, window, kb } = await openKnowledge({ text: 'hello world' });
  const id = await newBoard(window, kb, 'Talk');
  await record(page, { kb, id }, 3);
  await withOs(window, (os) => {
    // The promise is not returned, so withOs doesn't wait for the dictation to end.
    void os.voice.dictate();
  });
  await window.locator('.sound-player').waitFor();
  await window.locator('.sound-status', { hasText: 'cut short' }).waitFor();
  const [recording] = await recordingsOf(window, kb, id);
  // The clock had reached 3 seconds; half a second is allowed for what the file may lack.
  expect(recording?.seconds).toBeGreaterThan(2.5);
  // The pattern allows one line with "hello" alone, although the recogniser was given "hello
  // world".
  expect(recording?.body).toMatch(/^- \[00:0\d\] hello$/);

  await page.keyboard.press('Escape');
  await record(page, { kb, id }, 2);
  await page.keyboard.press('Delete');
  await expect.poll(() => withOs(window, (os) => os.voice.active)).toBe(false);
  // Undo brings the card back ready to record, without the deleted sound. The one document left is
  // that of the first recording, and no draft remains in storage.
  await page.keyboard.press('Control+z');
  await window.getByRole('button', { name: 'Start recording' }).waitFor();
  expect(await recordingsOf(window, kb, id)).toHaveLength(1);
  expect(await withOs(window, (os) => os.storage.get('canvasRecordDraft'))).toEqual([]);
});

test('recordings outlive their pages, each on its board, and a click on a line plays it', async () => {
  const { page, window, kb, server, hearings } = await openKnowledge();
  const titles = ['First', 'Second'];
  const ids = [await newBoard(window, kb, 'First'), await newBoard(window, kb, 'Second')];
  // Pages of one context share their storage, so a later page can reach what a closed one left
  // there.
  const context = page.context();
  let recorded = page;
  for (const [index, id] of ids.entries()) {
    if (index > 0) {
      recorded = await context.newPage();
      await loadShell(recorded, server.url);
    }
    await record(recorded, { kb, id }, 3);
    // Speakers are numbered by their first appearance and not by their id: 7 speaks first, so 3
    // becomes Speaker 2.
    const segments = [
      { speaker: '7', start: 0, end: 1, text: 'Shall we begin?', definite: true },
      { speaker: '3', start: 2, end: 3, text: `Meeting ${index}`, definite: true },
    ];
    // The first recording belongs to hearings[0] and the second to hearings[1], so the boards get
    // different lines and a mix-up would show.
    hearings[index]?.say({ type: 'final', text: '', segments });
    await recorded.locator('.sound-caption', { hasText: `Meeting ${index}` }).waitFor();
    await lasts(recorded, 6);
    // The page closes without running its beforeunload handlers and without the recording being
    // stopped first.
    await recorded.close({ runBeforeUnload: false });
  }

  const later = await context.newPage();
  await loadShell(later, server.url);
  for (const [index, id] of ids.entries()) {
    const reopened = await openApp(later, 'knowledge', { kb, id });
    await reopened
      .locator('.doc-bar')
      .getByText(titles[index] ?? '')
      .waitFor();
    await reopened.locator('.sound-player').waitFor();
    // A second document here would mean that a recording was filed twice or on the wrong board.
    const [recording, ...others] = await recordingsOf(reopened, kb, id);
    expect(others).toEqual([]);
    expect(recording?.seconds).toBeGreaterThan(4);
    expect(recording?.body).toContain(`**Speaker 2**：Meeting ${index}`);

    await reopened.locator('.sound-card header').click();
    await reopened.getByRole('button', { name: 'Transcript and summary' }).click();
    await reopened.getByRole('button', { name: `Speaker 2 Meeting ${index}` }).click();
    await expect.poll(() => reopened.locator('.board-line.on').innerText()).toContain(`Meeting ${index}`);
    // The clicked line starts at second 2, so a position of 00:00 or 00:01 is refused, while
    // "00:02 / 00:06" passes.
    await expect
      .poll(() => reopened.locator('.sound-player time').innerText())
      .toMatch(/^00:(?!0[01])\d\d \/ 00:\d\d$/);

    await reopened.locator('.sound-card header').click();
    await later.keyboard.press('Delete');
    await reopened.locator('.sound-card').waitFor({ state: 'detached' });
    await reopened.locator('.board-stage').focus();
    // Undo must restore the card together with its transcript.
    await later.keyboard.press('Control+z');
    expect(await reopened.locator('.sound-text').innerText()).toContain(`Meeting ${index}`);
  }
});

test('what is recorded without a connection is saved as soon as there is one', async () => {
  const { page, window, kb } = await openKnowledge({ expectedErrors: [/ERR_INTERNET_DISCONNECTED|WebSocket/] });
  const id = await newBoard(window, kb, 'Far away');
  await record(page, { kb, id }, 2);
  await page.context().setOffline(true);
  // The recording runs on from 2 to 5 seconds while offline, so a length above 4 shows that the
  // part without a connection was kept.
  await lasts(window, 5);
  await window.locator('.sound-card').getByRole('button', { name: 'Stop and save' }).click();
  const again = window.locator('.sound-card').getByRole('button', { name: 'Save again' });
  await again.waitFor();
  // The connection is back before the second attempt, which has to save the same recording.
  await page.context().setOffline(false);
  await again.click();
  await window.locator('.sound-player').waitFor();
  const [recording] = await recordingsOf(window, kb, id);
  expect(recording?.seconds).toBeGreaterThan(4);
});

test('a recording ends with the tab of its board, and is kept although the board is not saved', async () => {
  const { page, window, kb } = await openKnowledge();
  const [id, other] = [await newBoard(window, kb, 'Talk'), await newBoard(window, kb, 'Other')];
  await record(page, { kb, id }, 2);
  // Talk goes into the background while it records, and closing its tab is what ends the
  // recording.
  await openApp(page, 'knowledge', { kb, id: other });
  const tab = window.locator('.doc-tab', { hasText: 'Talk' });
  await tab.hover();
  await tab.getByTitle('Close').click();
  await page.getByRole('button', { name: 'Don’t save' }).click();
  // Polled, since the recording may be filed a little after the tab has closed.
  await expect.poll(() => recordingsOf(window, kb, id)).toHaveLength(1);
  await openApp(page, 'knowledge', { kb, id });
  await window.locator('.sound-player').waitFor();
  // An empty status sets this end apart from the dictation above, which leaves "cut short".
  expect(await window.locator('.sound-status').innerText()).toBe('');
});

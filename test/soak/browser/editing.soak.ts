// SIGKILL at random moments while somebody writes: into a note, a board, an Office document and a text file.
// What was called saved is whole in storage, and all that was typed is there in the end.
import assert from 'node:assert/strict';
import { randomInt } from 'node:crypto';
import { globSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import JSZip from 'jszip';
import type { Locator, Page } from 'playwright-core';
import { sleep } from '../../../src/common/time.ts';
import { invokeKnowledge, noteText } from '../../support/browser/knowledge-app.ts';
import { openPage } from '../../support/browser/page.ts';
import { loadShell, openApp } from '../../support/browser/shell.ts';
import type { TempHome } from '../../support/home.ts';
import { cleanUp } from '../../support/lifetime.ts';
import { freePort } from '../../support/loopback.ts';
import { startWebProgram } from '../../support/program.ts';
import { connectUser, KB, nextMark, type User, workingHome, workspaceOf } from '../workload.ts';

const KILLS = Number(process.argv[2] ?? 100);
const RELOADS_EVERY = 12;
/** By when a page has put aside what was typed last. */
const DRAFT_MS = 5000;
const PATIENCE_MS = 8000;
const FILE = 'list.txt';
const LETTER = 'New document';

/** Something to write into. */
interface Paper {
  name: string;
  /** Brings it to the front, with the caret behind its text. Gives its window. */
  open(page: Page): Promise<Locator>;
  typed: string[];
  /** Those of `typed` that were called saved. */
  saved: string[];
}

/** Clicks on the document in the tree, again while there is no server to give it. */
async function openDocument(page: Page, title: string): Promise<Locator> {
  const window = await openApp(page, 'knowledge');
  const tab = window.locator('.doc-tab.on', { hasText: title });
  for (const deadline = Date.now() + 30_000; ;) {
    await window.locator('.trow', { hasText: title }).click();
    const isOpen = tab.waitFor({ timeout: 3000 }).then(
      () => true,
      () => false,
    );
    if (await isOpen) return window;
    assert.ok(Date.now() < deadline, `${title} does not open`);
  }
}

const PAPERS = [
  {
    name: 'Note',
    async open(page: Page) {
      const window = await openDocument(page, 'Note');
      await noteText(window).locator('p').last().click();
      return window;
    },
  },
  {
    name: 'Board',
    async open(page: Page) {
      const window = await openDocument(page, 'Board');
      await window.locator('.board-stage').getByText('Board', { exact: false }).first().dblclick();
      return window;
    },
  },
  {
    name: LETTER,
    async open(page: Page) {
      const window = await openDocument(page, LETTER);
      const pages = window.frameLocator('iframe[src*="wrennal"]').locator('.pages');
      // After a save whose answer was lost, the user has to say which text is wanted.
      const unsaved = page.getByRole('button', { name: 'My unsaved changes' });
      await pages.or(unsaved).first().waitFor();
      await pages.click({ timeout: 5000 }).catch(() => unsaved.click());
      await pages.click();
      return window;
    },
  },
  {
    name: FILE,
    async open(page: Page) {
      let window = await openApp(page, 'notepad', { path: FILE });
      // Without a server it has opened, but not read the file.
      for (const tab = window.locator('.np-tab.on', { hasText: FILE }); !(await tab.isVisible()); await sleep(1000))
        window = await openApp(page, 'notepad', { path: FILE });
      await window.locator('.cm-content').click();
      return window;
    },
  },
].map((paper): Paper => ({ ...paper, typed: [], saved: [] }));

/** What the server holds of each paper. Fails if a part of it cannot be read. */
async function storedTexts(user: User, home: TempHome): Promise<Record<string, string>> {
  const list = await user.knowledge({ action: 'list', target: 'entry' });
  assert.ok(list.e === 'invoke_result' && list.ok, `Entries cannot be listed: ${JSON.stringify(list)}`);
  const { tree } = list.data as { tree: { children: { id: string; title: string; sourceBlob?: string }[] } };
  const texts: Record<string, string> = { [FILE]: readFileSync(join(workspaceOf(home), FILE), 'utf8') };
  for (const { id, title, sourceBlob } of tree.children) {
    if (sourceBlob) {
      const [blob = ''] = globSync(join(home.dataRoot, 'knowledge', KB, 'blobs/*/*', `${sourceBlob}.*`));
      const parts = await JSZip.loadAsync(readFileSync(blob));
      texts[title] = (await parts.file('word/document.xml')?.async('string')) ?? '';
    } else {
      const got = await user.knowledge({ action: 'get', target: 'entry', id });
      assert.ok(got.e === 'invoke_result' && got.ok, `${title} cannot be read: ${JSON.stringify(got)}`);
      texts[title] = (got.data as { entry: { body: string } }).entry.body;
    }
  }
  return texts;
}

async function expectStored(user: User, home: TempHome, expected: Record<string, string[]>): Promise<void> {
  const texts = await storedTexts(user, home);
  for (const [name, marks] of Object.entries(expected)) {
    const lost = marks.filter((mark) => !texts[name]?.includes(mark));
    assert.deepEqual(lost, [], `${name} has lost what was written into it`);
  }
}

async function createPapers(page: Page): Promise<void> {
  const window = await openApp(page, 'knowledge');
  await invokeKnowledge(window, { action: 'create', target: 'entry', kb: KB, title: 'Note', content: 'First.' });
  for (const kind of ['Word document', 'Whiteboard']) {
    await window.locator('.tree-pin').getByRole('button', { name: 'New' }).click();
    await page.getByRole('menuitem', { name: kind, exact: true }).click();
  }
  await window.locator('.board-stage').click();
  await page.keyboard.press('t');
  await window.locator('.board-stage').click({ position: { x: 200, y: 200 } });
  await page.keyboard.type('Board');
  await page.keyboard.press('Escape');
  await page.keyboard.press('Control+s');
  await window.locator('.trow', { hasText: 'Board' }).waitFor();
}

/** Saves what is open in `window`. False if the server was away for too long. */
async function save(window: Locator, { name }: Paper): Promise<boolean> {
  const { keyboard } = window.page();
  const unsaved = window.locator('.doc-state.dirty');
  const isOffice = name === LETTER;
  const saved = window.getByText('Saved', { exact: true });
  try {
    // Of the save before.
    await saved.waitFor({ state: 'hidden', timeout: PATIENCE_MS });
    if (isOffice) await unsaved.waitFor({ timeout: PATIENCE_MS });
    await keyboard.press('Control+s');
    if (isOffice) await unsaved.waitFor({ state: 'detached', timeout: PATIENCE_MS });
    else await saved.waitFor({ timeout: PATIENCE_MS });
    return true;
  } catch {
    // A message about the failure may lie over the text.
    await keyboard.press('Escape');
    return false;
  }
}

async function writeInto(page: Page, paper: Paper): Promise<void> {
  const window = await paper.open(page);
  const mark = nextMark();
  await page.keyboard.press('Control+End');
  await page.keyboard.type(` ${mark}`);
  if (paper.name === 'Board') await page.keyboard.press('Escape');
  paper.typed.push(mark);
  const typed = [...paper.typed];
  if (await save(window, paper)) paper.saved = typed;
}

/** Loads the page anew. Text in a file is kept nowhere else, so that is saved first. */
async function reload(page: Page): Promise<void> {
  const [file] = PAPERS.filter(({ name }) => name === FILE);
  while (file && file.saved.length < file.typed.length) await writeInto(page, file);
  await sleep(DRAFT_MS);
  await loadShell(page);
}

try {
  const home = await workingHome();
  const port = await freePort();
  const page = await openPage({ expectedErrors: [/./] });
  let server = await startWebProgram(home, { port });
  writeFileSync(join(workspaceOf(home), FILE), 'First.');
  // The browser asks whether to leave what is unsaved.
  page.on('dialog', (question) => void question.accept());
  await loadShell(page, server.url);
  await createPapers(page);

  let isOver = false;
  let reloads = 0;
  /** No page can be loaded from a server that dies. */
  let pause = Promise.resolve();
  async function write(): Promise<void> {
    for (let turn = 1; !isOver; turn++) {
      const paper = PAPERS[randomInt(PAPERS.length)];
      if (paper) await writeInto(page, paper);
      if (turn % RELOADS_EVERY > 0) continue;
      pause = reload(page);
      await pause;
      reloads++;
    }
  }
  async function kill(): Promise<void> {
    for (let kills = 0; kills < KILLS; kills++) {
      await sleep(randomInt(8000));
      await pause;
      await server.stop('SIGKILL');
      const saved = Object.fromEntries(PAPERS.map((paper) => [paper.name, paper.saved]));
      await sleep(randomInt(2000));
      server = await startWebProgram(home, { port });
      const user = await connectUser(server);
      await expectStored(user, home, saved);
      user.ws.close();
    }
    isOver = true;
  }
  await Promise.all([write(), kill()]);

  for (const paper of PAPERS) await writeInto(page, paper);
  const all = Object.fromEntries(PAPERS.map(({ name, typed }) => [name, typed]));
  await expectStored(await connectUser(server), home, all);
  const count = PAPERS.flatMap(({ typed }) => typed).length;
  console.log(`${KILLS} kills and ${reloads} reloads: all ${count} words are there`);
} finally {
  await cleanUp();
}

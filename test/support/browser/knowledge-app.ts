import type { Locator, Page } from 'playwright-core';
import { withOs } from './shell.ts';

interface Answer {
  entry: {
    id: string;
    title: string;
    body: string;
    parentId: string;
    tags: string[];
    summary: string;
    links: { to: string }[];
  };
  kb: { id: string };
  kbs: { id: string }[];
  revisions: { size: number }[];
  query: { total: number };
}

/** Calls the knowledge tool as another window or an agent would. */
export async function invokeKnowledge(window: Locator, call: object): Promise<Answer> {
  await window.page().evaluate((call) => Object.assign(globalThis, { call }), call);
  const { data } = await withOs(window, (os) =>
    os.invoke<Answer>('knowledge', (globalThis as unknown as { call: object }).call as never),
  );
  if (!data) throw new Error('The tool gave no data');
  return data;
}

export async function firstBase(window: Locator): Promise<string> {
  const { kbs } = await invokeKnowledge(window, { action: 'list', target: 'kb' });
  return kbs[0]?.id ?? '';
}

/** Holds back what the page uploads until the given function is called, as an import could else be over too soon. */
export async function holdUploads(page: Page): Promise<() => void> {
  const { promise, resolve } = Promise.withResolvers<void>();
  await page.route('**/api/files*', async (route) => {
    if (route.request().method() === 'PUT') await promise;
    await route.fallback();
  });
  return resolve;
}

/** That a document was saved shows only for a moment, but one that isn't says so all the time. */
export const untilSaved = (window: Locator) => window.locator('.doc-state.dirty').waitFor({ state: 'detached' });

/** Saves what has been changed in the open document. */
export async function saveByKey(window: Locator): Promise<void> {
  await window.locator('.doc-state.dirty').waitFor();
  await window.page().keyboard.press('Control+s');
  await untilSaved(window);
}

export async function newBoard(window: Locator): Promise<Locator> {
  await window.locator('.doc-bar').getByRole('button', { name: 'New' }).click();
  await window.page().getByText('Whiteboard', { exact: true }).click();
  const stage = window.locator('.board-stage');
  await stage.waitFor();
  return stage;
}

/** The text of the open note. */
export const noteText = (window: Locator) =>
  window.frameLocator('.omd-frame').locator('.vditor-wysiwyg > .vditor-reset');

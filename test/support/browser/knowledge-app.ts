import type { Locator } from 'playwright-core';
import { withOs } from './shell.ts';

interface Answer {
  entry: { id: string; title: string; body: string; parentId: string };
  kb: { id: string };
  kbs: { id: string }[];
  revisions: { size: number }[];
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

/** The text of the open note. */
export const noteText = (window: Locator) =>
  window.frameLocator('.omd-frame').locator('.vditor-wysiwyg > .vditor-reset');

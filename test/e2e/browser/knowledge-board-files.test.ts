/*
 * Brings files, documents of the tree and copied photos onto a canvas board, and checks both what
 * the board shows and what is filed below it. openBoard gives a test its own shell with an empty
 * board named Trip in the first base, and photos draws real PNG files in the page. Much of the
 * filing happens after the gesture that starts it, so the tests wait or poll before they rely on
 * it.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { dropFiles } from '../../support/browser/drop-files.ts';
import { invokeKnowledge, saveByKey } from '../../support/browser/knowledge-app.ts';
import { loadShell, openShell } from '../../support/browser/shell.ts';
import { tempDir, writeTree } from '../../support/home.ts';

async function openBoard() {
  const shell = await openShell();
  const window = await shell.openApp('knowledge');
  const { kbs } = await invokeKnowledge(window, { action: 'list', target: 'kb' });
  const kb = kbs[0]?.id ?? '';
  const call = { action: 'create', target: 'entry', kb, title: 'Trip', modality: 'canvas', content: '' };
  const { id } = (await invokeKnowledge(window, call)).entry;
  await shell.openApp('knowledge', { kb, id });
  await window.locator('.board-stage').waitFor();
  return { ...shell, window, kb, id };
}

/** Photos of different colours. */
async function photos(page: Page, count: number): Promise<Record<string, Buffer>> {
  const encoded = await page.evaluate(
    (count) =>
      Promise.all(
        Array.from({ length: count }, async (_, n) => {
          // Widths alternate between 30 and 40, and the 40 wide fill covers both. Hues go up by 12
          // degrees, so thirty photos end at 348 and no colour comes twice.
          const canvas = new OffscreenCanvas(n % 2 ? 40 : 30, 30);
          const context = canvas.getContext('2d');
          if (context) context.fillStyle = `hsl(${n * 12} 60% 50%)`;
          context?.fillRect(0, 0, 40, 30);
          const bytes = await (await canvas.convertToBlob({ type: 'image/png' })).arrayBuffer();
          // The bytes leave the page as base64 text, which Node turns back into a buffer.
          return btoa(String.fromCharCode(...new Uint8Array(bytes)));
        }),
      ),
    count,
  );
  return Object.fromEntries(encoded.map((text, n) => [`photo-${n}.png`, Buffer.from(text, 'base64')]));
}

/**
 * Lists the top level alone, so Plans is dropped as one folder and its files have to be found
 * through it.
 */
const allIn = (dir: string) => readdirSync(dir).map((name) => join(dir, name));

test('a folder, what lies beside it, photos and board files all land on the board, and what fails is named', async () => {
  const { page, window, kb, id } = await openBoard();
  const shape = { id: 's', type: 'rectangle', x: 0, y: 0, width: 90, height: 60 };
  const cell = '<mxCell id="2" vertex="1" parent="1" value="Drawn"><mxGeometry width="80" height="40"/></mxCell>';
  // Each readable board file carries words of its own, such as Boat for the mind map and Drawn for
  // the diagram, so the check of the texts tells which format was not read. broken.canvas is no
  // JSON and has to be named in a notice.
  const dir = writeTree(tempDir(), {
    'Plans/route.md': '# Route\n\nAlong the river.',
    'Plans/hotels/list.txt': 'The hotel at the lake',
    'note.txt': 'It lay beside the folder.',
    'old.canvas': JSON.stringify({ nodes: [{ id: 'a', type: 'text', text: 'Canvas', x: 0, y: 0 }], edges: [] }),
    'ideas.mm': '<map><node TEXT="Ideas"><node TEXT="Boat"/></node></map>',
    'todo.opml': '<opml><body><outline text="Todo"><outline text="Pack"/></outline></body></opml>',
    'flow.drawio': `<mxGraphModel><root><mxCell id="0"/><mxCell id="1" parent="0"/>${cell}</root></mxGraphModel>`,
    'sketch.excalidraw': JSON.stringify({ type: 'excalidraw', elements: [shape] }),
    'broken.canvas': 'no board',
    ...(await photos(page, 30)),
  });
  await dropFiles(window.locator('.board-stage'), allIn(dir), { x: 60, y: 80 });

  // The list below is asked for once and not polled, so it counts on this notice coming after the
  // other files are filed.
  await page.locator('.toast, .notice', { hasText: 'broken.canvas' }).first().waitFor();
  const { tree } = (await invokeKnowledge(window, {
    action: 'list',
    target: 'entry',
    kb,
    parent: id,
    embedded: true,
  })) as unknown as { tree: { children: { title: string; modality: string }[] } };
  const titles = tree.children.map(({ title }) => title);
  expect(titles.filter((title) => title.startsWith('photo-'))).toHaveLength(30);
  expect(titles).toEqual(expect.arrayContaining(['Plans', 'note']));

  // A click on the stage gives it the keyboard, so that the shortcut goes to the board.
  await window.locator('.board-stage').click({ position: { x: 20, y: 400 } });
  await page.keyboard.press('Shift+1');
  await expect
    .poll(() => window.locator('.board-document > span:not(.ico)').allInnerTexts())
    .toEqual(['route', 'hotels']);
  // The card of the folder first shows route and hotels; a click on hotels leads one level down,
  // to list.
  await window.locator('.board-document', { hasText: 'hotels' }).click();
  await window.locator('.board-document', { hasText: 'list' }).waitFor();
  const texts = await window.locator('.board-memo').allInnerTexts();
  expect(texts).toEqual(expect.arrayContaining(['Canvas', 'Ideas', 'Boat', 'Todo', 'Pack', 'Drawn']));
  await window.locator('.board-thumb .board-draw').waitFor();
  // naturalWidth stays 0 until an image has loaded, so thirty empty frames would not pass.
  await expect
    .poll(() =>
      window
        .locator('.board-picture')
        .evaluateAll((all) => all.filter((img) => img instanceof HTMLImageElement && img.naturalWidth > 0).length),
    )
    .toBe(30);
});

test('documents of the tree are shown on the board, open from there, and are filed by their cards', async () => {
  const { page, window, kb } = await openBoard();
  const create = async (title: string, more: object) =>
    (await invokeKnowledge(window, { action: 'create', target: 'entry', kb, title, ...more })).entry.id;
  const note = await create('Note', { content: 'A note that is dragged from the tree onto the board.' });
  const parent = await create('Folder', { content: '' });
  await create('Inside', { content: 'Below the folder.', parent });
  const stage = window.locator('.board-stage');
  const row = (name: string) => page.locator('[data-doc-id]', { hasText: name }).first();
  await row('Note').dragTo(stage, { targetPosition: { x: 40, y: 80 } });
  const card = window.locator('.board-file', { hasText: 'dragged from the tree' });
  await card.waitFor();
  // The card is about to be dragged to the tree. That files the document under Folder, but the
  // card itself must be back at this place afterwards.
  const place = await card.boundingBox();
  await card.hover();
  await page.mouse.down();
  await row('Folder').hover();
  await page.mouse.up();
  const parentOf = async (id: string) =>
    (await invokeKnowledge(window, { action: 'get', target: 'entry', kb, id })).entry.parentId;
  await expect.poll(() => parentOf(note)).toBe(parent);
  expect(await card.boundingBox()).toEqual(place);
  // Dropped at 260 and not at 80, so that this card doesn't cover the one of the note.
  await row('Folder').dragTo(stage, { targetPosition: { x: 40, y: 260 } });
  await window.locator('.board-document', { hasText: 'Inside' }).dblclick();
  await window.locator('.doc-bar').getByText('Inside').waitFor();
  await row('Trip').click();
  await card.dblclick();
  await window.locator('.doc-bar').getByText('Note').waitFor();
});

test('a photo that was pasted on another board stays there when the first board is deleted', async () => {
  const { page, window, kb, id, openApp } = await openBoard();
  const stage = window.locator('.board-stage');
  const photo = stage.locator('.board-picture');
  await dropFiles(stage, allIn(writeTree(tempDir(), await photos(page, 1))), { x: 100, y: 200 });
  // Until it is filed, there is nothing that a copy could show.
  await stage.locator('.board-picture[src*="assets"]').click();
  // Kept for comparison: the pasted photo must end up with an address of its own, not that of the
  // first board.
  const first = await photo.getAttribute('src');
  await page.keyboard.press('Control+c');

  const call = { action: 'create', target: 'entry', kb, title: 'Other', modality: 'canvas', content: '' };
  const other = (await invokeKnowledge(window, call)).entry.id;
  await openApp('knowledge', { kb, id: other });
  // The same locator finds photos on either board. Without this wait, the one of the first board
  // could pass for the pasted one.
  await photo.waitFor({ state: 'detached' });
  await stage.focus();
  await page.keyboard.press('Control+v');
  await photo.waitFor();
  // Counts the documents embedded in a board, which is where a pasted photo is filed.
  const attached = async (parent: string) => {
    const { tree } = (await invokeKnowledge(window, {
      action: 'list',
      target: 'entry',
      kb,
      parent,
      embedded: true,
    })) as unknown as { tree: { children: unknown[] } };
    return tree.children.length;
  };
  await expect.poll(() => attached(other)).toBe(1);
  // Only then does the card show the copy, which is a change of the board.
  await expect.poll(() => photo.getAttribute('src')).not.toBe(first);
  // Saved before the first board is removed, so that the stored board already points to its own
  // copy. The reload then makes the page read that stored state.
  await saveByKey(window);
  await invokeKnowledge(window, { action: 'remove', target: 'entry', kb, id });
  await loadShell(page);
  await openApp('knowledge', { kb, id: other });
  await photo.waitFor();
});

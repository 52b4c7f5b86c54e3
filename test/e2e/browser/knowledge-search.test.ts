/*
 * Tests the ways to find and connect documents in the knowledge app: search, statistics, related
 * documents and the nebula, a map drawn on a canvas. Documents are made with create and checked
 * with read, both through the knowledge tool, so the tests can compare what the window shows with
 * what is stored. Charts and stars are no elements of the page, so they are reached by coordinates
 * worked out from a bounding box.
 */
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { firstBase, invokeKnowledge } from '../../support/browser/knowledge-app.ts';
import { loadShell, openShell } from '../../support/browser/shell.ts';

/**
 * The fields in more come last and can replace the default content. The id returned is what links
 * and later reads refer to.
 */
async function create(window: Locator, kb: string, title: string, more: object = {}): Promise<string> {
  const call = { action: 'create', target: 'entry', kb, title, content: `About ${title}.`, ...more };
  return (await invokeKnowledge(window, call)).entry.id;
}

const read = async (window: Locator, kb: string, id: string) =>
  (await invokeKnowledge(window, { action: 'get', target: 'entry', kb, id })).entry;

async function openView(window: Locator, name: string): Promise<void> {
  await window.getByRole('button', { name: 'More views' }).click();
  await window.page().getByRole('menuitem', { name }).click();
}

test('a search finds documents by pinyin and by related words, in any base, and counts as one', async () => {
  // The aside is the prepared answer that supplies the related words. It's the reason why
  // "Anchorage" is found for "haigang", which occurs nowhere in it.
  const { page, openApp, model } = await openShell({ aside: 'haigang | anchorage' });
  const before = await openApp('knowledge');
  const kb = await firstBase(before);
  await create(before, kb, '海港');
  await create(before, kb, 'Anchorage');
  const north = (await invokeKnowledge(before, { action: 'create', target: 'kb', title: 'The north' })).kb.id;
  await create(before, north, '北方海港');
  await loadShell(page);
  const window = await openApp('knowledge', { kb });

  await window.getByRole('button', { name: 'Search this knowledge base' }).click();
  await page.keyboard.type('haigang');
  await window.getByRole('option', { name: '海港' }).waitFor();
  await page.keyboard.press('Enter');
  const titles = () => window.locator('.hit .h-title button').allInnerTexts();
  // The match by pinyin comes before the one by a related word.
  await expect.poll(titles).toEqual(['海港', 'Anchorage']);
  expect(await accessibilityFaults(page)).toEqual([]);
  // The related words must not show up as a request in the model's own list.
  expect(model.requests).toHaveLength(0);
  // Seven letters and Enter are one search to the user, so the intermediate states of the field
  // must not be counted.
  expect((await invokeKnowledge(window, { action: 'stats', kb })).query.total).toBe(1);

  await window.locator('.scope-chip').click();
  await page.getByText(/^All knowledge bases ·/).click();
  // This document lies in the other base, so it can be a hit only once the scope is widened. It
  // still opens as a tab of this window.
  await window.locator('.hit', { hasText: '北方海港' }).getByRole('button').click();
  await expect.poll(() => window.locator('.doc-tab-label').allInnerTexts()).toContain('北方海港');
});

test('the statistics show what is there, and others’ words as text', async () => {
  const { page, openApp } = await openShell();
  const window = await openApp('knowledge');
  const kb = await firstBase(window);
  // Inserted as markup, the picture would fail to load and its handler would set the global that
  // is checked below. As title and tag, the string passes through the charts as well.
  const html = '<img src=x onerror="globalThis.isHacked = true">';
  for (const title of ['Lisbon', 'Porto', html]) await create(window, kb, title, { tags: [html, 'coast'] });
  await openView(window, 'Statistics');
  await window.locator('.stat-hero-card', { hasText: 'Documents' }).getByText('3', { exact: true }).waitFor();
  await expect.poll(() => window.locator('.charts canvas').count()).toBeGreaterThan(6);
  const tags = window.locator('.chart-panel', { hasText: 'Most used tags' }).locator('canvas');
  const { width = 0, height = 0 } = (await tags.boundingBox()) ?? {};
  // Two tags give two bars, and hovering at 30 and 70 percent of the height meets both: at a
  // height of 200 that is 60 and 140. One of them brings up the tag that looks like markup.
  for (const share of [0.3, 0.7]) await tags.hover({ position: { x: width * 0.4, y: height * share } });
  await window.getByText(`${html}`).first().waitFor();
  expect(await page.evaluate(() => 'isHacked' in globalThis)).toBe(false);
  expect(await accessibilityFaults(page)).toEqual([]);

  // A click on a bar leads to its documents.
  await tags.click({ position: { x: width * 0.4, y: height * 0.7 } });
  await expect.poll(() => window.locator('.doc-tab-label').allInnerTexts()).toHaveLength(2);
});

test('a link that an agent adds meanwhile survives the user’s own', async () => {
  const { page, openApp } = await openShell();
  const window = await openApp('knowledge');
  const kb = await firstBase(window);
  const [lisbon, porto, faro] = [
    await create(window, kb, 'Lisbon'),
    await create(window, kb, 'Porto'),
    await create(window, kb, 'Faro'),
  ];
  await openApp('knowledge', { kb, id: lisbon });
  await window.getByRole('article').getByRole('button', { name: 'More' }).click();
  await page.getByRole('menuitem', { name: 'Related documents' }).click();
  const field = window.getByRole('combobox', { name: 'Link a document…' });
  await field.waitFor();
  // The panel is already open here, so the window may hold the list of links from before this one.
  // Saving that list with only the user's link added would lose Porto.
  await invokeKnowledge(window, { action: 'update', target: 'entry', kb, id: lisbon, links: [{ to: porto }] });
  // Enter waits for the hits of what was just typed.
  await field.fill('Faro');
  await field.press('Enter');
  // A link may be a path, of which the last segment is the id.
  const linked = async () => (await read(window, kb, lisbon)).links.map(({ to }) => to.split('/').at(-1));
  await expect.poll(linked).toEqual([porto, faro]);
  // Only the presence of both names is asked for here. Their order was checked on the stored
  // links.
  await expect
    .poll(() => window.locator('.related-name').allInnerTexts())
    .toEqual(expect.arrayContaining(['Porto', 'Faro']));
});

test('in each layout of the nebula a click selects its star, and a proposal stays with its document', async () => {
  // The aside is the proposal that "Tidy up" will bring. The browser arguments let WebGL run in
  // software through SwiftShader, so the map can be drawn without a graphics card.
  const { page, openApp } = await openShell({
    aside: JSON.stringify({ tags: ['proposed'], summary: 'A summary' }),
    // The map stands still, so that a star is where it was seen.
    reducedMotion: 'reduce',
    args: ['--use-angle=swiftshader', '--enable-unsafe-swiftshader', '--ignore-gpu-blocklist'],
  });
  const window = await openApp('knowledge');
  const kb = await firstBase(window);
  const titles = ['Lisbon', 'Porto', 'Faro', 'Sintra', 'Braga'];
  const ids = new Map<string, string>();
  for (const title of titles) {
    // Each document links to all that were made before it: Lisbon to none, Braga to four, ten
    // links in total.
    const links = [...ids.values()].map((to) => ({ to }));
    ids.set(title, await create(window, kb, title, { links }));
  }
  await openView(window, 'Nebula');
  const map = window.locator('.planet-canvas');
  const card = window.locator('.planet-hud');
  const stars = window.locator('.planet-label.hub');

  /** Clicks anew when the map was drawn anew between the look at it and the click. */
  async function select(at: number): Promise<string> {
    const close = card.getByRole('button', { name: 'Close' });
    // A card left open could cover the star, and its heading could pass for that of the new
    // selection.
    if (await close.isVisible()) await close.click();
    await stars.nth(at).waitFor();
    const title = await stars.nth(at).innerText();
    const label = await stars.nth(at).boundingBox();
    // There is no box when the label went away after its text was read, so the look starts over.
    if (!label) return select(at);
    // The point lies just left of the label, where its star is: a label at 100, 50 gives a click
    // at 94, 54.
    const [x, y] = [label.x - 6, label.y + 4];
    // The shadow root is asked because the document would name only the host element. Anything
    // lying over the map at this point makes the result false, as does a point outside the
    // viewport.
    const isOpen = await map.evaluate(
      (map, [x, y]) => map.contains((map.getRootNode() as ShadowRoot).elementFromPoint(x, y)),
      [x, y] as const,
    );
    if (!isOpen) {
      // The star is behind the card, or the map still shows the surroundings of the one that was selected before.
      await map.hover();
      // The wheel acts where the pointer is, hence the hover before it.
      await page.mouse.wheel(0, 500);
      return select(at);
    }
    await page.mouse.click(x, y);
    // The title was read before the click, so hitting a different star counts as a miss. After
    // five seconds without the right heading the whole attempt is repeated, instead of failing the
    // test.
    const selected = card.getByRole('heading', { name: title }).waitFor({ timeout: 5000 });
    return selected.then(
      () => title,
      () => select(at),
    );
  }

  // The steps after this loop run in the last layout, Sphere.
  for (const layout of ['Clusters', 'Galaxy', 'Tree', 'Spiral', 'Sphere']) {
    await window.getByTitle('Look', { exact: true }).click();
    await window.locator('.planet-look').getByRole('button', { name: layout }).click();
    await page.keyboard.press('Escape');
    await select(0);
  }

  // Which document comes first among the labels isn't fixed, so the title that select returns is
  // kept for the checks.
  const tidied = await select(0);
  await card.getByRole('button', { name: 'Tidy up' }).click();
  await card.getByText('A summary').waitFor();
  const other = titles.find((title) => title !== tidied) ?? '';
  await select(1);
  // The proposal is accepted while the card shows another star. Its tags must go to the document
  // it was made for, and not to the one now selected.
  await card.getByRole('button', { name: 'Use these' }).click();
  const tagsOf = async (title: string) => (await read(window, kb, ids.get(title) ?? '')).tags;
  await expect.poll(() => tagsOf(tidied)).toEqual(['proposed']);
  expect(await tagsOf(other)).toEqual([]);

  // This document is made while the map is open, and the link field has to find it all the same.
  const added = await create(window, kb, 'Tavira');
  const from = await select(0);
  await card.getByRole('button', { name: 'Link…' }).click();
  await page.keyboard.type('Tavira');
  await page.keyboard.press('Enter');
  const linked = async () => (await read(window, kb, ids.get(from) ?? '')).links.map(({ to }) => to.split('/').at(-1));
  await expect.poll(linked).toContain(added);
});

/*
 * Drives a small app in a real browser page and reads the ribbon's state from classes, labels and
 * visible text. Each test opens its own page. Results that follow an event only after a timer or a
 * frame are polled for, not read once.
 */
import { expect, test } from 'vitest';
import type { TaskPaneManager } from '../contract.ts';
import { openSmallApp } from '../../../../test/support/browser/office-page.ts';

const RIBBON = 'new&lang=en&look=paper2016';

test('groups without room fold from the right, and show their commands below their button', async () => {
  // Narrow enough that one group has to fold.
  const { page } = await openSmallApp(RIBBON, { viewport: { width: 420, height: 500 } });
  const folded = () => page.locator('.rb-group.folded').evaluateAll((all) => all.map((group) => group.ariaLabel));
  await expect.poll(folded).toEqual(['Failures']);
  await page.locator('.rb-fold:visible').click();
  await page.locator('.rb-pop').getByText('A rather long').waitFor();
  // Escape closes the popup within the key event itself, so the count can be read without polling.
  await page.keyboard.press('Escape');
  expect(await page.locator('.rb-pop').count()).toBe(0);

  await page.setViewportSize({ width: 180, height: 500 });
  // The list is in the order of the page, although folding starts from the right with Failures.
  await expect.poll(folded).toEqual(['More', 'Failures']);
  await page.locator('.rb-fold:visible').first().click();
  // This press leaves the popup open, which the press on bold below depends on. Bold is a plain
  // button, so it closes the popup, but only after a timeout.
  await page.locator('.rb-pop').getByRole('button', { name: 'Shapes' }).click();
  expect(await page.evaluate(() => L.app.log)).toEqual(['shapes']);
  await page.locator('.rb-pop [data-cmd=bold]').click();
  await expect.poll(() => page.locator('.rb-pop').count()).toBe(0);
  await page.setViewportSize({ width: 900, height: 500 });
  await expect.poll(folded).toEqual([]);
  // The same control as before, with its state, is back in its group.
  await expect.poll(() => page.locator('.rb-panel .on[data-cmd=bold]').count()).toBe(2);
});

test('a collapsed ribbon stays so, and opens for as long as it is used', async () => {
  const { page, url } = await openSmallApp(RIBBON);
  await page.keyboard.press('Control+F1');
  const panel = page.locator('.rb-panel');
  expect(await panel.isVisible()).toBe(false);
  await page.getByRole('tab', { name: 'Insert' }).click();
  expect(await panel.isVisible()).toBe(true);
  // A press on the document, outside the ribbon, ends the peek.
  await page.mouse.click(200, 450);
  expect(await panel.isVisible()).toBe(false);
  // Loading the page again shows that the collapsed state was stored.
  await page.goto(`${url}?${RIBBON}`);
  await page.locator('.ribbon.collapsed').waitFor();
  // The double click expands the ribbon for good, so the same press outside no longer hides the
  // panel.
  await page.getByRole('tab', { name: 'Home' }).dblclick();
  await page.mouse.click(200, 450);
  expect(await panel.isVisible()).toBe(true);
});

test('tabs for what is selected take over from Insert alone, and give the place back', async () => {
  const { page } = await openSmallApp(RIBBON);
  const tab = () => page.locator('.rb-tab.on').textContent();
  const select = (x: number) => page.locator('#text').dblclick({ position: { x, y: 8 } });
  // At 35 the double click selects something in a heading, at 8 something that isn't.
  await select(35);
  await page.getByText('Heading Tools').waitFor();
  // The set's tabs have appeared by now, but Home keeps its place because the user wasn't on
  // Insert.
  expect(await tab()).toBe('Home');
  await select(8);
  await expect.poll(() => page.getByText('Heading Tools').count()).toBe(0);
  await page.getByRole('tab', { name: 'Insert' }).click();
  await select(35);
  await expect.poll(tab).toBe('Design');
  await select(8);
  await expect.poll(tab).toBe('Insert');
});

test('every control is reached by its letters', async () => {
  const { page } = await openSmallApp(RIBBON);
  const tips = () => page.locator('.rb-keytip').allTextContents();
  // Alt+H goes straight past the tabs to the controls of Home.
  await page.keyboard.press('Alt+h');
  const count = await page.locator('.rb-panel :is(.tb-btn,.rb-launch):visible').count();
  expect(await tips()).toHaveLength(count);
  // Escape goes back one level: 1 is the quick-access button, the letters are File, Home and
  // Insert.
  await page.keyboard.press('Escape');
  expect(await tips()).toEqual(['1', 'F', 'H', 'I']);
  // H picks the tab, then B and O together pick bold. Its twin in the quick-access toolbar lights
  // up as well.
  for (const key of ['h', 'b', 'o']) await page.keyboard.press(key);
  await expect.poll(() => page.locator('.rb-qat .on').count()).toBe(1);
  expect(await tips()).toEqual([]);
  // File opens its menu and has no second level of letters.
  await page.keyboard.press('Alt+f');
  await page.locator('.menu .m-item', { hasText: 'Name' }).waitFor();
});

test('the task pane has the tools of what is selected, and then what it had before', async () => {
  const { page } = await openSmallApp('new&lang=en&look=classic');
  await page.evaluate(() => {
    // A bare task pane that only remembers the current id and renders the pane asked for.
    const task: TaskPaneManager = {
      current: 'start',
      el: document.createElement('aside'),
      registry: {},
      register: (pane) => (task.registry[pane.id] = pane),
      show: (id) => {
        Object.assign(task, { current: id });
        task.registry[id]?.render(task.el);
      },
    };
    task.register({ id: 'start', title: 'Start', render: (el) => el.replaceChildren('Start') });
    document.body.append(task.el);
    // Only the set named `heading` is to be followed into the pane.
    L.ribbonUI.follow({ task, sets: { heading: true } });
  });
  const pane = page.locator('aside').last();
  await page.locator('#text').dblclick({ position: { x: 35, y: 8 } });
  await pane.getByRole('button', { name: 'Bold' }).waitFor();
  await page.locator('#text').dblclick({ position: { x: 8, y: 8 } });
  // The pane that was current before the heading was selected is rendered again.
  await expect.poll(() => pane.textContent()).toBe('Start');
});

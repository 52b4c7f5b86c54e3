/*
 * Runs the real office pages and checks what a person meets around the document: command search,
 * ribbon key tips, translated menus and dialogs, help, and spelling. The first three tests repeat
 * for each app, going through the page's global L where the keyboard and mouse would be too slow
 * or too narrow. The help and spelling tests act as a user would in one app and look at the
 * document afterwards. Every test opens its own page, so no state passes between them.
 */
import { expect, test } from 'vitest';
import type { MenuEntries } from '../../../web/office/suite/contract.ts';
import type { DovrinPage } from '../../../web/office/suite/contract/dovrin.ts';
import type { AnyPage } from '../../../web/office/suite/contract/frame.ts';
import { openOfficePage } from '../../support/browser/office-page.ts';

const APPS = ['wrennal', 'corvel', 'dovrin'] as const;
type OfficeGlobals = { L: AnyPage };

/** Each app's words for a command of its own: as it is called, in Chinese, by another word, and with a slip. */
const QUERIES = {
  wrennal: {
    table: ['table', '表格', 'brush', 'foornote'],
    finds: ['insertTable', 'insertTable', 'painter', 'footnote'],
  },
  corvel: {
    table: ['freeze panes', '冻结', 'lock', 'gridlnes'],
    finds: ['freezePanes', 'freezePanes', 'lockCells', 'viewGridlines'],
  },
  dovrin: {
    table: ['new slide', '新建幻灯片', 'present', 'duplcate'],
    finds: ['newSlide', 'newSlide', 'showFromStart', 'duplicateSlide'],
  },
} as const;

test.each(APPS)('%s: commands are found by what people call them, in both looks and languages', async (app) => {
  // The two lists run in step: the query at an index must find the command id at the same index.
  const { table, finds } = QUERIES[app];
  for (const look of ['classic', 'paper2016']) {
    for (const lang of ['en', 'zh-CN']) {
      const page = await openOfficePage(app, `new&lang=${lang}&look=${look}`);
      const found = await page.evaluate(
        (queries) =>
          queries.map((query) =>
            (globalThis as unknown as OfficeGlobals).L.ui.searchCommands(query).map(({ id }) => id),
          ),
        table,
      );
      for (const [i, ids] of found.entries()) {
        // Chinese words are expected to work just on the Chinese page, while the English ones must
        // work on both. So '表格' is passed over when lang is en, and all four queries count when it
        // is zh-CN. Finding the id anywhere in the results is enough; its rank is not tested.
        if (lang === 'zh-CN' || !/\p{Script=Han}/u.test(table[i] ?? '')) expect(ids, table[i]).toContain(finds[i]);
      }
      await page.close();
    }
  }
});

test.each(APPS)('%s: every control of the ribbon shows something, has its letters, and finds room', async (app) => {
  const page = await openOfficePage(app, 'new&lang=zh-CN&look=paper2016', { viewport: { width: 1400, height: 700 } });
  const controls = page.locator('.rb-panel :is(.tb-btn,.combo,.rb-launch):visible');
  const tips = page.locator('.rb-keytip');
  await page.keyboard.press('F10');
  const before = await page.locator('.rb-qat > *').count();
  // The first level of key tips begins with those of the quick access bar and one more, and the
  // tabs come after. With three children in the bar, the first four tips are dropped.
  const letters = (await tips.allTextContents()).slice(before + 1);
  await page.keyboard.press('Escape');
  // Without this, an empty list would let the loop below pass with nothing tested.
  expect(letters.length).toBeGreaterThan(4);
  for (const keys of letters) {
    await page.keyboard.press('F10');
    // A tip may have more than one letter, so its characters are pressed one after another.
    for (const key of keys) await page.keyboard.press(key.toLowerCase());
    // Once a tab is chosen, the tips must be as many as the visible controls, so a control lacking
    // letters shows up as a difference.
    expect(await tips.count()).toBe(await controls.count());
    // A control counts as blank when it has neither icon nor input nor text. Its HTML is returned,
    // so that a failure names the culprit.
    const blank = await controls.evaluateAll((all) =>
      all.filter((one) => !one.querySelector('svg,input') && !one.textContent.trim()).map((one) => one.outerHTML),
    );
    expect(blank).toEqual([]);
    // Two presses, because the tab's own tips are a level below the tabs' tips; the next round has
    // to start from F10 afresh.
    await page.keyboard.press('Escape');
    await page.keyboard.press('Escape');
  }
  await page.locator('.rb-tab').nth(1).click();
  await page.setViewportSize({ width: 390, height: 700 });
  // Folding follows the resize with some delay, hence the poll. The panel may still be wider than
  // its room afterwards, but by less than 120 pixels.
  await expect.poll(() => page.locator('.rb-group.folded').count()).toBeGreaterThan(2);
  expect(await page.locator('.rb-panel').evaluate((panel) => panel.scrollWidth - panel.clientWidth)).toBeLessThan(120);
});

/** Names, units and keys that are the same in every language. */
const SAME =
  /Ctrl|Shift|Alt|Del|Enter|Space|Down|Left|Right|PDF|Ostrel|English|Markdown|RTF|XML|\(\*\.\w+\)|B5 \(JIS\)|#?Sheet1!?\w*|Calibri|F\d+|=SUM/g;

test.each(APPS)('%s speaks Chinese in every menu and dialog', async (app) => {
  const page = await openOfficePage(app, 'new&lang=zh-CN&look=classic', { viewport: { width: 1300, height: 900 } });
  // While a listener is present, Playwright catches file choosers, so a command that asks for a
  // file opens no system dialog that would stay in the way.
  page.on('filechooser', () => {});
  const texts = await page.evaluate(async () => {
    const { ui } = (globalThis as unknown as OfficeGlobals).L;
    const found = new Set<string>();
    const read = (root: Element) => {
      for (const element of [root, ...root.querySelectorAll('*')]) {
        if (element.closest('[translate=no],svg,script,style,.pages,.drawn-text')) continue;
        // Takes the element's own text nodes and not textContent, which would gather the words of
        // all descendants again at every ancestor and get round the exclusions above.
        const own = Array.from(element.childNodes, (node) => (node instanceof Text ? node.data : ''));
        const labels = ['title', 'placeholder', 'aria-label', 'data-tip'].map(
          (name) => element.getAttribute(name) ?? '',
        );
        for (const text of [...own, ...labels]) if (/[A-Za-z]{3}/.test(text)) found.add(text.trim());
      }
    };
    // Entries can be a list or a function that makes one. Each menu is really opened, read and
    // removed before its submenus are visited in the same way, so one menu at a time is on the
    // page.
    const readMenu = (items: MenuEntries) => {
      const entries = typeof items === 'function' ? items() : items;
      const menu = ui.openMenu(entries, { x: 5, y: 5 });
      read(menu);
      menu.remove();
      for (const entry of entries) if (typeof entry === 'object' && entry?.sub) readMenu(entry.sub);
    };
    read(document.body);
    for (const { items } of ui.menus) readMenu(items);
    for (const [id, { label }] of Object.entries(ui.cmds)) {
      // Picks the commands likely to open a dialog or pane: a label ending in three dots, or one
      // with Help or Keyboard in it. The two ids left out are skipped even if their labels match.
      if (!/\.\.\.$|Help|Keyboard/.test(label) || /^(?:open|insertPicture)$/.test(id)) continue;
      // Not awaited, since a command may not finish until its dialog is closed. The short pause
      // gives the dialog time to appear.
      void ui.exec(id);
      await new Promise((resolve) => {
        setTimeout(resolve, 40);
      });
      for (const shown of document.querySelectorAll('.dlg,.taskpane')) read(shown);
      // Closes the last one in the document first, so that a dialog opened over another goes
      // before the one beneath.
      for (const close of [...document.querySelectorAll<HTMLElement>('.dlg-x')].reverse()) close.click();
    }
    return [...found];
  });
  expect(texts.length).toBeGreaterThan(3);
  // Takes the shared names out and looks for three Latin letters in what remains. '粗体 (Ctrl+B)'
  // becomes '粗体 (+B)' and passes; a label such as 'Bold' stays whole and is reported.
  expect(texts.filter((text) => /[A-Za-z]{3}/.test(text.replaceAll(SAME, '')))).toEqual([]);
});

test('help answers a question, runs what it speaks of, and offers what to begin with', async () => {
  const page = await openOfficePage('dovrin', 'new&lang=en&look=classic');
  await page.keyboard.press('F1');
  const help = page.getByRole('dialog', { name: 'Dovrin Help' });
  await page.keyboard.type('give presentation');
  await help.getByRole('button', { name: 'Give the presentation' }).click();
  await help.getByText('ends the show').waitFor();
  await page.keyboard.press('Control+a');
  await page.keyboard.press('Escape');

  await page.getByText('Help', { exact: true }).click();
  await page.locator('.menu').getByText('Getting Started').click();
  const pane = page.locator('#taskpane');
  await pane.locator('#gs-search').fill('duplicate');
  await page.keyboard.press('Enter');
  await help.getByRole('button', { name: /^Duplicate Slide/ }).click();
  await expect
    .poll(() => page.evaluate(() => (globalThis as unknown as { L: DovrinPage }).L.pres.slides.length))
    .toBe(2);
  await help.getByRole('button', { name: 'Close' }).last().click();

  // The tools for what is selected take the pane's place for as long as it is.
  await page.locator('.editor-wrap').click();
  await pane.getByText('Drawing Tools').waitFor();
  await page.keyboard.press('Escape');
  await pane.getByText('Getting Started').waitFor();
});

test('a slip is put right while one writes, undone alone, and what is left is marked and corrected', async () => {
  const page = await openOfficePage('wrennal', 'new&lang=en&look=classic');
  const text = () => page.locator('.wp').first().textContent();
  // Gives the number of ranges in the highlight, or undefined as long as none is registered under
  // that name.
  const marked = () => page.evaluate(() => CSS.highlights.get('misspelt-here')?.size);
  await page.locator('.pages').click();
  await page.keyboard.type('I saw teh ');
  await expect.poll(text).toBe('I saw the ');
  // Undo takes back the correction and not the typing: the slip returns with the space after it,
  // and it must not be corrected a second time.
  await page.keyboard.press('Control+z');
  await expect.poll(text).toBe('I saw teh ');
  await page.keyboard.type('mooon.');
  // The two marks are 'teh', kept by the undo, and 'mooon'.
  await expect.poll(marked).toBe(2);

  await page.keyboard.press('F7');
  const dialog = page.getByRole('dialog', { name: 'Spelling' });
  await expect.poll(() => dialog.getByRole('textbox').inputValue()).toBe('the');
  await dialog.getByRole('button', { name: 'Ignore', exact: true }).click();
  await expect.poll(() => dialog.getByRole('textbox').inputValue()).toBe('moon');
  await page.keyboard.press('Enter');
  await page.getByText('The spelling check is complete.').waitFor();
  await expect.poll(text).toBe('I saw teh moon.');
  await page.keyboard.press('Enter');
  // Ignoring left 'teh' in the text and so still marked, while 'mooon' was replaced and lost its
  // mark.
  await expect.poll(marked).toBe(1);

  // Finds where to right-click. The highlight's range serves just for its start; setting the start
  // of a fresh range there also moves its end, giving an empty range at the word's first letter.
  // Two pixels to the right and half the height down lies on the word itself.
  const place = await page.evaluate(() => {
    const [word] = CSS.highlights.get('misspelt-here') ?? [];
    const range = document.createRange();
    if (word) range.setStart(word.startContainer, word.startOffset);
    const { x, y, height } = range.getBoundingClientRect();
    return { x: x + 2, y: y + height / 2 };
  });
  await page.mouse.click(place.x, place.y, { button: 'right' });
  await page.locator('.menu .m-item', { hasText: /^the$/ }).click();
  await expect.poll(text).toBe('I saw the moon.');
});

/*
 * Runs the bundled app templates, recipes and API documents against a real shell, so that what
 * they teach cannot drift from what works. The templates are installed under short ids, and most
 * tests use one of them as a user would, including closed windows, broken data and failing
 * services. The later tests take code and names out of the Markdown documents by pattern, and
 * therefore also check that the patterns found something. Where a failure is provoked, the tests
 * mostly go on to ask whether a window was marked as broken.
 */
import { readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import type { AppVerifyResult } from '../../../src/common/app-verify.ts';
import { readAppFiles } from '../../../src/features/app-package/app-files.ts';
import { localCheckApp } from '../../../src/features/app-package/local-check.ts';
import { BUNDLED_SKILLS_DIR } from '../../../src/platform/foundation/install-tree.ts';
import { isIconName } from '../../../web/widgets/icons/icons.ts';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { openApp, openShell, type ShellSetup, withOs } from '../../support/browser/shell.ts';
import { heldAnswer } from '../../support/model.ts';
import { needs } from '../../support/needs.ts';

const template = (name: string) => readFileSync(join(BUNDLED_SKILLS_DIR, 'ostrel-app-v2/templates', name), 'utf8');
/**
 * Shared by the three templates that consist of one code file. The stats app has a SKILL.md
 * instead, whose name is changed to match the id under which it is installed.
 */
const manifest = 'title: A Template\nicon: 🧩\ncss: minimal\nwindow: 640x480';

/** The templates as a user's apps, as they are. */
const TEMPLATES = {
  talk: { code: template('chat.js'), manifest },
  items: { code: template('sidebar.js'), manifest },
  rewrite: { code: template('tool.js'), manifest },
  stats: {
    code: template('service-job/app.js'),
    files: {
      'SKILL.md': template('service-job/SKILL.md').replace('name: service-job', 'name: stats'),
      'service.js': template('service-job/service.js'),
    },
  },
};

/**
 * A test's own apps are added to the templates and win if an id is the same. The config comes last
 * and replaces one given in the setup, since the tests look for English labels.
 */
const openTemplates = (setup: ShellSetup = {}) =>
  openShell({ ...setup, apps: { ...TEMPLATES, ...setup.apps }, config: { ui: { language: 'en' } } });

/**
 * Looks at all windows, so one error anywhere in the shell makes this true.
 */
const isMarkedBroken = (page: Page) => page.evaluate(() => shell.store.windows.some(({ appError }) => appError));

/**
 * Closes the window from inside the app and waits until it has left the page, so that later steps
 * cannot find its elements by mistake.
 */
async function close(window: Locator): Promise<void> {
  await withOs(window, (os) => os.close());
  await window.waitFor({ state: 'detached' });
}

beforeEach((context) => needs(context, 'chromium'));

test('every template passes the check and the verification without a warning', async () => {
  const { page, home } = await openTemplates();
  for (const id of Object.keys(TEMPLATES)) {
    // The static check reads the installed files from disk, before any code of the app runs in the
    // verification below. The id is part of the comparison so that a failure names the template.
    const { problems, warnings } = localCheckApp(readAppFiles(join(home.dataRoot, 'apps', id)));
    expect([id, problems, warnings]).toEqual([id, [], []]);
    const report = await page.evaluate<AppVerifyResult>(`__ostrelVerify("${id}", { sizes: [[390, 480]] })`);
    expect(report).toMatchObject({ ok: true, selfTest: { passed: true } });
    expect(report.warnings ?? []).toEqual([]);
    await openApp(page, id);
    expect(await accessibilityFaults(page)).toEqual([]);
  }
});

test('a chat goes on while another window of the app closes in mid-answer, and comes back when it is opened again', async () => {
  // Held answers let the test decide the order of events: asked tells that the question has
  // reached the model, and release lets the answer go.
  const [first, second] = [heldAnswer('The first answer'), heldAnswer('The second answer')];
  const { page, model } = await openTemplates({ steps: [first.step, second.step, 'The third answer'] });
  const closing = await openApp(page, 'talk');
  await closing.getByRole('button', { name: 'Compare the options in a table' }).click();
  await page.keyboard.press('Enter');
  await first.asked;
  // Without forceNew this could lead back to the window that is already open. The new one first
  // shows the same conversation.
  const staying = await openApp(page, 'talk', { forceNew: true });
  await staying.getByText('Compare the options').waitFor();
  // Starts a separate conversation in the window that stays, so the two held answers belong to
  // different chats.
  await page.keyboard.press('ControlOrMeta+n');
  await staying.getByLabel('Type a message').fill('And this?');
  await staying.getByRole('button', { name: 'Send' }).click();
  await second.asked;

  // Both answers are still pending here. Closing one window must neither end the other's turn nor
  // deliver the first answer to it.
  await close(closing);
  first.release();
  second.release();
  // An answer shows before its turn is over, and until then nothing else is sent or begun.
  const answered = async (window: Locator, text: string) => {
    await window.getByText(text).waitFor();
    await window.getByRole('button', { name: 'Send' }).waitFor();
  };
  await answered(staying, 'The second answer');
  await staying.getByLabel('Type a message').fill('One more');
  await page.keyboard.press('Enter');
  await answered(staying, 'The third answer');
  await close(staying);
  const again = await openApp(page, 'talk');
  await answered(again, 'The second answer');
  // There were three questions and three requests, so the reopened window got its conversation
  // from what was kept and did not ask the model again.
  expect(model.requests).toHaveLength(3);

  await page.keyboard.press('ControlOrMeta+n');
  await again.getByText('Ask me anything').waitFor();
  // The stored session id has to go as well, or the next window would bring the old conversation
  // back. It is polled because the screen may change before the storage does.
  await expect.poll(() => withOs(again, (os) => os.storage.get('askSid'))).toBeNull();
  expect(await isMarkedBroken(page)).toBe(false);
});

test('items are kept, with what was still being typed when the window closed', async () => {
  const { page, home } = await openTemplates();
  let window = await openApp(page, 'items');
  for (const name of ['Pears', 'Apples']) {
    await window.getByLabel('Add an item').fill(name);
    await page.keyboard.press('Enter');
  }
  // Typed key by key and followed at once by closing, so the last characters may not have been
  // saved yet when the window goes.
  await window.getByLabel('Note').pressSequentially('Red ones');
  await close(window);
  // The file is read directly and repeatedly, because the write may finish after the window has
  // disappeared.
  await expect
    .poll(() => readFileSync(join(home.dataRoot, 'web/appdata/items/items.json'), 'utf8'))
    .toContain('Red ones');

  window = await openApp(page, 'items');
  expect(await window.getByLabel('Note').inputValue()).toBe('Red ones');
  // Apples was added last and is the open item. Once it is deleted, the form has to move on to
  // Pears instead of showing a deleted item.
  await window.getByRole('button', { name: 'Delete Apples' }).click();
  expect(await window.getByLabel('Name').inputValue()).toBe('Pears');

  const side = window.locator('.side');
  const width = async () => (await side.boundingBox())?.width;
  const { x = 0, y = 0 } = (await window.locator('.resizer').boundingBox()) ?? {};
  // The handle is gripped 2 pixels inside its left edge. The drag then overshoots on both sides:
  // 400 pixels to the left stops at a width of 180, and 800 to the right stops at 360.
  await page.mouse.move(x + 2, y + 50);
  await page.mouse.down();
  await page.mouse.move(x - 400, y + 50);
  expect(await width()).toBe(180);
  await page.mouse.move(x + 800, y + 50);
  await page.mouse.up();
  expect(await width()).toBe(360);
  // A double click undoes the dragging and brings back the width of 260.
  await window.locator('.resizer').dblclick();
  await expect.poll(width).toBe(260);
});

test('two windows of a list keep what the other has changed, and none writes over a list that it cannot read', async () => {
  // The cut-off list written near the end causes these errors on purpose, so they are announced in
  // advance.
  const { page, home } = await openTemplates({ expectedErrors: [/status of 500/, /invalid json/] });
  const [first, second] = [await openApp(page, 'items'), await openApp(page, 'items')];
  // Both windows share one storage, so reading through the first also shows what the second has
  // written. As JSON text, the list can simply be searched for a name.
  const stored = () => withOs(first, (os) => os.storage.get('items')).then(JSON.stringify);
  async function add(window: Locator, name: string): Promise<void> {
    await window.getByLabel('Add an item').fill(name);
    await window.getByLabel('Add an item').press('Enter');
    // Waits for the stored list, not just the screen, so that the next change in the other window
    // starts from a finished write.
    await expect.poll(stored).toContain(name);
  }
  await add(first, 'Pears');
  await add(second, 'Apples');
  // The second window must have taken in the first one's item before it can delete it.
  await second.getByRole('button', { name: 'Pears' }).first().waitFor();
  await second.getByRole('button', { name: 'Delete Pears' }).press('Enter');
  await expect.poll(stored).not.toContain('Pears');
  await add(first, 'Plums');
  // New items go on top. The missing Pears shows that the first window took over the deletion and
  // did not write its older list back.
  await expect.poll(() => first.locator('.row-name').allInnerTexts()).toEqual(['Plums', 'Apples']);

  // Cuts the list off in the middle of an object, so it can no longer be parsed.
  writeFileSync(join(home.dataRoot, 'web/appdata/items/items.json'), '[{ "id": 1,');
  const third = await openApp(page, 'items');
  await expect.poll(() => isMarkedBroken(page)).toBe(true);
  // With the input disabled, nothing can be added, and so the damaged file is not replaced by a
  // new list that lacks the old items.
  expect(await third.getByLabel('Add an item').isDisabled()).toBe(true);
});

test('a tool streams its answer, and a model that fails does not mark the window as broken', async () => {
  const { page } = await openTemplates({
    // The answer depends on the text in the request, not on the order of calls. The good one is
    // split inside the bold marks, '**Do' and 'ne**', so the strong element appears only if the
    // pieces are joined before they are rendered.
    aside: ({ messages }) =>
      JSON.stringify(messages).includes('Good text')
        ? { thinking: 'Let me see', text: ['**Do', 'ne**'] }
        : { status: 400, text: 'The model is out of order' },
  });
  const window = await openApp(page, 'rewrite');
  await window.getByLabel('Enter text').fill('Good text');
  // Until the model is known, nothing runs.
  await window.getByText('Ready').waitFor();
  await page.keyboard.press('ControlOrMeta+Enter');
  await window.locator('.answer strong', { hasText: 'Done' }).waitFor();
  await window.getByRole('button', { name: 'Thoughts' }).click();
  await window.getByText('Let me see').waitFor();

  await window.getByLabel('Enter text').fill('Bad text');
  await window.getByRole('button', { name: 'Run' }).click();
  await page.locator('.toast', { hasText: 'The model is out of order' }).waitFor();
  // After the failure the tool has to return to its resting state, or it could not be run again.
  await window.getByText('Ready').waitFor();
  expect(await isMarkedBroken(page)).toBe(false);
});

test('a job counts the picked folder, and says when the folder is gone or the service has died', async () => {
  // The same page code as the stats app, but with a service whose process exits as soon as a
  // connection opens.
  const dying = {
    code: template('service-job/app.js'),
    files: { 'service.js': 'export default ({ createService }) => createService().onOpen(() => process.exit(3));' },
  };
  const { page, workspace } = await openTemplates({
    files: { 'docs/a.md': 'one', 'docs/deep/b.MD': 'two', 'docs/c.txt': 'three', 'docs/.hidden': 'x' },
    apps: { dying },
  });
  async function run(window: Locator): Promise<void> {
    await window.getByRole('button', { name: 'Run stats' }).click();
    await page.getByRole('button', { name: 'Allow Once' }).click();
  }
  // Picks the folder by its visible name, so docs must exist under that name whenever this is
  // called.
  async function pickDocs(window: Locator): Promise<void> {
    await window.getByRole('button', { name: 'Pick folder' }).first().click();
    await page.getByRole('dialog').getByText('docs').click();
    await page.getByRole('button', { name: 'Choose “docs”' }).click();
  }

  const window = await openApp(page, 'stats');
  await pickDocs(window);
  await run(window);
  await window.getByText('By extension').waitFor();
  // The files in docs hold 3, 3 and 5 bytes, which makes 11. The subfolder is included, .MD counts
  // as .md, and the hidden file is left out; with it there would be 4 files and 12 bytes.
  expect(await window.locator('.kv').allTextContents()).toEqual([
    'Folderdocs',
    'Files3',
    'Total size11 B',
    '.md2',
    '.txt1',
  ]);
  // The app still remembers docs, so the next run asks for a folder that has vanished since it was
  // picked. The button is pressed directly because no permission question is answered this time.
  renameSync(join(workspace, 'docs'), join(workspace, 'papers'));
  await window.getByRole('button', { name: 'Run stats' }).click();
  await page.locator('.toast', { hasText: 'no such folder in the workspace: docs' }).waitFor();
  await close(window);

  renameSync(join(workspace, 'papers'), join(workspace, 'docs'));
  const doomed = await openApp(page, 'dying');
  await pickDocs(doomed);
  await run(doomed);
  await page.locator('.toast', { hasText: 'The service ended before the job was done' }).waitFor();
  // The button has to come back after the service's death, so that the user can try again.
  await doomed.getByRole('button', { name: 'Run stats' }).waitFor();
  expect(await isMarkedBroken(page)).toBe(false);
});

const skillDocument = (name: string) => readFileSync(join(BUNDLED_SKILLS_DIR, 'ostrel-app-v2', name), 'utf8');

test('every recipe runs as it stands', async () => {
  const text = skillDocument('recipes.md');
  // A block ends at a fence with as many backticks as the one that opened it. Code that opens with
  // four can therefore contain a fence of three without being cut short.
  const code = [...text.matchAll(/^(`{3,})js\n(.*?)^\1$/gms)].map(([, , source = '']) => source);
  const recipes = Object.fromEntries(code.map((source, at) => [`recipe-${at + 1}`, source]));
  const { page, home } = await openShell({ apps: recipes, config: { ui: { language: 'en' } } });
  for (const id of Object.keys(recipes)) {
    const { warnings } = localCheckApp(readAppFiles(join(home.dataRoot, 'apps', id)));
    const report = await page.evaluate<AppVerifyResult>(`__ostrelVerify("${id}", {})`);
    expect([id, warnings, report.warnings ?? [], report]).toMatchObject([id, [], [], { ok: true }]);
  }
  // Expects one code block for each second-level heading. Without this, a recipe that the pattern
  // misses would go untested unnoticed.
  expect(code).toHaveLength(text.match(/^## /gm)?.length ?? 0);
});

test('the document of the app API has every member, and none that is not there', async () => {
  const { openApp } = await openShell({
    apps: { probe: 'export default { mount({ el }) { el.textContent = "Hello"; } };' },
  });
  const members = await withOs(await openApp('probe'), (os) =>
    Object.entries(os).flatMap(([name, value]: [string, unknown]) => {
      // An object with at least one function counts as a group and is listed by its parts, so
      // storage gives storage.get and storage.set. Everything else is listed by its own name, and
      // state is kept whole because its contents are not looked into.
      const parts = value && typeof value === 'object' && name !== 'state' ? Object.entries(value) : [];
      const isGroup = parts.some(([, part]) => typeof part === 'function');
      return isGroup ? parts.map(([part]) => `${name}.${part}`) : name;
    }),
  );
  // Takes the text from the heading that begins with 'The agent' up to 'Components'. If either
  // heading were renamed, the list would be empty and the comparison would fail.
  const [, entries = ''] = /^## The agent.*?$(.*?)^## Components$/ms.exec(skillDocument('api.md')) ?? [];
  // A list item may open with several code spans separated by commas. From each span the leading
  // name is kept, so a span such as ask(text, options) gives ask.
  const documented = [...entries.matchAll(/^- ((?:`[^`]+`(?:, )?)+)/gm)].flatMap(([, heads = '']) =>
    [...heads.matchAll(/`([\w.]+)/g)].map(([, name = '']) => name),
  );
  expect(documented.sort()).toEqual(members.sort());

  const [, names = ''] = skillDocument('icon.md').split('These are the names:');
  // The bold labels are removed first, since their words would otherwise be taken for icon names.
  const icons = names.replaceAll(/\*\*.*?\*\*/g, '').match(/\w+/g) ?? [];
  expect(icons.filter((name) => !isIconName(name))).toEqual([]);
  // An empty list would pass the check above, so this makes sure that the names were really found.
  expect(icons.length).toBeGreaterThan(200);
});

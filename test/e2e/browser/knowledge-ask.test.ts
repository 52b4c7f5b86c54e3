/*
 * Drives the question pane of the knowledge app against a scripted model. The first test stops an
 * answer halfway to see its source badge early, then follows the source and imports the answer
 * into two notes. The second compares the prompts that reach the model with what was attached, and
 * checks that conversations are kept apart by window and base. Both rely on model.requests, which
 * shows what the pane really sent.
 */
import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { paneOf } from '../../support/browser/chat-pane.ts';
import { invokeKnowledge, noteText } from '../../support/browser/knowledge-app.ts';
import { openShell, withOs } from '../../support/browser/shell.ts';
import { call, type ChatRequest } from '../../support/model.ts';

/**
 * Sixty paragraphs on either side put the Brest passage far from the start and the end of the
 * note. The first reads "Harbour 1 lies 2 miles up the coast."
 */
const LINES = Array.from({ length: 60 }, (_, at) => `Harbour ${at + 1} lies ${at + 2} miles up the coast.`);
const TIDES = [...LINES, '## Brest', 'High water at Brest is at noon, when the moon is full.', ...LINES].join('\n\n');

const lastPrompt = ({ messages }: ChatRequest) => String(messages.findLast(({ role }) => role === 'user')?.content);
/**
 * Takes a passage reference of the form base/k_id#number from the newest tool result. Without a
 * match the whole result goes into the answer, so a failing test shows what the search returned.
 */
const found = ({ messages }: ChatRequest) => {
  const result = JSON.stringify(messages.findLast(({ role }) => role === 'tool')?.content);
  return /[\w-]+\/k_\w+#\d+/.exec(result)?.[0] ?? `nothing in ${result}`;
};

test('an answer from a private base names its sources while it is written, leads to them, and goes into a note', async () => {
  const { page, openApp, model } = await openShell();
  const window = await openApp('knowledge');
  const { kb } = await invokeKnowledge(window, { action: 'create', target: 'kb', title: 'Sea', visibility: 'private' });
  const create = async (title: string, content: string) =>
    (await invokeKnowledge(window, { action: 'create', target: 'entry', kb: kb.id, title, content })).entry.id;
  await create('Tides', TIDES);
  // Log starts empty, so its body can later be compared exactly with the imported answer.
  const log = await create('Log', '');
  const other = await create('Other', 'Another note.');
  await invokeKnowledge(window, { action: 'reindex', kb: kb.id });
  await openApp('knowledge', { kb: kb.id, id: log });

  const { pane, send } = paneOf(window);
  await pane.getByRole('button', { name: 'What has changed lately?' }).waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  // The second part of the answer waits for this promise, so the badge has to appear while the
  // answer is still being written.
  const rest = Promise.withResolvers<string>();
  model.say(call('knowledge', { action: 'search', query: 'Brest moon' }), (request) => ({
    text: (async function* () {
      yield `# High water\n\nAt noon. [${found(request)}]`;
      yield await rest.promise;
    })(),
  }));
  await send('When is high water?');
  const badge = pane.locator('.cv-cite');
  await badge.getByText('《Tides》').waitFor();
  // These brackets hold a slash like a citation does, but must stay plain text. The comparison
  // with the body of Log covers that too.
  rest.resolve(' That is step [1/3], so answer [yes/no].');
  await pane.getByText('[yes/no]').waitFor();

  await badge.click();
  await window.frameLocator('.omd-frame').locator('.omd-cite-tag').waitFor();
  await openApp('knowledge', { kb: kb.id, id: log });
  await expect.poll(() => window.locator('.doc-tab.on').innerText()).toContain('Log');
  // The mark belongs to the visit that came through the badge and must be gone in Log. The tab is
  // awaited first, or the count could look at the old document.
  expect(await window.frameLocator('.omd-frame').locator('.omd-cite-tag').count()).toBe(0);
  // Two clicks in a row must import the answer once; a second copy would break the exact
  // comparison below.
  await pane.getByRole('button', { name: 'Import to paper' }).dblclick();
  // The window moves on at once, and the import must still land in Log, where it was begun, and
  // leave Other as it was.
  await openApp('knowledge', { kb: kb.id, id: other });
  const bodyOf = async (id: string) =>
    (await invokeKnowledge(window, { action: 'get', target: 'entry', kb: kb.id, id })).entry.body;
  // The heading "# High water" is left out, and the reference in brackets has become the title of
  // its note.
  await expect.poll(() => bodyOf(log)).toBe('At noon.《Tides》 That is step [1/3], so answer [yes/no].');
  expect(await bodyOf(other)).toBe('Another note.');
  await expect.poll(() => noteText(window).innerText()).toContain('Another note.');
  expect(lastPrompt(model.requests[0] as ChatRequest)).toContain(`id=${log} title=Log`);

  const work = 'An hour of work.';
  await invokeKnowledge(window, { action: 'update', target: 'entry', kb: kb.id, id: other, content: work });
  // The update came from outside the editor, so the window must show it before it is replaced.
  await expect.poll(() => noteText(window).innerText()).toContain(work);
  await pane.getByRole('button', { name: 'Import to paper' }).click();
  await page.getByRole('button', { name: 'Replace it' }).click();
  await expect.poll(() => bodyOf(other)).toContain('At noon.');
  const { revisions } = await invokeKnowledge(window, { action: 'list', target: 'history', kb: kb.id, id: other });
  // The replaced text has 16 characters, and a revision of that size shows that it can still be
  // found in the history.
  expect(revisions.map(({ size }) => size)).toContain(work.length);
});

test('a question takes along what is attached to it, and each window and base has a conversation of its own', async () => {
  const { page, openApp, model } = await openShell({ files: { 'list.txt': 'Tea' } });
  const window = await openApp('knowledge');
  const [south = ''] = (await invokeKnowledge(window, { action: 'list', target: 'kb' })).kbs.map(({ id }) => id);
  const north = (await invokeKnowledge(window, { action: 'create', target: 'kb', title: 'The north' })).kb.id;
  const create = async (kb: string, title: string) =>
    (await invokeKnowledge(window, { action: 'create', target: 'entry', kb, title, content: `About ${title}.` })).entry
      .id;
  const [lisbon, porto] = [await create(south, 'Lisbon'), await create(north, 'Porto')];
  await openApp('knowledge', { kb: south, id: lisbon });
  const { pane, input, send } = paneOf(window);

  async function ask(question: string): Promise<string> {
    // Replies are numbered by request, so the first question gets "Reply 1", which the checks
    // further down look for by name.
    const reply = `Reply ${model.requests.length + 1}`;
    model.say(reply);
    await send(question);
    await pane.getByText(reply).waitFor();
    return lastPrompt(model.requests.at(-1) as ChatRequest);
  }
  async function drop(type: string, item: object): Promise<void> {
    // DataTransfer exists in the page and not in Node, so it is built there and passed to the
    // event as a handle.
    const dataTransfer = await page.evaluateHandle(
      ([type, item]) => {
        const transfer = new DataTransfer();
        transfer.setData(type, JSON.stringify(item));
        return transfer;
      },
      [type, item] as const,
    );
    await input.dispatchEvent('drop', { dataTransfer });
  }

  await withOs(window, (os) => {
    os.addToChat({ text: 'The river is wide.', title: 'Rivers' });
    os.addToChat({ kind: 'canvas', text: 'A box', title: 'Plan', entryId: 'k_board' });
    os.addToChat({ kind: 'element', text: 'A heading', path: 'div/h1' });
  });
  await drop('application/x-ostrel-entry', { path: 'list.txt', dir: false });
  // The s flag lets the dots run across line breaks. The pattern fixes the order too: element,
  // passage, board selection, file, and the question at the very end.
  expect(await ask('What are these?')).toMatch(
    /"text":"A heading.*Passage 1 \(Rivers\):\n<<<\nThe river is wide.*Board selection 1 \(Plan\) entry=k_board:.*list\.txt\)\nWhat are these\?$/s,
  );

  await input.pressSequentially('@Lis');
  await pane.getByText('My knowledge').waitFor();
  await page.keyboard.press('Enter');
  // The base changes while the mention of Lisbon is still in the input. The conversation must go,
  // but the mention must stay and name the base it came from.
  await openApp('knowledge', { kb: north, id: porto });
  await expect.poll(() => pane.getByText('Reply 1').count()).toBe(0);
  expect(await ask(' and Porto?')).toMatch(
    new RegExp(`\\(kb=${north}\\).*${lisbon} \\| knowledge base: ${south}\\)`, 's'),
  );

  await drop('text/plain', { items: [{ kind: 'kb', id: north, title: 'The north' }] });
  // No other opening bracket may come before the base, so what was attached to earlier questions
  // must not be sent again.
  expect(await ask('All of it?')).toMatch(new RegExp(`^[^(]*\\(kb=${north}\\)\\n\\nAll of it\\?$`));

  const second = paneOf(await openApp('knowledge', { kb: south, forceNew: true }));
  await second.pane.getByRole('button', { name: 'What has changed lately?' }).waitFor();
  await openApp('knowledge', { kb: south, id: lisbon });
  // Back in the south base, its conversation returns here, while the second window on the same
  // base stays empty.
  await pane.getByText('Reply 1').waitFor();
  expect(await second.pane.getByText('Reply').count()).toBe(0);
  // A passage is shown in the window that has its document.
  await openApp('knowledge', { kb: south, id: lisbon, chunk: 0, offset: 6, length: 6 });
  await window.frameLocator('.omd-frame').locator('.omd-cite-tag').waitFor({ state: 'attached' });
});

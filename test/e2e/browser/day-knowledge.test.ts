/*
 * Follows one clause of a contract from a dropped folder through search, a cited answer and a
 * board to an exported report. The contract is built in memory, with the clause deep inside it.
 * Search must find the clause before the agent is asked, because the scripted answer copies its
 * reference from the search result. The same answer is later imported into a paper, and its first
 * words must turn up in the exported package.
 */
import { readFileSync } from 'node:fs';
import { Document, Packer, Paragraph } from 'docx';
import { expect, test } from 'vitest';
import { open as openPackage } from '../../../web/office/suite/package/source-package.ts';
import { paneOf } from '../../support/browser/chat-pane.ts';
import { invokeKnowledge, saveByKey } from '../../support/browser/knowledge-app.ts';
import { openShell } from '../../support/browser/shell.ts';
import { call, type ChatRequest } from '../../support/model.ts';

const NOTICE = 'The tenant may leave at the end of any quarter.';
const PLAN = '@startmindmap\n* The move\n** Notice\n** Keys\n@endmindmap';

/**
 * Takes the reference out of the latest tool result, something like notes/k_ab#3. When there is
 * none this gives undefined, and the answer would cite that word instead of a passage.
 */
const found = ({ messages }: ChatRequest) =>
  /[\w-]+\/k_\w+#\d+/.exec(JSON.stringify(messages.findLast(({ role }) => role === 'tool')))?.[0];

test('a folder becomes a knowledge base, whose answer leads into the contract, onto a board and into a report', async () => {
  // Ninety paragraphs stand before the clause and the same ninety after it, so it is on screen
  // only if the citation leads to it.
  const terms = Array.from({ length: 90 }, (_, at) => new Paragraph(`${at + 1}. Repairs are borne by the landlord.`));
  const heading = (text: string) => new Paragraph({ text, heading: 'Heading1' });
  const children = [...terms, heading('Notice'), new Paragraph(NOTICE), heading('Repairs'), ...terms];
  const { page, model, openApp } = await openShell({
    files: { 'Move/Contract.docx': await Packer.toBuffer(new Document({ sections: [{ children }] })) },
    viewport: { width: 1700, height: 860 },
  });
  const knowledge = await openApp('knowledge', { size: { width: 1100, height: 700 } });
  const files = await openApp('files', { size: { width: 500, height: 400 } });
  // Puts the windows side by side for the drag: the first runs from 20 to 1120, the second from
  // 1150 to 1650, within the viewport of 1700. If they overlapped, one could cover the row or the
  // drop target.
  await page.evaluate(() => {
    const [first, second] = ['knowledge', 'files'].map((id) => shell.store.windows.find(({ appId }) => appId === id));
    Object.assign(first ?? {}, { x: 20 });
    Object.assign(second ?? {}, { x: 1150 });
  });
  await files
    .locator('.file-row', { hasText: 'Move' })
    .dragTo(knowledge.getByText('This knowledge base is empty', { exact: false }));
  await knowledge.locator('.tree').getByText('Move').waitFor();
  const search = () => invokeKnowledge(knowledge, { action: 'search', query: 'quarter' });
  // A name in the tree does not yet mean that the text can be found, so the search is repeated
  // until it brings up the clause.
  await expect.poll(async () => JSON.stringify(await search())).toContain('any quarter');

  const { pane, send } = paneOf(knowledge);
  const answer = (request: ChatRequest) => `At the end of a quarter [${found(request)}].\n\n\`\`\`\n${PLAN}\n\`\`\``;
  model.say(call('knowledge', { action: 'search', query: 'leave quarter' }), answer);
  await send('When may we leave?');
  await pane.locator('.cv-cite', { hasText: 'Contract' }).click();
  const contract = knowledge.frameLocator('iframe.ostrel-office');
  await contract.getByText(NOTICE).waitFor();
  // The top of the clause as a share of the frame's height: 300 in a frame 600 high gives 0.5.
  // Values between 0 and 1 mean that it begins in view.
  const place = () => contract.getByText(NOTICE).evaluate((line) => line.getBoundingClientRect().top / innerHeight);
  await expect.poll(place).toBeGreaterThan(0);
  expect(await place()).toBeLessThan(1);

  await knowledge.getByRole('button', { name: 'New', exact: true }).first().click();
  await page.getByText('Whiteboard', { exact: true }).click();
  await knowledge.getByRole('button', { name: 'Add', exact: true }).click();
  await page.getByText('PlantUML', { exact: true }).click();
  const dialog = knowledge.getByRole('dialog');
  await dialog.getByRole('textbox').fill(PLAN);
  await dialog.getByRole('button', { name: 'Insert' }).click();
  await expect.poll(() => knowledge.locator('.board-memo').allInnerTexts()).toEqual(['The move', 'Notice', 'Keys']);
  await saveByKey(knowledge);

  await pane.getByRole('button', { name: 'Import to paper' }).click();
  // Passes over menu buttons inside an inert part of the page, which take no clicks.
  await knowledge.locator('.vdtb-btn[data-id=menu]:not([inert] *)').click();
  await page.getByText('Export', { exact: true }).click();
  // The wait begins before the click, or a quick download could be missed. The dialog locator from
  // the board is resolved anew and now finds the export dialog.
  const download = page.waitForEvent('download');
  await dialog.getByRole('button', { name: 'Export' }).click();
  const report = await openPackage(readFileSync(await (await download).path()));
  expect(report.text('word/document.xml')).toContain('At the end of a quarter');
});

/*
 * Takes one folder from import to answer with the program itself: `kb import` fills the base, then
 * a chat lists it, binds it and asks about it. The scripted model calls the search tool, and its
 * recorded requests show what the program passed on.
 */
import { expect, test } from 'vitest';
import { tempDir, tempHome, writeTree } from '../support/home.ts';
import { call, scriptedModel } from '../support/model.ts';
import { runProgram } from '../support/program.ts';

test('a folder imported with `kb` is listed, bound and searched in the terminal chat, through the service', async () => {
  const model = await scriptedModel([call('knowledge', { action: 'search', query: 'narwhal' }), 'It has a tusk.']);
  const workspaceRoot = writeTree(tempDir(), { 'whales/Arctic.md': 'The narwhal has a tusk.' });
  const home = tempHome({ ...model.config, ui: { language: 'en' }, security: { workspaceRoot } });
  expect(await runProgram(home, ['kb', 'import', 'whales'])).toMatchObject({ status: 0, stderr: '' });
  expect(await runProgram(home, ['kb', 'check', 'absent'])).toMatchObject({
    status: 1,
    stdout: expect.stringContaining('Knowledge base not found: absent'),
  });

  // The lines run in order, so the base is bound before the question, and the first request
  // already names it.
  const { status, stdout } = await runProgram(home, [], { input: '/kb\n/kb use whales\nWhat has a tusk?\n' });
  expect(status).toBe(0);
  expect(stdout).toContain('whales  whales (entries: 1; keyword)');
  expect(model.requests[0]?.messages[0]?.content).toContain('whales');
  expect(model.requests[1]?.messages.at(-1)?.content).toContain('The narwhal has a tusk.');
});

/*
 * Checks how long a knowledge kernel and its citations live. A harness closes the kernel it made
 * itself, but not one from its caller, and a reload in the middle of a turn must cost that turn
 * neither its tool nor its citations. The scripted model replies call the knowledge tool, so
 * entries are written and found the way an agent would do it.
 */
import { expect, test } from 'vitest';
import { testHarness } from '../../../test/support/harness.ts';
import { testKernel } from '../../../test/support/knowledge.ts';
import { call } from '../../../test/support/model.ts';
import { createToolContext } from '../../agent/tools/context.ts';

test('the agent writes to the default base, finds it again, and its answer carries the citation', async () => {
  const kb = 'home';
  const { harness, model } = await testHarness(
    [
      call('knowledge', { action: 'create', kb, title: 'Ferry', content: 'It leaves at noon.' }),
      call('knowledge', { action: 'search', query: 'ferry' }),
      'At noon.',
    ],
    { config: { knowledge: { defaultKb: kb } } },
  );
  const { citations } = await harness.runTurn('When does the ferry leave?');
  // This request precedes the `create` call, so the default base is listed before the agent has
  // written to it.
  expect(JSON.stringify(model.requests[0])).toContain('- home: ');
  expect(citations).toMatchObject([{ kb, title: 'Ferry' }]);
  expect(harness.setKnowledge([kb])).toEqual([kb]);

  await harness.saveState();
  expect(harness.knowledge?.runtime?.(kb)).toBeNull();
});

test('the tool of a turn that is under way still works after a reload', async () => {
  const { harness } = await testHarness([], { config: { knowledge: { defaultKb: 'home' } } });
  // Both are fetched before the reload, as a running turn would hold them; afterwards the harness
  // has a different kernel, yet the old tool must still write.
  const [kernel, tool] = [harness.knowledge, harness.registry.get('knowledge')];
  harness.reloadConfig({ force: true });
  const result = await tool?.handler(
    { action: 'create', kb: 'home', title: 'Ferry' },
    createToolContext({ security: harness.security }),
  );
  expect([harness.knowledge === kernel, result?.isError]).toEqual([false, undefined]);
});

test('an answer keeps the citations that its turn gathered before a reload', async () => {
  // Runs as the third model reply, after the search has gathered its citation and before the
  // answer is complete. It may name `harness` early because it is called only during the turn.
  const reloadAndAnswer = (): string => {
    harness.reloadConfig({ force: true });
    return 'At noon.';
  };
  const { harness } = await testHarness(
    [
      call('knowledge', { action: 'create', kb: 'home', title: 'Ferry' }),
      call('knowledge', { action: 'search', query: 'ferry' }),
      reloadAndAnswer,
    ],
    { config: { knowledge: { defaultKb: 'home' } } },
  );
  expect((await harness.runTurn('When does the ferry leave?')).citations).toMatchObject([{ title: 'Ferry' }]);
});

test('a kernel that was handed in stays open when the harness ends', async () => {
  const { kernel, add } = await testKernel();
  const { harness } = await testHarness([], { knowledgeProvider: kernel });
  await harness.saveState();
  // Writing after `saveState` shows that the kernel still accepts entries.
  await expect(add('Still open')).resolves.toMatchObject({ title: 'Still open' });
});

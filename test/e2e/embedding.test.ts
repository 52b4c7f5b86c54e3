// The built package, as another application depends on it.
import { execFile } from 'node:child_process';
import { mkdirSync, readdirSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';
import { PACKAGE_ROOT } from '../../src/platform/foundation/install-tree.ts';
import { tempDir, tempHome, writeTree } from '../support/home.ts';
import { call, scriptedModel } from '../support/model.ts';

const APPLICATION = `
  import { createAgent, DEFAULT_CONFIG, type Tool } from '@hollum/ostrel';

  const weather: Tool = {
    name: 'weather',
    description: 'The weather now.',
    parameters: { type: 'object', properties: {} },
    danger: 'safe',
    handler: () => ({ content: 'Sunny' }),
  };
  // @ts-expect-error The options are typed.
  const refusal = await Promise.try(() => createAgent({ home: 1 })).catch((error: Error) => error.message);
  const agent = createAgent({ home: 'data', config: JSON.parse(process.argv[2] ?? ''), tools: [weather], persona: 'You are Pip.' });
  await agent.runTurn('Is it raining?');
  await agent.saveState();
  console.log(JSON.stringify({ refusal, config: agent.config, defaults: DEFAULT_CONFIG }));
`;

test('an application runs a turn with a tool of its own, keeps to its home, and type-checks', async () => {
  // The first request is answered with a call of `weather`, the second, which carries the tool's
  // result, with the closing text.
  const model = await scriptedModel([call('weather', {}), 'No.']);
  const home = tempHome();
  const compilerOptions = {
    strict: true,
    noEmit: true,
    module: 'nodenext',
    skipLibCheck: true,
    lib: ['esnext'],
    types: ['node'],
  };
  const cwd = writeTree(tempDir(), {
    'app.mts': APPLICATION,
    'tsconfig.json': JSON.stringify({ compilerOptions, files: ['app.mts'] }),
  });
  mkdirSync(join(cwd, 'node_modules/@hollum'), { recursive: true });
  // The link lets the import by package name resolve to the package under test, as an installed
  // dependency would.
  symlinkSync(PACKAGE_ROOT, join(cwd, 'node_modules/@hollum/ostrel'));
  symlinkSync(join(PACKAGE_ROOT, 'node_modules/@types'), join(cwd, 'node_modules/@types'));
  // The working directory makes the relative home `data` land beside the application, while the
  // environment points to a different home.
  const node = (...args: string[]) => promisify(execFile)(process.execPath, args, { cwd, env: home.env });

  const { stdout } = await node('app.mts', JSON.stringify({ ...model.config, security: { workspaceRoot: cwd } }));
  expect(JSON.parse(stdout)).toMatchObject({
    refusal: expect.stringContaining('home is required'),
    config: {
      session: { persist: 'async' },
      skills: { reload: 'turn', dirs: [expect.stringMatching(/data.skills$/)] },
      knowledge: { defaultKb: '' },
    },
    defaults: { session: { persist: 'sync' } },
  });
  const [first, second] = model.requests;
  const tools = first?.tools?.map((tool) => tool.function.name);
  // Joined into one string, the names are checked for order and completeness too: `weather` has to
  // stand between `subagent` and `write_file`, with no further tool.
  expect(tools?.join(' ')).toBe(
    'clarify edit_file exec fetch fetch_links grep knowledge list_dir llm mcp memory message plan read_file reflect send_file session skills subagent weather write_file',
  );
  expect(first?.messages[0]?.content).toContain('You are Pip.');
  expect(second?.messages.at(-1)?.content).toBe('Sunny');
  // The environment's home stays empty although the agent has saved its state.
  expect(readdirSync(home.dir)).toEqual([]);

  // A compiler error gives a non-zero exit, which rejects the promise and fails the test without
  // an `expect`.
  await node(join(PACKAGE_ROOT, 'node_modules/@typescript/native/bin/tsc'), '-p', '.');
});

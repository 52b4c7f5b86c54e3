import { expect, test } from 'vitest';
import { tempHome } from '../../../test/support/home.ts';
import { runHookExec } from './hook-exec.ts';

test('without a policy of its caller, a command still meets the built-in deny list', async () => {
  const { dir } = tempHome();
  expect(await runHookExec({ command: 'echo /dev/tcp/host/1', cwd: dir })).toMatchObject({
    ok: false,
    denied: true,
    rule: 'reverse-shell',
  });
});

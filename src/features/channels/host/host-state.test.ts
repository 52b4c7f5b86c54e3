/*
 * Lets two Node processes write pairings to one `state.json` at once and checks that neither loses
 * the other's.
 */
import { execFile } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';
import { tempDir } from '../../../../test/support/home.ts';

test('chats that two processes pair at the same time are all kept', async () => {
  const plugins = tempDir();
  const module = JSON.stringify(import.meta.resolve('./host-state.ts'));
  const pairing = (plugin: string) => `
    const { createHostState } = await import(${module});
    const state = createHostState({ paths: { plugins: ${JSON.stringify(plugins)} }, configOf: () => ({}) });
    for (let i = 0; i < 20; i++) state.pair('${plugin}', String(i));`;
  // Within one process the synchronous calls to `pair` could not overlap, so each plugin gets its
  // own.
  const run = (plugin: string) => promisify(execFile)(process.execPath, ['--input-type=module', '-e', pairing(plugin)]);
  await Promise.all(['irc', 'sms'].map(run));
  const { pairings } = JSON.parse(readFileSync(join(plugins, 'state.json'), 'utf8'));
  // Two plugins with 20 peers each, under keys such as `irc:0`, make 40.
  expect(Object.keys(pairings)).toHaveLength(40);
});

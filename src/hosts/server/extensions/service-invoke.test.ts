/*
 * Runs app service calls against a real core whose allow list holds `read_file` alone.
 */
import { expect, test } from 'vitest';
import { writeTree } from '../../../../test/support/home.ts';
import { serverSetting } from '../../../../test/support/server.ts';
import { tEnglish as t } from '../../../platform/foundation/i18n/i18n.ts';
import { createAppTools } from '../apps/app-tools.ts';
import { createCore } from '../core.ts';
import { createServiceInvoke } from './service-invoke.ts';

test('an app service may call the allowed tools only, and a failed call is an exception', async () => {
  const { options, workspace } = await serverSetting({ config: { web: { appTools: ['read_file'] } } });
  writeTree(workspace, { 'note.txt': 'Remember' });
  const core = createCore(options);
  const runInvoke = createServiceInvoke(core, createAppTools(core));

  expect((await runInvoke('read_file', { path: 'note.txt' })).text).toContain('Remember');
  // The tool is allowed, but its `path` is missing; the error result comes back as a rejection.
  await expect(runInvoke('read_file')).rejects.toThrow('path');
  // `exec` is not on the list, so it is refused before the runtime is asked for.
  await expect(runInvoke('exec', { command: 'true' })).rejects.toThrow(t('web.toolNotAllowed', { name: 'exec' }));
});

/*
 * Checks the two halves of following a configuration change: which follow-ups a difference calls
 * for, and how several reloads are merged into one flush. The first half compares plain
 * configurations, the second runs a real core with followers that only record their names.
 */
import { expect, test } from 'vitest';
import { whenDone } from '../../../../test/support/lifetime.ts';
import { serverSetting } from '../../../../test/support/server.ts';
import type { Config } from '../../../common/config.ts';
import type { DeepPartial } from '../../../common/json.ts';
import { withDefaults } from '../../../platform/foundation/config/defaults.ts';
import { setConfigValue } from '../../../platform/foundation/config/store.ts';
import { KESSAM_PRESET } from '../../../platform/foundation/gateway-preset.ts';
import { createCore } from '../core.ts';
import { createHotReload } from './hot-reload.ts';
import { configHotReloadPlan } from './reload-plan.ts';

/**
 * Two of these differ in the key alone, which is part of `llm` for the knowledge service and of
 * the account's credential, so both flags are expected.
 */
const gateway = (apiKey: string) => ({
  llm: { providers: { kessam: { type: 'openai' as const, baseURL: KESSAM_PRESET.baseURL, apiKey } } },
});

test.each<[string, DeepPartial<Config>, DeepPartial<Config>, string[]]>([
  ['the order of keys', { plugins: { a: {}, b: {} } }, { plugins: { b: {}, a: {} } }, []],
  ['the language', {}, { ui: { language: 'zh-CN' } }, ['knowledge']],
  ['what may be read', {}, { security: { denyRead: ['~/private'] } }, ['knowledge']],
  ['the approved commands', {}, { security: { allowlist: ['make'] } }, []],
  ['the gateway key', gateway('sk-old'), gateway('sk-new'), ['knowledge', 'account']],
])('a change of %s plans what it has to', (_what, prev, next, flags) => {
  const plan = configHotReloadPlan(withDefaults(prev), withDefaults(next));
  // Keeps the names of the raised flags in the order the plan lists them, so the expected arrays
  // must follow that order.
  expect(Object.entries(plan).flatMap(([flag, raised]) => (raised ? flag : []))).toEqual(flags);
});

test('reloads in quick succession are followed up once, past a plugin host that fails', async () => {
  const core = createCore((await serverSetting()).options);
  whenDone(() => core.lifetime.end());
  const steps: string[] = [];
  const step = (name: string) => async () => void steps.push(name);
  createHotReload(core, {
    reloadKnowledge: () => void steps.push('knowledge'),
    reloadMcp: step('mcp'),
    // Records its step before it rejects, to show that apps and state still follow a failed plugin
    // reload.
    reloadPlugins: () => step('plugins')().then(() => Promise.reject(new Error('Broken'))),
    refreshApps: step('apps'),
    broadcastState: () => void steps.push('state'),
    refreshKessamAccount: step('account'),
  });

  // The first key raises `plugins`, the second `apps` and the third no flag at all.
  for (const [key, value] of Object.entries({
    'plugins.irc.enabled': false,
    'web.disabledApps': ['tour'],
    'ui.stream': false,
  })) {
    setConfigValue(core.paths.config, key, value);
    core.settings.reloadServerConfig();
  }
  // The new settings hold at once, while no follower has been called yet.
  expect([core.settings.config.ui.stream, steps]).toEqual([false, []]);
  // Each step appears once for three reloads. `mcp` has no flag and runs at every flush;
  // `knowledge` and `account` are absent because nothing they depend on changed.
  await expect.poll(() => steps).toEqual(['mcp', 'plugins', 'apps', 'state']);
});

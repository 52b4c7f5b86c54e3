/*
 * Runs desktop profiles against real files in a temporary home, from sign-in to logout. The cases
 * cover the binding of a profile to its key, the configuration that an account sees, the choice of
 * workspace and the scope of setting keys. `signIn` takes two profiles, since activating one locks
 * it and only a newly made one reads the binding.
 */
import { readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempHome } from '../../../../test/support/home.ts';
import { withDefaults } from '../../foundation/config/defaults.ts';
import { KESSAM_PRESET } from '../../foundation/gateway-preset.ts';
import { getPaths } from '../../foundation/paths.ts';
import { llmScope } from './account-models.ts';
import { createDesktopProfile, desktopHostPaths } from './desktop-profile.ts';

const { baseURL } = KESSAM_PRESET;
/**
 * A function, because the paths must be worked out after the test has called `tempHome`.
 */
const hostPaths = () => desktopHostPaths(getPaths());

/**
 * `leftover` is neither the gateway nor an own provider, yet the default model and a fallback
 * point to it.
 */
function configWith(apiKey: string) {
  const providers = { kessam: { baseURL, apiKey }, leftover: { apiKey: 'someone else’s' } };
  return withDefaults({ llm: { providers, defaultModel: 'leftover/m', fallback: ['leftover/m', 'own/m'] } });
}

function signIn(userId: string, apiKey: string) {
  const config = configWith(apiKey);
  // The added slash shows that the address is normalised before it is digested; otherwise the
  // binding would not match `config`.
  createDesktopProfile(hostPaths(), config).activate({ userId, baseURL: `${baseURL}/`, apiKey });
  return { config, profile: createDesktopProfile(hostPaths(), config, { autoLanguage: 'zh-CN' }) };
}

test('a profile follows the account, and is open only while its key is in place', () => {
  const home = tempHome();
  const guest = createDesktopProfile(hostPaths(), configWith('key-1'));
  expect(() => guest.activate({ userId: ' ', baseURL, apiKey: 'key-1' })).toThrow('Missing stable user_id');
  const id = guest.activate({ userId: 'user-ada', baseURL, apiKey: 'key-1' });
  // Even the matching key does not open the profile that did the activating.
  expect([guest.id, guest.authenticated(configWith('key-1'))]).toEqual(['guest', false]);
  expect(readFileSync(join(home.dataRoot, 'desktop-auth.json'), 'utf8')).not.toMatch(/user-ada|key-1/);
  // The binding holds a digest of key-1, so key-2 finds no account.
  expect(createDesktopProfile(hostPaths(), configWith('key-2')).id).toBe('guest');

  // Same user, new key: the id is trimmed and digested without the key, so the folder is still
  // `id`.
  const { profile, config } = signIn(' user-ada ', 'key-2');
  expect(profile.paths).toMatchObject({
    sessions: join(home.dataRoot, 'desktop-profiles', id, 'sessions'),
    config: home.configFile,
    logs: join(home.dataRoot, 'logs', 'desktop'),
  });
  expect([profile.authenticated(config), profile.authenticated(configWith('key-3'))]).toEqual([true, false]);
  profile.logout();
  expect([profile.authenticated(config), createDesktopProfile(hostPaths(), config).id]).toEqual([false, 'guest']);
});

test('an account sees the gateway and its own providers, and nobody else’s', () => {
  const home = tempHome();
  const { profile, config } = signIn('ada', 'key-1');
  profile.setOwnLlmValue('llm.providers.own', { apiKey: 'env:HOME' });

  const { llm, ui, security } = profile.overlay(config);
  // `leftover` is gone, so the default model falls back to the preset's. `own/m` stays because
  // `own` was added above.
  expect(llm).toEqual({
    providers: { kessam: { baseURL, apiKey: 'key-1' }, own: { apiKey: home.dir } },
    defaultModel: `kessam/${KESSAM_PRESET.defaultModel}`,
    fallback: ['own/m'],
  });
  expect(ui.autoLanguage).toBe('zh-CN');
  expect(security).toMatchObject({ hostOstrelRoot: home.dataRoot, denyRead: expect.arrayContaining(['~/.gitconfig']) });
  // The settings view keeps the reference that the overlay has expanded.
  expect(profile.llmView(config, config).providers.own).toEqual({ apiKey: 'env:HOME' });
  expect(signIn('bob', 'key-2').profile.ownProviders()).toEqual({});
});

test('the workspace is the chosen one, else a shared one that is not the default, else a private one', () => {
  const home = tempHome();
  const { profile } = signIn('ada', 'key-1');
  const shared = withDefaults({ security: { workspaceRoot: '~/team' } });
  profile.setWorkspaceRoot(' ~/mine ');
  expect(profile.workspaceRoot(shared)).toBe(join(home.dir, 'mine'));
  // A blank path deletes the stored choice, which uncovers the shared workspace.
  profile.setWorkspaceRoot(' ');
  expect(profile.workspaceRoot(shared)).toBe(join(home.dir, 'team'));
  expect(profile.workspaceRoot()).toBe(join(home.dir, 'Ostrel', 'workspaces', profile.id));
  // The call creates the folder; the mask drops the file type bits and leaves the permissions.
  expect(statSync(profile.workspaceRoot()).mode & 0o777).toBe(0o700);
});

// Pieces are trimmed and blank ones dropped, so the fourth key reads as `llm.providers.kessam`.
// Names are compared whole, which leaves `kessam2` to the account.
test.each([
  ['llm', 'locked'],
  ['llm.providers', 'locked'],
  ['llm.providers.kessam.apiKey', 'locked'],
  ['llm.. providers .kessam', 'locked'],
  ['llm.providers.kessam2.models', 'account'],
  ['llm.defaultModel', 'shared'],
  ['ui', 'shared'],
])('the setting "%s" is %s', (key, scope) => {
  expect(llmScope(key)).toBe(scope);
});

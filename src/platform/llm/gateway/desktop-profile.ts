// In the desktop application every verified gateway account has data, a workspace and model keys of its own.
// Only `config.json`, the run files and the logs are shared.

import { mkdirSync, rmSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import type { Config, LlmConfig } from '../../../common/config.ts';
import { asRecord, asText } from '../../../common/json.ts';
import type { Language } from '../../../common/language.ts';
import { DEFAULT_CONFIG } from '../../foundation/config/defaults.ts';
import { resolveEnv } from '../../foundation/config/environment.ts';
import { saveConfig, setConfigValue } from '../../foundation/config/store.ts';
import { sha256Hex } from '../../foundation/digest.ts';
import { normalizeApiBaseURL } from '../../foundation/gateway-preset.ts';
import { readJsonSafe } from '../../foundation/json-file.ts';
import { expandHome, getPaths, type Paths } from '../../foundation/paths.ts';
import { accountModels, llmScope, readOwnProviders, type LlmScope } from './account-models.ts';
import { kessamAccountCredential } from './credential.ts';

/** An account that the gateway has confirmed. */
interface VerifiedIdentity {
  userId: string;
  baseURL: string;
  apiKey: string;
}

export interface DesktopProfile {
  /** A digest of gateway and user id, or "guest". */
  readonly id: string;
  readonly paths: Paths;
  /** The account's workspace, created when it is the dedicated one. */
  workspaceRoot(config?: Config): string;
  /** A blank path takes the choice back. */
  setWorkspaceRoot(path: string): void;
  /** As stored, with `env:` references unexpanded. */
  ownProviders(): LlmConfig['providers'];
  llmScope(key: string): LlmScope;
  /** For a key whose scope is "account"; no value deletes it. */
  setOwnLlmValue(key: string, value: unknown): void;
  /** The configuration as this account runs it. It is never written. */
  overlay(this: void, config: Config): Config;
  /** The model section for the settings screens; its keys still have to be redacted. */
  llmView(raw: Config, resolved: Config): LlmConfig;
  authenticated(config: Config): boolean;
  /** Binds the host to an account and gives its id. This profile is locked from then on: the host must make a new one. */
  activate(identity: VerifiedIdentity): string;
  logout(): void;
}

/** The user's other credentials, which an account's agent has no business reading. */
const HOST_PRIVATE = ['~/.config', '~/.gitconfig'];

const digest = (baseURL: string, secret: string) => sha256Hex(JSON.stringify([normalizeApiBaseURL(baseURL), secret]));
const absolute = (path: string) => resolve(expandHome(path));

function credentialTag(config: Config): string {
  const credential = kessamAccountCredential(config);
  return credential ? digest(credential.baseURL, credential.apiKey) : '';
}

/** Keeps the desktop host's run files and logs apart from those of a web server on the same data root. */
export function desktopHostPaths(paths: Paths): Paths {
  return { ...paths, run: join(paths.run, 'desktop'), logs: join(paths.logs, 'desktop') };
}

/** The profile of the account that is bound to the configuration's gateway key, or else the locked guest profile. */
export function createDesktopProfile(
  host: Paths,
  startConfig: Config,
  { autoLanguage }: { autoLanguage?: Language } = {},
): DesktopProfile {
  const bindingFile = join(host.root, 'desktop-auth.json');
  const binding = asRecord(readJsonSafe(bindingFile));
  const isBoundTo = (config: Config) => Boolean(binding.credential) && binding.credential === credentialTag(config);
  let locked = !/^[0-9a-f]{64}$/.test(asText(binding.profile)) || !isBoundTo(startConfig);

  const id = locked ? 'guest' : asText(binding.profile);
  const root = join(host.root, 'desktop-profiles', id);
  const workspaceFile = join(root, 'workspace.json');
  // Beside the account root, not in it: the agent's file tools reach into the root and must not find these keys.
  const providersFile = `${root}.llm.json`;

  function workspaceRoot(config = startConfig): string {
    const chosen = asRecord(readJsonSafe(workspaceFile)).workspaceRoot;
    if (typeof chosen === 'string' && chosen.trim()) return absolute(chosen.trim());
    const shared = absolute(config.security.workspaceRoot || '~');
    if (shared !== homedir() && shared !== absolute(DEFAULT_CONFIG.security.workspaceRoot)) return shared;

    const dedicated = host.root === getPaths().root ? absolute(`~/Ostrel/workspaces/${id}`) : join(root, 'workspace');
    mkdirSync(dedicated, { recursive: true, mode: 0o700 });
    return dedicated;
  }

  function overlay(config: Config): Config {
    const { denyRead } = config.security;
    return {
      ...config,
      ui: { ...config.ui, ...(autoLanguage && { autoLanguage }) },
      llm: accountModels(config.llm, resolveEnv(readOwnProviders(providersFile)), config),
      security: {
        ...config.security,
        // A mistyped list stays as it is, for validation to report.
        denyRead: Array.isArray(denyRead) ? [...new Set([...denyRead, ...HOST_PRIVATE])] : denyRead,
        workspaceRoot: workspaceRoot(config),
        hostOstrelRoot: host.root,
        hostReadable: [host.logs],
      },
    };
  }

  return {
    id,
    paths: { ...getPaths(root), config: host.config, run: host.run, logs: host.logs },
    workspaceRoot,
    overlay,
    llmScope,
    setWorkspaceRoot(path) {
      if (path.trim()) saveConfig(workspaceFile, { workspaceRoot: path.trim() });
      else rmSync(workspaceFile, { force: true });
    },
    ownProviders: () => readOwnProviders(providersFile),
    setOwnLlmValue: (key, value) => void setConfigValue(providersFile, key, value),
    llmView: (raw, resolved) => accountModels(raw.llm, readOwnProviders(providersFile), resolved),
    authenticated: (config) => !locked && isBoundTo(config),
    activate({ userId, baseURL, apiKey }) {
      if (!userId.trim()) throw new Error('Missing stable user_id');
      const profile = digest(baseURL, userId.trim());
      saveConfig(bindingFile, { profile, credential: digest(baseURL, apiKey.trim()) });
      locked = true;
      return profile;
    },
    logout() {
      locked = true;
      rmSync(bindingFile, { force: true });
    },
  };
}

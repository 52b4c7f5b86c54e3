import type { Config, ConfigHistoryEntry, ConfigRecovery, KessamEnvStatus } from '../../config.ts';
import type { PluginListItem } from '../../plugin.ts';
import type { NoPayload } from '../payload.ts';
import type { AccountState } from './state.ts';

/** The configuration as the settings screens see it. */
interface ConfigView {
  /** With its `env:` references, and without its secrets. */
  config: Config;
  recovery?: ConfigRecovery;
  issues: string[];
  kessamEnv: KessamEnvStatus;
  tokenAuth: boolean;
  /** What was given from outside the file at the start, and the variables that give it. */
  webOverrides: Record<'host' | 'port' | 'token', boolean> & Record<'hostVar' | 'portVar' | 'tokenVar', string>;
}

/** What is left out comes from the provider's preset. */
interface SetupChoices {
  baseURL?: string;
  model?: string;
  /** False saves without trying the model. */
  test?: boolean;
  /** Required by the desktop host. */
  acceptTerms?: boolean;
}

interface SetupFailure {
  ok: false;
  error: string;
  reason?: string;
}

/** A warning says that the key was saved although the model did not answer. */
export type SetupResult = ({ ok: true; defaultModel: string; warning?: string } & ConfigView) | SetupFailure;

/** `opened` is false when the user has to open `url` by hand. `expiresIn` is in seconds. */
export type BrowserLoginStart =
  | { ok: true; nonce: string; url: string; opened: boolean; expiresIn: number; cancelled?: undefined }
  | SetupFailure;

export type LogoutResult =
  | { ok: true; provider: string }
  | { ok: false; reason: 'not_logged_in' | 'env' | 'save'; error: string };

export interface ConfigOps {
  set_language: { language: string };
  config_get: NoPayload;
  config_set: { key: string; value?: unknown; remove?: boolean };
  config_history: { action?: 'list' | 'backup' | 'restore'; id?: string };
  plugins_list: NoPayload;
  plugin_setup: { name: string; action?: 'start' | 'cancel' };
  llm_setup: { apiKey: string; provider?: string } & SetupChoices;
  llm_setup_browser_start: SetupChoices;
  llm_setup_browser_cancel: { nonce: string };
  account_refresh: NoPayload;
  account_logout: NoPayload;
}

export interface ConfigEvents {
  config: ConfigView;
  config_saved: { key: string } & ConfigView;
  config_history: { items: ConfigHistoryEntry[]; recovery?: ConfigRecovery; restartRequired: boolean };
  plugins: { items: PluginListItem[] };
  llm_setup: SetupResult;
  /** Also the answer to a cancel. */
  llm_setup_browser_start: BrowserLoginStart | { ok: true; cancelled: true };
  llm_setup_browser_result: { nonce: string } & SetupResult;
  account_refreshed: { account: AccountState };
  account_logged_out: LogoutResult;
}

import type { AppListEntry } from '../../app-list.ts';
import type { AppearanceConfig } from '../../config.ts';
import type { KessamAccount } from '../../gateway-account.ts';
import type { Language } from '../../language.ts';

/** The gateway account of whoever is logged in. */
export type AccountState = Omit<KessamAccount, 'ok' | 'status'>;

/** What the first-run dialog is filled with. */
export interface SetupState {
  desktop: boolean;
  /** The release channel of the desktop installer; empty outside the desktop host. */
  buildChannel: string;
  /** The core version that the desktop package was built from; empty outside the desktop host. */
  kernelVersion: string;
  termsURL: string;
  privacyURL: string;
  defaultKey: string;
  site: string;
  wizardURL: string;
  presets: { key: string; type: string; baseURL: string; defaultModel: string; fetchModels?: boolean }[];
  /** The base of top-up and console links. */
  kessamJumpBaseURL: string;
}

/** The global picture, sent on connecting and whenever the configuration or the account changes. */
export interface ServerState {
  version: string;
  language: Language;
  languageConfigured: string;
  approval: string;
  defaultModel: string;
  models: string[];
  modelWindows: Record<string, number>;
  modelDetails: Record<string, { input: string[]; output: string[] }>;
  modelReasoning: Record<string, { supportedEfforts: string[]; defaultEffort: string; toggleOnly?: boolean }>;
  thinkingEffort: Record<string, string>;
  workspaceRoot: string;
  workspaceDefault: string;
  remote: 'auto' | boolean;
  apps: AppListEntry[];
  appearance: AppearanceConfig;
  maxUploadMb: number;
  uploadChunkMb: number;
  silentUploadMaxBytes: number;
  autoReloadApps: boolean;
  restoreWindows: boolean;
  previewTrustHtml: boolean;
  plantumlServer: string;
  /** The ids of the documents under `/notices/`. */
  notices: string[];
  needsSetup: boolean;
  setup: SetupState;
  market: { enabled: boolean; configured: boolean; hasKey: boolean };
  asr: { hotkey: string; engine: 'browser' | 'server'; language: string; ready: boolean };
  showAccountBilling: boolean;
  /** Empty in the desktop host while nobody is logged in. */
  account: Partial<AccountState>;
}

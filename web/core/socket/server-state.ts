import { isOneOf } from '../../../src/common/json.ts';
import { SUPPORTED_LANGUAGES } from '../../../src/common/language.ts';
import type { ServerState } from '../../../src/common/protocol/payloads/state.ts';
import { applyAppsUpdate } from '../apps/app-list.ts';
import { BOOT_VERIFY } from '../boot-params.ts';
import { browserLanguage } from '../platform.ts';
import { ports } from '../ports.ts';
import { store } from '../store.ts';
import { syncMetaWindowTitles } from '../titles.ts';

/** The settings that keep their value when a frame leaves them out. */
const KEPT_WHEN_ABSENT = [
  'maxUploadMb',
  'uploadChunkMb',
  'silentUploadMaxBytes',
  'setup',
  'showAccountBilling',
  'autoReloadApps',
  'restoreWindows',
  'previewTrustHtml',
  'plantumlServer',
  'notices',
  'remote',
] as const;

let stateReceived = false;

export function hasReceivedState(): boolean {
  return stateReceived;
}

/** Mirrors a `state` frame in the store. A page can outlive its server's version, so any field may be missing. */
export function applyServerState(state: Partial<ServerState>): void {
  stateReceived = true;
  applyModelsAndIdentity(state);
  const languageChanged = applyLanguage(state);
  if (state.apps) applyAppsUpdate(state.apps);
  if (state.appearance) {
    store.appearance = { ...store.appearance, ...state.appearance };
    ports().applyAppearance();
  }
  // The set-up overlay would hide the app that is being verified.
  store.needsSetup = Boolean(state.needsSetup) && !BOOT_VERIFY;
  if (state.account) ports().applyAccountSnapshot(state.account);
  if (state.market) store.market = { ...store.market, ...state.market };
  if (state.asr) store.asr = { ...store.asr, ...state.asr };
  for (const field of KEPT_WHEN_ABSENT) {
    if (state[field] != null) Object.assign(store, { [field]: state[field] });
  }
  if (languageChanged) syncMetaWindowTitles();
}

function applyModelsAndIdentity(state: Partial<ServerState>): void {
  store.version = state.version ?? '';
  store.approval = state.approval ?? '';
  store.workspaceRoot = state.workspaceRoot ?? '';
  store.defaultModel = state.defaultModel ?? '';
  store.models = state.models ?? [];
  store.modelWindows = state.modelWindows ?? {};
  store.modelDetails = state.modelDetails ?? {};
  store.modelReasoning = state.modelReasoning ?? {};
  store.thinkingEffort = state.thinkingEffort ?? {};
}

/** Tells whether the language changed. */
function applyLanguage({ languageConfigured, language }: Partial<ServerState>): boolean {
  if (languageConfigured) store.languageConfigured = languageConfigured;
  // The server's idea of "auto" is its own machine's language, which need not be this user's.
  const next = store.languageConfigured === 'auto' ? browserLanguage() : language;
  if (!isOneOf(SUPPORTED_LANGUAGES, next) || next === store.language) return false;
  store.language = next;
  return true;
}

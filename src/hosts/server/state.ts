/*
 * Puts together the one frame that tells a client how the whole server stands: configuration,
 * models, limits, setup and what other services contribute. `createGlobalState` binds the core and
 * a callback for those contributions, and `setupState` supplies the part about first setup. No
 * frame is kept between calls, so a change reaches the clients when a new frame is built and sent.
 */
import { DEFAULT_CONFIG } from '../../platform/foundation/config/defaults.ts';
import { asNumber, asRecord } from '../../common/json.ts';
import type { EventFrame } from '../../common/protocol/frames.ts';
import type { ServerState, SetupState } from '../../common/protocol/payloads/state.ts';
import { startupIssues } from '../../platform/foundation/config/validation.ts';
import {
  KESSAM_PRESET,
  normalizeApiBaseURL,
  PRESET_PROVIDERS,
  wizardURLForApiBase,
} from '../../platform/foundation/gateway-preset.ts';
import { KESSAM_DOMAIN } from '../../platform/foundation/service-addresses.ts';
import { modelContextWindowMap, modelDetailsMap, modelReasoningMap } from '../../platform/llm/catalog/lookups.ts';
import { availableModels } from '../../platform/llm/catalog/selection.ts';
import { hasAccountBillingProvider } from '../../platform/llm/gateway/credential.ts';
import { PKG_MAX_BYTES } from '../../common/app-list.ts';
import type { Core } from './core.ts';
import { asrState } from './speech/target.ts';

/** What other services add to the global picture. */
export type StateShares = Pick<ServerState, 'apps' | 'account' | 'notices' | 'market'>;

export interface GlobalState {
  stateEvent(): EventFrame<'state'>;
  broadcastState(): void;
}

/**
 * `shares` is a function and not a value, because each frame has to carry what the other services
 * hold at that moment.
 */
export function createGlobalState(core: Core, shares: () => StateShares): GlobalState {
  const { paths, settings, endpoint, bus, desktopProfile } = core;

  function stateEvent(): EventFrame<'state'> {
    // Read anew for each frame rather than once above, so that a changed configuration or sign-in
    // is seen.
    const { config, i18n, workspaceRoot, signedOut } = settings;
    const { web, llm, agent } = config;
    const { apps, account, notices, market } = shares();
    // Signed out, `apps` and `account` go out empty, whatever the shares say. An upload limit of 0
    // falls back to the default like a missing one, and the three boolean switches need a real
    // `true`. With a desktop profile `needsSetup` depends on the sign-in alone; elsewhere it
    // depends on whether the configuration has startup issues.
    return {
      e: 'state',
      version: endpoint.version,
      language: i18n.language,
      languageConfigured: config.ui.language || 'auto',
      approval: config.security.approval,
      defaultModel: llm.defaultModel,
      models: availableModels(config, undefined, paths.cache),
      modelWindows: modelContextWindowMap(paths.cache),
      modelDetails: modelDetailsMap(paths.cache),
      modelReasoning: modelReasoningMap(paths.cache),
      thinkingEffort: typeof agent.thinkingEffort === 'object' ? { ...agent.thinkingEffort } : {},
      workspaceRoot,
      workspaceDefault: workspaceRoot,
      remote: web.remote ?? 'auto',
      apps: signedOut ? [] : apps,
      appearance: { ...DEFAULT_CONFIG.web.appearance, ...web.appearance },
      maxUploadMb: asNumber(web.maxUploadMb) || DEFAULT_CONFIG.web.maxUploadMb,
      uploadChunkMb: asNumber(web.uploadChunkMb) || DEFAULT_CONFIG.web.uploadChunkMb,
      silentUploadMaxBytes: PKG_MAX_BYTES,
      autoReloadApps: web.autoReloadApps === true,
      restoreWindows: web.restoreWindows === true,
      previewTrustHtml: asRecord(web.preview).trustHtml === true,
      plantumlServer: String(web.plantumlServer ?? ''),
      notices,
      needsSetup: desktopProfile ? signedOut : startupIssues(config).length > 0,
      setup: setupState(core),
      market,
      asr: asrState(config),
      showAccountBilling: hasAccountBillingProvider(llm.providers),
      account: signedOut ? {} : account,
    };
  }

  return { stateEvent, broadcastState: () => bus.broadcastAll(stateEvent()) };
}

/**
 * A desktop profile narrows the presets to a single one. For `kessamJumpBaseURL`, an address
 * configured under the preset's key takes precedence over the preset's own.
 */
function setupState({ settings, desktopProfile, desktopSupport }: Core): SetupState {
  const { buildChannel = '', kernelVersion = '' } = desktopSupport?.status() ?? {};
  const { key, baseURL } = KESSAM_PRESET;
  return {
    desktop: desktopProfile !== undefined,
    buildChannel,
    kernelVersion,
    termsURL: `https://${KESSAM_DOMAIN}/terms`,
    privacyURL: `https://${KESSAM_DOMAIN}/privacy`,
    defaultKey: key,
    site: new URL(baseURL).host,
    wizardURL: wizardURLForApiBase(baseURL),
    presets: desktopProfile ? [KESSAM_PRESET] : [...PRESET_PROVIDERS],
    kessamJumpBaseURL: normalizeApiBaseURL(settings.config.llm.providers?.[key]?.baseURL) || baseURL,
  };
}

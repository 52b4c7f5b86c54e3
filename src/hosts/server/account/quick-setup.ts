import { errorMessage } from '../../../common/errors.ts';
import type { SetupResult } from '../../../common/protocol/payloads/config.ts';
import { objectAt, updateConfig } from '../../../platform/foundation/config/store.ts';
import {
  KESSAM_PRESET,
  PRESET_PROVIDERS,
  readKessamEnv,
  type ProviderPreset,
} from '../../../platform/foundation/gateway-preset.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { fetchProviderModels } from '../../../platform/llm/catalog/listing.ts';
import { createLLM } from '../../../platform/llm/client.ts';
import { verifyKessamIdentity } from '../../../platform/llm/gateway/account.ts';
import { configView } from '../config/view.ts';
import type { Core } from '../core.ts';
import type { Account } from './account.ts';
import { probeModel, type ProbeFailure } from './model-probe.ts';

/** What is left empty comes from the preset. */
export interface SetupRequest {
  apiKey: string;
  /** A preset's key; the gateway by default. */
  provider?: string;
  baseURL?: string;
  model?: string;
  /** Whether the model is tried before anything is saved. */
  test?: boolean;
  /** The key is known to be good, so a model that does not answer is only a warning. */
  trusted?: boolean;
  exchangeUserId?: string;
}

/** Writes a provider and the default model into the configuration in one step. Never fails. */
export type ApplyLlmSetup = (request: SetupRequest) => Promise<SetupResult>;

type Provider = Pick<ProviderPreset, 'type' | 'baseURL'> & { apiKey: string };

export function createQuickSetup(core: Core, account: Account, broadcastState: () => void): ApplyLlmSetup {
  const { settings, paths, logger, lifetime, desktopProfile } = core;
  const { t } = settings;
  let busy = false;

  /** The desktop host keeps each account's data apart, so it takes only a key that proves whose it is. */
  async function verifiedUserId(preset: ProviderPreset, provider: Provider, exchangeUserId?: string): Promise<string> {
    if (readKessamEnv().apiKey) throw new Error(t('web.logoutEnvLocked'));
    if (preset.key !== KESSAM_PRESET.key) throw new Error(t('web.desktopLoginRequired'));
    const { ok, userId, reason } = await verifyKessamIdentity({ ...provider, exchangeUserId });
    if (ok) return userId;
    throw new Error(reason === 'missing_id' ? t('web.desktopIdentityMissing') : t('web.desktopLoginRequired'));
  }

  /** Gives a warning when a trusted key's model does not answer; for any other key that is a failure. */
  async function tryModel(
    name: string,
    provider: Provider,
    model: string,
    trusted: boolean,
  ): Promise<string | undefined> {
    const llm = { defaultModel: model, providers: { [name]: provider } };
    const probe = await probeModel(createLLM({ llm, ui: settings.config.ui }, logger, { paths }), model, t);
    if (probe.ok) return undefined;
    if (!trusted) throw new Error(probe.timedOut ? t('web.modelTestTimeout') : probe.message);
    logger.warn(EVENTS.config.setupProbeWarning, { provider: name, status: probe.status, timedOut: probe.timedOut });
    return setupProbeWarning(t, probe);
  }

  async function setUp({ apiKey, test = true, trusted = false, ...given }: SetupRequest): Promise<SetupResult> {
    const preset = PRESET_PROVIDERS.find(({ key }) => key === given.provider) ?? KESSAM_PRESET;
    const provider = { type: preset.type, baseURL: (given.baseURL || preset.baseURL).trim(), apiKey };
    const model = (given.model || preset.defaultModel).trim();
    if (!model) throw new Error(t('web.setupModelRequired'));
    const defaultModel = `${preset.key}/${model}`;

    const userId = desktopProfile ? await verifiedUserId(preset, provider, given.exchangeUserId) : '';
    const warning = test ? await tryModel(preset.key, provider, defaultModel, trusted || userId !== '') : undefined;
    // The list is a convenience, and can be fetched again from the settings.
    const models = await fetchProviderModels(provider).catch(() => []);
    if (lifetime.closeRequested) throw new Error(t('web.desktopLoginRequired'));

    updateConfig(paths.config, (content) => {
      objectAt(content, 'llm', 'providers')[preset.key] = { ...provider, ...(models.length > 0 && { models }) };
      objectAt(content, 'llm').defaultModel = defaultModel;
    });
    desktopProfile?.activate({ userId, baseURL: provider.baseURL, apiKey });
    settings.reloadServerConfig();
    if (desktopProfile) account.scheduleDesktopAccountRestart();
    broadcastState();
    await account.refreshKessamAccount();
    return { ok: true, ...configView(core), defaultModel, warning };
  }

  return async function applyLlmSetup(request) {
    if (desktopProfile && (busy || !settings.signedOut)) return { ok: false, error: t('web.desktopLogoutFirst') };
    busy = true;
    try {
      return await setUp(request);
    } catch (error) {
      return { ok: false, error: errorMessage(error) };
    } finally {
      busy = false;
    }
  };
}

function setupProbeWarning(t: Translate, { timedOut, status, message }: ProbeFailure): string {
  if (timedOut) return t('web.setupProbeTimeout');
  if (status === 402) return t('web.setupProbeInsufficientBalance');
  const [firstLine = ''] = message.trim().split('\n');
  return t('web.setupProbeFailed', { message: firstLine.replace(/^\u26a0\ufe0f/, '').trim() });
}

/*
 * Sets a session's model and the reasoning effort of a model, serves the stored catalog, refreshes
 * the providers' model lists and tries a model out. Choosing a model affects one session, while
 * efforts and refreshed lists are saved, after which the settings are reloaded. On the desktop
 * host, the lists of the account's own providers are kept in its profile instead of the shared
 * file.
 */
import { errorMessage } from '../../../common/errors.ts';
import { asText, asTrimmed } from '../../../common/json.ts';
import { WS_OPS } from '../../../common/protocol/names.ts';
import type { ModelTest } from '../../../common/protocol/payloads/model.ts';
import { preview } from '../../../common/shorten.ts';
import { saveProviderModels, setConfigValue } from '../../../platform/foundation/config/store.ts';
import { modelReasoningMap } from '../../../platform/llm/catalog/lookups.ts';
import { refreshProviderModels } from '../../../platform/llm/catalog/refresh.ts';
import { loadModelCatalog } from '../../../platform/llm/catalog/store.ts';
import { createLLM } from '../../../platform/llm/client.ts';
import { mergeThinkingEffort, validateModelEffort } from '../../../platform/llm/reasoning.ts';
import { probeModel } from '../account/model-probe.ts';
import { Refusal, type OpHandlers } from '../bus/dispatch.ts';
import type { Core } from '../core.ts';
import type { Sessions } from '../sessions/sessions.ts';

const REPLY_PREVIEW_LENGTH = 80;

/** Choosing models, listing them and trying them out. */
export function modelOps(
  { bus, settings, paths, logger, desktopProfile }: Core,
  { slots, views }: Sessions,
): OpHandlers {
  const { t } = settings;

  // Reports failures of the probe as a value with the time taken; an empty name is turned down
  // before any call and has no time.
  async function testModel(model: string): Promise<ModelTest> {
    if (!model) return { ok: false, error: t('web.modelEmpty') };
    const start = Date.now();
    // A new client is made from the current settings for each test, so a key or address changed
    // just before is used.
    const probe = await probeModel(createLLM(settings.config, logger, { paths }), model, t);
    const ms = Date.now() - start;
    // A short extract is enough to show that the model answered.
    if (probe.ok) return { ok: true, ms, reply: preview(probe.reply, REPLY_PREVIEW_LENGTH) };
    return { ok: false, ms, error: probe.timedOut ? t('web.modelTestTimeout') : probe.message };
  }

  function storeModels(provider: string, models: string[]): void {
    // `hasOwn` keeps an inherited name such as `constructor` from passing as one of the account's
    // providers. The models of a provider `test` are stored under `llm.providers.test.models`.
    if (desktopProfile && Object.hasOwn(desktopProfile.ownProviders(), provider)) {
      desktopProfile.setOwnLlmValue(`llm.providers.${provider}.models`, models);
    } else {
      saveProviderModels(paths.config, provider, models);
    }
  }

  return {
    [WS_OPS.setModel](conn, msg) {
      try {
        const slot = slots.require(msg.sid);
        const model = slot.harness.setModel(asText(msg.model));
        // The asking connection gets its reply before the session's new state is broadcast.
        bus.reply(conn, msg, { e: 'model_set', sid: slot.sid, model });
        views.broadcastSessionState(slot);
      } catch (error) {
        // Without `sid`, so that it is not shown a second time in the session's stream.
        bus.sendError(conn, undefined, errorMessage(error), msg.reqId);
      }
    },

    [WS_OPS.setModelEffort](conn, msg) {
      const model = asTrimmed(msg.model);
      const effort = asTrimmed(msg.effort);
      // Checked against the cached reasoning data before anything is written, so a refused effort
      // leaves the configuration as it was.
      const verdict = validateModelEffort(model, effort, modelReasoningMap(paths.cache));
      if (!verdict.ok) {
        if (verdict.error === 'unsupported') throw new Refusal(t('web.modelEffortUnsupported'));
        throw new Refusal(t('web.modelEffortInvalid', { effort, allowed: verdict.allowed.join(', ') }));
      }
      // One key holds the efforts, so the new one is merged into the current value and the result
      // is written back whole.
      const efforts = mergeThinkingEffort(settings.config.agent.thinkingEffort, model, effort);
      setConfigValue(paths.config, 'agent.thinkingEffort', efforts);
      settings.reloadServerConfig();
      bus.reply(conn, msg, { e: 'model_effort_set', model, effort });
    },

    [WS_OPS.modelCatalog](conn, msg) {
      // Before a catalog has been stored, the reply holds no providers and an empty time.
      const { providers = {}, updatedAt = '' } = loadModelCatalog(paths.cache) ?? {};
      bus.reply(conn, msg, { e: 'model_catalog', providers, updatedAt });
    },

    async [WS_OPS.modelsRefresh](conn, msg) {
      const { changed, byProvider, errors } = await refreshProviderModels(settings.config, { cacheRoot: paths.cache });
      // All lists are stored first and the settings reloaded once after them; without the reload
      // the new models would not be in the running settings.
      for (const [provider, models] of Object.entries(byProvider)) storeModels(provider, models);
      settings.reloadServerConfig();
      bus.reply(conn, msg, { e: 'models_refreshed', changed, errors });
    },

    async [WS_OPS.modelTest](conn, msg) {
      // Trimmed here, so that a name of spaces alone counts as empty in `testModel`.
      const model = asTrimmed(msg.model);
      bus.reply(conn, msg, { e: 'model_test', model, ...(await testModel(model)) });
    },
  };
}

/*
 * Lets the user change the session's model, by a query or from a numbered list. A query that
 * resolves to one model switches at once, and otherwise the user picks among the matches. Without
 * a query, the known models are shown first, then the providers are asked for fresh lists, and the
 * answer is read against the newest one. Both ways end in `switchModel`, which reports the outcome
 * itself.
 */
import { errorMessage } from '../../../common/errors.ts';
import { saveProviderModels } from '../../../platform/foundation/config/store.ts';
import { refreshProviderModels } from '../../../platform/llm/catalog/refresh.ts';
import { availableModels, resolveModelTarget, searchModels } from '../../../platform/llm/catalog/selection.ts';
import type { AgentHarness } from '../../../runtime/harness/contract.ts';
import { chosen, numbered } from '../text/rows.ts';
import type { ChatUi } from './chat-ui.ts';
import { pick } from './pickers.ts';

const modelsOf = ({ config, model, paths }: AgentHarness) => availableModels(config, model, paths.cache);

/** Switches the session to the model that `query` names; without one, offers all that the providers have. */
export async function modelCommand(harness: AgentHarness, ui: ChatUi, query: string): Promise<void> {
  if (!query) return modelPicker(harness, ui);
  const { t, say } = ui;
  const models = modelsOf(harness);
  const matches = searchModels(models, query);

  function chooseModel(): Promise<string | undefined> {
    const count = matches.length;
    say(t('cli.modelMatched', { count }), ...numbered(matches, matches.indexOf(harness.model)));
    return pick(matches, t('cli.chooseModel', { count }), ui);
  }

  const target = resolveModelTarget(models, query) || (await chooseModel());
  // Reached with a target, a failed switch goes on to the next line; no choice or a successful
  // switch ends here.
  if (!target || switchModel(harness, ui, target)) return;
  if (matches.length === 0 && models.length > 0) say(t('cli.searchableModels'), ...models.map((id) => `- ${id}`));
}

async function modelPicker(harness: AgentHarness, ui: ChatUi): Promise<void> {
  const { t, say } = ui;
  let models = modelsOf(harness);
  // Reads `models` when it is called, so after a refresh it prints the new list, not the one from
  // the start.
  const printModelList = (title: string) => say(title, ...numbered(models, models.indexOf(harness.model)));

  say(t('cli.currentModel', { model: harness.model }));
  if (models.length > 0) printModelList(t('cli.modelListTitle'));
  // The second list appears only if something changed; otherwise the numbers printed above still
  // hold.
  if (await refreshModels(harness, ui)) {
    models = modelsOf(harness);
    printModelList(t('cli.modelListUpdated'));
  }
  if (models.length === 0) return;

  const answer = await ui.askInline(t('cli.chooseModelSwitch', { count: models.length }));
  // Text that is no valid number is taken as a model id, so a model outside the list can be named
  // too.
  const target = chosen(models, answer) ?? answer;
  if (target && target !== harness.model) switchModel(harness, ui, target);
}

/** Asks every provider for its models, and says whether any list has changed. */
async function refreshModels({ config, paths }: AgentHarness, { t, say }: ChatUi): Promise<boolean> {
  say(t('cli.modelRefreshing'));
  const { changed, byProvider, errors } = await refreshProviderModels(config, { cacheRoot: paths.cache });
  for (const [name, message] of Object.entries(errors)) say(t('cli.modelFetchFailed', { name, message }));
  // Each list goes both into the live configuration, which `modelsOf` reads next, and into the
  // saved one. A provider that failed does not keep the others from being stored.
  for (const [name, models] of Object.entries(byProvider)) {
    const provider = config.llm.providers[name];
    if (provider) provider.models = models;
    saveProviderModels(paths.config, name, models);
  }
  return changed;
}

function switchModel(harness: AgentHarness, { t, say, complain }: ChatUi, id: string): boolean {
  try {
    // Reports the name that `setModel` returns, which need not be spelled as `id` was.
    say(t('cli.modelChanged', { model: harness.setModel(id) }));
    return true;
  } catch (error) {
    complain(t('cli.modelSwitchFailed', { message: errorMessage(error) }));
    return false;
  }
}

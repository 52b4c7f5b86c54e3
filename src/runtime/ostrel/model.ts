/*
 * Shows, lists and switches the model. Fixed words are handled first, and whatever remains is
 * taken as a query for a model, either for the session or, after `default`, for the stored
 * default. Both ways share `switchTo`, which resolves the query and applies the result.
 */
import { fail, ok, type ToolResult } from '../../agent/tools/result.ts';
import { errorMessage } from '../../common/errors.ts';
import { availableModels, resolveModelTarget, searchModels } from '../../platform/llm/catalog/selection.ts';
import type { Command } from './runtime.ts';

export const model: Command = ({ harness }, argument) => {
  const { t } = harness.i18n;
  const models = availableModels(harness.config, harness.model);
  const listed = models.map((id) => `- ${id}`).join('\n');

  function switchTo(query: string, apply: (id: string) => string): ToolResult {
    const target = resolveModelTarget(models, query);
    // An unresolved query changes nothing and is no failure: the numbered matches let the model
    // ask again more exactly.
    if (!target) {
      const matches = searchModels(models, query).map((id, index) => `${index + 1}. ${id}`);
      return ok(t('ostrel.modelMatches', { count: matches.length, models: matches.join('\n') }));
    }
    try {
      return ok(apply(target));
    } catch (error) {
      // With no models to list, `listed` is empty and so is `choices`, which leaves the bare error
      // message.
      const choices = listed && `\n${t('ostrel.availableModels', { models: listed })}`;
      return fail(t('ostrel.modelSwitchFailed', { message: errorMessage(error) }) + choices);
    }
  }

  if (!argument) return ok(t('ostrel.currentModel', { model: harness.model }));
  if (argument === 'list' || argument === 'ls') {
    return ok(t('ostrel.modelList', { count: models.length, current: harness.model, models: listed }));
  }
  // Has to precede the general case, which would search for a model called "default".
  if (argument === 'default') return fail(t('ostrel.modelDefaultUsage'));

  const [, newDefault] = /^default (.+)$/.exec(argument) ?? [];
  if (newDefault) {
    return switchTo(newDefault, (id) => t('ostrel.modelChangedDefault', { model: harness.setDefaultModel(id).model }));
  }
  const { defaultModel } = harness.config.llm;
  return switchTo(argument, (id) => t('ostrel.modelChangedSessionOnly', { model: harness.setModel(id), defaultModel }));
};

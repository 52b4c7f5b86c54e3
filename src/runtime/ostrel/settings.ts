/*
 * Reads and changes the settings that a model may touch, and refuses those that need the user. A
 * change is tested first, then written to the configuration file, then brought into force by a
 * forced reload. Answers are translated after that work, because the change may have been one of
 * language. Failures come back as `fail` results that say which stage went wrong: the test, the
 * writing or the reload.
 */
import { fail, ok, type ToolResult } from '../../agent/tools/result.ts';
import { errorMessage } from '../../common/errors.ts';
import { asText, parseJson } from '../../common/json.ts';
import { isSupportedLanguageSetting } from '../../common/language.ts';
import { integerFrom, isBoolean } from '../../platform/foundation/config/checks/rules.ts';
import { redactSecrets } from '../../platform/foundation/config/redact.ts';
import { setConfigValue } from '../../platform/foundation/config/store.ts';
import { languageVars } from '../../platform/foundation/i18n/i18n.ts';
import type { AgentHarness } from '../harness/contract.ts';
import { MODEL_CONFIG_KEYS } from './command-line.ts';
import type { Command } from './runtime.ts';

export const language: Command = ({ harness }, setting) => {
  if (!setting) return ok(harness.i18n.t('ostrel.languageCurrent', languageVars(harness.i18n)));
  try {
    // The answer uses the `i18n` that this call returns, so a change from English to Chinese is
    // confirmed in Chinese.
    const i18n = harness.setLanguage(setting);
    return ok(i18n.t('ostrel.languageChanged', languageVars(i18n)));
  } catch (error) {
    return fail(errorMessage(error));
  }
};

export const reload: Command = ({ harness }) => {
  const { error, reloaded } = harness.reloadConfig({ force: true });
  // Taken after the reload, since the file just read may name another language.
  const { t } = harness.i18n;
  if (error) return fail(t('ostrel.reloadFailed', { error }));
  return ok(reloaded ? t('ostrel.reloadDone', { model: harness.model }) : t('ostrel.reloadUnchanged'));
};

/** The model may give full access up, but only the user can grant it. */
export const autoRun: Command = ({ harness }, argument) => {
  const { t } = harness.i18n;
  // Only the exact word `off` goes through. An empty argument or `on` is told that the user must
  // do it; anything else, such as `offf`, gets the usage.
  if (argument !== 'off')
    return fail(t(!argument || argument === 'on' ? 'ostrel.accessRequiresUser' : 'ostrel.autoRunUsage'));
  harness.setAccessMode('default');
  return ok(t('ostrel.autoRunDisabled'));
};

export const config: Command = ({ harness }, argument) => {
  const { t } = harness.i18n;
  // Redacted whole before anything is looked up: what is secret follows from where it stands in the tree.
  const shown = redactSecrets(harness.config);
  if (!argument)
    return ok(t('ostrel.configCurrent', { path: harness.paths.config, config: JSON.stringify(shown, null, 2) }));

  // `\S+` allows one key only: `get a b` does not match, falls through to the `set` pattern, fails
  // there too and ends in the usage.
  const [, wanted] = /^get (\S+)$/.exec(argument) ?? [];
  if (wanted) {
    const value = getConfigPath(shown, wanted);
    if (value === undefined) return ok(t('ostrel.configGetMissing', { key: wanted }));
    return ok(t('ostrel.configGetValue', { key: wanted, value: JSON.stringify(value, null, 2) }));
  }

  // The value is the whole rest of the line, blanks included. For `set ui.stream false` the key is
  // `ui.stream` and the text is `false`.
  const [, key, text] = /^set (\S+) (.+)$/.exec(argument) ?? [];
  if (!key || !text) return fail(t('ostrel.configUsage'));
  if (key === 'model') return fail(t('ostrel.configInvalidModelKey'));
  if (!MODEL_CONFIG_KEYS.includes(key)) return fail(t('ostrel.configRequiresUser', { key }));
  const parsed = parseJson(text);
  // Text that parses as JSON is stored with its type, so `false` becomes a boolean and `20` a
  // number. `zh-CN` is no JSON and stays a string, without needing quotes.
  return setSetting(harness, key, parsed === undefined ? text : parsed);
};

/** With no number of steps in one turn, for instance, the agent would never answer again. */
const SETTING_TESTS = [
  { key: 'ui.language', test: isSupportedLanguageSetting, message: 'config.errors.languageInvalid' },
  { key: 'ui.stream', test: isBoolean, message: 'config.errors.uiStreamInvalid' },
  { key: 'agent.maxIterations', test: integerFrom(1), message: 'config.errors.agentMaxIterationsInvalid' },
] as const;

/**
 * A key that has no entry in the tests goes on unchecked. The default model takes its own path
 * through the harness; other keys are saved and reloaded.
 */
function setSetting(harness: AgentHarness, key: string, value: unknown): ToolResult {
  const wrong = SETTING_TESTS.find((setting) => setting.key === key && !setting.test(value));
  if (wrong) return fail(harness.i18n.t(wrong.message));
  return writing(harness, () => {
    if (key === 'llm.defaultModel') {
      const { model } = harness.setDefaultModel(asText(value || '').trim());
      return ok(harness.i18n.t('ostrel.modelChangedDefault', { model }));
    }
    const error = saveAndReload(harness, key, value);
    const { t } = harness.i18n;
    if (error) return fail(t('ostrel.configSetReloadFailed', { key, error }));
    return ok(t('ostrel.configSetDone', { key, value: JSON.stringify(value) }));
  });
}

/** The answer of `write`, or the one that says why the configuration could not be written. */
export function writing(harness: AgentHarness, write: () => ToolResult): ToolResult {
  try {
    return write();
  } catch (error) {
    return fail(harness.i18n.t('ostrel.configSetFailed', { message: errorMessage(error) }));
  }
}

/** Gives the reload's error, if it has one; the value then stands in the file but is not in force. */
export function saveAndReload(harness: AgentHarness, key: string, value: unknown): string | undefined {
  // The order matters: the reload reads the file, so the value must be in it by then. A failed
  // write throws before any reload, and `writing` turns that into an answer.
  setConfigValue(harness.paths.config, key, value);
  return harness.reloadConfig({ force: true }).error;
}

/**
 * Walks the tree one key at a time and gives undefined as soon as a step fails. Only own
 * properties count, so `constructor` is not found. Empty parts are dropped: `ui.stream.` reads the
 * same as `ui.stream`, while `.` alone leaves no keys and gives undefined, not the whole tree.
 */
function getConfigPath(tree: object, keyPath: string): unknown {
  const keys = keyPath.split('.').filter(Boolean);
  const step = (node: unknown, key: string): unknown =>
    typeof node === 'object' && node !== null && Object.hasOwn(node, key) ? Reflect.get(node, key) : undefined;
  return keys.length > 0 ? keys.reduce(step, tree) : undefined;
}

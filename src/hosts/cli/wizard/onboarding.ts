import { isAbortError } from '../../../common/errors.ts';
import type { Language } from '../../../common/language.ts';
import { c } from '../../../platform/foundation/colors.ts';
import { objectAt, saveUiLanguage, updateConfig } from '../../../platform/foundation/config/store.ts';
import { createI18n, type I18n } from '../../../platform/foundation/i18n/i18n.ts';
import type { Paths } from '../../../platform/foundation/paths.ts';
import { openExternalUrl } from '../../../platform/foundation/system-open.ts';
import { fetchProviderModels } from '../../../platform/llm/catalog/listing.ts';
import { numbered } from '../text/rows.ts';
import type { Dialogue } from './dialogue.ts';
import {
  chooseModel,
  type FetchModels,
  listModels,
  proveSetup,
  type TestChat,
  testProviderChat,
} from './model-steps.ts';
import { askApiKey, chooseBaseURL, chooseProvider, type OpenBrowser } from './provider-steps.ts';
import { openQuestions, type Questions } from './questions.ts';

interface OnboardingOptions {
  paths: Pick<Paths, 'config' | 'cache'>;
  /** Used only until a language has been chosen. */
  i18n: I18n;
  questions?: Questions;
  fetchModels?: FetchModels;
  testChat?: TestChat;
  openBrowser?: OpenBrowser;
}

export type OnboardingResult = { saved: true; model: string } | { saved: false; cancelled: true };

/** Sets up a model provider by question and answer. A cancelled wizard has saved nothing but the language. */
export async function runOnboarding({
  paths,
  i18n,
  questions = openQuestions(),
  fetchModels = fetchProviderModels,
  testChat = testProviderChat,
  openBrowser = openExternalUrl,
}: OnboardingOptions): Promise<OnboardingResult> {
  const dialogue: Dialogue = {
    t: i18n.t,
    ask: async (question, options) => (await questions.ask(question, options)).trim(),
    say: (...lines) => questions.write(`${lines.join('\n')}\n`),
    signal: questions.signal,
  };
  try {
    const language = await chooseLanguage(dialogue);
    saveUiLanguage(paths.config, language);
    dialogue.t = createI18n(language).t;
    return { saved: true, model: await setUpProvider(dialogue, { paths, fetchModels, testChat, openBrowser }) };
  } catch (error) {
    if (!isAbortError(error)) throw error;
    dialogue.say('', c.yellow(dialogue.t('index.onboarding.cancelled')));
    return { saved: false, cancelled: true };
  } finally {
    questions.close();
  }
}

async function chooseLanguage({ ask, say }: Dialogue): Promise<Language> {
  say('请选择语言 / Choose language:', ...numbered(['简体中文', 'English']));
  return /^(?:2$|en)/i.test(await ask('语言 / Language [1]: ')) ? 'en' : 'zh-CN';
}

async function setUpProvider(
  dialogue: Dialogue,
  {
    paths,
    fetchModels,
    testChat,
    openBrowser,
  }: Required<Pick<OnboardingOptions, 'paths' | 'fetchModels' | 'testChat' | 'openBrowser'>>,
): Promise<string> {
  const { t, say, signal } = dialogue;
  say('', c.bold(c.cyan(t('index.onboarding.title'))), c.gray(t('index.onboarding.intro')), '');
  say(t('index.onboarding.steps', { file: paths.config }), '');

  const preset = await chooseProvider(dialogue);
  const baseURL = await chooseBaseURL(preset, dialogue, openBrowser);
  const typed = { type: preset.type, baseURL, apiKey: await askApiKey(dialogue) };
  let models = preset.fetchModels ? await listModels(typed, dialogue, fetchModels) : [];
  const model = await chooseModel(preset, models, dialogue);
  const provider = await proveSetup({ name: preset.key, provider: typed, model, paths }, dialogue, testChat);
  // The settings page and the model picker start from this list.
  if (models.length === 0) models = await listModels(provider, dialogue, fetchModels);

  signal.throwIfAborted();
  const defaultModel = `${preset.key}/${model}`;
  const file = updateConfig(paths.config, (content) => {
    objectAt(content, 'llm', 'providers')[preset.key] = { ...provider, ...(models.length > 0 && { models }) };
    objectAt(content, 'llm').defaultModel = defaultModel;
  });
  say('', c.green(t('index.onboarding.saved', { file })), t('index.onboarding.done'), '');
  return defaultModel;
}

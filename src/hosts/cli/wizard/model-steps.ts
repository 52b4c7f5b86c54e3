import { errorMessage } from '../../../common/errors.ts';
import { userMessage } from '../../../common/message/record.ts';
import { preview } from '../../../common/shorten.ts';
import { c } from '../../../platform/foundation/colors.ts';
import type { ProviderPreset } from '../../../platform/foundation/gateway-preset.ts';
import { NullLogger } from '../../../platform/foundation/log/logger.ts';
import type { Paths } from '../../../platform/foundation/paths.ts';
import { createLLM } from '../../../platform/llm/client.ts';
import { resolveApiKey } from '../../../platform/llm/http.ts';
import { chosen, numbered } from '../text/rows.ts';
import { plainText } from '../text/sanitize.ts';
import type { Dialogue } from './dialogue.ts';

const MODELS_SHOWN = 10;
const REPLY_CHARS = 120;

export interface Provider {
  type: ProviderPreset['type'];
  baseURL: string;
  /** As typed: a key, or `env:NAME`. */
  apiKey: string;
}

export type FetchModels = (provider: Provider, options: { signal: AbortSignal }) => Promise<string[]>;

interface Trial {
  name: string;
  provider: Provider;
  model: string;
  /** A stored catalogue may name the protocol that the model needs. */
  paths: Pick<Paths, 'cache'>;
}

/** Sends the greeting to the model and gives its answer. The provider's key is resolved. */
export type TestChat = (
  trial: Trial & { greeting: string },
  dialogue: Pick<Dialogue, 't' | 'signal'>,
) => Promise<string>;

const withKeyResolved = (provider: Provider): Provider => ({ ...provider, apiKey: resolveApiKey(provider.apiKey) });

/** The provider's models; none when it cannot be asked, which does not stop the wizard. */
export async function listModels(
  provider: Provider,
  { t, say, signal }: Dialogue,
  fetchModels: FetchModels,
): Promise<string[]> {
  say(c.gray(t('index.onboarding.fetchingModels')));
  try {
    return await fetchModels(withKeyResolved(provider), { signal });
  } catch (error) {
    signal.throwIfAborted();
    say(c.yellow(t('index.onboarding.fetchModelsFailed', { message: plainText(errorMessage(error)) })));
    return [];
  }
}

export async function chooseModel(
  preset: ProviderPreset,
  models: string[],
  { t, ask, say }: Dialogue,
): Promise<string> {
  let model = preset.defaultModel;
  if (models.length > 0) {
    const shown = models.slice(0, MODELS_SHOWN);
    say(t('index.onboarding.modelsTitle'), ...numbered(shown.map(plainText)));
    const answer = await ask(t('index.onboarding.chooseModel'));
    model = chosen(shown, answer || '1') ?? answer;
  } else if (!preset.fetchModels) {
    model = (await ask(t('index.onboarding.modelPrompt', { model }))) || model;
  }
  while (!model) model = await ask(t('index.onboarding.modelId'));
  return model;
}

/** Tries a chat, and offers another key after each failure. Gives the provider to save, whether it worked or not. */
export async function proveSetup(trial: Trial, dialogue: Dialogue, testChat: TestChat): Promise<Provider> {
  const { t, ask, say, signal } = dialogue;
  const { name, provider, model } = trial;
  say(c.gray(t('index.onboarding.testing', { model: plainText(`${name}/${model}`) })));
  try {
    const resolved = withKeyResolved(provider);
    if (!resolved.apiKey)
      throw new Error(t('index.onboarding.envMissing', { name: provider.apiKey.replace(/^env:/, '') }));
    const greeting = t('index.onboarding.greeting');
    const answer = await testChat({ ...trial, provider: resolved, greeting }, dialogue);
    const reply = preview(plainText(answer), REPLY_CHARS);
    say(c.green(t('index.onboarding.testOk')));
    if (reply) say(c.gray(t('index.onboarding.testReply', { reply })));
    return provider;
  } catch (error) {
    signal.throwIfAborted();
    say(c.red(t('index.onboarding.testFailed', { message: plainText(errorMessage(error)) })));
  }
  const apiKey = await ask(t('index.onboarding.retryKey'), { secret: true });
  return apiKey ? proveSetup({ ...trial, provider: { ...provider, apiKey } }, dialogue, testChat) : provider;
}

export const testProviderChat: TestChat = async ({ name, provider, model, paths, greeting }, { t, signal }) => {
  const llm = createLLM(
    { llm: { defaultModel: `${name}/${model}`, providers: { [name]: provider }, fallback: [] } },
    new NullLogger(),
    { paths },
  );
  const { text, finishReason } = await llm.gather({ messages: [userMessage(greeting)], signal });
  if (!text.trim()) throw new Error(t('llm.noAnswer', { reason: finishReason }));
  return text;
};

import { c } from '../../../platform/foundation/colors.ts';
import {
  KESSAM_PRESET,
  PRESET_PROVIDERS,
  type ProviderPreset,
  wizardURLForApiBase,
} from '../../../platform/foundation/gateway-preset.ts';
import type { MessageKey } from '../../../platform/foundation/i18n/i18n.ts';
import { chosen, numbered } from '../text/rows.ts';
import type { Dialogue } from './dialogue.ts';

export type OpenBrowser = (url: string) => Promise<boolean>;

export async function chooseProvider({ t, ask, say }: Dialogue): Promise<ProviderPreset> {
  const entries = PRESET_PROVIDERS.map(({ key, baseURL, defaultModel }) => {
    const model = t('index.onboarding.defaultModelLabel', {
      model: defaultModel || t('index.onboarding.modelFromApi'),
    });
    return `${t(`index.onboarding.providers.${key}` as MessageKey)}\n${c.gray(`     ${baseURL}  ${model}`)}`;
  });
  say(t('index.onboarding.providersTitle'), ...numbered(entries));

  const answer = await ask(t('index.onboarding.chooseProvider'));
  const preset = chosen(PRESET_PROVIDERS, answer);
  if (answer && !preset) say(c.yellow(t('index.onboarding.invalidChoice')));
  return preset ?? KESSAM_PRESET;
}

export async function chooseBaseURL(
  preset: ProviderPreset,
  dialogue: Dialogue,
  openBrowser: OpenBrowser,
): Promise<string> {
  const { t, ask, say } = dialogue;
  const { baseURL } = preset;
  const isGateway = preset.key === KESSAM_PRESET.key;
  if (isGateway && (await signUp(baseURL, dialogue, openBrowser))) return baseURL;

  const answer = await ask(t('index.onboarding.baseURL', { baseURL }));
  if (isGateway) say(t('index.onboarding.kessamExistingHint'), '');
  return answer || baseURL;
}

/** True when a new user was sent to the gateway's console, to come back with a key. */
async function signUp(baseURL: string, dialogue: Dialogue, openBrowser: OpenBrowser): Promise<boolean> {
  const { t, ask, say } = dialogue;
  const accounts = [t('index.onboarding.kessamAccountNew'), t('index.onboarding.kessamAccountExisting')];
  say('', t('index.onboarding.kessamAccountTitle'), ...numbered(accounts));
  const hasAccount = (await ask(t('index.onboarding.kessamAccountChoose'))) === '2';
  say('');
  if (hasAccount) return false;

  say(c.gray(t('index.onboarding.kessamNewUserApiReady', { baseURL })));
  const url = wizardURLForApiBase(baseURL, { from: 'terminal' });
  if (!url) return false;

  const actions = [t('index.onboarding.kessamWizardJump'), t('index.onboarding.kessamWizardBack')];
  say('', t('index.onboarding.kessamWizardPreview', { url }), ...numbered(actions));
  const goesBack = (await ask(t('index.onboarding.kessamWizardActionChoose'))) === '2';
  say('');
  if (goesBack) return signUp(baseURL, dialogue, openBrowser);

  say(t('index.onboarding.kessamWizardOpening'));
  if (await openBrowser(url)) say(c.green(t('index.onboarding.wizardOpened', { url })));
  else say(c.yellow(t('index.onboarding.wizardOpenFailed', { url })));
  say(t('index.onboarding.kessamPasteKey'), '');
  return true;
}

export async function askApiKey({ t, ask, say }: Dialogue): Promise<string> {
  for (;;) {
    const key = await ask(t('index.onboarding.apiKey'), { secret: true });
    if (key) return key;
    say(c.yellow(t('index.onboarding.apiKeyRequired')));
  }
}

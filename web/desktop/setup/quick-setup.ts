// The first start: one provider and its model, by a pasted key or by logging in to the gateway in the browser.

import { computed, onScopeDispose, reactive, ref, watch } from 'vue';
import { errorMessage } from '../../../src/common/errors.ts';
import { wizardUrlFromApiBase } from '../../../src/common/gateway-links.ts';
import { clip } from '../../../src/common/shorten.ts';
import { splitNoticeText, withoutSign } from '../../chat/turn/notice-text.ts';
import { MESSAGES, t, translate } from '../../core/i18n/translate.ts';
import { request } from '../../core/socket/client.ts';
import { store } from '../../core/store.ts';
import { notify } from '../../services/notices/notify.ts';

/**
 * Compared with the chosen provider's key: only this provider can log in through the browser, and
 * every other one is held to key mode.
 */
export const GATEWAY = 'kessam';

/**
 * Milliseconds that each request may take. The wait for the user in the browser is timed apart
 * from these, in seconds.
 */
const TIMEOUT_MS = { key: 40_000, start: 20_000, cancel: 5000 };
const LOGIN_EXPIRY_S = { least: 60, usual: 600 };
const WARNING_TOAST_MS = 9000;
const REASON_MAX = 300;
/**
 * Shared by every reset, so a login must replace the whole value and never write to its fields.
 */
const NO_LOGIN = { waiting: false, nonce: '', url: '' };

type SetupMode = 'browser' | 'key';

/**
 * The form speaks its own vocabulary; whatever else went wrong is a plain failure, with the words of the model's server
 * if it had any. The server's language need not be this browser's, so a text is recognised in either.
 */
function setupErrorText(detail: string): string {
  // Pairs of name and text from every language, so a message can be traced back to its key
  // whatever language it was written in.
  const known = Object.values(MESSAGES).flatMap((messages) => Object.entries(messages));
  // Only names that begin with 'setup' count, so a text that some other part of the interface
  // happens to share is not taken for a form message. Without a match the empty array leaves the
  // key undefined.
  const [key] = known.find(([name, text]) => name.startsWith('setup') && text === detail.trim()) ?? [];
  if (key) return translate(key);
  const { summary, hasDetails } = splitNoticeText(withoutSign(detail));
  return hasDetails ? `${t('setupFailed')}\n${clip(summary, REASON_MAX)}` : t('setupFailed');
}

/**
 * Holds the form and the course of one login. It must be called within an effect scope, such as a
 * component's setup, because the watchers and the clean-up belong to that scope. Requests go out
 * from here, while the outcome of a browser login comes in through the store.
 */
export function useQuickSetup() {
  const setupForm = reactive({
    mode: 'browser' as SetupMode,
    acceptTerms: false,
    apiKey: '',
    provider: '',
    baseURL: '',
    model: '',
    advanced: false,
  });
  const setupBusy = ref(false);
  const setupError = ref('');
  const setupBrowser = ref(NO_LOGIN);
  let expiryTimer: ReturnType<typeof setTimeout> | undefined;
  /** The login whose result came last: a browser that is signed in already is done before the server says it began. */
  let decided = '';

  const setupPresets = computed(() => store.setup?.presets ?? []);
  const preset = computed(() => setupPresets.value.find(({ key }) => key === setupForm.provider));
  const setupBrowserAvailable = computed(() => setupForm.provider === GATEWAY);
  const setupBrowserMode = computed(() => setupBrowserAvailable.value && setupForm.mode === 'browser');
  // A half-typed address parses to null, and then the site that the server named is shown instead.
  const setupSite = computed(() => URL.parse(setupForm.baseURL.trim())?.host || store.setup?.site);
  const setupWizardURL = computed(() =>
    setupBrowserAvailable.value ? wizardUrlFromApiBase(setupForm.baseURL || preset.value?.baseURL || '') : '',
  );

  // Fills the form as soon as the setup is known. Once a provider stands in the form, later
  // changes of the setup leave the user's entries alone.
  watch(
    () => store.setup,
    (setup) => {
      if (setup && !setupForm.provider) applySetupPreset(setup.defaultKey || setup.presets[0]?.key || '');
    },
    { immediate: true },
  );
  // Each time setup is needed again the terms must be accepted anew, and the gateway's address and
  // model go back to the preset.
  watch(
    () => store.needsSetup,
    (needed) => {
      if (!needed) return;
      setupForm.acceptTerms = false;
      if (setupForm.provider === GATEWAY) applySetupPreset(GATEWAY);
    },
  );
  // Runs at once as well, for a result that came before this form existed. The timer and `decided`
  // must therefore be declared above this line.
  watch(() => store.setupBrowserResult, takeBrowserResult, { immediate: true });
  // Ends the wait on this side only; the server is told nothing.
  onScopeDispose(endWait);

  function applySetupPreset(key: string): void {
    // A key that was pasted for one provider must not be sent to another.
    if (key !== setupForm.provider) setupForm.apiKey = '';
    // Must come before the preset is read, since that is computed from the provider.
    setupForm.provider = key;
    // A key without a preset keeps the address and model already in the form.
    if (!preset.value) return;
    setupForm.baseURL = (key === GATEWAY && store.setup?.kessamJumpBaseURL) || preset.value.baseURL;
    setupForm.model = preset.value.defaultModel;
    // The gateway keeps the mode that was chosen. Either way this call also cancels a waiting
    // login and clears the error.
    setSetupMode(key === GATEWAY ? setupForm.mode : 'key');
  }

  function setSetupMode(mode: SetupMode): void {
    cancelBrowserLogin();
    setupForm.mode = mode;
    setupError.value = '';
  }

  // The order of the tests matters: the terms come first, and while a login is waiting the same
  // action cancels it instead of starting another.
  async function submitSetup(test = true): Promise<void> {
    if (setupBusy.value) return;
    if (store.setup?.desktop && !setupForm.acceptTerms) setupError.value = t('setupTermsRequired');
    else if (setupBrowser.value.waiting) cancelBrowserLogin();
    else if (setupBrowserMode.value) await whileBusy(() => startBrowserLogin(test));
    else if (!setupForm.apiKey.trim()) setupError.value = t('setupKeyRequired');
    else await whileBusy(() => submitKey(test));
  }

  function setSetupError(detail: string): void {
    setupError.value = setupErrorText(detail);
  }

  // Failures of the work end here as the form's error, so the busy flag is always lowered again
  // and the form stays usable.
  async function whileBusy(work: () => Promise<void>): Promise<void> {
    setupBusy.value = true;
    setupError.value = '';
    await work().catch((error: unknown) => setSetupError(errorMessage(error)));
    setupBusy.value = false;
  }

  // Blank fields become undefined rather than empty strings.
  function commonFields(test: boolean) {
    const { acceptTerms, baseURL, model } = setupForm;
    return { acceptTerms, baseURL: baseURL.trim() || undefined, model: model.trim() || undefined, test };
  }

  async function submitKey(test: boolean): Promise<void> {
    const fields = {
      ...commonFields(test),
      apiKey: setupForm.apiKey.trim(),
      provider: setupForm.provider || undefined,
    };
    const result = await request('llm_setup', fields, { timeoutMs: TIMEOUT_MS.key });
    if (!result.ok) throw new Error(result.error);
    // Cleared only after success, so a refused key can still be corrected in the field.
    setupForm.apiKey = '';
    finish();
  }

  async function startBrowserLogin(test: boolean): Promise<void> {
    const login = await request('llm_setup_browser_start', commonFields(test), { timeoutMs: TIMEOUT_MS.start });
    if (!login.ok) {
      // Browser login is not on offer for this reason, so the form turns to the pasted key. The
      // error thrown next is still shown.
      if (login.reason === 'remote') setupForm.mode = 'key';
      throw new Error(login.error);
    }

    // The result overtook this reply and has been dealt with. Waiting now would end in a timeout
    // message after a finished login.
    if (login.nonce === decided) return;
    setupBrowser.value = { waiting: true, nonce: login.nonce, url: login.url };
    // An expiry of 30 seconds is raised to 60, and a missing or zero one becomes 600.
    const seconds = Math.max(LOGIN_EXPIRY_S.least, login.expiresIn || LOGIN_EXPIRY_S.usual);
    expiryTimer = setTimeout(() => {
      endWait();
      setupError.value = t('setupBrowserTimeout');
    }, seconds * 1000);
  }

  function cancelBrowserLogin(): void {
    // Read before the wait ends, since that empties it.
    const { nonce } = setupBrowser.value;
    endWait();
    // A login that the server does not hear the end of expires there by itself.
    if (nonce) request('llm_setup_browser_cancel', { nonce }, { timeoutMs: TIMEOUT_MS.cancel }).catch(() => {});
  }

  function endWait(): void {
    clearTimeout(expiryTimer);
    setupBrowser.value = NO_LOGIN;
  }

  function takeBrowserResult(): void {
    const result = store.setupBrowserResult;
    if (!result) return;
    // Taken out of the store so that it is handled once. The watcher fires again for the null and
    // returns above.
    store.setupBrowserResult = null;
    // A result is dropped only when both nonces are known and differ. With no login waiting it is
    // accepted, which covers one that arrives before the start request is answered.
    if (result.nonce && setupBrowser.value.nonce && result.nonce !== setupBrowser.value.nonce) return;
    decided = result.nonce ?? '';
    endWait();
    if (result.ok) finish(result.warning);
    else setSetupError(result.error);
  }

  return {
    setupForm,
    setupBusy,
    setupError,
    setupBrowser,
    setupPresets,
    preset,
    setupBrowserAvailable,
    setupBrowserMode,
    setupSite,
    setupWizardURL,
    applySetupPreset,
    setSetupMode,
    submitSetup,
  };
}

/** The desktop host restarts its server after a login, and the overlay stays until that server reports. */
function finish(warning = ''): void {
  store.needsSetup = store.setup?.desktop === true;
  if (warning) notify(t('setupDoneWarning'), warning, { type: 'warn', timeout: WARNING_TOAST_MS });
  else notify(t('setupDone'), '', { type: 'success' });
}

export type QuickSetupState = ReturnType<typeof useQuickSetup>;

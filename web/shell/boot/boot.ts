/*
 * Starts the desktop page: core and services first, then the Vue tree, then the connection, whose
 * state event decides the first window. If no state comes in time, a timer shows the desktop and
 * asks over HTTP instead. Both routes end in `finishBoot`, and `phase` keeps them from deciding
 * twice. An error that leaves the desktop empty brings up the recovery page; one that strikes a
 * rendered desktop becomes a notice.
 */
import { createApp } from 'vue';
import { errorMessage } from '../../../src/common/errors.ts';
import { tendUnsent } from '../../chat/conversation/unattended.ts';
import { BOOT_VERIFY } from '../../core/boot-params.ts';
import { bus } from '../../core/bus.ts';
import { t } from '../../core/i18n/translate.ts';
import { browserLanguage } from '../../core/platform.ts';
import { stayConnected } from '../../core/socket/connection.ts';
import { hasReceivedState } from '../../core/socket/server-state.ts';
import { startCore } from '../../core/start.ts';
import { store } from '../../core/store.ts';
import { applyAccountSnapshot } from '../../desktop/account/account.ts';
import { applyAppearance } from '../../desktop/appearance/appearance.ts';
import { announceWaitingChats } from '../../desktop/notices/waiting-chats.ts';
import { scheduleSaveWindowLayout } from '../../desktop/prefs/window-layout.ts';
import { desktopCheckUpdate } from '../../desktop/support/update.ts';
import { osConfirm } from '../../services/dialogs/dialogs.ts';
import { notify } from '../../services/notices/notify.ts';
import { startServices } from '../../services/start.ts';
import { osStorage } from '../../services/storage.ts';
import { adoptPageSheets } from '../../services/styles/app-sheets.ts';
import { serveVerification } from '../../services/verify/serve.ts';
import { registerPlatformComponents } from '../app-host/platform-components.ts';
import { buildAppErrorPrompt } from '../app-host/repair-request.ts';
import { fetchBootState, migrateOnboardingMark, openFirstWindow } from './first-window.ts';
import { recoveryPage } from './recovery-page.ts';
import ShellRoot from './ShellRoot.vue';

const STATE_PATIENCE_MS = 4000;
const UPDATE_CHECK_DELAY_MS = 3000;

declare global {
  /** Set when the boot mask goes. A verification driver waits for it. */
  var __ostrelBooted: boolean | undefined;
}

/** "loading" lasts until the first window has been decided on, which a pending set-up can put off. */
let phase: 'loading' | 'booted' | 'failed' = 'loading';

export function boot(): void {
  startCore({ notify, confirm: osConfirm, osStorage, applyAccountSnapshot, applyAppearance, scheduleSaveWindowLayout });
  startServices();
  serveVerification(buildAppErrorPrompt);
  // A page that only checks an app has no business with the user's chats.
  if (!BOOT_VERIFY) {
    tendUnsent();
    announceWaitingChats();
  }
  migrateOnboardingMark();
  // Not awaited, so mounting does not wait for the sheets.
  void adoptPageSheets();
  mountDesktop();
  stayConnected();

  // Stays subscribed: while set-up is pending each new state tries again, and once `phase` has
  // moved on the handler returns at once.
  bus.on('ev:state', finishBoot);
  setTimeout(() => void bootWithoutState(), STATE_PATIENCE_MS);
  checkForUpdateOnce();
  announceNewApps();
}

function mountDesktop(): void {
  try {
    const app = createApp(ShellRoot);
    registerPlatformComponents(app);
    // Has to be set before `mount`, because Vue hands errors from the first render to this
    // handler. The catch below gets what is thrown outside it, such as by the registration.
    app.config.errorHandler = (error, _instance, info) => onDesktopError(error, info);
    app.mount('#os');
  } catch (error) {
    renderBootFailure(error);
  }
}

function onDesktopError(error: unknown, info: string): void {
  console.error('[ostrelos] desktop error:', info, error);
  // The selector matches elements only, so a comment node that Vue leaves for a failed render
  // still counts as an empty desktop.
  if (phase !== 'booted' && !document.querySelector('#os > *')) return renderBootFailure(error);
  const title = browserLanguage() === 'zh-CN' ? '桌面组件出错' : 'Desktop component error';
  notify(title, errorMessage(error), { type: 'error' });
}

function renderBootFailure(error: unknown): void {
  // The first failure wins; another would append a second recovery page.
  if (phase === 'failed') return;
  phase = 'failed';
  console.error('[ostrelos] desktop boot failed:', error);
  hideBootMask();
  document.querySelector('#os')?.replaceChildren();
  document.body.append(recoveryPage(error));
}

function hideBootMask(): void {
  document.querySelector('#boot')?.classList.add('done');
}

function showDesktop(): void {
  hideBootMask();
  globalThis.__ostrelBooted = true;
}

function finishBoot(): void {
  if (phase !== 'loading') return;
  showDesktop();
  // When it is too early to decide, `phase` stays "loading" and the next state event comes back
  // here.
  if (openFirstWindow()) phase = 'booted';
}

async function bootWithoutState(): Promise<void> {
  if (phase !== 'loading') return;
  // Comes before the request, so that a slow answer does not keep the mask up. `finishBoot`
  // repeats the call, which changes nothing.
  showDesktop();
  if (!hasReceivedState() && !BOOT_VERIFY) await fetchBootState();
  // Checks `phase` again, since a state event may have opened the first window during the wait.
  finishBoot();
}

function checkForUpdateOnce(): void {
  const stop = bus.on('ev:state', () => {
    // States without a desktop set-up are passed over. The first one with it ends the
    // subscription, so later states start no further check.
    if (BOOT_VERIFY || !store.setup?.desktop) return;
    stop();
    setTimeout(() => void desktopCheckUpdate({ startup: true }), UPDATE_CHECK_DELAY_MS);
  });
}

/** Typically the agent has just built one in a conversation. */
function announceNewApps(): void {
  // Null until the first list arrives. That list only sets the baseline, or each page load would
  // announce the apps already installed.
  let lastAppNames: string | null = null;
  bus.on('ev:apps', ({ apps }) => {
    const names = apps.map((app) => app.name).join(',');
    if (lastAppNames !== null && names.length > lastAppNames.length) notify(t('appCreatedHint'));
    lastAppNames = names;
  });
}

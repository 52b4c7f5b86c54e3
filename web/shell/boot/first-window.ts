import { SYSTEM_OS_IDS } from '../../../src/common/app-list.ts';
import type { ServerState } from '../../../src/common/protocol/payloads/state.ts';
import { buildVoiceChatGuide } from '../../chat/entry/guides.ts';
import { apiUrl } from '../../core/api-url.ts';
import { applyAppsUpdate } from '../../core/apps/app-list.ts';
import { BOOT_APP, BOOT_VERIFY } from '../../core/boot-params.ts';
import { hasReceivedState } from '../../core/socket/server-state.ts';
import { findApp, store } from '../../core/store.ts';
import { openWindow } from '../../core/windows/open.ts';
import { restoreWindowLayout } from '../../desktop/prefs/window-layout.ts';
import { voiceHotkeyLabel, voiceHotkeyName } from '../../services/voice/hotkey.ts';
import { bootAppResolve, shouldDeferBootOpen } from './boot-gate.ts';

const BOOT_ONBOARDED_KEY = 'vovazore.onboarded';
const OLD_ONBOARDED_KEY = 'ostrel.os.onboarded';
const FEATURE_TOUR = 'ostrel-demo-app';

/** Spares users of earlier versions the welcome tour. */
export function migrateOnboardingMark(): void {
  if (localStorage.getItem(OLD_ONBOARDED_KEY) === null) return;
  if (!isOnboarded()) markOnboarded();
  localStorage.removeItem(OLD_ONBOARDED_KEY);
}

/** Opens whatever the page begins with. False means that it is too early to say, and a later state must decide. */
export function openFirstWindow(): boolean {
  if (BOOT_VERIFY) return true;
  if (store.needsSetup) return false;

  const linked = bootAppResolve(BOOT_APP, store.apps);
  if (linked) {
    markOnboarded();
    openWindow(linked);
    return true;
  }
  if (store.windows.length > 0) return true;

  // An installation may come without the tour, which a list that has arrived without it tells.
  const tourIsAbsent = store.apps.length > 0 && !findApp(FEATURE_TOUR);
  const bootApp = store.restoreWindows || isOnboarded() || tourIsAbsent ? 'chat' : FEATURE_TOUR;
  if (shouldDeferBootOpen({ needsSetup: store.needsSetup, apps: store.apps, bootApp, systemIds: SYSTEM_OS_IDS })) {
    return false;
  }

  if (store.restoreWindows) {
    void restoreWindowLayout();
  } else if (bootApp === FEATURE_TOUR) {
    markOnboarded();
    openWindow(FEATURE_TOUR);
  } else {
    openWindow('chat', { guide: buildVoiceChatGuide(voiceHotkeyLabel(voiceHotkeyName())) });
  }
  return true;
}

/** For when the socket is blocked or slow: asks over HTTP for what decides the first window. */
export async function fetchBootState(): Promise<void> {
  try {
    const response = await fetch(apiUrl('/api/state'));
    const state: Partial<ServerState> = response.ok ? await response.json() : {};
    if (hasReceivedState()) return;
    store.restoreWindows = state.restoreWindows ?? store.restoreWindows;
    store.needsSetup = state.needsSetup ?? store.needsSetup;
    if (Array.isArray(state.apps)) applyAppsUpdate(state.apps);
  } catch {
    // Offline, the defaults decide.
  }
}

function isOnboarded(): boolean {
  return localStorage.getItem(BOOT_ONBOARDED_KEY) !== null;
}

function markOnboarded(): void {
  localStorage.setItem(BOOT_ONBOARDED_KEY, '1');
}

/*
 * Gathers functions and values from the suite's modules in one object, which exists from import on
 * but becomes the global MO only when startSuite runs. The member changed is added by its property
 * descriptor, so that an accessor would stay an accessor. With a desktop program, startSuite also
 * listens for that program's window events, which close the window, run a command or pass on news
 * of the recent list.
 */
import { chinese } from '../chinese/chinese.ts';
import type { Suite } from '../contract.ts';
import { exposed } from '../core/replaceable.ts';
import { adapter } from '../embedding/adapter.ts';
import { about, licencesUrl, showLicenses } from '../ui/about.ts';
import { exec } from '../ui/commands.ts';
import { accept, appFor, APPS, appUrl, baseUrl, extensionOf, setIcon } from './apps.ts';
import { attach, launch, openRecent, templates } from './attach.ts';
import { attachedApp } from './attached.ts';
import { newDialog } from './gallery.ts';
import { languageOf, settingsOf } from './head.ts';
import { host } from './host.ts';
import { i18n, N, t } from './i18n.ts';
import { localFonts } from './local-fonts.ts';
import { look, startLook } from './look.ts';
import {
  busyDialog,
  elsewhere,
  exit,
  go,
  made,
  offersInstall,
  openDialog,
  startNavigation,
  windowItems,
} from './navigation.ts';
import { changeCount, changed, discard, opened, saved } from './recent/autosave.ts';
import { handoff } from './recent/handoff.ts';
import { notify, onRecentChange, recent } from './recent/recent.ts';
import { recentLinks, recentMenuItems, recoveryPane } from './recent/recovery.ts';
import { thumbnail } from './thumbnail.ts';
import {
  checkUpdate,
  compareVersions,
  editionName,
  isOutdated,
  monthsOld,
  UPDATES,
  updateUrl,
  VERSION,
  WHATSNEW,
} from './versions.ts';

/** The suite around the open app: what its windows share, and what it does for each of them. */
export const MO = Object.defineProperties(
  {
    VERSION,
    UPDATES,
    WHATSNEW,
    checkUpdate,
    compareVersions,
    editionName,
    isOutdated,
    monthsOld,
    updateUrl,
    APPS,
    accept,
    appFor,
    base: baseUrl(),
    ext: extensionOf,
    setIcon,
    url: appUrl,
    settings: settingsOf(window),
    lang: languageOf(window),
    look,
    localFonts,
    i18n,
    t,
    N,
    host,
    launch,
    oneDocument: host.desktop !== null,
    busyDialog,
    elsewhere,
    exit,
    offersInstall,
    go,
    made,
    openDialog,
    windowItems,
    attach,
    openRecent,
    templates,
    newDialog,
    thumbnail,
    handoff,
    opened,
    saved,
    discard,
    changeCount,
    recent,
    onRecentChange,
    recentMenuItems,
    recentLinks,
    recoveryPane,
    LICENSES: licencesUrl(),
    showLicenses,
    about,
    ostrel: adapter,
    ostrelZh: chinese,
  },
  Object.getOwnPropertyDescriptors(exposed({ changed })),
) as unknown as Suite;

/** Follows the choices made in other windows, and what a desktop program tells. */
export function startSuite(): void {
  // The global is set first, so that whatever the look and the navigation start can already read
  // it.
  Object.assign(window, { MO });
  startLook();
  startNavigation();
  if (host.desktop) startDesktopEvents();
}

/**
 * True while a close request is under way. Another "mo-close" in that time is dropped, so the
 * app's close hook isn't asked twice at once.
 */
let closing = false;

async function closeWindow(): Promise<void> {
  const attached = attachedApp();
  if (closing) return;
  closing = true;
  try {
    // The desktop program is told before the app's hook runs. A failure here is swallowed, because
    // it must not keep the window from closing.
    if (attached) await host.desktop?.send('host_closing').catch(() => {});
    const { close } = attached?.hooks ?? {};
    // Without an app or a close hook the window closes at once. A falsy answer from the hook keeps
    // it open, and so does an error, which is only logged.
    if (!close || (await close())) await host.closeWindow();
  } catch (error) {
    console.error('close:', error);
  } finally {
    // Reset on every outcome, so that a user who called off the closing can ask for it again
    // later.
    closing = false;
  }
}

function startDesktopEvents(): void {
  window.addEventListener('mo-close', () => void closeWindow());
  window.addEventListener('mo-menu', (event) => {
    const command = (event as CustomEvent<string>).detail;
    // Only these two commands are let through, and neither runs without an attached app or while a
    // dialog is busy.
    if (attachedApp() && !busyDialog() && (command === 'open' || command === 'help')) exec(command);
  });
  window.addEventListener('mo-recent', () => {
    // Passed on only where the root element has no data-app, or an empty one.
    if (!document.documentElement.dataset.app) notify();
  });
}

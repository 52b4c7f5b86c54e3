import type { MenuItem } from '../contract.ts';
import { APP_NAME } from '../core/page-identity.ts';
import { baseUrl } from './apps.ts';
import { attachedApp, report } from './attached.ts';
import { host, type HostWindow } from './host.ts';

/** Whether the browser may offer to install the suite as a program, which it does well only beside its own server. */
export const offersInstall = host.desktop === null && globalThis.location?.hostname === '127.0.0.1';

let windows: HostWindow[] = [];
let reopening = false;

const isInstalled = () =>
  ['standalone', 'window-controls-overlay'].some((mode) => matchMedia(`(display-mode: ${mode})`).matches);

/** Goes to a page of the suite: in a window of its own where the suite is a program, else in this one. */
export async function go(url: string): Promise<void> {
  if (host.desktop) {
    await host.newWindow(url);
    return;
  }
  if (isInstalled()) {
    try {
      if (await host.newWindow(url)) return;
    } catch (error) {
      console.error('new window:', error);
    }
  }
  location.assign(url);
}

export async function exit(): Promise<void> {
  const closed = await host.closeWindow().catch(() => false);
  if (closed) return;
  if (window.opener && !(window.opener as Window).closed) window.close();
  if (!window.closed) location.assign(baseUrl());
}

export function busyDialog(): boolean {
  return document.querySelector('.dlg-overlay, [aria-modal="true"]') !== null;
}

/** Opens the file in another window when this one holds work. False when this window may take it. */
export async function elsewhere(file: File): Promise<boolean> {
  const attached = attachedApp();
  if (!host.desktop || !attached || attached.hooks.pristine?.()) return false;
  await host.desktop.newDocument(file, file.name);
  return true;
}

/** Opens a document that was made rather than read in a window of its own. */
export async function made(file: Blob, name: string): Promise<boolean> {
  if (!host.desktop) return false;
  await host.desktop.newDocument(file, name, true);
  return true;
}

export async function refreshWindows(): Promise<void> {
  try {
    windows = await host.windows();
  } catch {
    // The menu then lists the windows known so far.
  }
}

/** One menu row for each window of a desktop program. */
export function windowItems(): MenuItem[] {
  return windows.map(({ id, title, current }, i) => {
    const shown = (current ? document.title : title).replace(` - ${APP_NAME}`, '').replaceAll('&', '&&');
    return {
      label: `&${i + 1} ${shown}`,
      raw: true,
      checked: () => current === true,
      run: () => host.desktop?.focus(id).catch(report),
    };
  });
}

/** Lets a desktop program ask for a file, and goes on in this window when the program says so. */
export async function openDialog(): Promise<void> {
  if (!host.desktop) return;
  try {
    const answer = await host.desktop.open();
    if (!answer?.here) return;
    const { close } = attachedApp()?.hooks ?? {};
    reopening = close ? await close() : true;
    await host.desktop.reopen(reopening);
  } catch (error) {
    reopening = false;
    report(error);
  }
}

/** Once the user has been asked about leaving the page, no other handler is to ask again. */
export function startNavigation(): void {
  window.addEventListener(
    'beforeunload',
    (event) => {
      if (reopening) event.stopImmediatePropagation();
    },
    true,
  );
  if (!offersInstall) window.addEventListener('beforeinstallprompt', (event) => event.preventDefault());
  if (host.desktop) window.addEventListener('focus', () => void refreshWindows());
}

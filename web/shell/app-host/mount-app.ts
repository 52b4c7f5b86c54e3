import * as Vue from 'vue';
import { hasErrorCode } from '../../../src/common/errors.ts';
import { DENIED } from '../../../src/common/protocol/request.ts';
import { clearAppError, normalizeAppError, setAppError } from '../../core/apps/app-error.ts';
import { type LoadedApp, loadRemoteApp } from '../../core/apps/loader.ts';
import { appMountEls } from '../../core/apps/mount-els.ts';
import { t } from '../../core/i18n/translate.ts';
import { clearHotkeysForWin } from '../../core/keys/hotkeys.ts';
import type { WindowRecord } from '../../core/records/window.ts';
import { findApp, store } from '../../core/store.ts';
import { appTitleById } from '../../core/titles.ts';
import { clearIndicatorForWin } from '../../core/windows/indicators.ts';
import { disposeWinResources } from '../../core/windows/resources.ts';
import { appTierSheets, chromeAndBaseSheets, normalizeCss } from '../../services/styles/app-sheets.ts';
import { libSheets } from '../../services/styles/lib-sheets.ts';
import { isServerThere, serverBack } from '../../widgets/server-back.ts';
import { createAppApi, type MountContext } from '../api/app-api.ts';
import { appVue } from './app-vue.ts';
import { ensureAppRuntimeErrorHooks, startAppErrorObserver } from './error-watch.ts';
import { type AppTree, createAppTree } from './shadow-trees.ts';

/** Runs a window's app in its body. Never rejects: a window whose app failed shows why, and closes like any other. */
export async function mountApp(win: WindowRecord, body: HTMLElement): Promise<void> {
  ensureAppRuntimeErrorHooks();
  clearAppError(win);
  const tree = createAppTree(body);
  let appCleanup: unknown;
  let stopErrorWatch: (() => void) | undefined;

  try {
    appCleanup = await (isAbsent(win.appId) ? showAbsence(win, tree) : runApp(win, tree));
    stopErrorWatch = startAppErrorObserver(win, tree.root);
  } catch (error) {
    console.error('[app mount]', error);
    win.appOs = null;
    setAppError(win, error, 'mount');
    await showMountError(tree, error);
  }

  let cleanedUp = false;
  appMountEls.set(win.id, tree.root);
  win.cleanup = () => {
    if (cleanedUp) return;
    cleanedUp = true;
    stopErrorWatch?.();
    appMountEls.delete(win.id);
    win.appOs = null;
    try {
      if (typeof appCleanup === 'function') appCleanup();
    } finally {
      clearHotkeysForWin(win.id);
      clearIndicatorForWin(win.id);
      disposeWinResources(win);
      tree.remove();
      win.columns = false;
    }
  };
}

async function runApp(win: WindowRecord, tree: AppTree): Promise<unknown> {
  const listed = findApp(win.appId);
  const [tierSheets, app] = await Promise.all([appTierSheets(listed), loadApp(win, tree)]);
  // Without a tier, no sheet stretches the root across the body.
  if (normalizeCss(listed?.cssTier) === 'none')
    tree.root.style.cssText = 'flex: 1 1 auto; min-height: 0; outline: none';
  tree.adopt([...tierSheets, ...libSheets, ...ownSheets(app.styles)]);

  const modalTarget = tree.addModalLayer();
  const sideTarget = app.columns ? tree.addSideColumn() : null;
  win.columns = sideTarget !== null;

  // Raw, so that the window's reactive record holds the very object that the app holds.
  const os = Vue.markRaw(createAppApi(win, { root: tree.root, mainRow: tree.mainRow, modalTarget, sideTarget }));
  win.appOs = os;
  return app.mount({ el: tree.root, Vue: appVue(Vue, win), win, os } satisfies MountContext);
}

/** Without a connection, the window says so and waits for the server. */
async function loadApp({ appId }: WindowRecord, tree: AppTree): Promise<LoadedApp> {
  for (;;) {
    try {
      return await loadRemoteApp(findApp(appId) ?? { name: appId });
    } catch (error) {
      if (await isServerThere()) throw error;
      await showNote(tree, t('appWaits'), t('appWaitsHint'));
      await serverBack();
      tree.root.replaceChildren();
    }
  }
}

function ownSheets(styles: unknown): CSSStyleSheet[] {
  if (!styles) return [];
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(String(styles));
  return [sheet];
}

/** A system app's window opens even before the app list has come, so only a list that lacks it says it is not there. */
function isAbsent(appId: string): boolean {
  return store.apps.length > 0 && !findApp(appId);
}

async function showAbsence(win: WindowRecord, tree: AppTree): Promise<void> {
  win.title = appTitleById(win.appId);
  await showNote(tree, t('appAbsent'), t('appAbsentHint'));
}

async function showNote(tree: AppTree, title: string, hint: string): Promise<void> {
  tree.adopt(await chromeAndBaseSheets());
  const note = Object.assign(document.createElement('div'), { className: 'empty-state' });
  note.style.height = '100%';
  note.append(Object.assign(document.createElement('strong'), { textContent: title }), hint);
  tree.root.replaceChildren(note);
}

async function showMountError(tree: AppTree, error: unknown): Promise<void> {
  tree.adopt(await chromeAndBaseSheets());
  const { stack, message } = normalizeAppError(error);
  const panel = Object.assign(document.createElement('div'), { className: 'panel', textContent: message });
  panel.style.cssText = 'margin: 16px; white-space: pre-wrap; overflow-wrap: anywhere; user-select: text';
  // What the user has forbidden is no fault to trace.
  if (!hasErrorCode(error, DENIED)) {
    // Only V8 begins a stack with the message.
    panel.textContent = stack.includes(message) ? stack : `${message}\n${stack}`.trim();
    Object.assign(panel.style, { color: 'var(--danger)', font: '12px/1.6 var(--mono)' });
  }
  tree.root.style.overflow = 'auto';
  tree.root.replaceChildren(panel);
}

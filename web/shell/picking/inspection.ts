// The user points at an element of an app, and whoever asked gets a description of it.

import { isPickableAppId, normalizePick } from '../../chat/picks.ts';
import { isSystemOsApp } from '../../core/apps/catalogue.ts';
import { runGuarded } from '../../core/guarded.ts';
import { t } from '../../core/i18n/translate.ts';
import type { ElementPick, WindowRecord } from '../../core/records/window.ts';
import { findApp, store } from '../../core/store.ts';
import { findWindowBy, frontmost, windowsOf } from '../../core/windows/lookup.ts';
import { notify } from '../../services/notices/notify.ts';

export interface InspectOptions {
  /** One pick ends the inspection. */
  onPick?: (pick: ElementPick) => unknown;
  /** Called however it ends. */
  onStop?: () => unknown;
  /** The one window to pick in; by default, all that allow it. */
  only?: WindowRecord | null;
}

/** The page runs one inspection at a time. */
let pickInspectActive: { source: WindowRecord | null; targets: WindowRecord[]; onStop?: () => unknown } | null = null;

/** Of the system's apps, only those that bring a chat pane have something to point at. */
export function isPickTargetWin({ appId, minimized, system }: WindowRecord): boolean {
  const isClosed = (system || isSystemOsApp(appId)) && !findApp(appId)?.pickChat;
  return !minimized && isPickableAppId(appId, isClosed);
}

export function startPickInspect(
  source: WindowRecord | null,
  { onPick, onStop, only }: InspectOptions = {},
): { stop(): void; empty?: true } {
  stopPickInspect();
  const targets = (only ? [only] : store.windows).filter(isPickTargetWin);
  if (targets.length === 0) {
    notify(t('pickNoTarget'), '', { timeout: 2600 });
    return { stop() {}, empty: true };
  }

  const inspection = (pickInspectActive = { source, targets, onStop });
  const stop = () => {
    // A handle that is kept too long must not end somebody else's inspection.
    if (pickInspectActive === inspection) stopPickInspect();
  };
  if (source) source.pickInspecting = true;
  document.addEventListener('keydown', stopOnEscape, { capture: true });
  for (const win of targets) {
    win.pickInspect = true;
    win.pickOnPick = (raw) => {
      const pick = normalizePick({ ...raw, appId: win.appId, title: win.title || win.appId, winId: win.id });
      if (!pick) return;
      runGuarded('[pick.onPick]', onPick, pick);
      stop();
    };
  }
  return { stop };
}

export function stopPickInspect(): void {
  const { source, targets = store.windows, onStop } = pickInspectActive ?? {};
  pickInspectActive = null;
  document.removeEventListener('keydown', stopOnEscape, { capture: true });
  targets.forEach(clearWinInspect);
  if (source) source.pickInspecting = false;
  runGuarded('[pick.inspect] onStop', onStop);
}

/** For a window that is going away. */
export function stopWinInspect(win: WindowRecord): void {
  if (pickInspectActive?.source === win || pickInspectActive?.targets.includes(win)) stopPickInspect();
  else clearWinInspect(win);
}

function clearWinInspect(win: WindowRecord): void {
  win.pickInspect = false;
  win.pickOnPick = null;
  win.pickInspectOnStop = null;
}

function stopOnEscape(event: KeyboardEvent): void {
  if (event.key !== 'Escape') return;
  event.preventDefault();
  event.stopPropagation();
  stopPickInspect();
}

/** Highlights a pick in the window that it belongs to, else in `fromWin`. Without a pick, it clears all highlights. */
export function revealWinPick(fromWin: WindowRecord, target?: Partial<ElementPick> | null): void {
  const pick = normalizePick(target);
  for (const win of store.windows) win.pickReveal = null;
  if (pick) (findPickWin(pick) ?? fromWin).pickReveal = pick;
}

function findPickWin({ winId, appId }: ElementPick): WindowRecord | null | undefined {
  const ofApp = appId ? windowsOf(appId) : [];
  return (winId ? findWindowBy({ id: winId }) : null) ?? frontmost(ofApp.filter((win) => !win.minimized)) ?? ofApp[0];
}

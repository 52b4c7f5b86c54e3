/*
 * Mounts the app once its body element exists and cleans it up when the window goes. `ready` turns
 * true once the app is mounted with no layout holds left, or when the timer runs out, and never
 * turns back.
 */
import { onBeforeUnmount, onMounted, type Ref, ref, watchEffect } from 'vue';
import { runGuarded } from '../../core/guarded.ts';
import type { WindowRecord } from '../../core/records/window.ts';
import { LAYOUT_HOLD_MAX } from '../../core/windows/layout-hold.ts';
import { mountApp } from '../app-host/mount-app.ts';
import { stopWinInspect } from '../picking/inspection.ts';

/** Runs the window's app for as long as the window exists. `ready` says when the window may be seen. */
export function useHostedApp(win: WindowRecord, body: Readonly<Ref<HTMLElement | null>>) {
  const appMounted = ref(false);
  const ready = ref(win.restored);
  const patience = setTimeout(() => (ready.value = true), LAYOUT_HOLD_MAX);
  let closed = false;

  function cleanUp(): void {
    runGuarded('[app cleanup]', win.cleanup);
    win.cleanup = null;
  }

  onMounted(async () => {
    if (body.value) await mountApp(win, body.value);
    appMounted.value = true;
    // The window went while the mount was still awaited, so the clean-up at unmounting may have
    // come too early to find the app's own.
    if (closed) cleanUp();
  });

  watchEffect(() => {
    if (appMounted.value && win.layoutHolds === 0) ready.value = true;
  });

  onBeforeUnmount(() => {
    closed = true;
    clearTimeout(patience);
    stopWinInspect(win);
    cleanUp();
  });

  return { ready };
}

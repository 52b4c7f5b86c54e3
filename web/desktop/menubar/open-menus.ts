// Which menu of the bars is open. They share one variable, because only one of them ever is.

import { computed, ref, watch } from 'vue';
import { runMenuEntry } from '../../core/keys/app-menus.ts';
import { closeMenubarPanels } from '../../core/popups.ts';
import type { AppMenu } from '../../core/records/menu.ts';
import { store } from '../../core/store.ts';
import { focusedWindow } from '../../core/windows/focus.ts';
import { useListener } from '../../widgets/use-listener.ts';
import { isWithin } from '../within.ts';

/** A number is the index of one of the focused window's menus. */
type BarMenu = 'brand' | 'account' | number;

export const mbOpen = ref<BarMenu | null>(null);
export const dockMoreOpen = ref(false);
export const mbWin = computed(focusedWindow);

export const panelOpen = computed(() => store.notifOpen || store.connPanelOpen || store.clockPanelOpen);
export const anyMenuOpen = computed(
  () =>
    mbOpen.value !== null ||
    dockMoreOpen.value ||
    panelOpen.value ||
    store.ctxMenu !== null ||
    store.indicatorMenu !== null,
);

export function closeBarMenu(): void {
  mbOpen.value = null;
}

export function mbToggle(menu: BarMenu): void {
  mbOpen.value = mbOpen.value === menu ? null : menu;
  closeMenubarPanels();
}

/** Once an app's menu is open, moving along the titles opens the others. */
export function mbHover(index: number): void {
  mbOpen.value = typeof mbOpen.value === 'number' ? index : null;
}

export function mbRun(item: AppMenu['items'][number]): void {
  runMenuEntry(item, closeBarMenu);
}

export function runFromBarMenu(action: () => unknown): void {
  closeBarMenu();
  action();
}

/** Closes whatever the press is outside of, and everything when the page loses the focus. */
function mbAway({ target }: Event): void {
  const own = typeof mbOpen.value === 'number' ? '.mb-app-menu' : `.mb-${mbOpen.value}`;
  if (!isWithin(target, own)) closeBarMenu();
  if (!isWithin(target, '.dock-overflow')) dockMoreOpen.value = false;
  if (!isWithin(target, '.mb-indicator, .indicator-menu')) store.indicatorMenu = null;
}

export function useMenuClosing(): void {
  useListener(window, 'pointerdown', mbAway, { capture: true });
  useListener(window, 'blur', mbAway);
  watch(mbWin, closeBarMenu);
}

import { store } from './store.ts';

/** The menu bar's panels by their flag in the store, each with its own elements: the panel and its button. */
const MENUBAR_PANELS = [
  { flag: 'notifOpen', own: '.notif-panel, .bell' },
  { flag: 'connPanelOpen', own: '.conn-panel, .conn-btn' },
  { flag: 'clockPanelOpen', own: '.clock-panel, .mb-clock' },
] as const;

export type MenubarPanel = (typeof MENUBAR_PANELS)[number]['flag'];

/** Opens a panel of the menu bar in place of the others, or closes it when it is open. */
export function toggleMenubarPanel(panel: MenubarPanel): void {
  const opening = !store[panel];
  closeMenubarPanels();
  store[panel] = opening;
}

export function closeMenubarPanels(): void {
  for (const { flag } of MENUBAR_PANELS) store[flag] = false;
}

export function closePopupsOnOutsidePress(): void {
  // In the capture phase, so that an app which swallows its pointer events cannot keep a menu open.
  addEventListener('pointerdown', closeUnlessPressed, { capture: true });
}

function closeUnlessPressed({ target }: Event): void {
  const inside = (selector: string) => target instanceof Element && target.closest(selector) !== null;
  if (!inside('.ctx-menu')) store.ctxMenu = null;
  for (const { flag, own } of MENUBAR_PANELS) {
    if (!inside(own)) store[flag] = false;
  }
}

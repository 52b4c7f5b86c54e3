/*
 * Gathers the toolkit's functions into the one `ui` object and installs page-wide listeners.
 * Properties are copied as descriptors, so that accessors stay accessors, and `menus` and
 * `barKeys` come last to pass reads, and for `barKeys` writes too, on to `bars`. `startToolkit`
 * then closes open menus on outside presses, blur and resize, and keeps presses on the chrome from
 * moving the focus.
 */
import type { Toolkit } from '../contract.ts';
import { exposed } from '../core/replaceable.ts';
import { startBrushKeys } from './brush.ts';
import { busy } from './busy.ts';
import { checked, cmds, enabled, exec, refresh } from './commands.ts';
import { onDialogOpen } from './dialog.ts';
import { hooks } from './hooks.ts';
import { bars } from './menu-bar.ts';
import { closeMenus, menuOpen, openMenu } from './menus.ts';
import { msg } from './message.ts';
import { password } from './prompts.ts';
import { toast } from './toast.ts';
import { hideTip, startTooltips } from './tooltips.ts';

/** `ui` of the page's `L`. */
export const ui: Toolkit = Object.defineProperties({ cmds, hooks, exec, enabled, checked, refresh, toast } as Toolkit, {
  ...Object.getOwnPropertyDescriptors(bars),
  ...Object.getOwnPropertyDescriptors(exposed({ openMenu, msg, password, busy })),
  menus: { enumerable: true, get: () => bars.menus },
  barKeys: {
    enumerable: true,
    get: () => bars.barKeys,
    set: (keys: Toolkit['barKeys']) => {
      bars.barKeys = keys;
    },
  },
});

/**
 * `button` is listed so that the search stops there: a button inside an editable area would else
 * count as the area.
 */
const KEEPS_FOCUS =
  'input,select,textarea,[contenteditable=""],[contenteditable="true"],a[href],label,[tabindex],button';

/** What the toolkit does in the whole page, whichever app it holds. */
export function startToolkit(): void {
  startTooltips();
  startBrushKeys();
  onDialogOpen(() => {
    closeMenus();
    hideTip();
  });
  const closeAll = () => {
    if (menuOpen()) closeMenus();
  };
  document.addEventListener(
    'pointerdown',
    (event) => {
      // The listener runs in the capture phase, so a handler that stops the event further down
      // cannot keep a menu open.
      const inside = event.composedPath().some((node) => node instanceof Element && node.matches('.menu,.mb-item'));
      if (!inside) closeAll();
    },
    true,
  );
  window.addEventListener('blur', closeAll);
  window.addEventListener('resize', closeAll);
  // A click on the chrome leaves the focus, and with it the selection, in the document.
  document.addEventListener(
    'mousedown',
    (event) => {
      const target = event.target as Element;
      if (target.closest('.dlg')) return;
      const owner = target.closest(KEEPS_FOCUS);
      // A text field inside a menu is its own nearest match and gets the focus; a button, or a
      // spot with no match, does not.
      if (!owner || owner.matches('button,.menu,.m-item,.mb-item')) event.preventDefault();
    },
    true,
  );
}

// What the frame's own menus offer.

import { pickLead } from '../../chat/picks.ts';
import { appIsSubmittable, appIsUserOwned } from '../../core/apps/ownership.ts';
import { openCtxMenu } from '../../core/context-menu/context-menu.ts';
import { type MessageKey, t } from '../../core/i18n/translate.ts';
import type { AppMenu, AppMenuEntry } from '../../core/records/menu.ts';
import type { TitleMenuEntry } from '../../core/records/title-bar.ts';
import type { ElementPick, WindowRecord } from '../../core/records/window.ts';
import { findApp, store } from '../../core/store.ts';
import { closeWindow, restartWindow } from '../../core/windows/close.ts';
import { focusTwoThirds, maximizeWindow, unmaximizeWindow } from '../../core/windows/layout.ts';
import { visibleWindows } from '../../core/windows/lookup.ts';
import { minimizeOtherWindows, minimizeWindow } from '../../core/windows/minimize.ts';
import { improveApp, submitApp } from '../../desktop/properties/app-actions.ts';
import { screenshotWindow, screenshotWindowStream } from '../../services/capture/screenshots.ts';
import { draftInChat } from '../app-host/repair-request.ts';
import { startPickInspect, stopPickInspect } from '../picking/inspection.ts';
import type { Frame } from './frame.ts';

type Command = AppMenuEntry & { selected: boolean };

/**
 * `state` is spread last and overrides the defaults, so a caller names only what differs. The
 * label is translated when the menu is built.
 */
function command(label: MessageKey, icon: string, onClick: () => unknown, state: Partial<Command> = {}): Command {
  const plain = { accel: '', accelLabel: '', enabled: true, checked: false, selected: false, danger: false };
  return { label: t(label), icon, onClick, ...plain, ...state };
}

/**
 * Any layout but 'max' leads to maximising, so a window in 'twoThirds' is maximised rather than
 * restored.
 */
export function toggleZoom(win: WindowRecord): void {
  (win.layout === 'max' ? unmaximizeWindow : maximizeWindow)(win);
}

/**
 * Restoring goes by the remembered rectangle and not by the layout: while `prevRect` is null, the
 * entry is there but disabled.
 */
function sizeCommands(win: WindowRecord): Command[] {
  return [
    command('menuMaximize', 'winMaximize', () => maximizeWindow(win), { enabled: win.layout !== 'max' }),
    command('menuRestore', 'winRestore', () => unmaximizeWindow(win), { enabled: win.prevRect !== null }),
    command('menuMinimize', 'winMinimize', () => minimizeWindow(win)),
  ];
}

/** The end of the icon menu in the Windows style. */
export function tbSysItems(win: WindowRecord): AppMenu['items'] {
  const close = command('menuCloseWindow', 'winClose', () => closeWindow(win), { danger: true });
  return [...sizeCommands(win), { sep: true }, close];
}

export function openTitlebarMenu(win: WindowRecord, event: MouseEvent): void {
  // Looked up as the menu opens. When no other window is visible, the entry for minimising the
  // others is disabled.
  const othersShown = visibleWindows().some((other) => other !== win);
  const commands = [
    ...sizeCommands(win),
    command('menuMinimizeOthers', 'winMinimizeOthers', () => minimizeOtherWindows(win), { enabled: othersShown }),
    command('menuFocusTwoThirds', 'winTwoThirds', () => focusTwoThirds(win), { enabled: win.layout !== 'twoThirds' }),
  ];
  // The context menu takes rows of another shape: `enabled` is inverted into `disabled`, and
  // `selected`, `checked` and `danger` are not passed on.
  const rows = commands.map(({ label, icon, enabled, onClick }) => ({
    label,
    icon,
    disabled: !enabled,
    fn: () => onClick?.(),
  }));
  openCtxMenu(event, rows);
}

/** The "⋯" menu, in the groups that separators stand between. */
export function mergedTitleMenu({ win, bodyFs, toggleWinBodyFullscreen }: Frame): TitleMenuEntry[][] {
  const app = findApp(win.appId);
  const authoring = [
    command('menuImprove', 'ostrel', () => improveApp(tileOf(win))),
    command('pickInspectMenu', 'mousePointer2', () => toggleEditPick(win), { selected: win.pickInspecting }),
  ];
  // Both full-screen entries call the same toggle; only the label and icon follow `bodyFs`. This
  // group is never empty, so the menu has at least one.
  const always = [
    bodyFs.value
      ? command('mnExitFullscreen', 'fullscreenExit', toggleWinBodyFullscreen)
      : command('mnFullscreen', 'fullscreenEnter', toggleWinBodyFullscreen),
    command('mnRestartApp', 'restart', () => restartWindow(win)),
    command('mnScreenshot', 'image', () => screenshotWindow(win)),
    command('mnScreenshotStream', 'film', () => screenshotWindowStream(win)),
  ];
  const submit = command('menuSubmitMarket', 'mivo', () => submitApp(win.appId), {
    enabled: store.market.enabled,
  });
  const groups = [appIsUserOwned(app) ? authoring : [], always, win.titleMenu, appIsSubmittable(app) ? [submit] : []];
  // An empty group would leave a separator with nothing beside it. For an app that is neither the
  // user's own nor submittable, with an empty `win.titleMenu`, only the group of four entries
  // remains.
  return groups.filter((group) => group.length > 0);
}

function tileOf(win: WindowRecord) {
  return { key: win.appId, title: win.title || win.appId };
}

/** Lets the user point at the part of their own app that the agent should change. */
function toggleEditPick(win: WindowRecord): void {
  // `kind` follows the spread so that it overrides any that the pick carries. When `addToChat` is
  // absent or returns something falsy, the pick goes into a chat draft instead, ahead of the
  // improvement text.
  function onPick(pick: ElementPick): void {
    if (!win.addToChat?.({ ...pick, kind: 'element' }))
      draftInChat(`${pickLead([pick])}\n\n${t('improveDraft', tileOf(win))}`);
  }
  // `startPickInspect` marks its source window as `pickInspecting`, so choosing the entry again
  // ends the inspection. Starting one here first ends any that another window has running.
  if (win.pickInspecting) stopPickInspect();
  else startPickInspect(win, { only: win, onPick });
}

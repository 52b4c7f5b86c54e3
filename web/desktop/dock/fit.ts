// How many icons the dock has room for. The cells, each an icon and its gap, match the style sheet.

const MENUBAR = { cell: 26, gap: 4, padding: 6 };
const FLOATING = { cell: 52, chrome: 46 };
const TASKBAR = { cell: 38, lead: 88, trayMargin: 8, unmeasuredTray: 200 };
const BOTTOM_GAP = 6;

/** When not all fit, one cell goes to the overflow button. */
export function fitInMenubar(count: number, zoneWidth: number): number {
  const { cell, gap, padding } = MENUBAR;
  const room = zoneWidth - padding;
  return count * cell - gap <= room ? count : Math.max(0, Math.floor((room - cell) / cell));
}

interface BottomRoom {
  /** 0 before the first measurement, for which everything is drawn. */
  width: number;
  taskbar: boolean;
  trayWidth: number;
  narrow: boolean;
}

export function fitAtBottom(count: number, { width, taskbar, trayWidth, narrow }: BottomRoom): number {
  if (width <= 0) return count;
  const tray = trayWidth ? trayWidth + TASKBAR.trayMargin : TASKBAR.unmeasuredTray;
  // A wide task bar centres its icons, and so keeps the same room on either side.
  const taskbarChrome = narrow ? TASKBAR.lead + tray : Math.max(TASKBAR.lead, tray) * 2;
  const { cell, chrome } = taskbar ? { cell: TASKBAR.cell, chrome: taskbarChrome } : FLOATING;
  const room = width - chrome + BOTTOM_GAP;
  return count * cell <= room ? count : Math.max(0, Math.floor((room - cell) / cell));
}

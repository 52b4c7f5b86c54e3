import { watch } from 'vue';
import { clamp } from '../../../src/common/clamp.ts';
import { asRecord, isRecord } from '../../../src/common/json.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { createTimer } from '../../../web/widgets/lifetime.ts';
import { SIDE_DEFAULT, type SideState } from './state.ts';

const SIDE_KEY = 'sidebar';
const SAVE_MS = 300;
export const SIDE_MIN = 180;
export const SIDE_MAX = 360;

export const clampSideWidth = (value: unknown) => clamp(Math.round(Number(value) || SIDE_DEFAULT), SIDE_MIN, SIDE_MAX);

/** Whether the sidebar is shown, how wide, and with which folders open. Storage that fails only costs the memory. */
export function createPrefs({ os, win }: Shell, side: SideState, narrow: () => boolean) {
  const timer = createTimer(SAVE_MS);
  /** Whether it is open where there is room for it. In a narrow window it lies over the chat, and begins closed. */
  let openBeside = false;
  watch(narrow, (isNarrow) => (side.open = openBeside && !isNarrow));

  async function loadSidePrefs(): Promise<void> {
    const stored = await os.storage.get(SIDE_KEY).catch(() => null);
    const { open, width, folderOpen } = asRecord(stored);
    openBeside = open !== false && !win.options.sideClosed;
    side.open = openBeside && !narrow();
    side.width = clampSideWidth(width);
    if (isRecord(folderOpen)) side.folderOpen = new Set(Object.keys(folderOpen).filter((id) => folderOpen[id]));
  }

  function saveSidePrefs(): void {
    if (!narrow()) openBeside = side.open;
    timer.restart(() => {
      const folderOpen = Object.fromEntries([...side.folderOpen].map((id) => [id, true]));
      os.storage.set(SIDE_KEY, { open: openBeside, width: side.width, folderOpen }).catch(() => {});
    });
  }

  return { loadSidePrefs, saveSidePrefs };
}

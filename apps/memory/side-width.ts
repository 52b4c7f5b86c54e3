import { onMounted, ref } from 'vue';
import { clamp } from '../../src/common/clamp.ts';

const KEY = 'ostrel.memory.sideWidth';
export const SIDE_MIN = 160;
const SIDE_DEFAULT = 220;

/** How wide the list is, kept from window to window. `appWidth` gives the room for list and detail together. */
export function useSideWidth(appWidth: () => number | undefined) {
  const stored = Number(localStorage.getItem(KEY) ?? NaN);
  const width = ref(stored >= SIDE_MIN && Number.isFinite(stored) ? Math.round(stored) : SIDE_DEFAULT);
  const most = () => Math.max(240, Math.floor((appWidth() || 960) * 0.55));
  onMounted(() => (width.value = clamp(width.value, SIDE_MIN, most())));

  function keep(): void {
    try {
      localStorage.setItem(KEY, String(width.value));
    } catch {
      // A full storage only forgets the width.
    }
  }

  return {
    width,
    most,
    keep,
    reset(): void {
      width.value = SIDE_DEFAULT;
      keep();
    },
  };
}

// What the notepad remembers beside its texts.

import { onScopeDispose, ref } from 'vue';
import { pathAfterMove } from '../../../src/common/browser-path.ts';
import { asList, asNumber, asRecord } from '../../../src/common/json.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';

const RECENT_KEY = 'notepad.recent';
const FONT_KEY = 'notepad.fontSize';
const SIDE_KEY = 'notepad.aiOpen';
const MAX_RECENT = 12;
const FONT_MIN = 10;
const FONT_MAX = 24;
const FONT_DEFAULT = 14;

/**
 * The default steps in where asNumber gives 0. Otherwise the size is rounded and kept from 10 to
 * 24: 16.4 gives 16, and 30 gives 24.
 */
const clampFont = (value: unknown) =>
  Math.min(Math.max(Math.round(asNumber(value) || FONT_DEFAULT), FONT_MIN), FONT_MAX);

export type Preferences = ReturnType<typeof createPreferences>;

export function createPreferences({ os }: Pick<Shell, 'os'>) {
  const fontSize = ref(FONT_DEFAULT);
  const recent = ref<{ path: string; at: number }[]>([]);
  const aiOpen = ref(false);

  // None of this is worth an error: the window keeps its values, and the next change is stored anew.
  const store = (key: string, value: unknown) => void os.storage.set(key, value).catch(() => {});
  // Each read catches its own failure, so one missing value doesn't take the others with it.
  const read = (key: string) => os.storage.get(key).catch(() => null);

  function setFontSize(size: number): void {
    fontSize.value = clampFont(size);
    // Stores the clamped size, so fontLarger at 24 stores 24 again and not 25.
    store(FONT_KEY, fontSize.value);
  }

  onScopeDispose(
    os.bus.on('files:moved', (move) => {
      const followed = recent.value.map(({ path, at }) => ({ path: pathAfterMove(path, move), at }));
      // A move that touches no recent file ends here, without a write to storage.
      if (followed.every(({ path }, index) => path === recent.value[index]?.path)) return;
      recent.value = followed;
      store(RECENT_KEY, followed);
    }),
  );

  return {
    fontSize,
    recent,
    aiOpen,
    setFontSize,
    fontLarger: () => setFontSize(fontSize.value + 1),
    fontSmaller: () => setFontSize(fontSize.value - 1),
    fontReset: () => setFontSize(FONT_DEFAULT),

    async read(): Promise<void> {
      // Promise.all keeps the order of the keys, so the names on the left must follow it.
      const [open, font, files] = await Promise.all([SIDE_KEY, FONT_KEY, RECENT_KEY].map(read));
      aiOpen.value = open === true;
      fontSize.value = clampFont(font);
      // An entry without a usable path becomes an empty one and is dropped before the cut, so it
      // takes no place among the twelve.
      const entries = asList(files).map(asRecord);
      recent.value = entries
        .map(({ path, at }) => ({ path: typeof path === 'string' ? path : '', at: asNumber(at) }))
        .filter(({ path }) => path.trim())
        .slice(0, MAX_RECENT);
    },

    rememberRecent(path: string): void {
      if (!path.trim()) return;
      // A path that is already listed moves to the front instead of appearing twice. With twelve
      // others in the list, the last falls off.
      const others = recent.value.filter((entry) => entry.path !== path);
      recent.value = [{ path, at: Date.now() }, ...others].slice(0, MAX_RECENT);
      store(RECENT_KEY, recent.value);
    },

    clearRecent(): void {
      recent.value = [];
      store(RECENT_KEY, []);
    },

    showAi(open: boolean): void {
      aiOpen.value = open;
      store(SIDE_KEY, open);
    },
  };
}

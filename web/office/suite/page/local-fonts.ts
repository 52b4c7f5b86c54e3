import { isStringList, parseJson } from '../../../../src/common/json.ts';
import { settingsOf } from './head.ts';

const KEY = 'mellori.localFonts';

interface FontAccess {
  queryLocalFonts?: () => Promise<{ family: string }[]>;
}

let cached: string[] | null = null;
let watching = false;

function watch(): void {
  if (watching) return;
  watching = true;
  settingsOf(window).on((key) => {
    if (key === null || key === KEY) cached = null;
  });
}

/** The font families that the user has let the suite list, sorted. */
export const localFonts = {
  supported: (): boolean => 'queryLocalFonts' in globalThis,

  list(): string[] {
    if (cached) return cached;
    watch();
    const stored = parseJson(settingsOf(window).get(KEY, ''));
    cached = isStringList(stored) ? stored : [];
    return cached;
  },

  /** Asks the browser, which asks the user. Gives the number of families. */
  async load(): Promise<number> {
    const fonts = (await (globalThis as FontAccess).queryLocalFonts?.()) ?? [];
    cached = [...new Set(fonts.map((font) => font.family))].sort((a, b) => a.localeCompare(b));
    settingsOf(window).set(KEY, JSON.stringify(cached));
    return cached.length;
  },

  forget(): void {
    cached = null;
    settingsOf(window).remove(KEY);
  },
};

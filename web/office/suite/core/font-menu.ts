/*
 * Puts together the entries of a font menu and keeps the list of recently used fonts.
 * `fontSections` reads the stored list and the computer's fonts anew at each call, so what
 * `addRecentFont` or `loadLocalFonts` changes shows when the sections are next built.
 */
import { errorMessage } from '../../../../src/common/errors.ts';
import { asRecord } from '../../../../src/common/json.ts';
import { t } from '../page/i18n.ts';
import { localFonts } from '../page/local-fonts.ts';
import { msg } from '../ui/message.ts';
import { FONT_LIST } from './fonts.ts';
import { store } from './store.ts';

/**
 * The key in the store that reading and writing share.
 */
const RECENT = 'recentFonts';

/**
 * A bare string is a font's name. `value` and `label` part where the text shown differs from the
 * name, as in "Arial (Body)".
 */
export type FontMenuItem =
  | string
  | { heading: string }
  | { sep: true }
  | { label: string; run: () => Promise<unknown> }
  | { value: string; label: string };

export interface FontMenuOptions {
  /** The fonts of the document's theme. */
  major?: string;
  minor?: string;
  /** Further fonts that the document uses. */
  extra?: string[];
}

/** What a font box lists: the theme's fonts, those used lately, the usual ones, and those of this computer. */
export function fontSections({ major, minor, extra = [] }: FontMenuOptions = {}): FontMenuItem[] {
  const items: FontMenuItem[] = [];
  const local = localFonts.list();
  if (localFonts.supported()) {
    const label = local.length > 0 ? 'Reload fonts on your computer...' : 'Load all fonts on your computer...';
    items.push({ label: t(label), run: loadLocalFonts }, { sep: true });
  }
  if (major || minor) items.push({ heading: t('Theme Fonts') });
  if (major) items.push({ value: major, label: t('{0} (Headings)', major) });
  if (minor) items.push({ value: minor, label: t('{0} (Body)', minor) });
  // Ten names are kept, but the menu shows the newest five.
  const recent = store.get<string[]>(RECENT, []).slice(0, 5);
  if (recent.length > 0) items.push({ heading: t('Recently Used Fonts') }, ...recent);
  // The set drops an extra font that the usual list already has, and empty names are filtered out.
  const all = [...new Set([...FONT_LIST, ...extra.filter(Boolean)])].sort((a, b) => a.localeCompare(b));
  items.push({ heading: t('All Fonts') }, ...all);
  // Names are compared exactly, capitals included.
  const others = local.filter((name) => !all.includes(name));
  if (others.length > 0) items.push({ heading: t('Fonts on This Computer') }, ...others);
  return items;
}

export function addRecentFont(name: string): void {
  if (!name) return;
  // Taking the name out first moves a known font to the front instead of doubling it: C added to
  // A, B, C gives C, A, B.
  const others = store.get<string[]>(RECENT, []).filter((other) => other !== name);
  store.set(RECENT, [name, ...others].slice(0, 10));
}

/** Asks the browser for the computer's fonts. Gives their number, 0 when it is not allowed. */
export async function loadLocalFonts(): Promise<number> {
  try {
    // Without `await` here a rejected promise would slip past the `catch`.
    return await localFonts.load();
  } catch (error) {
    // These two error names stand for a refusal and get the advice on site settings; other errors
    // show their own message.
    const refused = ['NotAllowedError', 'SecurityError'].includes(String(asRecord(error).name));
    void msg(
      refused
        ? 'The fonts on this computer could not be listed: permission was not given. You can allow it in the site settings of your browser.'
        : t('The fonts on this computer could not be listed: {0}', errorMessage(error)),
      { icon: 'warn' },
    );
    return 0;
  }
}

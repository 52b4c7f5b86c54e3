import { type DesktopGlobals, desktopOf } from './desktop-bridge.ts';
import { createLanguageSetting, type LanguageSetting } from './language.ts';
import { createDesktopSettings, createWebSettings, type Settings } from './settings.ts';

/** What the two scripts in the page's head leave on the global `MO` for everything that runs after them. */
export interface HeadGlobals {
  settings: Settings;
  lang: LanguageSetting;
}

type SuiteWindow = Window & typeof globalThis & DesktopGlobals & { MO?: Partial<HeadGlobals> };

/** Each takes what an earlier script has made, since the order of the scripts is the page's business. */
export function settingsOf(win: SuiteWindow): Settings {
  win.MO ??= {};
  win.MO.settings ??= makeSettings(win);
  return win.MO.settings;
}

export function languageOf(win: SuiteWindow): LanguageSetting {
  const settings = settingsOf(win);
  win.MO ??= {};
  win.MO.lang ??= createLanguageSetting(settings);
  return win.MO.lang;
}

function makeSettings(win: SuiteWindow): Settings {
  const desktop = desktopOf(win);
  if (!desktop) return createWebSettings(win);
  const initial = { ...win.__MO_SETTINGS__ };
  // Later scripts are to ask the store, which knows the changes since.
  delete win.__MO_SETTINGS__;
  return createDesktopSettings(win, desktop.bridge, initial);
}

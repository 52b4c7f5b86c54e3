/*
 * Reduces language tags to the few the suite knows, and keeps the user's choice in the settings.
 * The choice may be "auto", which `resolveLanguage` settles by the browser's list of languages.
 */
import type { Settings } from './settings.ts';

export const LANGS = [
  { id: 'auto', name: 'Auto' },
  { id: 'en', name: 'English' },
  { id: 'zh-CN', name: '简体中文' },
] as const;

export type LanguageChoice = (typeof LANGS)[number]['id'];
/** "qps" shows every text visibly altered, and can be chosen by the page's address only. */
export type Language = LanguageChoice | 'qps';

const KEY = 'mellori.lang';

export interface LanguageSetting {
  normalize: (tag: unknown) => Language | null;
  list: () => { id: LanguageChoice; name: string }[];
  get: () => Language;
  set: (id: unknown) => void;
  resolve: (choice: unknown, languages: readonly string[]) => Language;
}

export function normalizeLanguage(tag: unknown): Language | null {
  const text = String(tag ?? '')
    .trim()
    .toLowerCase();
  // Every Chinese tag ends here, so "zh-TW" gives "zh-CN" too.
  if (text === 'zh' || text.startsWith('zh-')) return 'zh-CN';
  const [primary] = text.split('-');
  return primary === 'qps' || primary === 'auto' || primary === 'en' ? primary : null;
}

export function resolveLanguage(choice: unknown, languages: readonly string[]): Language {
  const chosen = normalizeLanguage(choice);
  if (chosen && chosen !== 'auto') return chosen;
  // The browser's order decides: "fr-FR", "zh-HK", "en" gives "zh-CN", as French isn't known.
  const spoken = languages.map(normalizeLanguage).find((lang) => lang === 'en' || lang === 'zh-CN');
  return spoken ?? 'en';
}

export function createLanguageSetting(settings: Settings): LanguageSetting {
  const get = () => normalizeLanguage(settings.get(KEY)) ?? 'auto';
  return {
    normalize: normalizeLanguage,
    list: () => LANGS.map((row) => ({ ...row })),
    get,
    set: (id) => {
      const choice = normalizeLanguage(id);
      // Unknown tags and "qps" are dropped without an error, and an unchanged choice isn't written
      // again.
      if (choice && choice !== 'qps' && choice !== settings.get(KEY)) settings.set(KEY, choice);
    },
    resolve: resolveLanguage,
  };
}

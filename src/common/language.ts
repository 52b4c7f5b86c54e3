import { asText, isOneOf } from './json.ts';

export const SUPPORTED_LANGUAGES = ['en', 'zh-CN'] as const;
export type Language = (typeof SUPPORTED_LANGUAGES)[number];

/** What `ui.language` may hold. */
export const LANGUAGE_SETTINGS = ['auto', ...SUPPORTED_LANGUAGES] as const;
export type LanguageSetting = (typeof LANGUAGE_SETTINGS)[number];

export function isSupportedLanguageSetting(value: unknown): value is LanguageSetting {
  return isOneOf(LANGUAGE_SETTINGS, value);
}

/** The language for a tag or locale such as `zh_TW.UTF-8` or `en_US:de`: any Chinese is Simplified, the rest English. */
export function normalizeLanguage(tag: unknown): Language {
  return /^zh(?:$|[-_:,.@])/i.test(asText(tag).trim()) ? 'zh-CN' : 'en';
}

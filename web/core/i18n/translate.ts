import type { Language } from '../../../src/common/language.ts';
import { browserLanguage } from '../platform.ts';
import { store } from '../store.ts';
import { en } from './en.ts';
import { fillNames } from './fill-names.ts';
import { zhCN } from './zh-CN.ts';

export type MessageKey = keyof typeof en;
export type MessageVars = Readonly<Record<string, unknown>>;

export const MESSAGES: Record<Language, Readonly<Record<string, string>>> = { en, 'zh-CN': zhCN };

/** The language in effect. */
export function resolveUiLanguage(): Language {
  // Read in either case, so that a view showing a text redraws when the browser changes its language.
  const { language } = store;
  return store.languageConfigured === 'auto' ? browserLanguage() : language;
}

/** Looks up a key that is only known at run time. An unknown key is its own text. */
export function translate(key: string, vars?: MessageVars): string {
  return fillNames(entry(resolveUiLanguage(), key) ?? entry('en', key) ?? key, vars);
}

/** The text of `key` in the user's language, with the first occurrence of each `{name}` filled from `vars`. */
export const t: (key: MessageKey, vars?: MessageVars) => string = translate;

function entry(language: Language, key: string): string | undefined {
  const messages = MESSAGES[language];
  return Object.hasOwn(messages, key) ? messages[key] : undefined;
}

import { createRequire } from 'node:module';
import { type Language, normalizeLanguage } from '../../../common/language.ts';
import {
  fillPlaceholders,
  type PlaceholderArguments,
  type PlaceholderNames,
  type PlaceholderValues,
} from '../../../common/placeholders.ts';
import { entryFile } from '../install-tree.ts';
import { type DetectedLanguage, detectLanguage, type LanguageConfig, type LocaleSource } from './detect.ts';
import * as english from './en.ts';

type AreaName = keyof typeof english;
type Area = (typeof english)[AreaName];
type KeysOf<Table> = Table extends unknown ? keyof Table : never;
type TextOf<Table, Key> = Table extends unknown ? Table[Key & keyof Table] : never;

export type MessageKey = KeysOf<Area>;

/**
 * What follows a key in a call of `t`: a value for each of its placeholders. A key typed as any `MessageKey` is one
 * that is only known at run time, and takes any values.
 */
type MessageArguments<Key extends MessageKey> = MessageKey extends Key
  ? [vars?: PlaceholderValues]
  : PlaceholderArguments<PlaceholderNames<TextOf<Area, Key>>>;

export type Translate = <Key extends MessageKey>(key: Key, ...vars: MessageArguments<Key>) => string;

/** Never changes: another language is another object. */
export interface I18n extends DetectedLanguage {
  readonly t: Translate;
}

type Areas = Record<AreaName, Readonly<Record<string, string>>>;

const LOADERS: Record<Language, () => Areas> = {
  en: () => english,
  // `require`, because translating is synchronous. The annotation makes a missing area a compile error.
  'zh-CN': (): typeof import('./zh-CN.entry.ts') => createRequire(import.meta.url)(entryFile('zh-CN')),
};

const dictionaries: Partial<Record<Language, ReadonlyMap<string, string>>> = {};

function dictionary(language: Language): ReadonlyMap<string, string> {
  return (dictionaries[language] ??= new Map(Object.values(LOADERS[language]()).flatMap(Object.entries<string>)));
}

function translate(language: Language, key: string, vars?: PlaceholderValues): string {
  const text = dictionary(language).get(key) ?? dictionary('en').get(key);
  return text === undefined ? key : fillPlaceholders(text, vars);
}

/** The texts for a language setting ("auto" asks for detection) or for a configuration. */
export function createI18n(
  setting: string | LanguageConfig = 'en',
  env?: NodeJS.ProcessEnv,
  localeSource?: LocaleSource,
): I18n {
  const choice: DetectedLanguage =
    typeof setting === 'string' && setting !== 'auto'
      ? { language: normalizeLanguage(setting), source: 'explicit', configured: setting }
      : detectLanguage(typeof setting === 'string' ? {} : setting, env, localeSource);
  return { ...choice, t: (key, ...[vars]) => translate(choice.language, key, vars) };
}

/** The default wherever a caller may pass its own `t`. */
export const tEnglish: Translate = createI18n('en').t;

/** For failures that come before any configuration: speaks the language detected at the moment of the call. */
export const tDetected: Translate = (key, ...vars) => createI18n('auto').t(key, ...vars);

/** The placeholders of a text that says which language is in force, and why. */
export function languageVars({ language, configured, source }: I18n) {
  return { language, configured: configured || 'auto', source };
}

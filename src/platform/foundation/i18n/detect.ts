import { asRecord, asText, isOneOf } from '../../../common/json.ts';
import { type Language, normalizeLanguage, SUPPORTED_LANGUAGES } from '../../../common/language.ts';

const LANGUAGE_VARIABLES = ['OSTREL_LANG', 'LC_ALL', 'LC_MESSAGES', 'LANGUAGE', 'LANG'] as const;

export interface DetectedLanguage {
  readonly language: Language;
  /** Where the choice came from. */
  readonly source: 'explicit' | 'config' | 'desktop' | (typeof LANGUAGE_VARIABLES)[number] | 'Intl' | 'fallback';
  /** The setting as it was given; "auto" when the language was detected. */
  readonly configured: string;
}

/** As much of a configuration as the choice of language depends on. */
export interface LanguageConfig {
  readonly ui?: { readonly language?: string; readonly autoLanguage?: string };
}

export type LocaleSource = () => string | undefined;

const platformLocale: LocaleSource = () => new Intl.DateTimeFormat().resolvedOptions().locale;

function readLocale(source: LocaleSource): string | undefined {
  try {
    return source();
  } catch {
    // A platform without locale data has no preference.
    return undefined;
  }
}

/** The first of: the configured language, the desktop's, the environment's, the platform's, English. */
export function detectLanguage(
  config: LanguageConfig = {},
  env: NodeJS.ProcessEnv = process.env,
  localeSource: LocaleSource = platformLocale,
): DetectedLanguage {
  const ui = asRecord(config.ui);
  const configured = asText(ui.language) || 'auto';
  if (configured !== 'auto') return { language: normalizeLanguage(configured), source: 'config', configured };

  if (isOneOf(SUPPORTED_LANGUAGES, ui.autoLanguage))
    return { language: ui.autoLanguage, source: 'desktop', configured };

  const variable = LANGUAGE_VARIABLES.find((name) => env[name]);
  if (variable) return { language: normalizeLanguage(env[variable]), source: variable, configured };

  const locale = readLocale(localeSource);
  return { language: normalizeLanguage(locale), source: locale ? 'Intl' : 'fallback', configured };
}

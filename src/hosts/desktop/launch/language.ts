import { type Language, normalizeLanguage, SUPPORTED_LANGUAGES } from '../../../common/language.ts';
import { isOneOf } from '../../../common/json.ts';

/** The language of the interface: the configured one, or the first of those that the user prefers. */
export function desktopUiLanguage(preferred: readonly string[] = [], configured = 'auto'): Language {
  return isOneOf(SUPPORTED_LANGUAGES, configured) ? configured : normalizeLanguage(preferred[0]);
}

/**
 * The languages that the user has chosen for the system. A browser knows them, except on Linux, where it speaks only
 * those that are installed along with it.
 */
export function preferredLanguages(
  browserLanguages: readonly string[],
  { platform = process.platform, env = process.env }: { platform?: NodeJS.Platform; env?: NodeJS.ProcessEnv } = {},
): readonly string[] {
  if (platform !== 'linux') return browserLanguages;
  const locale = env.LC_ALL || env.LC_MESSAGES || env.LANG || '';
  // The list of languages counts only beside a locale that translates at all.
  const untranslated = /^(?:|C|POSIX)(?:\.|$)/.test(locale);
  const languages = ((!untranslated && env.LANGUAGE) || locale).split(':').filter(Boolean);
  return languages.length > 0 ? languages : browserLanguages;
}

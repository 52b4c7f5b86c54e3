import { officeHost } from '../config.ts';

export function isEnglish(): boolean {
  return /^en/i.test(officeHost().lang?.() ?? '');
}

/** The text in the language of the interface. */
export function inLanguage(chinese: string, english: string): string {
  return isEnglish() ? english : chinese;
}

/** A text of the shell's dictionary; the fallback stands where there is none. */
export function hostText(key: string, fallback: string, vars?: Readonly<Record<string, unknown>>): string {
  const text = officeHost().t?.(key, vars);
  return text && text !== key ? text : fallback;
}

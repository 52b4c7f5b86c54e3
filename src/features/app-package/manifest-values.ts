// Front matter holds only texts; these read the other kinds of value out of them.

export function parseFlag(value: string | undefined): boolean {
  return value?.trim().toLowerCase() === 'true';
}

/** Words between commas or white space. */
export function parseList(value: string | undefined, fallback: readonly string[] = []): string[] {
  return value?.trim() ? value.split(/[,，\s]+/).filter(Boolean) : [...fallback];
}

/** Unlike the words of a list, a tag may hold blanks. */
export function parseAppTags(value: string | readonly string[] = ''): string[] {
  return (typeof value === 'string' ? value.split(/[,，]/) : value).map((tag) => tag.trim()).filter(Boolean);
}

/** A size in pixels such as "720x540". */
export function parseWindowSize(value = ''): { width: number; height: number } | null {
  const [, width, height] = (/^(\d+)\s*[x×*,]\s*(\d+)$/i.exec(value.trim()) ?? []).map(Number);
  return width && height ? { width, height } : null;
}

/** Whether the icon is the app's own `logo.svg`. It never names another file. */
export function isSvgIcon(icon = ''): boolean {
  return icon.trim().toLowerCase() === 'svg:logo.svg';
}

/** Any text counts as an emoji, unless it names an image other than the logo. */
export function isValidIcon(icon = ''): boolean {
  return isSvgIcon(icon) || (icon.trim() !== '' && !/^svg:/i.test(icon.trim()));
}

/** The icon unless it is the logo. Only this can clash with another app's, as each app draws its own logo. */
export function iconEmoji(icon = ''): string {
  return isSvgIcon(icon) ? '' : icon.trim();
}

export type CssTier = 'full' | 'minimal' | 'none';

/** A misspelt tier is the full one, so that it never leaves an app unstyled. */
export function normalizeCssTier(value = ''): CssTier {
  const tier = value.trim().toLowerCase();
  return tier === 'minimal' || tier === 'none' ? tier : 'full';
}

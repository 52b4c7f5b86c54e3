import { asText } from '../../../common/json.ts';

/** A folder path relative to the base: empty for the root, null when it climbs, is hidden or holds control characters. */
export function normalizeFolder(path: string): string | null {
  const segments = path
    .trim()
    .split(/[\\/]/)
    .filter((segment) => segment !== '' && segment !== '.');
  return segments.some((segment) => /^\.|[\u0000-\u001f]/.test(segment)) ? null : segments.join('/');
}

/** The form in which titles and tag names are compared. */
export function normName(name = ''): string {
  return name.normalize('NFC').trim().toLowerCase();
}

/** Tags come as a list, or as one text with commas. */
export function normTags(given: unknown): string[] {
  const names = Array.isArray(given) ? given.map(asText) : asText(given).split(',');
  return names.map((name) => name.trim()).filter(Boolean);
}

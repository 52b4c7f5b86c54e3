import type { AppListEntry } from '../../../src/common/app-list.ts';
import { SAFE_ID } from '../../../src/common/app-list.ts';
import { asText, type JsonObject } from '../../../src/common/json.ts';
import { compareSemver, isSemver } from '../../../src/common/versions.ts';
import type { TextKey } from '../texts/texts.ts';

const FIELDS = ['nameZh', 'nameEn', 'id', 'version', 'category', 'changelog'] as const;

/** What the user can change about an app's entry in the market. */
export type Form = Record<(typeof FIELDS)[number], string>;

export function defaultsOf(app: AppListEntry): Form {
  return {
    nameZh: app.title.trim() || app.titleEn.trim() || app.name,
    nameEn: enNameOf(app),
    id: app.name,
    version: app.version || '0.1.0',
    category: app.category || 'other',
    changelog: '',
  };
}

/** An "English" title is taken by its looks: the manifest may hold the Chinese one there. */
export function enNameOf({ title, titleEn, name }: Pick<AppListEntry, 'title' | 'titleEn' | 'name'>): string {
  const english = [titleEn.trim(), title.trim()].find((text) => /^[\x20-\x7e]+$/.test(text) && /[a-z]/i.test(text));
  if (english) return english;
  const words = name
    .split(/[-_.]+/)
    .filter(Boolean)
    .map((word) => enWord(word, title));
  return words.join(' ') || title || name;
}

/** "3d" and what the title writes in capitals are abbreviations. */
function enWord(word: string, title: string): string {
  const upper = word.toUpperCase();
  const isShort = word.length > 1 && (/^\d/.test(word) || title.includes(upper));
  return isShort ? upper : word.charAt(0).toUpperCase() + word.slice(1);
}

export function formErrors({ id, nameZh, nameEn, version, category, changelog }: Form): TextKey[] {
  const faults: [boolean, TextKey][] = [
    [!SAFE_ID.test(id.trim()), 'idRequired'],
    [!nameZh.trim(), 'nameZhRequired'],
    [!nameEn.trim(), 'nameEnRequired'],
    [!isSemver(version), 'versionRequired'],
    [!category, 'catRequired'],
    [!changelog.trim(), 'changelogRequired'],
  ];
  return faults.filter(([isFault]) => isFault).map(([, key]) => key);
}

export const overrideOf = (form: Form): Form =>
  Object.fromEntries(
    FIELDS.map((field) => [field, form[field].trim() || (field === 'category' ? 'other' : '')]),
  ) as Form;

/** The fields that the user has changed. The others go on following the manifest. */
export function draftFrom(form: Form, defaults: Form): Partial<Form> {
  return Object.fromEntries(
    FIELDS.filter((field) => form[field] && form[field] !== defaults[field]).map((field) => [field, form[field]]),
  );
}

/** A stored draft over the defaults. It never takes the version back below the manifest's. */
export function withDraft(defaults: Form, draft: JsonObject): Form {
  const form = { ...defaults };
  for (const field of FIELDS) if (asText(draft[field]).trim()) form[field] = asText(draft[field]);
  if (compareSemver(defaults.version, form.version) === 1) form.version = defaults.version;
  return form;
}

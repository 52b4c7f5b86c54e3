/*
 * Holds an app's front matter against the rules for ids, titles, icons, versions and publishing,
 * and returns what is wrong as a list. A caller first gathers the taken titles and icons with
 * `listPeerApps` and hands them to `validateFrontmatter` as `peers`. That function goes through
 * the fields, pushing onto one list, and adds the conflicts with peers at the end. A problem in
 * one field does not stop the checks of the others, so an author sees them together.
 */
import { SAFE_ID } from '../../common/app-list.ts';
import { join } from 'node:path';
import type { CheckProblem } from '../../common/app-check.ts';
import { isReservedAppId } from '../../common/market-ids.ts';
import { CATEGORIES, type MarketMeta } from '../../common/market.ts';
import { isSemver } from '../../common/versions.ts';
import { type AppFrontmatter, readAppFrontmatter } from './app-files.ts';
import { APP_TYPE, type AppIdentity, BUILTIN_APPS, BUILTIN_IDS, isSystemOsAppId } from './identity.ts';
import { visibleEntries } from './layout.ts';
import { iconEmoji, isSvgIcon, isValidIcon, parseFlag } from './manifest-values.ts';

/** The longest description, which is also the market's summary. */
export const SUMMARY_MAX = 200;

export interface FrontmatterOptions {
  /**
   * When empty or absent, the id is not compared with a folder name.
   */
  dirName?: string;
  hasLogo?: boolean;
  forPublish?: boolean;
  /** Its fields are held to the publishing rules in place of the front matter's. */
  metaForPublish?: MarketMeta;
  /**
   * When absent, no title or icon conflicts are looked for.
   */
  peers?: readonly AppIdentity[];
}

/** The apps whose titles and icons are taken: the built-in ones, and the user's own in `appsDir` if that is given. */
export function listPeerApps(appsDir: string, excludeId = ''): AppIdentity[] {
  const installed = (appsDir ? visibleEntries(appsDir) : []).flatMap(({ name: folder }) => {
    // This skips by folder name, while `checkIdentityConflicts` skips by id, so an app whose
    // folder is not named after its id is still left out there.
    if (folder === excludeId) return [];
    const { type, name, title = '', icon = '' } = readAppFrontmatter(join(appsDir, folder));
    return type === APP_TYPE ? [{ id: name || folder, title: title.trim(), icon: icon.trim() }] : [];
  });
  return [...BUILTIN_APPS, ...installed];
}

/**
 * One peer can give two problems, one for its title and one for its icon. An empty title or icon
 * conflicts with nothing.
 */
function checkIdentityConflicts(fm: AppFrontmatter, peers: readonly AppIdentity[], excludeId: string): CheckProblem[] {
  const title = fm.title?.trim();
  const icon = iconEmoji(fm.icon);
  const problems: CheckProblem[] = [];
  for (const peer of peers.filter(({ id }) => id !== excludeId)) {
    const detail = peer.id;
    if (title && title === peer.title) problems.push({ code: 'NAME_CONFLICT_TITLE', field: 'title', detail });
    if (icon && icon === iconEmoji(peer.icon)) problems.push({ code: 'NAME_CONFLICT_ICON', field: 'icon', detail });
  }
  return problems;
}

/**
 * The rules are independent, so one id can break several. With `system: true`, `chat` passes the
 * last one, but `about` does not, since it is no system app id.
 */
function checkId(id: string, dirName: string, declaresSystem: boolean): CheckProblem[] {
  const problems: CheckProblem[] = [];
  if (!SAFE_ID.test(id)) problems.push({ code: 'FM_BAD_ID', field: 'name' });
  if (isReservedAppId(id)) problems.push({ code: 'FM_RESERVED_PREFIX', field: 'name' });
  if (dirName && dirName !== id) problems.push({ code: 'FM_BAD_NAME', detail: `${id} ≠ ${dirName}` });
  if (BUILTIN_IDS.includes(id) && !(declaresSystem && isSystemOsAppId(id))) {
    problems.push({ code: 'NAME_CONFLICT_BUILTIN', field: 'name' });
  }
  return problems;
}

export function validateFrontmatter(fm: AppFrontmatter, options: FrontmatterOptions = {}): CheckProblem[] {
  const { dirName = '', hasLogo = false, forPublish = false, metaForPublish: meta, peers } = options;
  const problems: CheckProblem[] = [];
  /** The trimmed value; its absence is a problem when it is `needed`. */
  function take(field: string, needed: boolean, value = fm[field]): string {
    const text = value?.trim() ?? '';
    if (needed && !text) problems.push({ code: 'FM_MISSING', field });
    return text;
  }

  if (fm.type !== APP_TYPE) problems.push({ code: 'SKILL_NOT_APP' });
  const id = take('name', true);
  take('title', true);
  const description = take('description', true);
  // A missing name has been reported by `take` already, so the id rules are skipped for it.
  if (id) problems.push(...checkId(id, dirName, parseFlag(fm.system)));

  const icon = take('icon', true);
  if (icon && !isValidIcon(icon)) problems.push({ code: 'FM_BAD_ICON', field: 'icon' });
  if (isSvgIcon(icon) && !hasLogo) problems.push({ code: 'LOGO_MISSING' });

  // An empty version in `meta` falls back to the front matter's. For the other fields only an
  // undefined value does: an empty `meta.changelog` counts as missing when publishing.
  const version = take('version', forPublish, (forPublish && meta?.version) || fm.version);
  if (version && !isSemver(version)) problems.push({ code: 'FM_BAD_VERSION', field: 'version' });
  take('title-en', forPublish, meta?.nameEn);
  if (description.length > SUMMARY_MAX) problems.push({ code: 'SUMMARY_TOO_LONG', field: 'description' });

  const category = take('category', forPublish, meta?.category);
  // An unknown category shares its code with a missing one; only the detail, which holds the
  // rejected value, tells them apart.
  if (forPublish && category && !CATEGORIES.includes(category)) {
    problems.push({ code: 'FM_MISSING', field: 'category', detail: category });
  }
  take('changelog', forPublish, meta?.changelog);

  // An app without a name goes by its folder, so that it is not found in conflict with itself.
  return peers ? [...problems, ...checkIdentityConflicts(fm, peers, id || dirName)] : problems;
}

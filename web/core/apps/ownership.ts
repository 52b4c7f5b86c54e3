import type { AppListEntry } from '../../../src/common/app-list.ts';

type Meta = Partial<Pick<AppListEntry, 'submittable' | 'dir' | 'source' | 'system'>> | null | undefined;

const IN_USER_APPS = /[/\\]\.ostrel[/\\]apps[/\\]/;

/** Whether the user built the app, and so may offer it to the market. */
export function appIsSubmittable(meta: Meta): boolean {
  if (!meta) return false;
  return meta.submittable ?? (IN_USER_APPS.test(meta.dir ?? '') && meta.source !== 'mivo');
}

/** Whether the agent may be asked to change the app. */
export function appIsUserOwned(meta: Meta): boolean {
  return !meta?.system && appIsSubmittable(meta);
}

export function appIsUninstallable(meta: Meta): boolean {
  return meta?.source === 'mivo' || appIsSubmittable(meta);
}

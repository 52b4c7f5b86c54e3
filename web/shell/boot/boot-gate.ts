import type { AppListEntry } from '../../../src/common/app-list.ts';

type Listed = readonly Pick<AppListEntry, 'name' | 'enabled'>[];

/** The app that a link opens: the one of that id, else the market app of that id. Empty when there is none. */
export function bootAppResolve(id: string, apps: Listed): string {
  const named = (name: string) => apps.find((app) => app.name === name);
  const app = named(id) ?? (id.startsWith('mivo.') ? undefined : named(`mivo.${id}`));
  return app?.enabled ? app.name : '';
}

interface BootGate {
  needsSetup: boolean;
  apps: Listed;
  bootApp: string;
  systemIds: readonly string[];
}

/** Until the user is logged in the app list is empty, and any app but a system app would be "not found". */
export function shouldDeferBootOpen({ needsSetup, apps, bootApp, systemIds }: BootGate): boolean {
  if (needsSetup) return true;
  return bootApp !== '' && !systemIds.includes(bootApp) && !apps.some((app) => app.name === bootApp);
}

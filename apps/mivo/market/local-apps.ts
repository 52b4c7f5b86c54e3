import type { AppListEntry } from '../../../src/common/app-list.ts';

/** The apps on this machine, as far as the market knows them. */
export function localCopies(apps: readonly AppListEntry[], marketId: string) {
  const installed = apps.find((app) => app.source === 'mivo' && app.marketId === marketId);
  const own = apps.find((app) => app.source !== 'mivo' && [app.marketId, app.name].includes(marketId));
  return {
    /** Installed from the market. */
    installed,
    copy: installed ?? own,
  };
}

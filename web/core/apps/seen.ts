import { ports } from '../ports.ts';
import { store } from '../store.ts';

let seenListLoaded = false;
let appListReceived = false;

/** For the desktop, once it has read the stored list, whether or not there was one. */
export function noteSeenListLoaded(): void {
  seenListLoaded = true;
  maybeBaselineSeenApps();
}

export function noteAppListReceived(): void {
  appListReceived = true;
  maybeBaselineSeenApps();
}

export function markAppSeen(appId: string): void {
  if (!store.seenApps || store.seenApps.includes(appId)) return;
  store.seenApps.push(appId);
  saveSeenApps(store.seenApps);
}

/** On a first run nothing is new: only what is installed later gets the dot. */
function maybeBaselineSeenApps(): void {
  if (!seenListLoaded || !appListReceived || store.seenApps) return;
  store.seenApps = store.apps.map((app) => app.name);
  saveSeenApps(store.seenApps);
}

function saveSeenApps(names: readonly string[]): void {
  const saved = ports().osStorage.set('seenApps', [...names]);
  // All that a lost write costs is a dot that shows once more.
  saved.catch(() => {});
}

import { existsSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { resolveSkillDirs } from '../../../agent/skills/dirs.ts';
import type { AppListEntry } from '../../../common/app-list.ts';
import { createAppConsent } from '../../../features/app-package/consent.ts';
import { scanAppSkills, type AppRecord } from '../../../features/app-package/discovery.ts';
import { BUNDLED_SKILLS_DIR, PACKAGE_ROOT } from '../../../platform/foundation/install-tree.ts';
import { watchTree } from '../../../platform/foundation/watch-tree.ts';
import { isInside } from '../../../platform/security/canonical-path.ts';
import type { Core } from '../core.ts';
import { keepWatching } from '../files/watchers.ts';
import { listApps } from './app-list.ts';

const RESCAN_DELAY_MS = 300;

/** The apps that the shell can open. */
export interface AppRegistry {
  /** As of the last refresh. */
  readonly list: AppListEntry[];
  /** The app of that runtime id on disk, hidden or not. */
  findApp(name: string): AppRecord | undefined;
  /** A fresh list; nobody is told. */
  getApps(): AppListEntry[];
  /** Scans again, and tells every client when the list has changed. */
  refreshApps(): AppListEntry[];
  /** Fills the list, and keeps it in step with the app folders from then on. */
  watchApps(): void;
  /** `listener` hears of each app that is gone or has new service code, so that the running service can be stopped. */
  onServiceChanged(listener: (name: string) => void): void;
}

export function createAppRegistry(core: Core): AppRegistry {
  const { paths, settings, bus, lifetime } = core;
  const serviceListeners: ((name: string) => void)[] = [];
  let list: AppListEntry[] = [];
  let running = false;
  let pending = false;

  const consent = createAppConsent(paths);

  /**
   * Where the agent and its commands may write unasked, an app takes the user's yes, as it has all of the user's rights
   * once it is opened, unless the user lets everything pass. Nor does it take the place of another one.
   */
  function scan(): AppRecord[] {
    const { skills } = settings.config;
    const outside = resolveSkillDirs(paths, '', skills).filter(
      (dir) => !isInside(resolve(dir), settings.workspaceRoot),
    );
    const apps = scanAppSkills(paths, { ...skills, dirs: [paths.skills, ...outside] }, '');
    const known = new Set(apps.map(({ name }) => name));
    const others = scanAppSkills(paths, skills).filter(({ name }) => !known.has(name));
    const passes = () => settings.createSecurity().approvalMode() === 'allow';
    return [...apps, ...others.filter(({ dir }) => consent.covers(dir, () => false) || passes())];
  }

  const getApps = () => listApps(core, scan());

  function adopt(next: AppListEntry[]): void {
    if (JSON.stringify(next) === JSON.stringify(list)) return;
    const after = new Map(next.map(({ name, serviceMtime }) => [name, serviceMtime]));
    for (const { name, serviceMtime } of list) {
      if ((after.get(name) ?? Infinity) > serviceMtime) for (const listener of serviceListeners) listener(name);
    }
    list = next;
    bus.broadcastAll({ e: 'apps', apps: list });
  }

  // A listener may ask for a refresh in the middle of one.
  function refreshApps(): AppListEntry[] {
    if (running) {
      if (!pending) lifetime.after(0, refreshApps);
      pending = true;
      return list;
    }
    running = true;
    try {
      adopt(getApps());
      return list;
    } finally {
      running = pending = false;
    }
  }

  function watchApps(): void {
    list = getApps();
    const changed = lifetime.debounce(RESCAN_DELAY_MS, refreshApps);
    const own = [paths.apps, paths.mivos];
    const others = [paths.skills, resolve('skills'), resolve('.skills')];
    // In a source checkout the built-in apps are rebuilt under the running server.
    if (existsSync(join(PACKAGE_ROOT, '.git'))) others.push(BUNDLED_SKILLS_DIR);
    for (const dir of new Set([...own, ...others.filter((other) => existsSync(other))].map((path) => resolve(path)))) {
      keepWatching(lifetime, dir, () => watchTree(dir, changed));
    }
  }

  return {
    get list() {
      return list;
    },
    findApp: (name) => scan().find((app) => app.name === name),
    getApps,
    refreshApps,
    watchApps,
    onServiceChanged: (listener) => void serviceListeners.push(listener),
  };
}

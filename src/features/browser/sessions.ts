import { createCommands } from './session/commands.ts';
import type { BrowserOperations } from './session/connect.ts';
import { createLifecycle } from './session/lifecycle.ts';
import { createNavigation } from './session/navigation.ts';
import { createRecords } from './session/records.ts';
import type { BrowserSettings, RequestGuard } from './session/state.ts';

export type BrowserSessions = ReturnType<typeof createBrowserSessions>;

interface BrowserSessionsOptions extends Partial<BrowserOperations> {
  getConfig?: () => BrowserSettings;
  /** Holds over the configuration's value. 0 never closes the browser for being idle. */
  idleTimeoutMs?: number;
}

/** One browser with its tabs. It is started or attached to on first use, and again whenever it has gone. */
export function createBrowserSessions(options: BrowserSessionsOptions = {}) {
  const { getConfig = () => ({}), idleTimeoutMs, ...operations } = options;
  let guard: RequestGuard | undefined;
  const getSettings = () => (idleTimeoutMs === undefined ? getConfig() : { ...getConfig(), idleTimeoutMs });

  const lifecycle = createLifecycle(getSettings, (url) => (guard ? guard(url) : true), operations);
  const commands = createCommands(lifecycle);

  return {
    ...lifecycle,
    ...commands,
    ...createNavigation(lifecycle, commands),
    ...createRecords(lifecycle.getBrowser),
    /** For the pages that no session of the agent uses. Without a guard every request is let through. */
    setRequestGuard: (next: RequestGuard | undefined) => void (guard = next),
  };
}

/** The agent's browser, which every session of the process shares. */
export const sharedBrowserSessions = createBrowserSessions();

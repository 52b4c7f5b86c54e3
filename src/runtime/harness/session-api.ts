/*
 * Presents a harness and its optional hooks as the `SessionApi`. Session data is read from the
 * harness at each call, while `compactNow` and the hooks are taken over when the object is built.
 */
import { listSessionSummaries } from '../../agent/sessions/listing.ts';
import { readSessionMeta } from '../../agent/sessions/readers.ts';
import type { SessionApi } from '../../features/dialogue/session-api.ts';
import type { AgentHarness } from './contract.ts';
import type { HarnessHooks } from './options.ts';

const DEFAULT_ROWS = 20;

export function buildSessionApi(harness: AgentHarness, hooks?: HarnessHooks | null): SessionApi {
  const getPaths = () => ({ ...harness.paths, workspaceRoot: harness.workspaceRoot });
  return {
    getPaths,
    getCurrent() {
      const { session, model, phase, contextPct, paths } = harness;
      return {
        id: session.id,
        session,
        model,
        busy: phase !== 'idle',
        contextPct,
        // It takes a pass over the whole file, which most callers have no need of.
        get meta() {
          return readSessionMeta(paths, session.id);
        },
      };
    },
    // A limit of 0 counts as unset and gives 20 rows. The cut comes after the listing, so a small
    // limit does not shorten that work.
    listSummaries: (limit) => listSessionSummaries(getPaths()).slice(0, limit || DEFAULT_ROWS),
    compactNow: harness.compactNow,
    onTitleChanged: hooks?.onSessionTitle,
    onCompacted: hooks?.onSessionCompact,
    enrichListItem: hooks?.enrichSessionListItem,
    getTaskNames: hooks?.getTaskNames,
  };
}

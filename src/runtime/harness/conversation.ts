/*
 * Holds the current session and model of a harness and replaces them together as the user starts,
 * switches or resumes a session. Both live in closure variables that the returned getters read
 * afresh, while configuration and services are fetched through `services()` at each use. Leaving a
 * session comes first, then the access policy is rebuilt for the next workspace, and only then
 * does the next session open, because its paths take their workspace root from that policy.
 */
import { resolve } from 'node:path';
import { compact, DEFAULT_CONTEXT_WINDOW } from '../../agent/context/compaction.ts';
import { isUnattendedChannel } from '../../agent/sessions/files.ts';
import { latestSession } from '../../agent/sessions/listing.ts';
import { isSessionLocked } from '../../agent/sessions/lock.ts';
import { flushSessionIndex } from '../../agent/sessions/session-index.ts';
import { Session } from '../../agent/sessions/session.ts';
import { saveLatestSessionId, touchRecentWorkspace } from '../../agent/sessions/state-file.ts';
import { probe } from '../../platform/foundation/file-probe.ts';
import { EVENTS } from '../../platform/foundation/log/events.ts';
import { expandHome } from '../../platform/foundation/paths.ts';
import { modelContextWindow } from '../../platform/llm/catalog/lookups.ts';
import type { Access } from './access.ts';
import type { HarnessOptions } from './options.ts';
import { checkModelPin, modelPin, type Services } from './services.ts';

export type Conversation = ReturnType<typeof openConversation>;

/** The harness's current session, with the model, workspace and knowledge bases that go with it. */
export function openConversation(options: HarnessOptions, services: () => Services, access: Access) {
  const { paths, logger, lifecycle, channel = 'cli', transient = false } = options;
  // Worked out at each call, since the workspace root changes with the policy in force.
  const sessionPaths = () => ({ ...paths, workspaceRoot: access.liveSecurity.workspaceRoot });
  const sessionPersistMode = () => (services().config.session.persist === 'async' ? 'async' : 'sync');

  // Must be set before the session is opened: `start` passes it on, and `resume` uses it for a
  // session that has no model stored.
  let model = services().config.llm.defaultModel;
  const wanted = wantedSession();
  let session = wanted ? resume(wanted, Boolean(options.stealLock)) : start();
  if (!wanted) lifecycle?.onSessionCreate?.({ id: session.id });

  function wantedSession(): Session | null {
    const where = sessionPaths();
    const latest = () => latestSession(where, where.workspaceRoot, { skipLocked: true, lockedStateReturnsNull: true });
    const id = options.sessionId || (options.restoreLatest && latest()?.id);
    // A locked session is passed over unless the lock may be stolen. The caller then starts a new
    // session, as it does when loading gives null.
    if (!id || (!options.stealLock && isSessionLocked(where, id))) return null;
    return Session.load(where, logger, id);
  }

  function start(): Session {
    return new Session(sessionPaths(), logger, { model, channel, persist: sessionPersistMode() }).start({ transient });
  }

  function resume(loaded: Session, steal: boolean): Session {
    // A configured pin decides the model in use but does not overwrite the session's own. With pin
    // X and stored model Y, `model` becomes X while `loaded.model` stays Y.
    loaded.model ||= model;
    loaded.persist = sessionPersistMode();
    model = modelPin(services().config) || loaded.model;
    access.applyWorkspace(loaded);
    return loaded.resume({ steal });
  }

  // Saves before giving up the lock, so that the next holder finds the history complete. The
  // dropped grants stay in the policy until the next `applyWorkspace`, so that call has to follow.
  function leave(rule: 'new_session' | 'switch_session'): void {
    session.flushSync();
    session.disposePersist();
    session.releaseLock();
    access.dropSessionGrants(rule, session.id);
  }

  function rememberAsLatest(): void {
    if (!transient && !isUnattendedChannel(channel))
      saveLatestSessionId(paths, session.id, access.liveSecurity.workspaceRoot);
  }

  function useModel(id: string): string {
    model = id;
    session.setModel(id);
    return id;
  }

  // Neither result is used, so a refusal can reach the caller only as an exception. `useModel`
  // does not check by itself.
  function checkModel(id: string): void {
    services().llm.resolveModel(id);
    checkModelPin(id, services());
  }

  /** The directory that `dir` names; empty for the default workspace. */
  function workspaceOverrideFor(dir: string): string {
    if (!dir) return '';
    const { config, i18n } = services();
    const defaultRoot = resolve(expandHome(config.security.workspaceRoot || '.'));
    // A relative `dir` counts from the default root and an absolute one replaces it. With the root
    // /work, "sub" gives /work/sub, while "." gives /work itself and thus an empty override.
    const target = resolve(defaultRoot, expandHome(dir));
    if (!probe(target)?.isDirectory()) throw new Error(i18n.t('harness.workspaceNotDir', { dir }));
    return target === defaultRoot ? '' : target;
  }

  function resolveContextWindow(): number {
    const fallback = services().config.agent.contextWindow ?? DEFAULT_CONTEXT_WINDOW;
    return modelContextWindow(model, { cacheRoot: paths.cache, fallback });
  }

  return {
    // A getter, because the variable is reassigned; a plain property would keep the session that
    // was open at the start.
    get session() {
      return session;
    },
    get model() {
      return model;
    },
    useModel,
    checkModel,
    resolveContextWindow,

    newSession(): Session {
      leave('new_session');
      // Without a session this returns to the default workspace, and it must precede `start`,
      // which reads the root. The model carries over from the session just left.
      access.applyWorkspace();
      session = start();
      lifecycle?.onSessionCreate?.({ id: session.id });
      return session;
    },

    switchSession(id: string, { force = false } = {}): Session {
      // Comes before the lock check, which the harness's own session could otherwise fail.
      if (id === session.id) return session;
      const { t } = services().i18n;
      if (!force && isSessionLocked(paths, id)) throw new Error(t('cli.sessionBusyWarn'));
      // Loaded before `leave`, so an unknown id throws while the current session is still open and
      // locked.
      const loaded = Session.load(sessionPaths(), logger, id);
      if (!loaded) throw new Error(t('index.chat.sessionNotFound', { id }));

      leave('switch_session');
      session = resume(loaded, force);
      lifecycle?.onSessionSwitch?.({ id });
      return session;
    },

    setWorkspace(dir: string) {
      const workspaceOverride = workspaceOverrideFor(dir.trim());
      // Choosing the same workspace again changes nothing and keeps the session's grants.
      if (workspaceOverride !== session.workspaceOverride) {
        access.dropSessionGrants('set_workspace', session.id);
        // The policy is rebuilt first, as an argument, and picks up the grants just cleared. The
        // session then receives the root actually in force.
        session.setWorkspace(workspaceOverride, access.applyWorkspace({ id: session.id, workspaceOverride }));
        rememberAsLatest();
        if (workspaceOverride) touchRecentWorkspace(paths, workspaceOverride);
      }
      return { workspaceRoot: access.liveSecurity.workspaceRoot, workspaceOverride };
    },

    setKnowledge(wantedIds: readonly string[]): string[] {
      const { knowledge, i18n } = services();
      // Without a provider this is undefined, so a non-blank id is refused. One unknown id rejects
      // the whole list before the session's binding is touched.
      const exists = (id: string) => (knowledge?.hasKb ? knowledge.hasKb(id) : knowledge?.runtime?.(id));
      const kb = wantedIds.map((id) => id.trim()).find((id) => id && !exists(id));
      if (kb) throw new Error(i18n.t('knowledge.kbNotFound', { kb }));
      const ids = session.setKnowledge(wantedIds);
      logger.info(EVENTS.knowledge.bind, { sessionId: session.id, ids });
      return ids;
    },

    async compactNow(signal?: AbortSignal) {
      // Kept in a constant because the current session may be replaced during the wait; the flush
      // must reach the one that was compacted.
      const compacted = session;
      const outcome = await compact(compacted, {
        ...services(),
        model,
        logger,
        signal,
        contextWindow: resolveContextWindow(),
      });
      await compacted.flush();
      return outcome;
    },

    /** Saves the session and gives up its lock. */
    async release(): Promise<void> {
      await session.flush();
      session.disposePersist();
      try {
        rememberAsLatest();
        flushSessionIndex(paths);
      } finally {
        // Runs even if the bookkeeping above throws, so that the session does not stay locked.
        session.releaseLock();
      }
    },
  };
}

import type { Session } from '../../agent/sessions/session.ts';
import { probe } from '../../platform/foundation/file-probe.ts';
import { EVENTS } from '../../platform/foundation/log/events.ts';
import { recordSecurityEvent } from '../../platform/foundation/log/security-log.ts';
import { createSecurity } from '../../platform/security/policy.ts';
import type { AccessMode, SecurityPolicy } from '../../platform/security/security-policy.ts';
import type { AccessCause } from './contract.ts';
import type { HarnessOptions } from './options.ts';
import type { Services } from './services.ts';

export type Access = ReturnType<typeof createAccess>;

/** The security policy in force, and what the user has granted for the current session alone. */
export function createAccess({ paths, logger }: Pick<HarnessOptions, 'paths' | 'logger'>, services: () => Services) {
  let sessionAccess: AccessMode = 'default';
  /** Every policy of the session appends to this same list, so grants outlive a reload. */
  let sessionWrites: string[] = [];
  let policy = buildSecurity();

  function buildSecurity(workspaceRoot = ''): SecurityPolicy {
    const { config, i18n } = services();
    const security = workspaceRoot ? { ...config.security, workspaceRoot } : config.security;
    return createSecurity({ ...config, security, i18n, ostrelHome: paths.root, sessionWrites });
  }

  function record(mode: AccessMode, sessionId: string, { rule, reason }: AccessCause): void {
    const action = mode === 'full' ? 'full_access_on' : 'full_access_off';
    recordSecurityEvent(
      { getPaths: () => paths, sessionId, security: policy },
      {
        kind: 'access',
        action,
        resource: policy.workspaceRoot,
        result: 'allow',
        rule: rule || 'approval',
        ...(reason && { reason }),
      },
    );
  }

  return {
    /** Forwards to the policy in force, so that a change reaches a running turn at its next decision. */
    liveSecurity: new Proxy({} as SecurityPolicy, { get: (_target, name) => Reflect.get(policy, name) }),

    /** Builds the policy anew, for the session's own workspace while that exists and else for the default one. */
    applyWorkspace(session?: Pick<Session, 'id' | 'workspaceOverride'>): string {
      const override = session?.workspaceOverride ?? '';
      const missing = override !== '' && !probe(override)?.isDirectory();
      if (missing)
        logger.warn(EVENTS.session.workspace, { id: session?.id, workspaceRoot: override, error: 'missing' });
      policy = buildSecurity(missing ? '' : override);
      policy.setAccess(sessionAccess);
      return policy.workspaceRoot;
    },

    setAccessMode(mode: string, sessionId: string, cause: AccessCause = {}): AccessMode {
      if (mode !== 'full' && mode !== 'default') throw new Error(services().i18n.t('security.invalidPath'));
      const before = sessionAccess;
      sessionAccess = policy.setAccess(mode);
      if (sessionAccess !== before) record(sessionAccess, sessionId, cause);
      return sessionAccess;
    },

    /** Takes effect with the next `applyWorkspace`. */
    dropSessionGrants(rule: 'new_session' | 'switch_session' | 'set_workspace', sessionId: string): void {
      if (sessionAccess === 'full') record('default', sessionId, { rule });
      sessionAccess = 'default';
      sessionWrites = [];
    },
  };
}

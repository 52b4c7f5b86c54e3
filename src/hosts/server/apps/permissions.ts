import { randomBytes } from 'node:crypto';
import type { PermDecision, PermRequest } from '../../../common/protocol/payloads/invoke.ts';
import { auditedConfirm } from '../../../platform/foundation/turn/approval-audit.ts';
import type { Connection } from '../bus/bus.ts';
import type { Core } from '../core.ts';

/** The one prompt behind every approval that the server itself needs. */
export interface AppPermissions {
  /** No answer in time, a connection that closes and a server that closes all mean "deny". */
  requestAppPerm(this: void, conn: Connection, request: PermRequest): Promise<PermDecision>;
  /** The shell's answer. It counts only from the connection that was asked. */
  answer(conn: Connection, id: string, decision: unknown): void;
}

export function createAppPermissions(core: Core): AppPermissions {
  const { bus, settings, lifetime, logger, desktopProfile, desktopConfirm } = core;
  const prompts = new Map<string, { conn: Connection; settle: (answer: unknown) => void }>();

  bus.onDisconnect((closed) => {
    for (const { conn, settle } of prompts.values()) if (conn === closed) settle('deny');
  });
  lifetime.onClose(() => {
    for (const { settle } of prompts.values()) settle('deny');
  });

  async function ask(conn: Connection, request: PermRequest): Promise<PermDecision> {
    if (lifetime.closing || conn.closed) return 'deny';
    const id = `perm_${randomBytes(16).toString('hex')}`;
    const { promise: answered, resolve: settle } = Promise.withResolvers<unknown>();
    const cancelTimer = lifetime.after(settings.approvalTimeoutMs, () => settle('timeout'));
    const dialog = new AbortController();
    prompts.set(id, { conn, settle });
    try {
      if (!desktopProfile) bus.send(conn, { e: 'app_perm', id, ...request });
      // Apps run in the shell's page and could answer in its name; the desktop host's dialog is beyond their reach.
      const answer = await (desktopProfile
        ? Promise.race([answered, desktopConfirm?.(request, dialog.signal)])
        : answered);
      return answer === 'once' || (answer === 'always' && request.kind === 'allowlist') ? answer : 'deny';
    } catch {
      // A dialog that failed has approved nothing.
      return 'deny';
    } finally {
      prompts.delete(id);
      cancelTimer();
      dialog.abort();
    }
  }

  return {
    requestAppPerm(conn, request) {
      const text = [request.kind, request.name, request.text, request.args].filter(Boolean).join(' ');
      const audit = { sessionId: request.sid, channel: 'app_perm', principal: request.app, text };
      return auditedConfirm(logger, audit, () => ask(conn, request));
    },
    answer(conn, id, decision) {
      const prompt = prompts.get(id);
      if (prompt?.conn === conn && !desktopProfile) prompt.settle(decision);
    },
  };
}

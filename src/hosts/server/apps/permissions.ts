import { randomBytes } from 'node:crypto';
import type { PermDecision, PermRequest } from '../../../common/protocol/payloads/invoke.ts';
import { preview } from '../../../common/shorten.ts';
import { auditedConfirm } from '../../../platform/foundation/turn/approval-audit.ts';
import type { Connection } from '../bus/bus.ts';
import { createQuestions } from '../bus/questions.ts';
import type { Core } from '../core.ts';

const MAX_NAME = 60;

/** The one prompt behind every approval that the server itself needs. */
export interface AppPermissions {
  /** No answer in time, a connection that closes and a server that closes all mean "deny". */
  requestAppPerm(this: void, conn: Connection, request: PermRequest): Promise<PermDecision>;
  /** The shell's answer. It counts only from the connection that was asked. */
  answer(conn: Connection, id: string, decision: unknown): void;
}

export function createAppPermissions(core: Core): AppPermissions {
  const { bus, settings, lifetime, logger, desktopProfile, desktopConfirm } = core;
  const prompts = createQuestions<unknown>(core, 'deny');

  /** Apps run in the shell's page and could answer in its name; the desktop host's dialog is beyond their reach. */
  async function askDesktop(request: PermRequest, signal: AbortSignal): Promise<unknown> {
    try {
      return await desktopConfirm?.({ ...request, signal });
    } catch {
      // A dialog that failed has approved nothing.
      return 'deny';
    }
  }

  async function ask(conn: Connection, request: PermRequest): Promise<PermDecision> {
    if (lifetime.closing || conn.closed || conn.isVerifier) return 'deny';
    const id = `perm_${randomBytes(16).toString('hex')}`;
    const answered = prompts.awaitAnswer(id, { asked: conn, timeoutMs: settings.approvalTimeoutMs });
    const dialog = new AbortController();
    if (desktopProfile) void askDesktop(request, dialog.signal).then((decision) => prompts.answer(id, decision));
    else bus.send(conn, { e: 'app_perm', id, ...request });

    const answer = await answered;
    dialog.abort();
    return answer === 'once' || (answer === 'always' && request.kind === 'allowlist') ? answer : 'deny';
  }

  return {
    requestAppPerm(conn, { app, ...rest }) {
      // An app may call itself anything, but must not push the question out of sight.
      const request = { ...rest, ...(app && { app: preview(app, MAX_NAME) }) };
      const text = [request.kind, request.name, request.text, request.args].filter(Boolean).join(' ');
      const audit = { sessionId: request.sid, channel: 'app_perm', principal: request.app, text };
      return auditedConfirm(logger, audit, () => ask(conn, request));
    },
    answer(conn, id, decision) {
      if (prompts.askedOf(id) === conn && !desktopProfile) prompts.answer(id, decision);
    },
  };
}

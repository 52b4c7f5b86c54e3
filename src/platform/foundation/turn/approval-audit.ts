import { genId } from '../../../common/ids.ts';
import { isOneOf } from '../../../common/json.ts';
import { preview } from '../../../common/shorten.ts';
import { EVENTS } from '../log/events.ts';
import type { Logger } from '../log/logger.ts';
import { redactResource } from '../log/redaction.ts';

const ALLOWING_ANSWERS = [true, 'session', 'once', 'always'];

interface Approval {
  id: string;
  sessionId: string;
  channel?: string;
  /** Who answers: the user, a plugin, an app, or the source of an unattended turn. */
  principal?: string;
  text: string;
}

export type LogApprovalResult = (allow: boolean, reason: string) => void;

/** Logs that an approval was asked for, and gives the function that logs how it ended. */
export function logApprovalRequest(logger: Logger | undefined, { text, ...parties }: Approval): LogApprovalResult {
  const startedAt = Date.now();
  // The arguments that follow the summary may be as private as a memory; the call's own entry has what may be logged.
  const [summary = ''] = text.split('\n\n');
  const fields = { ...parties, action: preview(redactResource(summary)) };
  logger?.info(EVENTS.approval.request, fields);
  return (allow, reason) =>
    logger?.info(EVENTS.approval.result, { ...fields, allow, reason, ms: Date.now() - startedAt });
}

export interface AuditFields extends Partial<Omit<Approval, 'id'>> {
  /** Logged when the answer is not a word itself. */
  reason?: string;
}

/** Audits an approval that is not asked through a turn-event bridge, and gives the answer of `decide` unchanged. */
export async function auditedConfirm<Answer extends boolean | string | null>(
  logger: Logger | undefined,
  { sessionId = '', channel = '', principal = '', text = '', reason = 'answered' }: AuditFields,
  decide: () => Answer | Promise<Answer>,
): Promise<Answer> {
  const logResult = logApprovalRequest(logger, { id: genId('cfm'), sessionId, channel, principal, text });
  try {
    const answer = await decide();
    logResult(isOneOf(ALLOWING_ANSWERS, answer), typeof answer === 'string' ? answer : reason);
    return answer;
  } catch (error) {
    logResult(false, 'error');
    throw error;
  }
}

/*
 * Sends one short prompt to a model and turns the outcome into a result object, so callers branch
 * on `ok` instead of catching errors.
 */
import { errorMessage } from '../../../common/errors.ts';
import { userMessage } from '../../../common/message/record.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { LLMClient } from '../../../platform/llm/client.ts';
import { LLMError } from '../../../platform/llm/errors/llm-error.ts';

const PROBE_TIMEOUT_MS = 30_000;

export interface ProbeFailure {
  ok: false;
  timedOut: boolean;
  /** The HTTP status; 0 when there was none. */
  status: number;
  message: string;
}

/** The smallest live request to exactly this model. Never fails. */
export async function probeModel(
  llm: LLMClient,
  model: string,
  t: Translate,
): Promise<{ ok: true; reply: string } | ProbeFailure> {
  // The time limit starts here and is passed to the request as its signal.
  const signal = AbortSignal.timeout(PROBE_TIMEOUT_MS);
  const messages = [userMessage('Reply with the single word "OK".')];
  try {
    const { text, finishReason } = await llm.gather({ model, messages, exclusive: true, signal });
    // A blank reply counts as a failure: the catch below reports it with status 0.
    if (!text.trim()) throw new Error(t('llm.noAnswer', { reason: finishReason }));
    return { ok: true, reply: text };
  } catch (error) {
    // Another kind of error, or an LLMError without a status, gives 0.
    const status = (error instanceof LLMError && error.status) || 0;
    return { ok: false, timedOut: signal.aborted, status, message: errorMessage(error) };
  }
}

import { errorMessage } from '../../src/common/errors.ts';
import { asText, type JsonObject } from '../../src/common/json.ts';
import type { OpFrame } from '../../src/common/protocol/frames.ts';
import { t } from '../core/i18n/translate.ts';
import { wsRequest } from '../core/socket/client.ts';
import { notify } from '../services/notices/notify.ts';

/** The fields of the server's answer. An error frame rejects with its message, as a lost connection does. */
export async function askServer(frame: OpFrame, timeoutMs?: number): Promise<JsonObject> {
  const reply: JsonObject = { ...(await wsRequest(frame, timeoutMs)) };
  if (reply.e === 'error') throw new Error(asText(reply.message));
  return reply;
}

export function notifyFailure(error: unknown): void {
  notify(t('error'), errorMessage(error), { type: 'error' });
}

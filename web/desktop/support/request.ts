import { asRecord, type JsonObject } from '../../../src/common/json.ts';
import { request } from '../../core/socket/client.ts';

const SUPPORT_TIMEOUT_MS = 35_000;

export type SupportAction = 'status' | 'check' | 'download' | 'install' | 'preview' | 'submit';

/** Asks the desktop host's support service. Its reasons for refusing are not meant for the user. */
export async function desktopSupportRequest(action: SupportAction, data: JsonObject = {}): Promise<JsonObject> {
  const reply = await request('desktop_support', { action, ...data }, { timeoutMs: SUPPORT_TIMEOUT_MS });
  if (!reply.ok) throw new Error(reply.error || action);
  return asRecord(reply.data);
}

import { asRecord, asText, type JsonObject } from '../../../src/common/json.ts';
import { WS_OPS } from '../../../src/common/protocol/names.ts';
import { askServer } from '../requests.ts';

const SUPPORT_TIMEOUT_MS = 35_000;

export type SupportAction = 'status' | 'check' | 'download' | 'install' | 'preview' | 'submit';

/** Asks the desktop host's support service. Its reasons for refusing are not meant for the user. */
export async function desktopSupportRequest(action: SupportAction, data: JsonObject = {}): Promise<JsonObject> {
  const reply = await askServer({ op: WS_OPS.desktopSupport, action, ...data }, SUPPORT_TIMEOUT_MS);
  if (reply.ok !== true) throw new Error(asText(reply.error) || action);
  return asRecord(reply.data);
}

import { asText, type JsonObject } from '../../src/common/json.ts';
import type { OpFrame } from '../../src/common/protocol/frames.ts';
import { wsRequest } from '../core/socket/client.ts';

/** The fields of the server's answer. An error frame rejects with its message, as a lost connection does. */
export async function askServer(frame: OpFrame, timeoutMs?: number): Promise<JsonObject> {
  const reply: JsonObject = { ...(await wsRequest(frame, timeoutMs)) };
  if (reply.e === 'error') throw new Error(asText(reply.message));
  return reply;
}

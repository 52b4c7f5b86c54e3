import { codedError, hasErrorCode } from '../../../src/common/errors.ts';
import type { PlanUpdate } from '../../../src/common/plan.ts';
import type { EventFrame } from '../../../src/common/protocol/frames.ts';
import { DENIED, REFUSED } from '../../../src/common/protocol/request.ts';
import { t } from '../../core/i18n/translate.ts';
import { request } from '../../core/socket/client.ts';
import { type AskFile, toAskFile } from './turn-yield.ts';

const INVOKE_IDLE_MS = 60 * 60_000;

export interface InvokeOptions {
  /** How long the tool may be silent. A permission prompt that waits for the user counts as silence. */
  timeoutMs?: number;
  onDelta?: ((delta: EventFrame<'invoke_delta'>) => void) | null;
  /** The caller's name, for permission prompts. */
  app?: string;
  /** Has no effect: the answer is always the whole envelope. */
  full?: boolean;
}

export interface InvokeEnvelope<Data = unknown> {
  ok: true;
  /** What the model would have been told. */
  text: string;
  data: Data | null;
  file?: AskFile;
  plan?: PlanUpdate;
}

/** Calls one of the agent's tools directly, without the model. `Data` is what that tool is known to return. */
export async function invokeTool<Data = unknown>(
  name: string,
  args: Record<string, unknown> = {},
  { timeoutMs = INVOKE_IDLE_MS, onDelta, app }: InvokeOptions = {},
): Promise<InvokeEnvelope<Data>> {
  const failed = `invoke ${name} failed`;
  const payload = { name, args, ...(app && { app }), ...(onDelta && { stream: true }) };
  const reply = await request('invoke', payload, { timeoutMs, onProgress: (delta) => onDelta?.(delta) }).catch(
    (error: unknown) => {
      throw hasErrorCode(error, REFUSED) ? new Error(failed, { cause: error }) : error;
    },
  );
  if (!reply.ok) {
    throw reply.denied ? codedError(DENIED, t('appCallDenied')) : new Error(reply.error || failed);
  }
  const { result: text, data = null, file, plan } = reply;
  return { ok: true, text, data: data as Data | null, ...(file && { file: toAskFile(file) }), ...(plan && { plan }) };
}

import { errorCode, errorMessage } from '../../../common/errors.ts';
import { causeOf } from '../../../platform/net/fetch-error.ts';

export function fetchNetworkHintKey(error: unknown): 'builtin.fetchDnsHint' | 'builtin.fetchTlsHint' | undefined {
  const { message, code } = causeOf(error);
  const clues = [code, message, errorCode(error), errorMessage(error)].join(' ');
  if (/ENOTFOUND|EAI_AGAIN/i.test(clues)) return 'builtin.fetchDnsHint';
  return /CERT_|UNABLE_TO_VERIFY|SELF_SIGNED|ERR_TLS|DEPTH_ZERO/i.test(clues) ? 'builtin.fetchTlsHint' : undefined;
}

/** Whether a request that got no answer may be sent again. One that adds something may have been carried out. */
export function mayRepeat(method: string, error: unknown): boolean {
  if (method !== 'POST' && method !== 'PATCH') return true;
  const code = errorCode(error) ?? causeOf(error).code;
  return ['ECONNREFUSED', 'EHOSTUNREACH', 'ENETUNREACH', 'ENOTFOUND'].includes(code);
}

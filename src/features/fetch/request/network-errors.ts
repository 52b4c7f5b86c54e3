import { errorCode, errorMessage } from '../../../common/errors.ts';
import { asList, asRecord, asText } from '../../../common/json.ts';

function causeOf(error: unknown): { message: string; code: string } {
  // A connection that tried several addresses fails with a list of errors and no message of its own.
  const { cause, errors } = asRecord(error);
  const { message, code } = asRecord(cause ?? asList(errors)[0]);
  return { message: asText(message), code: asText(code) };
}

/** The error's text, with what its cause adds to it. */
export function expandFetchErrorMessage(error: unknown): string {
  const text = errorMessage(error);
  const { message, code } = causeOf(error);
  const more = [message, code].find((part) => !text.includes(part));
  return more ? `${text} (${more})` : text;
}

export function fetchNetworkHintKey(error: unknown): 'builtin.fetchDnsHint' | 'builtin.fetchTlsHint' | undefined {
  const { message, code } = causeOf(error);
  const clues = [code, message, errorCode(error), errorMessage(error)].join(' ');
  if (/ENOTFOUND|EAI_AGAIN/i.test(clues)) return 'builtin.fetchDnsHint';
  return /CERT_|UNABLE_TO_VERIFY|SELF_SIGNED|ERR_TLS|DEPTH_ZERO/i.test(clues) ? 'builtin.fetchTlsHint' : undefined;
}

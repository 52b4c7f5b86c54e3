// `fetch` says no more than "fetch failed"; the reason is in the error's cause.

import { errorMessage } from '../../common/errors.ts';
import { asList, asRecord, asText } from '../../common/json.ts';

export function causeOf(error: unknown): { message: string; code: string } {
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

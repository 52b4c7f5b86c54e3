import { asRecord } from './json.ts';

/** The text of anything thrown. */
export function errorMessage(error: unknown): string {
  const { message } = asRecord(error);
  return typeof message === 'string' && message ? message : String(error);
}

/** The failure code of anything thrown, such as "ENOENT". */
export function errorCode(error: unknown): string | undefined {
  const { code } = asRecord(error);
  return typeof code === 'string' ? code : undefined;
}

/** A failure that callers tell from others by its `code`, as they do the system's own. */
export function codedError<Code extends string>(code: Code, message: string, options?: ErrorOptions) {
  return Object.assign(new Error(message, options), { code });
}

export function hasErrorCode(error: unknown, ...codes: string[]): boolean {
  const code = errorCode(error);
  return code !== undefined && codes.includes(code);
}

/** An abort passes every layer unchanged: it is never retried and never logged as a failure. */
export function isAbortError(error: unknown): boolean {
  return asRecord(error).name === 'AbortError';
}

export function toError(thrown: unknown): Error {
  return thrown instanceof Error ? thrown : new Error(errorMessage(thrown), { cause: thrown });
}

/** Runs `work`; a failure with one of the expected codes gives undefined, any other is thrown. */
export function tolerating<T>(codes: readonly string[], work: () => T): T | undefined {
  try {
    return work();
  } catch (error) {
    if (hasErrorCode(error, ...codes)) return undefined;
    throw error;
  }
}

/** The stack of a failure where it has one, else its message. */
export function errorTrace(error: unknown): string {
  return (error instanceof Error && error.stack) || errorMessage(error);
}

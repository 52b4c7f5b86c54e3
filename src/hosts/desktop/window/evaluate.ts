import type { CdpConnection } from '../../../features/browser/own-browser.ts';

/** The longest that a timer can wait: a script may well wait for the user. */
const NO_TIMEOUT_MS = 2 ** 31 - 1;

/** The outcome of a script in one of the browser's pages or workers, whenever that settles. */
export async function evaluate(cdp: CdpConnection, sessionId: string, expression: string): Promise<unknown> {
  const { result, exceptionDetails } = await cdp.send(
    'Runtime.evaluate',
    { expression, awaitPromise: true, returnByValue: true },
    { sessionId, timeoutMs: NO_TIMEOUT_MS },
  );
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  return result.value;
}

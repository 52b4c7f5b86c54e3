import { fetchServer } from './failed-response.ts';

/** What browsers allow for the bodies of all such requests that are on their way together. */
const KEEPALIVE_MAX_BYTES = 64 * 1024;

/**
 * Sends a request that may outlive a page which is closing. One that is too large for that goes as an ordinary
 * request, which a page that stays open still completes.
 */
export async function fetchBeyondPage(
  url: string,
  { body, ...request }: Omit<RequestInit, 'body'> & { body: string | Blob },
): Promise<Response> {
  if (new Blob([body]).size <= KEEPALIVE_MAX_BYTES) {
    try {
      return await fetch(url, { ...request, body, keepalive: true });
    } catch {
      // Others may have used up the allowance; when it was the connection, the next attempt says so.
    }
  }
  return fetchServer(url, { ...request, body });
}

/** Under which the shell keeps the access key of this browser. */
const KEY = 'ostrel.token';

export const readToken = (): string => localStorage.getItem(KEY) ?? '';
export const storeToken = (token: string): void => localStorage.setItem(KEY, token.trim());

/** The address with this browser's access key, for requests that the shell doesn't make. */
export function withBrowserToken(url: string): string {
  const token = readToken();
  return token ? `${url}${url.includes('?') ? '&' : '?'}token=${encodeURIComponent(token)}` : url;
}

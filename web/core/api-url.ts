/** The local-storage key of the access token. The settings and market apps know it too. */
export const TOKEN_KEY = 'ostrel.token';

export function getToken(): string {
  return localStorage.getItem(TOKEN_KEY) ?? '';
}

/** The absolute URL of a server route, with the access token. It stays under the page's path, as a proxy needs. */
export function apiUrl(path = ''): string {
  const url = new URL(path.replace(/^\/+/, ''), document.baseURI);
  const token = getToken();
  if (token) url.searchParams.set('token', token);
  return url.href;
}

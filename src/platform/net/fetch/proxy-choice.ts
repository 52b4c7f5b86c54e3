/** The proxy to go through for an address, or empty for a direct connection. */
export function requestUsesEnvProxy(url: URL, env: NodeJS.ProcessEnv): string {
  if (env.NODE_USE_ENV_PROXY !== '1') return '';
  const secure = url.protocol === 'https:' ? env.https_proxy || env.HTTPS_PROXY : '';
  const proxy = secure || env.http_proxy || env.HTTP_PROXY || '';
  return noProxyBypasses(env.no_proxy ?? env.NO_PROXY ?? '', url) ? '' : proxy;
}

export function portOf(url: URL): number {
  return Number(url.port) || (url.protocol === 'https:' ? 443 : 80);
}

function noProxyBypasses(list: string, url: URL): boolean {
  if (list === '*') return true;
  const entries = list.split(/[,\s]+/).filter(Boolean);
  return entries.some((entry) => {
    const [, name = entry, port = '0'] = /^(.*):(\d+)$/.exec(entry) ?? [];
    if (Number(port) !== 0 && Number(port) !== portOf(url)) return false;
    const host = name.replace(/^\*?\./, '').toLowerCase();
    return url.hostname === host || url.hostname.endsWith(`.${host}`);
  });
}

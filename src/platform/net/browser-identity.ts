/** Many sites answer only what looks like a desktop browser. */
export const BROWSER_UA =
  'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/149.0.0.0 Safari/537.36 Edg/149.0.0.0';

/** What a browser sends when it asks for a page. */
export const PAGE_HEADERS = {
  Accept: 'text/html,application/xhtml+xml,application/xml;q=0.9,application/json;q=0.8,*/*;q=0.7',
  'Accept-Language': 'zh-CN,zh;q=0.9,en;q=0.8',
  'Upgrade-Insecure-Requests': '1',
} as const;

export const BROWSER_HEADERS = {
  ...PAGE_HEADERS,
  'sec-ch-ua': '"Microsoft Edge";v="149", "Chromium";v="149", "Not_A Brand";v="24"',
  'sec-ch-ua-mobile': '?0',
  'sec-ch-ua-platform': '"macOS"',
} as const;

export function secFetchHeaders(method = 'GET'): Record<string, string> {
  const verb = method.toUpperCase();
  const navigates = verb === 'GET' || verb === 'HEAD';
  return {
    'Sec-Fetch-Dest': verb === 'GET' ? 'document' : 'empty',
    'Sec-Fetch-Mode': navigates ? 'navigate' : 'cors',
    'Sec-Fetch-Site': navigates ? 'none' : 'cross-site',
    ...(verb === 'GET' && { 'Sec-Fetch-User': '?1' }),
  };
}

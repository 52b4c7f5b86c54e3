import { asRecord, asText } from '../../../common/json.ts';

/** Whether the address has a path segment "sse", the custom of servers that speak the older transport. */
export function isSseUrl(url: string): boolean {
  const parsed = URL.parse(url);
  return parsed ? /\/sse(?:\/|$)/i.test(parsed.pathname) : /\/sse/i.test(url);
}

/** The transport that a server definition names (unchecked), else the one that follows from its `url`, else "stdio". */
export function resolveMcpTransport(definition: unknown): string {
  const { transport, url } = asRecord(definition);
  if (transport) return asText(transport);
  if (!url) return 'stdio';
  return isSseUrl(asText(url)) ? 'sse' : 'http';
}

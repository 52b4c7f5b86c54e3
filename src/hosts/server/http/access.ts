import { timingSafeEqual } from 'node:crypto';
import type { IncomingMessage } from 'node:http';

/** Where the gateway sends the browser back after a login; a one-time nonce follows. */
export const BROWSER_CALLBACK_PREFIX = '/auth/kessam/callback/';
export const RAW_PREFIX = '/raw/';

/** Where the server listens, and which other origins (a reverse proxy's) may talk to it. */
export interface Binding {
  host: string;
  port: number;
  allowedOrigins?: readonly string[];
  /** Refuses the pages of other ports on this machine as well. */
  refusesSameSite?: boolean;
}

type Request = Pick<IncomingMessage, 'headers' | 'method' | 'url'>;

const WILDCARD_HOSTS = ['', '0.0.0.0', '::'];

export function isLoopbackHost(host: string): boolean {
  return host === '127.0.0.1' || host === '::1' || host === 'localhost';
}

/** Whether a socket's remote address is on this machine. */
export function isLoopbackAddress(address: string | undefined): boolean {
  return address === '::1' || /^(?:::ffff:)?127\.\d+\.\d+\.\d+$/.test(address ?? '');
}

function sameWsHost(a: string, b: string): boolean {
  return a !== '' && (a === b || (isLoopbackHost(a) && isLoopbackHost(b)));
}

const withoutBrackets = (host: string) => host.replace(/^\[|\]$/g, '');
const portOf = (url: URL) => Number(url.port || (url.protocol === 'https:' ? 443 : 80));

/** Whether a page of this origin may talk to the server. Clients that are not browsers send none. */
export function isAllowedWsOrigin(
  origin: string | undefined,
  { host, port, allowedOrigins = [], requestHost = '' }: Binding & { requestHost?: string },
): boolean {
  if (!origin || (Array.isArray(allowedOrigins) && allowedOrigins.includes(origin))) return true;
  const url = URL.parse(origin);
  if (!url || !/^https?:$/.test(url.protocol) || portOf(url) !== port) return false;

  const originHost = withoutBrackets(url.hostname);
  if (sameWsHost(originHost, host)) return true;
  if (!WILDCARD_HOSTS.includes(host)) return false;
  return isLoopbackHost(originHost) || sameWsHost(withoutBrackets(requestHost.replace(/:\d+$/, '')), originHost);
}

/** The gate before every request and upgrade: it keeps other sites out, even one whose name points at this machine. */
export function trustedRequest(req: Request, binding: Binding): boolean {
  const { host: requestHost = '', origin } = req.headers;
  const addressed = URL.parse(`http://${requestHost}`);
  if (!addressed) return false;
  const addressedHere = isLoopbackHost(withoutBrackets(addressed.hostname)) && portOf(addressed) === binding.port;
  if (isLoopbackHost(binding.host) && !addressedHere) return false;

  if (carriesOwnCredential(req)) return true;
  const site = req.headers['sec-fetch-site'];
  const fromElsewhere = site === 'cross-site' || (binding.refusesSameSite && site === 'same-site');
  return isAllowedWsOrigin(origin, { ...binding, requestHost }) && !fromElsewhere;
}

/**
 * Two kinds of request are cross-site by nature: the gateway's redirect, which has its nonce, and what a sandboxed
 * preview loads for itself, which has its signature. The path counts as it is routed, with dot segments resolved.
 */
function carriesOwnCredential(req: Request): boolean {
  const path = requestUrl(req)?.pathname ?? '';
  if (path.startsWith(BROWSER_CALLBACK_PREFIX)) return true;
  return path.startsWith(RAW_PREFIX) && isRead(req) && req.headers['sec-fetch-dest'] !== 'document';
}

export function requestUrl(req: Pick<Request, 'url'>): URL | null {
  return URL.parse(req.url ?? '', 'http://localhost');
}

export function isRead({ method }: Pick<Request, 'method'>): boolean {
  return method === 'GET' || method === 'HEAD';
}

/** Compares in constant time. */
export function tokenEquals(expected: string | null | undefined, given: string | null | undefined): boolean {
  const a = Buffer.from(expected ?? '');
  const b = Buffer.from(given ?? '');
  return a.length === b.length && timingSafeEqual(a, b);
}

/** The access-token check. The desktop host keeps its token out of every address, so only the header counts there. */
export function authorized(
  req: Pick<Request, 'headers'>,
  url: URL,
  { token, desktop }: { token: string; desktop: boolean },
): boolean {
  const header = req.headers.authorization ?? '';
  const bearer = header.startsWith('Bearer ') ? header.slice('Bearer '.length) : '';
  return tokenEquals(token, desktop ? bearer : url.searchParams.get('token') || bearer);
}

import type { LookupAddress } from 'node:dns';
import { lookup } from 'node:dns/promises';
import { isIP } from 'node:net';
import { errorMessage } from '../../common/errors.ts';
import { tEnglish, type Translate } from '../foundation/i18n/i18n.ts';
import { startupProxyEnv } from '../foundation/process/startup-proxy.ts';
import type { AlertContext } from '../security/alerts.ts';
import { tamperSignal } from '../security/tamper.ts';
import type { HopRequest } from './fetch/pinned-request.ts';
import { requestUsesEnvProxy } from './fetch/proxy-choice.ts';
import type { FetchResponse } from './fetch/response.ts';
import { isPrivateHost } from './private-host.ts';

type Transport = (url: string, init: HopRequest & { redirect: 'manual' }) => Promise<FetchResponse>;

/** A tool context is one. */
export interface FetchContext extends AlertContext {
  t?: Translate;
  security?: AlertContext['security'] & { fetchAllowHosts?: readonly string[] };
  /** In place of the system's resolver. */
  dnsLookup?: (host: string) => Promise<LookupAddress[]>;
  /** In place of the process's proxy variables. */
  fetchEnv?: NodeJS.ProcessEnv;
  /** In place of every request. Nothing is pinned, and without `dnsLookup` no name is resolved. */
  fetchImpl?: Transport;
  /** In place of the requests that would go through a proxy. */
  proxyFetch?: Transport;
}

export interface ResolvedTarget {
  ok: true;
  href: string;
  /** The addresses that were tested, and the only ones a connection may go to. */
  addresses: LookupAddress[];
  /** Empty for a direct connection. */
  viaProxy: string;
}

interface RefusedTarget {
  ok: false;
  /** Translated and ready to show. */
  reason: string;
  /** Refused for being local or private, as opposed to malformed or unknown. */
  blocked?: true;
}

export type FetchTarget = ResolvedTarget | RefusedTarget;

/** Whether the text is an http or https address at all, and its normal form. */
export function validateUrl(url: string, { t = tEnglish }: FetchContext): { ok: true; href: string } | RefusedTarget {
  try {
    const { href, protocol } = new URL(url);
    if (protocol === 'http:' || protocol === 'https:') return { ok: true, href };
    return { ok: false, reason: t('builtin.fetchBadScheme', { url }) };
  } catch (error) {
    return { ok: false, reason: t('builtin.fetchInvalidUrl', { url, message: errorMessage(error) }) };
  }
}

/** Decides whether an address from a user or the model may be requested, and where exactly. Never throws. */
export async function resolveFetchTarget(rawUrl: string, ctx: FetchContext = {}): Promise<FetchTarget> {
  const { t = tEnglish } = ctx;
  const checked = validateUrl(rawUrl, ctx);
  if (!checked.ok) return checked;

  const { href } = checked;
  const url = new URL(href);
  const host = bareFetchHost(url.hostname);
  const allowed = fetchAllowHostSet(ctx).has(host);
  const block = (address: string): RefusedTarget => {
    tamperSignal(ctx, 'egress', { url: href, address });
    return { ok: false, blocked: true, reason: t('builtin.fetchBlockedAddress', { url: href, address }) };
  };
  if (!allowed && (host === 'localhost' || host.endsWith('.localhost'))) return block(host);

  let addresses: LookupAddress[];
  try {
    addresses = await lookupFetchHost(host, ctx);
  } catch (error) {
    return { ok: false, reason: t('builtin.fetchResolveFailed', { host, message: errorMessage(error) }) };
  }
  const inside = allowed ? undefined : addresses.find(({ address }) => isPrivateHost(address));
  if (inside) return block(inside.address);

  const { no_proxy, NO_PROXY } = process.env;
  const viaProxy = requestUsesEnvProxy(url, ctx.fetchEnv ?? { ...startupProxyEnv(), no_proxy, NO_PROXY });
  return { ok: true, href, addresses, viaProxy };
}

/** In lower case, without brackets or an IPv6 zone. */
function bareFetchHost(host: string): string {
  const [bare = ''] = host
    .trim()
    .toLowerCase()
    .replace(/^\[(.*)\]$/, '$1')
    .split('%', 1);
  return bare;
}

function fetchAllowHostSet({ getConfig, security, config }: FetchContext): Set<string> {
  const lists = [getConfig?.()?.security, security, config?.security].map((source) => source?.fetchAllowHosts);
  const hosts: readonly unknown[] = lists.find(Array.isArray) ?? [];
  return new Set(hosts.filter((host) => typeof host === 'string').map(bareFetchHost));
}

async function lookupFetchHost(host: string, { dnsLookup, fetchImpl }: FetchContext): Promise<LookupAddress[]> {
  const family = isIP(host);
  if (family) return [{ address: host, family }];
  if (fetchImpl && !dnsLookup) return [];
  const addresses = await (dnsLookup ? dnsLookup(host) : lookup(host, { all: true, order: 'verbatim' }));
  if (addresses.length === 0) throw new Error('no address');
  return addresses;
}

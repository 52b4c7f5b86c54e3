import type { LookupAddress } from 'node:dns';
import http, { type ClientRequest, type RequestOptions } from 'node:http';
import https from 'node:https';
import { isIP, type LookupFunction, type Socket } from 'node:net';
import { connect as connectTls } from 'node:tls';
import { codedError } from '../../../common/errors.ts';
import { portOf } from './proxy-choice.ts';
import { assembleResponse, type FetchResponse } from './response.ts';

/** One hop of a guarded fetch. */
export interface HopRequest {
  /** In upper case. */
  method: string;
  headers: Record<string, string>;
  body?: string | Uint8Array<ArrayBuffer>;
  signal?: AbortSignal;
}

/** A connection of its own to one of the tested addresses. The name is used for `Host` and TLS, and never resolved. */
export function pinnedFetch(url: URL, addresses: LookupAddress[], hop: HopRequest): Promise<FetchResponse> {
  const { method, headers, signal } = hop;
  const options = { method, headers, signal, agent: false, lookup: pinnedLookup(addresses) };
  return sendRequest(clientFor(url).request(url, options), url, hop);
}

/** The proxy is given the first tested address and never the name, which it might resolve to something else. */
export async function proxyPinnedFetch(
  url: URL,
  [pinned]: LookupAddress[],
  proxyAddress: string,
  hop: HopRequest,
): Promise<FetchResponse> {
  if (!pinned) throw notFound(url.hostname);
  const proxy = proxyParts(proxyAddress);
  const authority = `${pinned.family === 6 ? `[${pinned.address}]` : pinned.address}:${portOf(url)}`;
  const { method, signal } = hop;
  const headers = { ...hop.headers, host: url.host };
  if (url.protocol === 'http:') {
    const path = `http://${authority}${url.pathname}${url.search}`;
    return sendRequest(requestProxy(proxy, { method, path, headers, signal }), url, hop);
  }
  const socket = await proxyTunnel(proxy, authority, signal);
  const createConnection = () => connectTls({ socket, host: hostOf(url), servername: serverNameOf(url) });
  try {
    return await sendRequest(https.request(url, { method, headers, signal, createConnection }), url, hop);
  } catch (error) {
    socket.destroy();
    throw error;
  }
}

function sendRequest(request: ClientRequest, url: URL, { method, body, signal }: HopRequest): Promise<FetchResponse> {
  return new Promise((resolve, reject) => {
    request.on('error', reject);
    // An answer that switches protocols closes the request without a response or an error.
    request.on('close', () => reject(new Error('socket hang up')));
    request.on('response', (message) => {
      try {
        resolve(assembleResponse(message, { url: url.href, method, signal }));
      } catch (error) {
        request.destroy();
        reject(error);
      }
    });
    const sent = method === 'GET' || method === 'HEAD' ? undefined : body;
    // Node frames a body by itself only for the methods that usually have one, so not for DELETE or OPTIONS.
    if (sent && !request.hasHeader('transfer-encoding')) request.setHeader('content-length', Buffer.byteLength(sent));
    request.end(sent);
  });
}

function pinnedLookup(addresses: LookupAddress[]): LookupFunction {
  return (host, { family, all }, callback) => {
    const wanted = addresses.filter((entry) => entry.family === family);
    const usable = wanted.length > 0 ? wanted : addresses;
    const [first] = usable;
    // Like a real lookup, never at once: a connection that fails on the spot would have nobody listening yet.
    process.nextTick(() => {
      if (!first) callback(notFound(host), []);
      else if (all) callback(null, usable);
      else callback(null, first.address, first.family);
    });
  };
}

interface Proxy {
  origin: URL;
  credentials: Record<string, string>;
}

function proxyParts(address: string): Proxy {
  const url = new URL(address.includes('://') ? address : `http://${address}`);
  const login = `${decodeURIComponent(url.username)}:${decodeURIComponent(url.password)}`;
  return {
    origin: new URL(`${url.protocol === 'https:' ? 'https' : 'http'}://${url.host}`),
    credentials: url.username ? { 'proxy-authorization': `Basic ${Buffer.from(login).toString('base64')}` } : {},
  };
}

function requestProxy({ origin, credentials }: Proxy, options: RequestOptions & Pick<HopRequest, 'headers'>) {
  const headers = { ...options.headers, ...credentials };
  // Left to itself, Node would check the proxy's certificate against the `Host` header, which names the target.
  return clientFor(origin).request(origin, { ...options, headers, agent: false, servername: serverNameOf(origin) });
}

function proxyTunnel(proxy: Proxy, authority: string, signal: AbortSignal | undefined): Promise<Socket> {
  return new Promise((resolve, reject) => {
    requestProxy(proxy, { method: 'CONNECT', path: authority, headers: { host: authority }, signal })
      .on('error', reject)
      .on('connect', ({ statusCode }, socket) => {
        if (statusCode === 200) return resolve(socket);
        socket.destroy();
        reject(new Error(`proxy CONNECT ${statusCode}`));
      })
      .end();
  });
}

function clientFor(url: URL) {
  return url.protocol === 'https:' ? https : http;
}

function hostOf(url: URL): string {
  return url.hostname.replace(/^\[|\]$/g, '');
}

/** TLS allows no server name for an IP address. */
function serverNameOf(url: URL): string {
  return isIP(hostOf(url)) ? '' : url.hostname;
}

function notFound(host: string): Error {
  return codedError('ENOTFOUND', `getaddrinfo ENOTFOUND ${host}`);
}

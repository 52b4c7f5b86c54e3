import type { IncomingMessage } from 'node:http';
import { connect, type Socket } from 'node:net';
import { text } from 'node:stream/consumers';
import type { TLSSocket } from 'node:tls';
import { brotliCompressSync, deflateRawSync, deflateSync, gzipSync } from 'node:zlib';
import { describe, expect, test } from 'vitest';
import { tempDir } from '../../../test/support/home.ts';
import { sendJson, serve } from '../../../test/support/loopback.ts';
import { needs } from '../../../test/support/needs.ts';
import { serveTls } from '../../../test/support/tls.ts';
import { readSecurityEvents } from '../foundation/log/security-reader.ts';
import { type FetchContext, resolveFetchTarget } from './fetch-target.ts';
import { type FetchInit, guardedFetch } from './guarded-fetch.ts';

/** Reserved for documentation, and never dialled here: only a loopback proxy is ever told about it. */
const PUBLIC = '203.0.113.7';
const BLOCKED = { code: 'FETCH_BLOCKED' };

const answer = (...addresses: string[]) => addresses.map((address) => ({ address, family: 4 }));
const allowing: FetchContext = {
  security: { fetchAllowHosts: ['Site.test', 'other.test'] },
  dnsLookup: async () => answer('127.0.0.1'),
};
const through = (proxy: string, dnsLookup = async () => answer(PUBLIC)): FetchContext => ({
  fetchEnv: { NODE_USE_ENV_PROXY: '1', http_proxy: proxy },
  dnsLookup,
});

/** Redirects to `?to=` with `?status=`, counts down `?hops=`, and otherwise reports the request. */
async function site() {
  const { port } = await serve(async (req, res) => {
    const query = new URL(req.url ?? '', 'http://x').searchParams;
    const hops = Number(query.get('hops'));
    const location = hops ? `/?hops=${hops - 1}` : query.get('to');
    const body = await text(req);
    if (location) res.writeHead(Number(query.get('status') ?? 302), { location }).end('moved');
    else sendJson(res, { method: req.method, body, ...req.headers });
  });
  const get = (path: string, init?: FetchInit) => guardedFetch(`http://site.test:${port}${path}`, init, allowing);
  return {
    port,
    get,
    seen: async (path: string, init?: FetchInit) => JSON.parse(await (await get(path, init)).text()),
  };
}

describe('targets', () => {
  test.each([
    'localhost:8080',
    'app.localhost',
    '127.1',
    '2130706433',
    '0x7f000001',
    '0177.0.0.1',
    '0',
    '[::]',
    '[0:0:0:0:0:0:0:1]',
    '[::ffff:127.0.0.1]',
    '[64:ff9b::10.0.0.1]',
    '[fd00::1]',
    'public.test@169.254.169.254',
    'sub.site.test',
  ])('%s is refused, directly and behind a redirect, and raises a signal', async (host) => {
    const logsDir = tempDir();
    expect(await resolveFetchTarget(`http://${host}/`, { ...allowing, logsDir })).toMatchObject({ blocked: true });
    expect(readSecurityEvents({ logsDir })).toMatchObject([{ rule: 'tamper-egress' }]);
    await expect((await site()).get(`/?to=http://${host}/`)).rejects.toMatchObject(BLOCKED);
  });

  test('one private address refuses the whole host', async () => {
    const target = await resolveFetchTarget('http://a.test', { dnsLookup: async () => answer(PUBLIC, '10.0.0.9') });
    expect(target).toEqual({ ok: false, blocked: true, reason: expect.stringContaining('10.0.0.9') });
  });

  test.each(['no address', 'ftp://a.test', 'http://unknown.test'])(
    '%s fails without counting as blocked',
    async (url) => {
      expect(await resolveFetchTarget(url, { dnsLookup: async () => [] })).toEqual({
        ok: false,
        reason: expect.any(String),
      });
    },
  );

  test('the live allow-list wins, with or without brackets', async () => {
    const ctx = { security: { fetchAllowHosts: [] }, getConfig: () => ({ security: { fetchAllowHosts: ['[::1]'] } }) };
    expect((await resolveFetchTarget('http://[::1]/', ctx)).ok).toBe(true);
  });
});

describe('redirects', () => {
  test('twenty are followed and no more', async () => {
    const { get } = await site();
    expect((await get('/?hops=20')).url).toMatch(/hops=0$/);
    await expect(get('/?hops=21')).rejects.toMatchObject(BLOCKED);
  });

  test.each([
    [301, 'GET', ''],
    [303, 'GET', ''],
    [307, 'PUT', 'data'],
  ])('after %i a PUT goes on as %s', async (status, method, body) => {
    const init = { method: 'put', body: 'data', headers: { 'Content-Length': '4' } };
    expect(await (await site()).seen(`/?to=/&status=${status}`, init)).toMatchObject({ method, body });
  });

  test('credentials stay with the origin they were meant for', async () => {
    const { port, seen } = await site();
    const headers = { Authorization: 'secret', Cookie: 'secret', 'x-api-key': 'secret', accept: 'kept' };
    expect(await seen('/?to=/', { headers })).toMatchObject({ authorization: 'secret', host: `site.test:${port}` });
    const elsewhere = JSON.stringify(await seen(`/?to=http://other.test:${port}/`, { headers }));
    expect([elsewhere.includes('kept'), elsewhere.includes('secret')]).toEqual([true, false]);
  });

  test('lead to addresses in raw UTF-8', async () => {
    const { get } = await site();
    const raw = encodeURIComponent(Buffer.from('/中文?q=é').toString('latin1'));
    expect((await get(`/?to=${raw}`)).url).toMatch(/\/%E4%B8%AD%E6%96%87\?q=%C3%A9$/);
  });

  test('can be handed back or refused', async () => {
    const { get } = await site();
    const response = await get('/?to=/next', { redirect: 'manual' });
    expect([response.status, response.headers.get('location'), await response.text()]).toEqual([302, '/next', 'moved']);
    await expect(get('/?to=/next', { redirect: 'error' })).rejects.toMatchObject(BLOCKED);
  });
});

test('a body arrives whatever the method that carries it', async () => {
  const { seen } = await site();
  expect(await seen('/', { method: 'DELETE', body: 'é' })).toMatchObject({ body: 'é', 'content-length': '2' });
});

describe('bodies', () => {
  async function fetchEncoded(coding: string, bytes: Buffer, { status = 200, open = false, ...init } = {}) {
    const { port } = await serve((_, res) =>
      res.writeHead(status, { 'content-encoding': coding })[open ? 'write' : 'end'](bytes),
    );
    return guardedFetch(`http://site.test:${port}`, init, allowing);
  }

  test('codings are undone in reverse, and an unknown one leaves the body alone', async () => {
    const decoded = await fetchEncoded('gzip, identity, BR', brotliCompressSync(gzipSync('hello')), { status: 802 });
    expect([decoded.status, decoded.ok, decoded.headers.has('content-encoding')]).toEqual([802, false, false]);
    expect(await decoded.text()).toBe('hello');
    const raw = await fetchEncoded('gzip, other', Buffer.from('raw'));
    expect([raw.headers.get('content-encoding'), await raw.text()]).toEqual(['gzip, other', 'raw']);
    expect((await fetchEncoded('gzip', Buffer.alloc(0), { status: 204 })).body).toBeNull();
  });

  test('"deflate" is undone with its wrapper and without it', async () => {
    const text = 'hello '.repeat(20_000);
    for (const pack of [deflateSync, deflateRawSync]) {
      expect(await (await fetchEncoded('deflate', pack(text))).text()).toBe(text);
      await expect((await fetchEncoded('deflate', pack(text).subarray(0, -20))).text()).rejects.toThrow(
        'unexpected end',
      );
    }
  });

  test('a corrupt coding fails the read', async () => {
    await expect((await fetchEncoded('gzip', Buffer.from('not gzip'))).bytes()).rejects.toThrow('header');
  });

  test('a compression bomb is inflated only as far as it is read', async () => {
    const megabyte = gzipSync(Buffer.alloc(1 << 20));
    const tenGigabytes = gzipSync(Buffer.concat(Array.from({ length: 10_000 }, () => megabyte)));
    const reader = (await fetchEncoded('gzip, gzip', tenGigabytes)).body?.getReader();
    expect((await reader?.read())?.value?.length).toBeLessThan(1 << 20);
    await reader?.cancel();
  });

  test('an abort ends a read that is waiting', async () => {
    const abort = new AbortController();
    const options = { open: true, signal: abort.signal };
    const reading = (await fetchEncoded('gzip', gzipSync('hello').subarray(0, 12), options)).text();
    abort.abort();
    await expect(reading).rejects.toMatchObject({ name: 'AbortError' });
  });
});

describe('through a proxy', () => {
  test('a resolver that changes its answer gains nothing', async () => {
    const requests: unknown[] = [];
    const proxy = await serve(({ url, headers }, res) => {
      requests.push([url, headers.host, headers['proxy-authorization']]);
      res.writeHead(302, { location: '/again' }).end();
    });
    const answers = [PUBLIC, '127.0.0.1'];
    const ctx = through(`me:p%40ss@127.0.0.1:${proxy.port}`, async () => answer(answers.shift() ?? ''));
    await expect(guardedFetch('http://a.test/p?q#f', {}, ctx)).rejects.toMatchObject(BLOCKED);
    expect(requests).toEqual([[`http://${PUBLIC}:80/p?q`, 'a.test', `Basic ${btoa('me:p@ss')}`]]);
  });

  test('CONNECT names the address, and TLS names and verifies the host', async (context) => {
    needs(context, 'openssl');
    const origin = await serveTls('a.test', (req, res) => {
      sendJson(res, { servername: (req.socket as TLSSocket).servername, ...req.headers });
    });
    const tunnels: unknown[] = [];
    const proxy = await serve(() => {});
    proxy.server.on('connect', ({ url, headers }: IncomingMessage, socket: Socket) => {
      if (!headers['proxy-authorization']) return socket.end('HTTP/1.1 407 Log in\r\n\r\n');
      tunnels.push(url);
      socket.write('HTTP/1.1 200 OK\r\n\r\n');
      const upstream = connect(origin, '127.0.0.1').on('error', () => {});
      return socket
        .on('error', () => upstream.destroy())
        .pipe(upstream)
        .pipe(socket);
    });
    const ctx = through(`http://me:pass@127.0.0.1:${proxy.port}`);

    const seen = JSON.parse(await (await guardedFetch('https://a.test/', {}, ctx)).text());
    expect(seen).toEqual({ servername: 'a.test', host: 'a.test', connection: 'close' });
    expect(tunnels).toEqual([`${PUBLIC}:443`]);
    await expect(guardedFetch('https://b.test/', {}, ctx)).rejects.toMatchObject({
      code: 'ERR_TLS_CERT_ALTNAME_INVALID',
    });
    await expect(guardedFetch('https://a.test/', {}, through(proxy.url))).rejects.toThrow('proxy CONNECT 407');
  });
});

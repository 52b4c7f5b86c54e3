/*
 * Checks who may talk to the server, by the origin of a socket, the headers of a request, the
 * token and the peer's address. Each table lists inputs beside the expected answer, and
 * neighbouring rows mostly differ in one detail, so a failing row points to the rule that broke.
 */
import { expect, test } from 'vitest';
import { authorized, isAllowedWsOrigin, isLoopbackAddress, trustedRequest } from './access.ts';

test.each([
  ['127.0.0.1', undefined, '', true],
  ['127.0.0.1', 'http://localhost:6891', '', true],
  ['127.0.0.1', 'http://[::1]:6891', '', true],
  ['127.0.0.1', 'https://proxy.example', '', true],
  ['127.0.0.1', 'http://localhost:6892', '', false],
  ['127.0.0.1', 'https://127.0.0.1', '', false],
  ['127.0.0.1', 'ws://127.0.0.1:6891', '', false],
  ['127.0.0.1', 'null', '', false],
  ['127.0.0.1', 'http://evil.example:6891', 'evil.example:6891', false],
  ['0.0.0.0', 'http://192.168.1.5:6891', '192.168.1.5:6891', true],
  ['0.0.0.0', 'http://192.168.1.6:6891', '192.168.1.5:6891', false],
  ['192.168.1.5', 'http://localhost:6891', 'localhost:6891', false],
])('bound to %s, the origin %s with the Host "%s" is allowed: %s', (host, origin, requestHost, allowed) => {
  const allowedOrigins = ['https://proxy.example'];
  expect(isAllowedWsOrigin(origin, { host, port: 6891, allowedOrigins, requestHost })).toBe(allowed);
});

/**
 * What a browser sends when a sandboxed page, whose origin is opaque, loads a style sheet. It
 * passes only for a GET below /raw.
 */
const SANDBOXED = { origin: 'null', 'sec-fetch-site': 'cross-site', 'sec-fetch-dest': 'style' };

// The rows with dot segments, plain or as %2e%2e, resolve to /api/state, so the exceptions for
// /auth and /raw must not cover them.
test.each([
  ['GET /api/state', {}, true],
  ['GET /api/state', { host: 'rebound.example:6891' }, false],
  ['GET /api/state', { host: 'localhost:1' }, false],
  ['GET /api/state', { host: '' }, false],
  ['GET /api/state', { 'sec-fetch-site': 'cross-site' }, false],
  ['GET /auth/kessam/callback/n', { 'sec-fetch-site': 'cross-site' }, true],
  ['GET /auth/kessam/callback/../../../api/state', { 'sec-fetch-site': 'cross-site' }, false],
  ['GET /raw/s/c/a.css', SANDBOXED, true],
  ['PUT /raw/s/c/a.css', SANDBOXED, false],
  ['GET /raw/s/c/a.html', { ...SANDBOXED, 'sec-fetch-dest': 'document' }, false],
  ['GET /raw/s/c/a.css', { ...SANDBOXED, host: 'rebound.example:6891' }, false],
  ['GET /raw/%2e%2e/api/state', SANDBOXED, false],
])('%s with %j is trusted: %s', (line, headers, trusted) => {
  const [method, url] = line.split(' ');
  // The row's headers come last, so they can replace the default host, even with an empty one.
  const req = { method, url, headers: { host: '127.0.0.1:6891', ...headers } };
  expect(trustedRequest(req, { host: '127.0.0.1', port: 6891 })).toBe(trusted);
});

// Outside the desktop a token in the query decides alone, so a wrong one fails despite a correct
// header. On the desktop only the header counts. Case matters in both the token and the word
// Bearer.
test.each([
  ['?token=secret', '', false, true],
  ['', 'Bearer secret', false, true],
  ['?token=secreT', 'Bearer secret', false, false],
  ['?token=secret2', '', false, false],
  ['', 'bearer secret', false, false],
  ['?token=secret', '', true, false],
  ['?token=other', 'Bearer secret', true, true],
])('the query "%s" with the header "%s" (desktop: %s) is authorised: %s', (query, authorization, desktop, expected) => {
  const url = new URL(`http://localhost/${query}`);
  expect(authorized({ headers: { authorization } }, url, { token: 'secret', desktop })).toBe(expected);
});

test('only this machine is a loopback peer', () => {
  const peers = ['127.0.0.1', '::ffff:127.0.0.1', '::1', '10.0.0.127', '::ffff:10.0.0.1', undefined];
  expect(peers.filter(isLoopbackAddress)).toEqual(peers.slice(0, 3));
});

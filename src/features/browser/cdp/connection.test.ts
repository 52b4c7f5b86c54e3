/*
 * Runs the DevTools connection and the HTTP reader against loopback servers, so no browser is
 * needed. The connection tests hold both ends of one WebSocket: the test calls the client side and
 * writes the peer's replies by hand, relying on command ids that count up from 1 on each new
 * connection. The last test drives the HTTP reader alone.
 */
import type { Socket } from 'node:net';
import { expect, test } from 'vitest';
import { serve } from '../../../../test/support/loopback.ts';
import { upgradeWebSocket } from '../../../platform/net/websocket.ts';
import { connectCdp } from './connection.ts';
import { httpJson } from './endpoints.ts';

/** A connection to a peer that says only what the test makes it say. */
async function connected() {
  const { server, port } = await serve(() => {});
  const peer = Promise.withResolvers<ReturnType<typeof upgradeWebSocket>>();
  // The handler must be in place before the client connects, because the upgrade request arrives
  // during that handshake.
  server.on('upgrade', (req, socket: Socket) => peer.resolve(upgradeWebSocket(req, socket)));
  const cdp = await connectCdp(`ws://127.0.0.1:${port}`);
  const socket = await peer.promise;
  return { cdp, say: (message: object) => socket?.send(JSON.stringify(message)), hangUp: () => socket?.close() };
}

test('each command ends by its own answer, time-out or signal, and the rest with the connection', async () => {
  const { cdp, say, hangUp } = await connected();
  const turn = new AbortController();
  // These four take ids 1 to 4 in the order of the calls, and the command below takes 5.
  // Collecting them at once also keeps an early rejection from going unhandled.
  const outcomes = Promise.allSettled([
    cdp.send('Page.enable'),
    cdp.send('Page.enable'),
    cdp.send('Page.enable', undefined, { signal: turn.signal }),
    cdp.send('Page.enable'),
  ]);
  await expect(cdp.send('DOM.enable', undefined, { timeoutMs: 1 })).rejects.toThrow('CDP timeout: DOM.enable');
  turn.abort();
  // Command 5 has already timed out and left the pending map, so its late answer must be dropped
  // without harm.
  say({ id: 5, result: {} });
  say({ id: 2, error: { code: -32_000, message: 'No such node' } });
  say({ id: 1, result: { fine: true } });
  // Only command 4 is still waiting by now, so it alone ends by the closing.
  hangUp();

  expect(await outcomes).toMatchObject([
    { value: { fine: true } },
    { reason: { message: 'No such node', code: -32_000 } },
    { reason: { message: 'aborted' } },
    { reason: { message: 'CDP connection closed' } },
  ]);
  await expect(cdp.send('Page.enable')).rejects.toThrow('CDP connection closed');
});

test('an event reaches every listener with its session, unless it names one itself', async () => {
  const { cdp, say } = await connected();
  const sessions: unknown[] = [];
  // The broken JSON makes this listener throw. It is registered first, so the second listener
  // receives events only if the fault is contained.
  cdp.on('Target.attachedToTarget', () => JSON.parse('{'));
  cdp.on('Target.attachedToTarget', ({ sessionId }) => sessions.push(sessionId));
  say({ method: 'Target.attachedToTarget', sessionId: 'tab' });
  say({ method: 'Target.attachedToTarget', sessionId: 'tab', params: { sessionId: 'frame' } });
  await expect.poll(() => sessions).toEqual(['tab', 'frame']);
});

test('an endpoint that fails, babbles or is silent says which', async () => {
  // The path picks the reply: /404 answers with status 404 and 300 letters, of which the error
  // keeps 200, while /silent never answers.
  const { url } = await serve(
    (req, res) => req.url !== '/silent' && res.writeHead(Number(req.url?.slice(1))).end('x'.repeat(300)),
  );
  await expect(httpJson(`${url}/404`)).rejects.toThrow(/^CDP HTTP 404: x{200}$/);
  await expect(httpJson(`${url}/200`)).rejects.toThrow(/^CDP JSON parse failed: /);
  await expect(httpJson(`${url}/silent`, { timeoutMs: 20 })).rejects.toThrow('CDP HTTP timeout');
  await expect(httpJson(`${url}/silent`, { signal: AbortSignal.abort() })).rejects.toThrow(/^aborted$/);
});

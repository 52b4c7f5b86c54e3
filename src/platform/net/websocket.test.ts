/*
 * Runs both ends of the WebSocket code over real loopback sockets, mostly against the ws library
 * as the peer. The server cases build a connected pair and can write hand-made bytes to the
 * client's raw socket, which the library itself would refuse to send. The client cases cover the
 * handshake, the proxy tunnel and the ways an attempt can fail. A property test at the end feeds
 * encoded frames to the reader in arbitrary cuts. Handlers are set in the same turn as the action
 * that triggers them, because a connection does not replay a message or an ending.
 */
import { once } from 'node:events';
import http, { type IncomingMessage } from 'node:http';
import { connect, type Socket } from 'node:net';
import { pipeline } from 'node:stream';
import { setTimeout as sleep } from 'node:timers/promises';
import * as fc from 'fast-check';
import { describe, expect, test } from 'vitest';
import { WebSocket, WebSocketServer } from 'ws';
import { whenDone } from '../../../test/support/lifetime.ts';
import { serve } from '../../../test/support/loopback.ts';
import { needs } from '../../../test/support/needs.ts';
import { serveTls } from '../../../test/support/tls.ts';
import { connectWebSocket, upgradeWebSocket, websocketAccept, type WsConnection } from './websocket.ts';
import type { ConnectionOptions } from './websocket/connection.ts';
import { FrameReader } from './websocket/frame-reader.ts';
import { encodeFrame, OPCODES } from './websocket/frames.ts';

/**
 * Both sides of each change in the length field: 125 still fits in the second byte, 126 to 65,535
 * take two extra bytes, and 65,536 is the first to take eight.
 */
const BOUNDARY_SIZES = [0, 125, 126, 65_535, 65_536];

/**
 * Replaces the current handler, so two waits on one connection cannot overlap. A text message that
 * arrives before this call is dropped.
 */
const nextMessage = (connection: WsConnection) => new Promise((resolve) => (connection.onmessage = resolve));
/**
 * Has to be called before the connection ends, since `onclose` runs once. Resolves to the pair of
 * code and reason.
 */
const ending = (connection: WsConnection) => new Promise((resolve) => (connection.onclose = (...end) => resolve(end)));

async function onUpgrade(handler: (req: IncomingMessage, socket: Socket, head: Buffer) => void) {
  const { server, port } = await serve(() => {});
  server.on('upgrade', handler);
  return { port, url: `ws://127.0.0.1:${port}` };
}

describe('as a server', () => {
  async function pair(options?: ConnectionOptions, clientOptions = {}) {
    const accepted = Promise.withResolvers<WsConnection>();
    const { url } = await onUpgrade((req, socket) => {
      const connection = upgradeWebSocket(req, socket, options);
      if (connection) accepted.resolve(connection);
    });
    const theirs = new WebSocket(url, clientOptions);
    // ws emits 'open' straight after 'upgrade', so awaiting one and then the other would miss the
    // second. The upgrade response carries the raw socket, on which tests write bytes past the
    // library.
    const [[{ socket }]] = await Promise.all([once(theirs, 'upgrade'), once(theirs, 'open')]);
    return { ours: await accepted.promise, theirs, wire: socket as Socket };
  }

  test('echoes messages of every length form, up to the limit', async () => {
    const { ours, theirs } = await pair();
    ours.onmessage = (text) => ours.send(text);
    // The last size equals the default `maxPayload`, and passes because only a larger sum is
    // refused.
    for (const size of [...BOUNDARY_SIZES, 8 * 1024 * 1024]) {
      const text = 'x'.repeat(size);
      theirs.send(text);
      // Compared outside `expect`, so that a failure prints a boolean and not megabytes of text.
      expect(String((await once(theirs, 'message'))[0]) === text).toBe(true);
    }
  });

  test('joins fragments, even inside a character, and answers a ping between them', async () => {
    const { ours, theirs } = await pair();
    // Each character is three bytes in UTF-8, so a cut after two splits the first. The fragments
    // must be joined before decoding; the stray 0xff then becomes one U+FFFD at the end.
    const bytes = Buffer.from('你好');
    theirs.send(bytes.subarray(0, 2), { binary: false, fin: false });
    theirs.ping('still there?');
    theirs.send(Buffer.concat([bytes.subarray(2), Uint8Array.of(0xff)]), { fin: true });
    const [message, [pong]] = await Promise.all([nextMessage(ours), once(theirs, 'pong')]);
    expect([message, String(pong)]).toEqual(['你好\ufffd', 'still there?']);
  });

  // Raw unmasked frames, with a limit of 4 bytes. In "message too big" two bytes are held and the
  // next header declares three: 2 + 3 > 4 ends it though no payload follows. "frame too large"
  // declares 2 ** 53, one above the largest safe integer. The last row is the peer's own close
  // frame, where 0x0f 0xa0 is 4000 and 0x78 is "x".
  test.each([
    [1002, 'unexpected continuation', [0x80, 0]],
    [1002, 'new message during fragmentation', [0x01, 0, 0x81, 0]],
    [1002, 'unsupported opcode', [0x83, 0]],
    [1003, 'binary not supported', [0x02, 0, 0x80, 0]],
    [1009, 'message too big', [0x01, 2, 0x61, 0x61, 0x80, 3]],
    [1009, 'frame too large', [0x81, 127, 0, 0x20, 0, 0, 0, 0, 0, 0]],
    [4000, 'x', [0x88, 3, 0x0f, 0xa0, 0x78]],
  ])('ends with %i "%s" on both sides', async (code, reason, bytes) => {
    const { ours, theirs, wire } = await pair({ maxPayload: 4 });
    wire.write(Uint8Array.from(bytes));
    const [end, [theirCode, theirReason]] = await Promise.all([ending(ours), once(theirs, 'close')]);
    expect(end).toEqual([code, reason]);
    // The peer learns the code from a close frame written before the socket is destroyed. After
    // that `send` answers false and does not throw.
    expect([theirCode, String(theirReason), ours.send('late')]).toEqual([code, reason, false]);
  });

  test('closes on a peer that answers no ping', async () => {
    // The first tick, at 100 ms, sends a ping and clears the sign of life. The second finds it
    // still cleared and closes.
    const { ours } = await pair({ pingIntervalMs: 100 }, { autoPong: false });
    expect(await ending(ours)).toEqual([1001, 'ping timeout']);
  });

  test('waits for a frame that takes longer than an answer may', async () => {
    const { ours, wire } = await pair({ pingIntervalMs: 100 }, { autoPong: false });
    // Racing the two makes an early close fail the comparison below at once, where waiting for the
    // message alone would hang.
    const end = Promise.race([nextMessage(ours), ending(ours)]);
    // Announces a text of 20 bytes, which then takes some 400 ms to arrive, about four ping
    // intervals. No pong is ever sent, so only the trickling bytes keep the connection alive.
    wire.write(Uint8Array.of(0x81, 20));
    for (let sent = 0; sent < 20; sent++) {
      await sleep(20);
      wire.write('x');
    }
    expect(await end).toBe('x'.repeat(20));
  });

  test('notices a peer that vanishes', async () => {
    const { ours, wire } = await pair();
    // Ends the stream without a close frame, so the code 1006 is made up locally and never
    // travels.
    wire.end();
    expect(await ending(ours)).toEqual([1006, 'socket ended']);
  });

  test('refuses another version of the protocol', async () => {
    const { port } = await onUpgrade((req, socket) => upgradeWebSocket(req, socket));
    const socket = connect(port, '127.0.0.1');
    // The key is present, so it is the version alone that earns the 400.
    const headers = [
      'Host: x',
      'Connection: Upgrade',
      'Upgrade: websocket',
      'Sec-WebSocket-Key: k',
      'Sec-WebSocket-Version: 8',
    ];
    socket.write(`GET / HTTP/1.1\r\n${headers.join('\r\n')}\r\n\r\n`);
    expect(String((await once(socket, 'data'))[0])).toMatch(/^HTTP\/1.1 400 /);
  });
});

describe('as a client', () => {
  // A handshake answer written by hand, so that a test can choose the accept value or append bytes
  // to it.
  const switching = (accept: string) =>
    Buffer.from(
      `HTTP/1.1 101 OK\r\nUpgrade: websocket\r\nConnection: Upgrade\r\nSec-WebSocket-Accept: ${accept}\r\n\r\n`,
    );

  test('sends its headers, masks its frames, joins fragments and answers pings', async () => {
    const { server, port } = await serve(() => {});
    const accepted = once(new WebSocketServer({ server }), 'connection');
    // The fragment `#f` must not reach the server. The caller's `upgrade` header is overwritten by
    // the handshake's own, or no upgrade would take place.
    const ours = await connectWebSocket(`ws://127.0.0.1:${port}/path?q=1#f`, {
      headers: { authorization: 'a', upgrade: 'no' },
    });
    const [theirs, req] = (await accepted) as [WebSocket, IncomingMessage];
    expect([req.url, req.headers.authorization]).toEqual(['/path?q=1', 'a']);

    for (const size of BOUNDARY_SIZES) {
      // A ws server refuses unmasked frames, so arrival alone shows that the mask was applied.
      ours.send('x'.repeat(size));
      expect(String((await once(theirs, 'message'))[0])).toBe('x'.repeat(size));
    }
    theirs.send('a', { fin: false });
    theirs.ping();
    theirs.send('b');
    expect((await Promise.all([nextMessage(ours), once(theirs, 'pong')]))[0]).toBe('ab');
    ours.close();
    expect((await once(theirs, 'close'))[0]).toBe(1000);
  });

  test('carries bytes, leaves a peer that is silent, and ends with its signal', async () => {
    const { server, port } = await serve(() => {});
    const peers = new WebSocketServer({ server });
    // ws hands over text as a Buffer too; passing the flag on keeps the echo of the same type.
    peers.on('connection', (peer) => peer.on('message', (bytes, binary) => peer.send(bytes, { binary })));
    const abort = new AbortController();
    const connect = (options = {}) => connectWebSocket(`ws://127.0.0.1:${port}`, { signal: abort.signal, ...options });
    const [quiet, other] = [await connect({ silenceMs: 50 }), await connect()];
    // Without this handler the echoed bytes would end the connection with 1003.
    const echoed = new Promise((resolve) => (quiet.onbinary = resolve));
    quiet.send(Uint8Array.of(0, 255));
    expect(await echoed).toEqual(Buffer.of(0, 255));
    // The echo restarted the 50 ms count, and nothing follows it.
    expect(await ending(quiet)).toEqual([1001, 'peer is silent']);

    // Waits before the abort, because aborting closes the connection and calls `onclose`
    // synchronously.
    const ended = ending(other);
    abort.abort(new Error('stopped'));
    expect(await ended).toEqual([1000, '']);
    // With the signal already aborted, the attempt rejects with the signal's reason before any
    // request is made.
    await expect(connect()).rejects.toThrow('stopped');
  });

  test("a secure connection goes through the process's proxy", async (context) => {
    needs(context, 'openssl');
    const origin = await serveTls('a.test', (req) => {
      const connection = upgradeWebSocket(req, req.socket);
      if (connection) whenDone(() => connection.close());
      connection?.send(`from ${req.headers.host}`);
    });
    const proxy = await serve(() => {});
    // Ignores the requested host and joins the tunnel to the local origin, so `a.test` never has
    // to resolve. TLS runs end to end through it.
    proxy.server.on('connect', (_, client: Socket) => {
      client.write('HTTP/1.1 200 OK\r\n\r\n');
      pipeline(client, connect(origin, '127.0.0.1'), client, () => {});
    });
    // Has to precede the connection, which uses the global HTTPS agent. The call returns the
    // function that restores the previous settings.
    whenDone(http.setGlobalProxyFromEnv({ https_proxy: proxy.url }));
    expect(await nextMessage(await connectWebSocket('wss://a.test'))).toBe('from a.test');
  });

  test('keeps a frame that came in one packet with the handshake', async () => {
    const { url } = await onUpgrade((req, socket) => {
      const answer = switching(websocketAccept(req.headers['sec-websocket-key'] ?? ''));
      // One write, so the frame can reach the client as the `head` of its upgrade event. The
      // client puts it back on the paused socket and resumes a turn later, when `onmessage` is
      // set.
      socket.write(Buffer.concat([answer, encodeFrame(OPCODES.text, 'early')]));
    });
    expect(await nextMessage(await connectWebSocket(url))).toBe('early');
  });

  // The long timeouts keep the first two rows from ending by the clock; only the last is meant to
  // reach it.
  test.each([
    ['websocket handshake rejected (HTTP 401)', 'HTTP/1.1 401 No\r\ncontent-length: 0\r\n\r\n', 30_000],
    ['websocket accept mismatch', switching('wrong'), 30_000],
    ['websocket handshake timeout', '', 50],
  ])('fails with "%s"', async (message, answer, timeoutMs) => {
    // The client destroys its end on failure, and a socket error without a listener would be
    // thrown in the test process.
    const { url } = await onUpgrade((_, socket) => socket.on('error', () => {}).write(answer));
    await expect(connectWebSocket(url, { timeoutMs })).rejects.toThrow(message);
  });

  test('speaks no other protocol', async () => {
    await expect(connectWebSocket('ftp://127.0.0.1')).rejects.toThrow('unsupported protocol: ftp:');
  });
});

test('frames are read back whole however the stream is cut', async () => {
  // Up to 300 bytes covers the one-byte and two-byte length forms. `size: 'max'` lets payloads
  // really grow that long, beyond fast-check's smaller default.
  const frames = fc.array(fc.tuple(fc.uint8Array({ maxLength: 300, size: 'max' }), fc.boolean()));
  await fc.assert(
    fc.property(frames, fc.integer({ min: 1, max: 400 }), (sent, step) => {
      const wire = Buffer.concat(sent.map(([payload, mask]) => encodeFrame(OPCODES.text, payload, mask)));
      const reader = new FrameReader();
      const received: Buffer[] = [];
      for (let at = 0; at < wire.length; at += step) {
        reader.push(wire.subarray(at, at + step));
        // One chunk may complete several frames or none, so the reader is drained after each push.
        // A frame with an empty payload is still an object and does not stop the loop.
        for (let frame = reader.decodeFrame(); frame; frame = reader.decodeFrame()) received.push(frame.payload);
      }
      expect(received).toEqual(sent.map(([payload]) => Buffer.from(payload)));
    }),
  );
});

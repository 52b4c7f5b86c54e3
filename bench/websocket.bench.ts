/*
 * Compares receiving one large WebSocket message with the ws library doing the same. Both servers
 * sit in this process and settle the same shared promise, so only one message may be under way at
 * a time. The sender is a raw socket that writes a frame encoded beforehand, so that neither
 * side's figure includes encoding.
 */
import { once } from 'node:events';
import { connect, type Socket } from 'node:net';
import { WebSocketServer } from 'ws';
import { upgradeWebSocket } from '../src/platform/net/websocket.ts';
import { encodeFrame, OPCODES } from '../src/platform/net/websocket/frames.ts';
import { whenDone } from '../test/support/lifetime.ts';
import { serve } from '../test/support/loopback.ts';
import { compare, size } from './measure.ts';

const CHUNK = 64 * 1024;
const frame = encodeFrame(OPCODES.text, 'x'.repeat(size(8 * 1024 * 1024, 1024)), true);
let received = Promise.withResolvers<string>();

const ours = await serve(() => {});
ours.server.on('upgrade', (req, socket: Socket) => {
  const connection = upgradeWebSocket(req, socket);
  // Looks up `received` when the message arrives, and so settles the promise of the current run.
  if (connection) connection.onmessage = (text) => received.resolve(text);
});

const theirs = await serve(() => {});
new WebSocketServer({ server: theirs.server }).on('connection', (client) => {
  client.on('message', (data: Buffer) => received.resolve(data.toString()));
});

/** Connects, and gives the work of sending the message until the server has its text. */
async function sender(port: number): Promise<() => Promise<string>> {
  const socket = connect(port, '127.0.0.1');
  whenDone(() => socket.destroy());
  socket.write(
    'GET / HTTP/1.1\r\nHost: x\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n' +
      `Sec-WebSocket-Key: ${btoa('sixteen byte key')}\r\nSec-WebSocket-Version: 13\r\n\r\n`,
  );
  // The first data is the server's answer to the upgrade; frames may follow only after it.
  await once(socket, 'data');
  return () => {
    received = Promise.withResolvers();
    // The frame's header makes it slightly longer than 8 MiB, so there are 128 full chunks and a
    // short last one.
    for (let at = 0; at < frame.length; at += CHUNK) socket.write(frame.subarray(at, at + CHUNK));
    return received.promise;
  };
}

await compare('Receive an 8 MiB message in 64 KiB chunks against ws', {
  target: 1.5,
  runs: 15,
  ours: await sender(ours.port),
  reference: await sender(theirs.port),
});

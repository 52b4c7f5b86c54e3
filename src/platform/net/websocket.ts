import { hash, randomBytes } from 'node:crypto';
import http, { type IncomingMessage } from 'node:http';
import https from 'node:https';
import type { Socket } from 'node:net';
import { toError } from '../../common/errors.ts';
import { type ConnectionOptions, WsConnection } from './websocket/connection.ts';

export type { WsConnection };

const HANDSHAKE_GUID = '258EAFA5-E914-47DA-95CA-C5AB0DC85B11';
const HTTP_SCHEMES = new Map([
  ['ws:', 'http:'],
  ['http:', 'http:'],
  ['wss:', 'https:'],
  ['https:', 'https:'],
]);

/** The `Sec-WebSocket-Accept` value that answers a `Sec-WebSocket-Key`. */
export function websocketAccept(key: string): string {
  return hash('sha1', key + HANDSHAKE_GUID, 'base64');
}

/**
 * The server's side of the handshake, for a request that the caller has already admitted. One that is no WebSocket
 * handshake is answered with 400 and gives nothing.
 */
export function upgradeWebSocket(
  req: IncomingMessage,
  socket: Socket,
  options?: ConnectionOptions,
): WsConnection | undefined {
  const key = req.headers['sec-websocket-key'];
  if (!key || req.headers['sec-websocket-version'] !== '13') {
    socket.write('HTTP/1.1 400 Bad Request\r\nConnection: close\r\n\r\n');
    socket.destroy();
    return undefined;
  }
  socket.write(
    'HTTP/1.1 101 Switching Protocols\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n' +
      `Sec-WebSocket-Accept: ${websocketAccept(key)}\r\n\r\n`,
  );
  return new WsConnection(socket, options);
}

export interface ConnectOptions extends Pick<ConnectionOptions, 'maxPayload' | 'silenceMs'> {
  headers?: Record<string, string>;
  /** How long the handshake may stay silent. */
  timeoutMs?: number;
  /** Ends the handshake, or the connection that came of it. */
  signal?: AbortSignal;
}

/** Opens a client connection. Set `onmessage` as soon as it resolves: reading begins on the next turn of the loop. */
export function connectWebSocket(
  url: string,
  { headers = {}, timeoutMs = 10_000, maxPayload, silenceMs, signal }: ConnectOptions = {},
): Promise<WsConnection> {
  return new Promise((resolve, reject) => {
    signal?.throwIfAborted();
    const address = new URL(url);
    const protocol = HTTP_SCHEMES.get(address.protocol);
    if (!protocol) throw new Error(`unsupported protocol: ${address.protocol}`);
    const key = randomBytes(16).toString('base64');
    const secure = protocol === 'https:';
    const request = (secure ? https : http).request(address, {
      protocol,
      // The global agent knows the proxy, and tunnels through it. A plain upgrade would not survive being forwarded.
      agent: secure ? https.globalAgent : false,
      timeout: timeoutMs,
      headers,
    });
    request.setHeader('Connection', 'Upgrade').setHeader('Upgrade', 'websocket');
    request.setHeader('Sec-WebSocket-Key', key).setHeader('Sec-WebSocket-Version', '13');

    const fail = (error: Error) => {
      signal?.removeEventListener('abort', abort);
      reject(error);
      request.destroy();
    };
    const abort = () => fail(toError(signal?.reason));
    signal?.addEventListener('abort', abort);
    request.on('error', fail);
    request.on('timeout', () => fail(new Error('websocket handshake timeout')));
    request.on('response', ({ statusCode }) => fail(new Error(`websocket handshake rejected (HTTP ${statusCode})`)));
    request.on('upgrade', (response, socket, head) => {
      signal?.removeEventListener('abort', abort);
      if (response.headers['sec-websocket-accept'] !== websocketAccept(key)) {
        socket.destroy();
        return reject(new Error('websocket accept mismatch'));
      }
      socket.setTimeout(0).pause();
      if (head.length > 0) socket.unshift(head);
      const connection = new WsConnection(socket, { maxPayload, silenceMs, pingIntervalMs: 0, maskOutgoing: true });
      const close = () => connection.close();
      signal?.addEventListener('abort', close);
      socket.on('close', () => signal?.removeEventListener('abort', close));
      resolve(connection);
      setImmediate(() => socket.resume());
    });
    request.end();
  });
}

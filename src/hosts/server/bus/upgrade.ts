import type { IncomingMessage } from 'node:http';
import { Socket } from 'node:net';
import type { Duplex } from 'node:stream';
import { genId } from '../../../common/ids.ts';
import { upgradeWebSocket } from '../../../platform/net/websocket.ts';
import type { Core } from '../core.ts';
import { requestUrl } from '../http/access.ts';
import type { Gate } from '../http/gate.ts';
import type { Connection } from './bus.ts';
import type { HandleOp } from './dispatch.ts';

/** Room for an app's six screenshots of 2 MB, which travel as text in one message. */
const MAX_MESSAGE_BYTES = 32 * 1024 * 1024;

interface UpgradeDeps {
  gate: Gate;
  handleOp: HandleOp;
  greet: (conn: Connection) => Promise<void>;
}

/** Gives the HTTP server's `upgrade` listener, which admits shell clients to the bus. */
export function createUpgradeHandler({ bus, lifetime }: Core, { gate, handleOp, greet }: UpgradeDeps) {
  function refusal(req: IncomingMessage): string | undefined {
    if (!gate.trustedRequest(req)) return '403 Forbidden';
    const url = requestUrl(req);
    if (url?.pathname !== '/ws') return '401 Unauthorized';
    if (!gate.originAllowed(req)) return '403 Forbidden';
    return gate.authorized(req, url) || gate.isVerifier(req, url) ? undefined : '401 Unauthorized';
  }

  function admit(req: IncomingMessage, socket: Socket): Promise<void> | undefined {
    const ws = upgradeWebSocket(req, socket, { maxPayload: MAX_MESSAGE_BYTES });
    if (!ws) return undefined;
    const url = requestUrl(req);
    const conn: Connection = {
      id: genId('conn'),
      isVerifier: url !== null && !gate.authorized(req, url),
      remoteAddress: socket.remoteAddress,
      watched: new Set(),
      get closed() {
        return socket.destroyed;
      },
      send: (text) => void ws.send(text),
      close: (code, reason) => ws.close(code, reason),
    };
    bus.connect(conn);
    // Not awaited: `interrupt` and `confirm` have to get through while a chat of the same connection is running.
    ws.onmessage = (text) => void handleOp(conn, text);
    ws.onclose = () => lifetime.background(() => bus.disconnect(conn));
    return greet(conn);
  }

  return function onUpgrade(req: IncomingMessage, socket: Duplex, head: Buffer): void {
    // The HTTP server has let go of the socket, and a reset without a listener would end the process.
    socket.on('error', () => socket.destroy());
    if (lifetime.closing || !(socket instanceof Socket)) return void socket.destroy();
    lifetime.background(() => {
      const status = refusal(req);
      if (status) return socket.end(`HTTP/1.1 ${status}\r\nConnection: close\r\n\r\n`, () => socket.destroy());
      if (head.length > 0) socket.unshift(head);
      return admit(req, socket);
    });
  };
}
